// The player's state in the shop: purchased packages and their counts, the daily offers, recruits, and the crystal jar.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"
#include "tables/shop.h"

// One of the three offers of the special recruit.
struct HeroRecruitSpecialData {
  ::CharacterType CharacterType = ::CharacterType::None;
  int Count = 0;  // number of cards
  bool IsRecruit = false;
  FIELDS(CharacterType, Count, IsRecruit)
};

// One slot of the daily shop.
struct DailyShopData {
  int No = 0, ItemNo = 0;  // the table row that was rolled
  ObscuredBigInteger PriceValue;
  CurrencyType SubRewardType{};
  int SubRewardID = 0;             // the offered hero or relic, if any
  ObscuredBigInteger RewardValue;  // the amount, or the level of a rift stone
  bool SoldOut = false;
  FIELDS(No, ItemNo, PriceValue, SubRewardType, SubRewardID, RewardValue, SoldOut)
};

struct UserShopData : SaveData {
  int ActiveCrystalJarState = 0;  // 0: not offered; 1: filling; 2: full, and on sale for a limited time
  ObscuredInteger CrystalJar;     // how many products of the jar were bought
  int Version = 0;
  ObscuredInteger SpecialRecruitGoldCount;  // how often the player has taken the first offer, which raises its price
  ObscuredInteger SpecialRecruitLevel = 1, SpecialRecruitExp;
  ObscuredBigInteger SpecialRecruitPityCount;  // tickets paid since the last pity reward
  bool IsSpecialRecruitState = false;          // whether the offers can be bought at present
  OrderedMap<int, HeroRecruitSpecialData> HeroSpecialRecruitDataDictionary;
  OrderedMap<CurrencyType, ObscuredInteger> GotchaCountDictionary;
  OrderedMap<InAppProduct, int> InAppPurchaseDictionary;  // paid, but not delivered yet
  int ViewAdsCount = 0;                                   // watched adverts since the last offer to remove them
  OrderedMap<std::string, int> PackageRemainCountDictionary;
  std::vector<InAppProduct> HeroGrowthShowList;  // in the order in which they were last shown
  OrderedMap<std::string, int> BuyInAppProductList;
  OrderedMap<StageType, bool> OpenPackagePopupDictionary;
  int ResetCount_Ads = 0, ResetCount_Currency = 0;
  OrderedMap<int, DailyShopData> DailyShopInfoDIctionary;
  OrderedMap<int, std::vector<int>> LevelPassReceivedRewardDictionary;
  FIELDS(ActiveCrystalJarState, CrystalJar, Version, SpecialRecruitGoldCount, SpecialRecruitLevel, SpecialRecruitExp,
         SpecialRecruitPityCount, IsSpecialRecruitState, HeroSpecialRecruitDataDictionary, GotchaCountDictionary,
         InAppPurchaseDictionary, ViewAdsCount, PackageRemainCountDictionary, HeroGrowthShowList, BuyInAppProductList,
         OpenPackagePopupDictionary, ResetCount_Ads, ResetCount_Currency, DailyShopInfoDIctionary,
         LevelPassReceivedRewardDictionary)
  void Initialize();
  void AfterLoad();

  // ---- special recruit: three offers, of which the player can take any number ----
  void RerollSpecialRecruit();
  void SetSpecialRecruitState(bool isSpecialRecruitState);
  bool EnableSpecialRecruit() const;  // whether the player can pay the next offer
  const HeroRecruitSpecialData* GetHeroSpecialRecruitData(int no) const;
  // Gives the player `mul` times the cards of an offer. The caller has taken the price.
  void SetHeroSpecialRecruitSelected(int no, int mul, const BigInteger& price);
  void AddSpecialRecruitExp(const BigInteger& price);
  void AddSpecialRecruitGoldCount();
  // Grants the pity reward; false if the player hasn't paid enough yet.
  bool UseSpecialRecruitPityCount(std::function<void()> endCallback);

  // ---- recruits by ticket ----
  int GetGotchaCount(CurrencyType type) const;
  void AddGotchaCount(CurrencyType type, int count);
  void ResetGotchaCount(CurrencyType type);

  // ---- offers that were shown ----
  bool IsOpenDungeonPackagePopup(StageType stageType) const;
  void SetOpenDungeonPackagePopup(StageType stageType);
  void ResetDungeonPackagePopup();
  void AddAdsCount();
  void ClearAdsCount();
  InAppProduct GetLastHeroGrowthShow() const;
  InAppProduct GetCurrentShowHeroGrowthPackage(const std::vector<InAppProduct>& productList) const;
  void AddHeroGrowthPackage(InAppProduct product);

  // ---- packages, by shop id ----
  int GetRemainPackageCount(const std::string& shopID);
  void RefillPackageCount(const std::string& shopID);
  void ClearPackage(const std::string& shopID);
  void BuyPackage(const std::string& shopID);
  int GetBuyPackageCount(const std::string& shopID) const;
  void ResetBuyPackageCount(const std::string& shopID);
  void ResetRemainPackageCount(const std::string& shopID);

  // ---- products that were paid, but not delivered yet ----

  // If `addRefillCount` is true, the delivery doesn't reduce how often the player can buy the package.
  void AddInAppPurchase(InAppProduct inAppProduct, int count, bool addRefillCount);
  bool IsInAppPurchase(InAppProduct inAppProduct) const { return GetInAppPurchaseCount(inAppProduct) > 0; }
  int GetInAppPurchaseCount(InAppProduct inAppProduct) const;
  bool UseInAppPurchaseCount(InAppProduct inAppProduct, int count);
  std::vector<InAppProduct> GetInAppPurchaseKeyList() const { return InAppPurchaseDictionary.Keys(); }

  // ---- crystal jar ----
  void SetCrstalJarStep(int step);
  void SetActiveCrystalJar(bool active);
  void SetTimeLimitCrystalJar();  // called when the jar is full: offers it for a limited time
  // Called when the sale or the cooldown of the jar ends.
  void SetTimeOverCrystalJar();

  // ---- daily shop: slots 1 to 6 ----
  void ResetDailyShopInfo();
  void ResetDailyShopCount();
  void AddData(int no);  // rolls a new offer for a slot
  const DailyShopData* GetDailyShopInfo(int no);
  bool SoldOutDailyShopItem(int no);  // false if it was sold out before
  void UseResetCount(bool ads);

  // ---- level pass: rewards 1 and 2 of each level ----
  bool AddLevelPassReceivedReward(int level, int no);  // false if it was claimed before
  bool IsLevelPassReceivedReward(int level, int no) const;
  bool HasLevelPassReceivedReward() const;  // whether a reward can be claimed; defined in rules/reward_track.cpp
  void ResetLevelPassReceivedReward();

 private:
  void UpdatePackageCounts();
  void RemoveOutdatedOffers();
  void CarryOverPity();
  void SetRemainPackageCount(const std::string& shopID, int count);
};
