// What the shop knows of the player: bought packages and their counts, the daily offers, recruits, the crystal jar.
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
  int Count = 0;  // cards
  bool IsRecruit = false;
  FIELDS(CharacterType, Count, IsRecruit)
};

// A slot of the daily shop.
struct DailyShopData {
  int No = 0, ItemNo = 0;  // the row that was drawn
  ObscuredBigInteger PriceValue;
  CurrencyType SubRewardType{};
  int SubRewardID = 0;             // the hero or relic, if it offers one
  ObscuredBigInteger RewardValue;  // how many
  bool SoldOut = false;
  FIELDS(No, ItemNo, PriceValue, SubRewardType, SubRewardID, RewardValue, SoldOut)
};

struct UserShopData : SaveData {
  int ActiveCrystalJarState = 0;  // 1: filling; 2: full, and on offer for a while
  ObscuredInteger CrystalJar;     // how many of the jar's products were bought
  int Version = 0;
  ObscuredInteger SpecialRecruitGoldCount;  // first picks ever made: they raise the price
  ObscuredInteger SpecialRecruitLevel = 1, SpecialRecruitExp;
  ObscuredBigInteger SpecialRecruitPityCount;  // what was paid since the last reward for patience
  bool IsSpecialRecruitState = false;          // offers are open
  OrderedMap<int, HeroRecruitSpecialData> HeroSpecialRecruitDataDictionary;
  OrderedMap<CurrencyType, ObscuredInteger> GotchaCountDictionary;
  OrderedMap<InAppProduct, int> InAppPurchaseDictionary;  // bought, but not handed out yet
  int ViewAdsCount = 0;                                   // towards the offer to remove them
  OrderedMap<std::string, int> PackageRemainCountDictionary;
  std::vector<InAppProduct> HeroGrowthShowList;  // the one shown last is the last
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

  // ---- special recruit: three offers, of which any number can be taken ----
  void RerollSpecialRecruit();
  void SetSpecialRecruitState(bool isSpecialRecruitState);
  bool EnableSpecialRecruit() const;  // the next one can be paid
  const HeroRecruitSpecialData* GetHeroSpecialRecruitData(int no) const;
  // Takes an offer, `mul` times its cards. The caller has paid the price.
  void SetHeroSpecialRecruitSelected(int no, int mul, const BigInteger& price);
  void AddSpecialRecruitExp(const BigInteger& price);
  void AddSpecialRecruitGoldCount();
  bool UseSpecialRecruitPityCount(std::function<void()> endCallback);  // the reward for patience; false: not yet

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

  // ---- products that were paid and wait to be handed out ----
  // `addRefillCount`: its package can be bought once more.
  void AddInAppPurchase(InAppProduct inAppProduct, int count, bool addRefillCount);
  bool IsInAppPurchase(InAppProduct inAppProduct) const { return GetInAppPurchaseCount(inAppProduct) > 0; }
  int GetInAppPurchaseCount(InAppProduct inAppProduct) const;
  bool UseInAppPurchaseCount(InAppProduct inAppProduct, int count);
  std::vector<InAppProduct> GetInAppPurchaseKeyList() const { return InAppPurchaseDictionary.Keys(); }

  // ---- crystal jar ----
  void SetCrstalJarStep(int step);
  void SetActiveCrystalJar(bool active);
  void SetTimeLimitCrystalJar();  // it is full
  void SetTimeOverCrystalJar();

  // ---- daily shop: slots 1 to 6 ----
  void ResetDailyShopInfo();
  void ResetDailyShopCount();
  void AddData(int no);  // draws a new offer
  const DailyShopData* GetDailyShopInfo(int no);
  bool SoldOutDailyShopItem(int no);  // false if it was sold out before
  void UseResetCount(bool ads);

  // ---- level pass: rewards 1 and 2 of each level ----
  bool AddLevelPassReceivedReward(int level, int no);  // false if it was claimed before
  bool IsLevelPassReceivedReward(int level, int no) const;
  bool HasLevelPassReceivedReward() const;  // unused yet; defined in rules/reward_track.cpp
  void ResetLevelPassReceivedReward();

 private:
  void UpdatePackageCounts();
  void FollowDailyPrices();
  void CarryOverPity();
  void SetRemainPackageCount(const std::string& shopID, int count);
};
