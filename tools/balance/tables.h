// The tables that follow the curves.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tools/balance/curves.h"

// The new texts of all table files that hold lists of the balance, by name. What a file holds besides is kept as it
// stands in the folder. Reports a missing file or list, and leaves it out; and numbers that no game could use.
std::map<std::string, std::string> MakeTables(const Curves& curves, const std::string& folder);

// A row that isn't as the curves make it: somebody turned a knob, or changed it by hand.
struct RowChange {
  std::string list;
  int line = 0;  // in the present file
  std::string column, was, is;
  std::string knobs;  // that make this number
};
std::vector<RowChange> CompareTables(const std::string& name, const std::string& present, const std::string& made);
