// The player's data about the shop: packages, daily offers, recruits and the crystal jar.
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

// An offer of the special recruit: cards of one hero.
struct HeroRecruitSpecialData {
  ::CharacterType CharacterType = ::CharacterType::None;
  int Count = 0;           // number of cards
  bool IsRecruit = false;  // whether the player has bought the cards
  FIELDS(CharacterType, Count, IsRecruit)
};

// The offer in a slot of the daily shop.
struct DailyShopData {
  int No = 0, ItemNo = 0;  // the slot, and the number of the table row from which the offer was rolled
  ObscuredBigInteger PriceValue;
  CurrencyType SubRewardType{};
  int SubRewardID = 0;             // the offered hero or relic, if any
  ObscuredBigInteger RewardValue;  // the amount, or the level of a rift stone
  bool SoldOut = false;
  FIELDS(No, ItemNo, PriceValue, SubRewardType, SubRewardID, RewardValue, SoldOut)
};

struct UserShopData : SaveData {
  // ActiveCrystalJarState has one of these values. Until the player unlocks the jar, it is jarIsOnCooldown.
  static constexpr int jarIsOnCooldown = 0, jarIsFilling = 1, jarIsOnSale = 2;

  int ActiveCrystalJarState = jarIsOnCooldown;
  ObscuredInteger CrystalJar;  // how many of the jar's two halves the player has bought
  int Version = 0;
  ObscuredInteger SpecialRecruitGoldCount;  // how often the player has bought a first offer; raises its price
  ObscuredInteger SpecialRecruitLevel = 1, SpecialRecruitExp;
  ObscuredBigInteger SpecialRecruitPityCount;  // tickets that the player has paid since the last pity reward
  bool IsSpecialRecruitState = false;          // whether the player can buy the offers now
  OrderedMap<int, HeroRecruitSpecialData> HeroSpecialRecruitDataDictionary;
  OrderedMap<CurrencyType, ObscuredInteger> GotchaCountDictionary;  // recruits since the last good tier, by ticket
  OrderedMap<InAppProduct, int> InAppPurchaseDictionary;            // paid, but not delivered yet
  int ViewAdsCount = 0;  // watched adverts since the game last offered to remove all adverts
  OrderedMap<std::string, int> PackageRemainCountDictionary;  // how often the player can still buy each package
  std::vector<InAppProduct> HeroGrowthShowList;            // packages that the game has offered, the latest offer last
  OrderedMap<std::string, int> BuyInAppProductList;        // how often the player has bought each package
  OrderedMap<StageType, bool> OpenPackagePopupDictionary;  // dungeons whose package was offered today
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
  void SetSpecialRecruitState(bool areOffersActive);  // starts or ends the time in which the player can buy the offers
  bool EnableSpecialRecruit() const;                  // whether the player can pay for the next offer
  const HeroRecruitSpecialData* GetHeroSpecialRecruitData(int offerNo) const;
  // Grants the cards of an offer `cardCountMultiplier` times. Doesn't charge the player: `price` only counts towards
  // the pity reward.
  void SetHeroSpecialRecruitSelected(int offerNo, int cardCountMultiplier, const BigInteger& price);
  // Adds 1 to SpecialRecruitExp, which may raise SpecialRecruitLevel. `price` counts towards the pity reward. Called by
  // SetHeroSpecialRecruitSelected.
  void AddSpecialRecruitExp(const BigInteger& price);
  // Must be called only for the first recruit from each set of three heroes. A price in gold or gems rises with this
  // count.
  void AddSpecialRecruitGoldCount();
  // Grants the pity reward. Returns false if the player hasn't spent enough tickets yet.
  bool UseSpecialRecruitPityCount(std::function<void()> onConfirmed);

  // ---- recruits by ticket ----

  // These three functions count the recruits since the last reward of a good tier, not all recruits.
  int GetGotchaCount(CurrencyType type) const;
  void AddGotchaCount(CurrencyType type, int count);
  void ResetGotchaCount(CurrencyType type);

