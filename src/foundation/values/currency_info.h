// A currency with an amount.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

struct CurrencyInfo {
  ::CurrencyType CurrencyType = ::CurrencyType::None;
  BigInteger CurrencyCount;
  FIELDS(CurrencyType, CurrencyCount)
};

// The price for choosing another hero stone in the stone dungeon without waiting.
struct LocalDungeonHeroStoneInfo {
  CurrencyType currencyType = CurrencyType::None;
  int currenyValue = 0;
  FIELDS(currencyType, currenyValue)
};
