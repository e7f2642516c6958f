// The keys that identify the rows of each list in the tables.
#pragma once

#include <string_view>
#include <vector>

struct KeyRule {
  // Whether an asset pack may remove rows from the list. It may not if the rows describe things that players can own,
  // buy or reach, or if the code finds the rows by name. A list can have several rules. Then the pack must contain each
  // old row with the same values in the keys of all Permanent rules. The keys of Removable rules may change.
  enum Removal { Permanent, Removable };

  std::string_view table, list;
  Removal removal;
  std::vector<std::string_view> keys;  // without keys, the list may have equal rows, or none
  // If not -1: the last key must have the values first, first + 1 and so on, without gaps. If there are other keys,
  // this applies to each combination of their values, for example to the stages of each chapter.
  int first = -1;

  static const std::vector<KeyRule>& All();
};
