// The player's currencies and items. Each amount is in one of three pools:
//   the main pool       the amounts that the player sees on the screen
//   flying rewards      rewards whose icons are still flying to the currency displays
//   in-game rewards     rewards of the current battle
// The player can pay with all three pools.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/currency_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserResourceData : SaveData {
  // The featured hero stone, which changes regularly. If a reward has the type HeroStone, the player gets this stone.
  CurrencyType CurrentStoneType = CurrencyType::HeroStone_Normal;
  // The main pool: how much the player has of each currency. A currency that is used up stays in this map with the
  // amount 0, so that IsObtainCurrency returns true.
  OrderedMap<CurrencyType, ObscuredBigInteger> CurrencyDictionary;
  // These two maps are only used in old saves.
  OrderedMap<CurrencyType, OrderedMap<int, BigInteger>> DelayedCurrencyDictionary;
  OrderedMap<CurrencyType, std::vector<BigInteger>> InGameRewardListDictionary;
  // For each currency, the rewards whose icons are still flying to its display. The inner key is the id of the reward.
  OrderedMap<CurrencyType, OrderedMap<int, ObscuredBigInteger>> DelayedCurrencyDictionary2;
  // For each currency, the rewards of the current battle. They are moved to CurrencyDictionary when the player returns
  // to the restaurant.
  OrderedMap<CurrencyType, std::vector<ObscuredBigInteger>> InGameRewardListDictionary2;
  FIELDS(CurrentStoneType, CurrencyDictionary, DelayedCurrencyDictionary, InGameRewardListDictionary,
         DelayedCurrencyDictionary2, InGameRewardListDictionary2)
  void Initialize();

  // ---- balances ----
  BigInteger GetCurrency(CurrencyType currencyType) const;                              // only the main pool
  BigInteger GetRealCurrency(CurrencyType currencyType) const;                          // the sum of all three pools
  bool CheckCurrencyBalance(CurrencyType currencyType, const BigInteger& price) const;  // whether the player can pay
  bool IsObtainCurrency(CurrencyType currencyType) const;  // whether the player has ever had this currency
  // Returns the currencies of the main pool, also those that are used up.
  std::vector<CurrencyType> GetCurrencyTypeList() const;
  BigInteger GetDelayedCurrency(CurrencyType currencyType) const;
  BigInteger GetInGameRewardCurrency(CurrencyType type) const;

  // ---- adding and spending ----

  // For RiftStone, adds one stone, and `amount` is its level. Doesn't add rift points, profile frames and name effects,
  // because other classes store them.
  void AddCurrency(CurrencyType currencyType, const BigInteger& amount);
  // Subtracts the price from the player's currency. If he has too little, opens a popup with an offer instead, and
  // returns false. `purchase` is called in both cases. `eventName` tells the logs what the player has bought.
  bool UseCurrency(CurrencyType currencyType, const BigInteger& price, const std::string& eventName,
                   const std::function<void(bool isPaid)>& purchase = {});

  // Removes an amount, but not more than the player has.
  void RemoveCurrency(CurrencyType currencyType, const BigInteger& amount);
  void ResetCurrency(CurrencyType currencyType);  // also makes IsObtainCurrency return false

  // ---- flying rewards ----
  void AddDelayedCurrency(CurrencyType currencyType, int id, const BigInteger& amount);
  // Moves a flying reward to CurrencyDictionary. Called when the reward's icon has reached the currency display.
  void RemoveDelayedCurrency(CurrencyType currencyType, int id);
  void SyncDelayedCurrency();  // moves all flying rewards and in-game rewards to CurrencyDictionary

  // ---- in-game rewards ----
  void AddInGameRewardCurrency(CurrencyType type, const BigInteger& amount);
  void OnRewardInGameCurrency();  // grants all in-game rewards; called when the player returns to the restaurant
  void ResetInGameCurrency(CurrencyType currencyType);

  // ---- the featured hero stone ----
  void ChangeStoneType();       // called when HeroStoneChangeTime is over. Also handles changes during an absence
  void ChangeResetStoneType();  // called when the player has paid to get the next stone at once
};
