// Statistics since the player's first start. The game sends them with the logs.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserStatData : SaveData {
  OrderedMap<CurrencyType, BigInteger> totalUseAmount, totalGetAmount;
  int playDay = 0;        // on how many days the player has played
  int showRVCount = 0;    // how many adverts the player has watched to the end
  bool buyInApp = false;  // whether the player has bought anything with real money
  FIELDS(totalUseAmount, totalGetAmount, playDay, showRVCount, buyInApp)

  void AddUseCurrency(CurrencyType type, const BigInteger& amount);
  BigInteger GetUseCurrency(CurrencyType type) const;
  void AddGetCurrency(CurrencyType type, const BigInteger& amount);
  BigInteger GetGetCurrency(CurrencyType type) const;
  void AdddPlayDay();
  void AddShowRVCount();
  void SetBuyInApp();
};
