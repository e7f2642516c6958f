// Writes structs with FIELDS as rows of a table file, one per line. Fields with their default value are left out.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/fields.h"

std::string WriteRow(const void* row, const void* defaults, const DataType& type);

template <class Row>
std::string WriteRows(const std::vector<Row>& rows) {
  static const Row defaults{};
  std::string text;
  for (const Row& row : rows) text += "    " + WriteRow(&row, &defaults, DataTypeOf<Row>()) + ",\n";
  return text;
}

// Replaces the rows of `list` in the text of a table file, and the comment above the list that names its parameters.
// Other lists and comments stay unchanged. Returns false if the file has no such list.
bool ReplaceList(std::string& file, std::string_view list, const std::string& comment, const std::string& rows);
