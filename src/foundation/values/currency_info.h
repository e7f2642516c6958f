// An amount of a currency. Nothing uses CurrencyInfo yet.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

struct CurrencyInfo {
  ::CurrencyType CurrencyType = ::CurrencyType::None;
  BigInteger CurrencyCount;
  FIELDS(CurrencyType, CurrencyCount)
};

// The price of changing the stone dungeon's hero stone at once.
struct LocalDungeonHeroStoneInfo {
  CurrencyType currencyType = CurrencyType::None;
  int currenyValue = 0;
  FIELDS(currencyType, currenyValue)
};
