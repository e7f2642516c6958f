// Counts how many copies of each hero or relic a reward contains.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// Returns how many times each value occurs in a list of hero ids, relic ids or levels.
inline OrderedMap<int, int> CountEqualValues(const std::vector<BigInteger>& idsOrLevels) {
  OrderedMap<int, int> countsByValue;
  for (const BigInteger& idOrLevel : idsOrLevels) ++countsByValue[idOrLevel.ToInt()];
  return countsByValue;
}
