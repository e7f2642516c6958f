// Counts how many copies of each hero or relic a reward contains.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// Returns how many times each id occurs in a list of hero ids or relic ids.
inline OrderedMap<int, int> CountEqualValues(const std::vector<BigInteger>& itemIds) {
  OrderedMap<int, int> countsById;
  for (const BigInteger& itemId : itemIds) ++countsById[itemId.ToInt()];
  return countsById;
}
