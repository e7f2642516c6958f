// Writes records as rows of a table file, one a line, leaving out what has its default.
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

// The text of a table file with the rows of one of its lists exchanged, and the comment above it that names the curves.
// The lists and other comments around it stay. False if the file has no such list.
bool ReplaceList(std::string& file, std::string_view list, const std::string& head, const std::string& rows);
