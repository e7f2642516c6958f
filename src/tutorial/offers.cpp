#include "tutorial/offers.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "shop/packages.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"
#include "tutorial/conditions.h"
#include "ui/screens/shop/package_recommend.h"
#include "ui/screens/shop/shop.h"
#include "ui/screens/shop/shop_items.h"

using enum InAppProduct;

namespace {
struct DungeonOffer {
  StageType dungeon;
  InAppProduct package;
  TutorialType firstOfferFlag;  // saved as done when the package was offered after the first battle in the dungeon
};
constexpr DungeonOffer dungeonOffers[] = {
    {StageType::Dungeon_Stone, Shop_Package_Dungoen_Stone_01, TutorialType::Package_DungeonOpen_Stone},
    {StageType::Dungeon_Ingredient, Shop_Package_Dungeon_Ingredient_01, TutorialType::Package_DungeonOpen_Ingredient},
    {StageType::Dungeon_Gold, Shop_Package_Dungeon_Gold_01, TutorialType::Package_DungeonOpen_Gold},
    {StageType::Dungeon_Rift, Shop_Package_Dungeon_Rift_01, TutorialType::None},
};

UserShopData& Shop() { return UserDataManager::UserShopData; }
UserResourceData& Resources() { return UserDataManager::UserResourceData; }
const std::string& GetShopID(InAppProduct package) { return Table_Shop::Instance()->GetShopID(package); }
int Now() { return TimeManager::GetCurrentTime(inUtc); }

// ---- conditions ----

bool CanShowOffer() {
  return TutorialManager::CurrentType() == TutorialType::None && !UIPopup_PackageRecommend::GetActive();
}
// Old saves contain Tutorial_UpgradeHero, which was replaced by Tutorial_HeroEquip.
bool IsHeroTutorialDone() {
  return IsTutorialDone(TutorialType::Tutorial_HeroEquip) || IsTutorialDone(TutorialType::Tutorial_UpgradeHero);
}
bool CanOfferAtGameStart() {
  const bool isGameStart = Session::Current().PrevGameStep == GameStep::None;
  return isGameStart && CanShowOffer() && IsHeroTutorialDone();
}
bool CanOfferAfterBattle(StageType battleType) {
  const Session& session = Session::Current();
  const bool comesFromBattle = session.PrevGameStep == GameStep::InGame && session.LastStageType == battleType;
  return comesFromBattle && CanShowOffer() && IsHeroTutorialDone();
}

// ---- showing offers ----

void MakeAvailableInShop(const TableShopPackageData& package) {
  if (package.Period > 0) UserDataManager::SetShopRefillTime(package.ShopID, Now() + package.Period);
  Shop().RefillPackageCount(package.ShopID);
}
void MakeAvailableInShop(InAppProduct package) { Shop().RefillPackageCount(GetShopID(package)); }

// The cooldown between two offers, and the cooldown until the same package is offered again.
constexpr int offerCooldownSeconds = 15 * TimeManager::Minute, samePackageCooldownDays = 1;
static_assert(offerCooldownSeconds <= TimeManager::Day && samePackageCooldownDays <= 1,
              "GetMaxCooldownSeconds (user_schedule_manager.cpp) shortens longer cooldowns of offers to a day");

// Keys under which the cooldowns of offers are saved in ShopRefillTime.
const std::string offerCooldownKey = "Offer";
std::string PackageCooldownKey(const std::string& shopID) { return "Offer " + shopID; }
bool HasTimerExpired(const std::string& timerKey) { return UserDataManager::GetShopRefillTime(timerKey) <= Now(); }

void ShowOffer(const std::string& shopID) {
  UserDataManager::SetShopRefillTime(offerCooldownKey, Now() + offerCooldownSeconds);
  UserDataManager::SetRemainingCooldownDays(PackageCooldownKey(shopID), samePackageCooldownDays);
  UIPopup_PackageRecommend::Open(shopID);
}

// Returns the key under which a postponed offer is saved in ShopRefillTime.
std::string PostponedOfferKey(const std::string& shopID) { return std::string(queuedOfferKeyPrefix) + shopID; }
// Saves an offer, so that TryShowPostponedPackageOffer shows it later. Ignores packages without a time limit.
void PostponeOffer(const std::string& shopID) {
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  const bool isLimitedTimeOffer = package && package->Period > 0;
  if (!isLimitedTimeOffer) return;
  const int saleEndTime = UserDataManager::GetShopRefillTime(shopID);
  UserDataManager::SetShopRefillTime(PostponedOfferKey(shopID), saleEndTime);
}
// Returns the number at the end of `shopID`. The IDs of packages for new heroes end with the number of the hero.
// So the hero with the highest number has priority.
int GetOfferPriority(const std::string& shopID) { return std::atoi(shopID.c_str() + shopID.rfind('_') + 1); }

// Offers the package if the player can still buy it. Returns whether the popup for offers is open now.
bool OfferIfBuyable(InAppProduct package) {
  if (GetRemainingPurchases(GetShopID(package)) > 0) ShowOffer(GetShopID(package));
  return UIPopup_PackageRecommend::GetActive();
}
bool IsFree(InAppProduct package) {
  const TableShopPackageData* row = Table_Shop::Instance()->GetTableShopPackageData(GetShopID(package));
  return row && row->PriceType == CurrencyType::Free;
}
bool IsCooldownOver(InAppProduct package) { return HasTimerExpired(offerCooldownKey) || IsFree(package); }
// Offers the package, unless it was recently offered. If it isn't free, the cooldown after other offers must be over,
// too.
bool OfferIfCooldownOver(InAppProduct package) {
  const bool wasRecentlyOffered = !HasTimerExpired(PackageCooldownKey(GetShopID(package)));
  return !wasRecentlyOffered && IsCooldownOver(package) && OfferIfBuyable(package);
}

void OfferAfterFirstDungeonBattle(StageType dungeon) {
  const DungeonOffer& offer = *std::ranges::find(dungeonOffers, dungeon, &DungeonOffer::dungeon);
  const bool wasOfferedBefore = IsTutorialDone(offer.firstOfferFlag);
  if (wasOfferedBefore || !CanOfferAfterBattle(dungeon)) return;
  if (!IsCooldownOver(offer.package)) return;  // tries again after the next battle in this dungeon
  UserDataManager::AddClearTutorial(offer.firstOfferFlag);
  MakeAvailableInShop(offer.package);
  OfferIfCooldownOver(offer.package);
}
}  // namespace

