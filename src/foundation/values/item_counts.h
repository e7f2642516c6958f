// Lists of heroes or relics, as rewards contain them. The list has one entry for each item, with the id of the hero or
// relic.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// The number of entries with each id, in the order in which the ids first occur.
inline OrderedMap<int, int> CountItems(const std::vector<BigInteger>& items) {
  OrderedMap<int, int> counts;
  for (const BigInteger& item : items) ++counts[item.ToInt()];
  return counts;
}
