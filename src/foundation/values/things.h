// Lists of heroes or relics, as in rewards. Each entry is an id, which is repeated for each further one.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// The number of each id, in the order in which the ids first occur.
inline OrderedMap<int, int> CountItems(const std::vector<BigInteger>& things) {
  OrderedMap<int, int> counts;
  for (const BigInteger& thing : things) ++counts[thing.ToInt()];
  return counts;
}
