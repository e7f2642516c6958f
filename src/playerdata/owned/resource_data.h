// Every amount that the player owns, in three pools: the main one, which the counters show; shares that still fly to
// their counters; and what the present battle has earned. Whoever pays, pays from all three.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/currency_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserResourceData : SaveData {
  CurrencyType CurrentStoneType = CurrencyType::HeroStone_Normal;   // featured: what a reward of HeroStone gives
  OrderedMap<CurrencyType, ObscuredBigInteger> CurrencyDictionary;  // an entry stays, with 0, when all is spent
  // The pools of old saves.
  OrderedMap<CurrencyType, OrderedMap<int, BigInteger>> DelayedCurrencyDictionary;
  OrderedMap<CurrencyType, std::vector<BigInteger>> InGameRewardListDictionary;
  OrderedMap<CurrencyType, OrderedMap<int, ObscuredBigInteger>> DelayedCurrencyDictionary2;  // by share
  OrderedMap<CurrencyType, std::vector<ObscuredBigInteger>> InGameRewardListDictionary2;     // one for each gain
  FIELDS(CurrentStoneType, CurrencyDictionary, DelayedCurrencyDictionary, InGameRewardListDictionary,
         DelayedCurrencyDictionary2, InGameRewardListDictionary2)
  void Initialize();

  // ---- balances ----
  BigInteger GetCurrency(CurrencyType currencyType) const;      // what the counters show
  BigInteger GetRealCurrency(CurrencyType currencyType) const;  // what can be spent
  bool CheckCurrencyBalance(CurrencyType currencyType, const BigInteger& amount) const;
  bool IsObtainCurrency(CurrencyType currencyType) const;  // ever, even if nothing is left
  std::vector<CurrencyType> GetCurrencyTypeList() const;
  BigInteger GetDelayedCurrency(CurrencyType currencyType) const;
  BigInteger GetInGameRewardCurrency(CurrencyType type) const;

  // ---- the two doors ----
  void AddCurrency(CurrencyType currencyType, const BigInteger& amount);
  // Answers whether it was paid, and tells `purchase` the same before it returns. What is missing is offered in a small
  // shop. `eventName` says in the logs what it was spent on.
  bool UseCurrency(CurrencyType currencyType, const BigInteger& amount, const std::string& eventName,
                   const std::function<void(bool)>& purchase = {});

  void RemoveCurrency(CurrencyType currencyType, const BigInteger& amount);  // by order of the server
  void ResetCurrency(CurrencyType currencyType);                             // as if it had never been obtained

  // ---- shares on their way ----
  void AddDelayedCurrency(CurrencyType currencyType, int id, const BigInteger& amount);
  void RemoveDelayedCurrency(CurrencyType currencyType, int id);  // it has arrived
  void SyncDelayedCurrency();                                     // all that is outstanding arrives now

  // ---- earned in battle ----
  void AddInGameRewardCurrency(CurrencyType type, const BigInteger& amount);
  void OnRewardInGameCurrency();  // back in the restaurant
  void ResetInGameCurrency(CurrencyType currencyType);

  // ---- the featured hero stone ----
  void ChangeStoneType();       // by time; catches up
  void ChangeResetStoneType();  // at once, for a price
};