// ---- after the start of the game ----

void CheckPackage_Starter() {
  if (!CanShowOffer() || !IsHeroTutorialDone()) return;
  const bool isFirstOffer = !IsTutorialDone(TutorialType::Package_Starter);
  if (isFirstOffer) {
    UserDataManager::AddClearTutorial(TutorialType::Package_Starter);
    MakeAvailableInShop(Shop_Package_Starter_01);
    if (!Resources().IsObtainCurrency(CurrencyType::RemoveAds)) MakeAvailableInShop(Shop_Package_RemoveAds_01);
  }
  if (CanOfferAtGameStart()) OfferIfCooldownOver(Shop_Package_Starter_01);
}

void CheckPackage_Growth() {
  const auto canBuy = [](InAppProduct package) { return GetRemainingPurchases(GetShopID(package)) > 0; };
  if (!CanOfferAtGameStart() || canBuy(Shop_Package_Starter_01)) return;
  OfferIfCooldownOver(canBuy(Shop_Package_Growth_01) ? Shop_Package_Growth_01 : Shop_Package_Growth_02);
}

void CheckPackage_RemoveAds() {
  const TableShopPackageData* package =
      Table_Shop::Instance()->GetTableShopPackageData(GetShopID(Shop_Package_RemoveAds_01));
  constexpr int defaultAdvertCount = 10;
  const int advertCountInTable = package ? std::atoi(package->Condition.c_str()) : 0;
  const int neededAdvertCount = advertCountInTable > 0 ? advertCountInTable : defaultAdvertCount;
  const bool hasSeenEnoughAdverts = Shop().ViewAdsCount >= neededAdvertCount;
  if (!CanOfferAtGameStart() || !hasSeenEnoughAdverts) return;
  const bool isOffered = OfferIfCooldownOver(Shop_Package_RemoveAds_01);
  if (isOffered) Shop().ClearAdsCount();
}

// ---- after a battle ----

// After a lost battle, offers a package that helps the player to upgrade his heroes.
void CheckPackage_HeroGrowth() {
  const Session& session = Session::Current();
  if (!CanOfferAfterBattle(StageType::Normal) || session.IsLastClearStage ||
      session.LastStageTime <= GameConfigManager::Instance()->HeroGrowthPackageShowCondition)
    return;
  const int level = Function::GetStageLevel(session.LastChapterNo, session.LastStageNo);
  std::vector<InAppProduct> candidates;
  for (const TableShopPackageData& package : Table_Shop::Instance()->ShopPackageData) {
    const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(package.ShopID);
    const bool isUsedUp =
        package.TotalBuyCount > 0 && Shop().GetBuyPackageCount(package.ShopID) >= package.TotalBuyCount;
    if (package.CheckCondition(product, level) && !isUsedUp &&
        UserDataManager::GetShopRefillTime(package.ShopID) < Now() && product != Shop().GetLastHeroGrowthShow())
      candidates.push_back(product);
  }
  if (candidates.empty()) return;
  std::ranges::sort(candidates);
  const InAppProduct chosen = Shop().GetCurrentShowHeroGrowthPackage(candidates);
  if (!IsCooldownOver(chosen)) return;  // tries again after the next lost battle
  MakeAvailableInShop(*Table_Shop::Instance()->GetTableShopPackageData(GetShopID(chosen)));
  Shop().AddHeroGrowthPackage(chosen);
  OfferIfCooldownOver(chosen);
}

