// Which knobs of the curves make which numbers of the tables, for whoever looks for the one to turn.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The comment that stands above a list.
std::string DescribeKnobs(std::string_view table, std::string_view list);

// A row that isn't as the curves make it: somebody turned a knob, or changed it by hand.
struct RowChange {
  std::string list;
  int line = 0;  // in the present file
  std::string column, was, is;
  std::string knobs;  // that make this number
};
std::vector<RowChange> CompareTables(const std::string& name, const std::string& present, const std::string& made);
