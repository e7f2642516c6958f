// Counts how many copies of each hero or relic a reward contains.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// Returns how many times each id occurs in a list of hero ids or relic ids.
inline OrderedMap<int, int> CountItems(const std::vector<BigInteger>& items) {
  OrderedMap<int, int> counts;
  for (const BigInteger& item : items) ++counts[item.ToInt()];
  return counts;
}
