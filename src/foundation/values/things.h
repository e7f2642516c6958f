// Lists of things, as rewards hold them: each entry names one by its id, and equal ones stand there as often as they
// come.
#pragma once

#include <vector>

#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// Each thing with how often it is there, in the order of their first coming.
inline OrderedMap<int, int> CountThings(const std::vector<BigInteger>& things) {
  OrderedMap<int, int> counts;
  for (const BigInteger& thing : things) ++counts[thing.ToInt()];
  return counts;
}
