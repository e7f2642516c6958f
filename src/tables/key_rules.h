// The keys that identify the rows of each list in the tables.
#pragma once

#include <string_view>
#include <vector>

struct KeyRule {
  // Whether an asset pack may remove rows. Rows are permanent if players may own, have bought or have reached what they
  // describe, or if the code finds them by name. If a list has several rules, a pack must keep the combination of all
  // permanent keys, and may change the removable ones.
  enum Removal { Permanent, Removable };

  std::string_view table, list;
  Removal removal;
  std::vector<std::string_view> keys;  // without keys, the list may be empty and have equal rows
  int first = -1;                      // if not -1: the last key must count upwards from this number without gaps

  static const std::vector<KeyRule>& All();
};
