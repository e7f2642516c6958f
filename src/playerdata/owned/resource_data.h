// Every amount that the player owns, in three pools: the main pool, which the counters show; delayed rewards, whose
// icons still fly to the counters; and the rewards collected in the present battle. Payments use all three pools.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/currency_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserResourceData : SaveData {
  // The featured stone. Rewards of the type HeroStone give this one.
  CurrencyType CurrentStoneType = CurrencyType::HeroStone_Normal;
  // The main pool. An entry stays when all is spent, so that IsObtainCurrency is still true.
  OrderedMap<CurrencyType, ObscuredBigInteger> CurrencyDictionary;
  // The pools of old saves. Not used any more.
  OrderedMap<CurrencyType, OrderedMap<int, BigInteger>> DelayedCurrencyDictionary;
  OrderedMap<CurrencyType, std::vector<BigInteger>> InGameRewardListDictionary;
  // By currency and by the id of the delayed reward.
  OrderedMap<CurrencyType, OrderedMap<int, ObscuredBigInteger>> DelayedCurrencyDictionary2;
  // One entry for each collected reward.
  OrderedMap<CurrencyType, std::vector<ObscuredBigInteger>> InGameRewardListDictionary2;
  FIELDS(CurrentStoneType, CurrencyDictionary, DelayedCurrencyDictionary, InGameRewardListDictionary,
         DelayedCurrencyDictionary2, InGameRewardListDictionary2)
  void Initialize();

  // ---- balances ----
  BigInteger GetCurrency(CurrencyType currencyType) const;      // the amount in the main pool
  BigInteger GetRealCurrency(CurrencyType currencyType) const;  // the amount in all three pools, which can be spent
  bool CheckCurrencyBalance(CurrencyType currencyType, const BigInteger& amount) const;
  bool IsObtainCurrency(CurrencyType currencyType) const;  // whether the player has ever had this currency
  std::vector<CurrencyType> GetCurrencyTypeList() const;
  BigInteger GetDelayedCurrency(CurrencyType currencyType) const;
  BigInteger GetInGameRewardCurrency(CurrencyType type) const;

  // ---- adding and spending ----
  void AddCurrency(CurrencyType currencyType, const BigInteger& amount);
  // Pays an amount, and returns whether the player had enough. `purchase` gets the same result before the function
  // returns. If the player doesn't have enough, a popup offers him the missing currency. `eventName` tells the logs
  // what was bought.
  bool UseCurrency(CurrencyType currencyType, const BigInteger& amount, const std::string& eventName,
                   const std::function<void(bool)>& purchase = {});

  // For a command of the server. Takes at most what the player has.
  void RemoveCurrency(CurrencyType currencyType, const BigInteger& amount);
  void ResetCurrency(CurrencyType currencyType);  // as if the player had never had this currency

  // ---- delayed rewards ----
  void AddDelayedCurrency(CurrencyType currencyType, int id, const BigInteger& amount);
  // Called when the icon has arrived: moves the amount to the main pool.
  void RemoveDelayedCurrency(CurrencyType currencyType, int id);
  void SyncDelayedCurrency();  // moves all delayed rewards and battle rewards to the main pool

  // ---- rewards collected in battle ----
  void AddInGameRewardCurrency(CurrencyType type, const BigInteger& amount);
  void OnRewardInGameCurrency();  // called after the return to the restaurant: grants them
  void ResetInGameCurrency(CurrencyType currencyType);

  // ---- the featured hero stone ----
  void ChangeStoneType();       // changes to the stone that belongs to the present time
  void ChangeResetStoneType();  // changes to the next stone at once. The caller has taken the price
};
