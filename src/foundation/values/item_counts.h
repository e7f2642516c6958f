// Counts the heroes or relics of a reward.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// Returns how often each id occurs in a list of heroes or relics.
inline OrderedMap<int, int> CountItems(const std::vector<BigInteger>& items) {
  OrderedMap<int, int> counts;
  for (const BigInteger& item : items) ++counts[item.ToInt()];
  return counts;
}
