// Says which knobs, that is, entries of curves.json, decide which numbers of the tables. The comments in the table
// files and error messages use it, so that a reader finds the knob that he has to change.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The comment above a list in a table file. It names the knobs of the list.
std::string DescribeKnobs(std::string_view table, std::string_view list);

// A row of a table file that differs from what the curves give. Either a knob or the row was changed.
struct RowChange {
  std::string list;
  int line = 0;  // in the present file
  std::string column, was, is;
  std::string knobs;  // the knobs that decide this number
};
// Compares the present text of the table `name` with the text that was made from the curves.
std::vector<RowChange> CompareTables(const std::string& name, const std::string& present, const std::string& made);