void CheckPackage_DungeonPackage_Stone() { OfferAfterFirstDungeonBattle(StageType::Dungeon_Stone); }
void CheckPackage_DungeonPackage_Ingredient() { OfferAfterFirstDungeonBattle(StageType::Dungeon_Ingredient); }
void CheckPackage_DungeonPackage_Gold() { OfferAfterFirstDungeonBattle(StageType::Dungeon_Gold); }

// ---- when something is missing ----

// Offers the large package of stones if the shop shows this package. Otherwise offers the small package.
void CheckPackage_Stone() {
  if (!CanShowOffer() || !IsTutorialDone(TutorialType::Tutorial_Dungeon)) return;
  const UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance();
  UIItem_Shop_Package* largePackage = shop ? shop->GetPackageList(GetShopID(Shop_Package_Stone_02)) : nullptr;
  if (largePackage) largePackage->Refresh();
  const bool isLargePackageInShop = largePackage && largePackage->Owner().IsActive();
  const bool isOfferOpen = isLargePackageInShop && OfferIfBuyable(Shop_Package_Stone_02);
  if (!isOfferOpen) OfferIfBuyable(Shop_Package_Stone_01);
}

bool TryOfferDungeonTickets(StageType dungeon) {
  const auto offer = std::ranges::find(dungeonOffers, dungeon, &DungeonOffer::dungeon);
  const bool hasOffer = offer != std::end(dungeonOffers);
  if (!hasOffer || !CanShowOffer() || !IsTutorialDone(TutorialType::Tutorial_Dungeon)) return false;
  const bool hasTicket = Resources().GetRealCurrency(UserResourceManager::GetDungeonCurrencyType(dungeon)) > 0;
  const bool canEnterForAdvert = UserDataManager::GetDungeonAdsCount(dungeon) > 0;
  return !hasTicket && !canEnterForAdvert && OfferIfBuyable(offer->package);
}

// ---- after recruits ----

void CheckPackage_HeroRecruit_Bell() {
  const bool hasBell = Resources().GetRealCurrency(CurrencyType::HeroTicket_Silver) > 0 ||
                       Resources().GetRealCurrency(CurrencyType::HeroTicket_Gold) > 0;
  if (!hasBell && CanShowOffer() && IsHeroTutorialDone()) OfferIfCooldownOver(Shop_Package_Recruit_01);
}

// Offers a package with cards of a new hero. If the player gets several new heroes at once, he sees only one offer.
void CheckPackage_HeroGrowth_NewHero(CharacterType hero) {
  const std::string shopID = fmt::format("zimo_aos_shop_growth_{}", int(hero));
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  const bool isHeroNew = UserDataManager::UserHeroData.IsNewHeroCard(hero);
  if (!package || !isHeroNew || Shop().GetBuyPackageCount(shopID) >= package->TotalBuyCount) return;
  MakeAvailableInShop(*package);
  const bool hasTutorialPriority =
      TutorialManager::CurrentType() != TutorialType::None || TutorialManager::Instance()->TutorialSequnce();
  if (hasTutorialPriority || Session::Current().IsLoading) return PostponeOffer(shopID);
  if (const UIPopup_PackageRecommend* openOffer = UIPopup_PackageRecommend::Instance()) {
    const int openOfferPriority = GetOfferPriority(openOffer->ShopID);
    const bool mustReplaceOpenOffer = openOfferPriority > 0 && openOfferPriority < GetOfferPriority(shopID);
    if (!mustReplaceOpenOffer) return;
  } else if (!HasTimerExpired(offerCooldownKey)) {
    return PostponeOffer(shopID);
  }
  ShowOffer(shopID);
}

// Shows a postponed offer, unless the player has just seen a tutorial or a new feature.
void TryShowPostponedPackageOffer() {
  const bool canShowPostponedOffer = !TutorialManager::Instance()->HasShownNewFeature() && CanShowOffer() &&
                                     IsHeroTutorialDone() && IsOnPage<MenuType::Main>() &&
                                     HasTimerExpired(offerCooldownKey);
  if (!canShowPostponedOffer) return;
  std::string chosenShopID;
  for (const TableShopPackageData& package : Table_Shop::Instance()->ShopPackageData) {
    const std::string& shopID = package.ShopID;
    const bool isPostponed = !HasTimerExpired(PostponedOfferKey(shopID));
    if (!isPostponed) continue;
    UserDataManager::RemoveShopRefillTime(PostponedOfferKey(shopID));
    const bool canBuy = GetRemainingPurchases(shopID) > 0;
    if (canBuy && GetOfferPriority(shopID) >= GetOfferPriority(chosenShopID)) chosenShopID = shopID;
  }
  if (!chosenShopID.empty()) ShowOffer(chosenShopID);
}

void PostponeShownPackageOffer() {
  if (const UIPopup_PackageRecommend* openOffer = UIPopup_PackageRecommend::Instance())
    PostponeOffer(openOffer->ShopID);
}
