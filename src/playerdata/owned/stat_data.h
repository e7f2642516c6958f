// Totals since the player's first start. They are only sent with the logs, and don't affect the game.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserStatData : SaveData {
  OrderedMap<CurrencyType, BigInteger> totalUseAmount, totalGetAmount;
  int playDay = 0;      // days with a daily reset
  int showRVCount = 0;  // adverts watched to the end
  bool buyInApp = false;
  FIELDS(totalUseAmount, totalGetAmount, playDay, showRVCount, buyInApp)

  void AddUseCurrency(CurrencyType type, const BigInteger& amount);
  BigInteger GetUseCurrency(CurrencyType type) const;
  void AddGetCurrency(CurrencyType type, const BigInteger& amount);
  BigInteger GetGetCurrency(CurrencyType type) const;
  void AdddPlayDay();
  void AddShowRVCount();
  void SetBuyInApp();
};
