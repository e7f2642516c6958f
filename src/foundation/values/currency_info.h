// Amounts of a currency.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

struct CurrencyInfo {
  ::CurrencyType CurrencyType = ::CurrencyType::None;
  BigInteger CurrencyCount;
  FIELDS(CurrencyType, CurrencyCount)
};

// The price for changing the hero stone of the stone dungeon at once.
struct LocalDungeonHeroStoneInfo {
  CurrencyType currencyType = CurrencyType::None;
  int currenyValue = 0;
  FIELDS(currencyType, currenyValue)
};