  // ---- offers that were shown ----

  // Returns whether this dungeon's package was offered today, not whether its popup is open.
  bool IsOpenDungeonPackagePopup(StageType stageType) const;
  // Remembers that this dungeon's package was offered today. Doesn't open the popup.
  void SetOpenDungeonPackagePopup(StageType stageType);
  void ResetDungeonPackagePopup();
  // Counts a watched advert. After enough of them, the game offers to remove all adverts.
  void AddAdsCount();
  void ClearAdsCount();
  InAppProduct GetLastHeroGrowthShow() const;
  // Returns the package that the game hasn't offered for the longest time.
  InAppProduct GetCurrentShowHeroGrowthPackage(const std::vector<InAppProduct>& productList) const;
  void AddHeroGrowthPackage(InAppProduct product);  // called when the game offers this package

  // ---- packages, by shop id ----
  int GetRemainPackageCount(const std::string& shopID);  // returns how often the player can still buy the package
  void RefillPackageCount(const std::string& shopID);
  void ClearPackage(const std::string& shopID);  // the player can't buy the package any more
  void BuyPackage(const std::string& shopID);    // only counts a purchase; doesn't charge the player or grant rewards
  int GetBuyPackageCount(const std::string& shopID) const;  // returns how often the player has bought the package
  void ResetBuyPackageCount(const std::string& shopID);
  // Sets the number of remaining purchases to the purchase limit, or to 0 if the package isn't refillable.
  void ResetRemainPackageCount(const std::string& shopID);

  // ---- products that were paid, but not delivered yet ----

  // Adds packages that the game will deliver to the player later. If `addRefillCount` is true, the packages don't count
  // towards the purchase limit.
  void AddInAppPurchase(InAppProduct inAppProduct, int count, bool addRefillCount);
  bool IsInAppPurchase(InAppProduct inAppProduct) const { return GetInAppPurchaseCount(inAppProduct) > 0; }
  int GetInAppPurchaseCount(InAppProduct inAppProduct) const;
  // Removes purchases that wait for delivery. Doesn't deliver them. Returns false if there are none.
  bool UseInAppPurchaseCount(InAppProduct inAppProduct, int count);
  std::vector<InAppProduct> GetInAppPurchaseKeyList() const { return InAppPurchaseDictionary.Keys(); }

  // ---- crystal jar ----
  void SetCrstalJarStep(int step);
  void SetActiveCrystalJar(bool isFilling);  // false: starts the cooldown until the next jar
  void SetTimeLimitCrystalJar();             // starts the sale; called when the jar is full
  void SetTimeOverCrystalJar();              // called when the sale or the cooldown of the jar ends

  // ---- daily shop: slots 1 to 6 ----
  void ResetDailyShopInfo();
  void ResetDailyShopCount();  // restores how often the player can replace the daily offers
  void AddData(int slotNo);    // rolls a new offer for this slot
  // Returns the offer in this slot. If there is no valid offer, rolls a new one and saves it at once. Returns null if
  // no offer is possible.
  const DailyShopData* GetDailyShopInfo(int slotNo);
  bool SoldOutDailyShopItem(int slotNo);    // marks the offer as sold out; false if it was sold out before
  void UseResetCount(bool isPaidByAdvert);  // uses up one replacement of the daily offers, but doesn't replace them

  // ---- level pass: rewards 1 and 2 of each level ----
  bool AddLevelPassReceivedReward(int level, int rewardNo);  // marks a reward as claimed; false if it was claimed
  bool IsLevelPassReceivedReward(int level, int rewardNo) const;
  bool HasLevelPassReceivedReward() const;  // whether a reward can be claimed; defined in rules/reward_track.cpp
  void ResetLevelPassReceivedReward();

 private:
  void RefillPackagesAndApplyNewLimits();
  void RemoveOffersWithOldPrice();
  void AddPityCountForOldTickets();
  void SetRemainPackageCount(const std::string& shopID, int count);
};
