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
  TutorialType afterFirstBattle;  // saved as done when the package was offered after the first battle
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
int Now() { return TimeManager::GetCurrentTime(true); }

// ---- conditions ----

bool CanShowOffer() {
  return TutorialManager::CurrentType() == TutorialType::None && !UIPopup_PackageRecommend::GetActive();
}
// Old saves have a separate tutorial about upgrading heroes instead.
bool IsHeroTutorialDone() {
  return IsTutorialDone(TutorialType::Tutorial_HeroEquip) || IsTutorialDone(TutorialType::Tutorial_UpgradeHero);
}
bool CanOfferAfterStart() {
  return CanShowOffer() && IsHeroTutorialDone() && Session::Current().PrevGameStep == GameStep::None;
}
bool CanOfferAfterBattle(StageType battle) {
  return CanShowOffer() && IsHeroTutorialDone() && Session::Current().PrevGameStep == GameStep::InGame &&
         Session::Current().LastStageType == battle;
}

// ---- showing offers ----

void PutOnSale(const TableShopPackageData& package) {
  if (package.Period > 0) UserDataManager::SetShopRefillTime(package.ShopID, Now() + package.Period);
  Shop().RefillPackageCount(package.ShopID);
}
void PutOnSale(InAppProduct package) { Shop().RefillPackageCount(GetShopID(package)); }

// The cooldowns of offers are stored like those of the shop, so that they continue after a restart.
const std::string cooldownKey = "Offer";
constexpr int offerCooldown = 15 * 60;
std::string DailyCooldownKey(const std::string& shopID) { return "Offer " + shopID; }
bool HasExpired(const std::string& timerKey) { return UserDataManager::GetShopRefillTime(timerKey) <= Now(); }

void ShowOffer(const std::string& shopID) {
  UserDataManager::SetShopRefillTime(cooldownKey, Now() + offerCooldown);
  UserDataManager::SetShopRefillDays(DailyCooldownKey(shopID), 1);
  UIPopup_PackageRecommend::Open(shopID);
}

// The key under which a queued offer is stored in ShopRefillTime.
std::string QueuedOfferKey(const std::string& shopID) { return std::string(queuedOfferPrefix) + shopID; }
// Queues an offer that can't be shown now. Only packages with a limited sale time are queued, until their sale ends.
void QueueOffer(const std::string& shopID) {
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  if (package && package->Period > 0)
    UserDataManager::SetShopRefillTime(QueuedOfferKey(shopID), UserDataManager::GetShopRefillTime(shopID));
}
int GetOfferNumber(const std::string& shopID) { return std::atoi(shopID.c_str() + shopID.rfind('_') + 1); }

// Shows the package if it can still be bought. Returns whether an offer is open now.
bool OfferPackage(InAppProduct package) {
  if (GetRemainingPurchases(GetShopID(package)) > 0) ShowOffer(GetShopID(package));
  return UIPopup_PackageRecommend::GetActive();
}
bool IsFree(InAppProduct package) {
  const TableShopPackageData* row = Table_Shop::Instance()->GetTableShopPackageData(GetShopID(package));
  return row && row->PriceType == CurrencyType::Free;
}
bool IsCooldownOver(InAppProduct package) { return HasExpired(cooldownKey) || IsFree(package); }
// The same for offers that the player doesn't need: each is shown at most once a day, and only after a cooldown.
bool OfferIfCooldownOver(InAppProduct package) {
  return IsCooldownOver(package) && HasExpired(DailyCooldownKey(GetShopID(package))) && OfferPackage(package);
}

void OfferAfterFirstBattle(StageType dungeon) {
  const DungeonOffer& offer = *std::ranges::find(dungeonOffers, dungeon, &DungeonOffer::dungeon);
  if (!CanOfferAfterBattle(dungeon) || IsTutorialDone(offer.afterFirstBattle)) return;
  if (!IsCooldownOver(offer.package)) return;  // tries again after the next battle in this dungeon
  UserDataManager::AddClearTutorial(offer.afterFirstBattle);
  PutOnSale(offer.package);
  OfferIfCooldownOver(offer.package);
}
}  // namespace

// ---- after the start of the game ----

void CheckPackage_Starter() {
  if (!CanShowOffer() || !IsHeroTutorialDone()) return;
  if (!IsTutorialDone(TutorialType::Package_Starter)) {
    UserDataManager::AddClearTutorial(TutorialType::Package_Starter);
    PutOnSale(Shop_Package_Starter_01);
    if (!Resources().IsObtainCurrency(CurrencyType::RemoveAds)) PutOnSale(Shop_Package_RemoveAds_01);
  }
  if (CanOfferAfterStart()) OfferIfCooldownOver(Shop_Package_Starter_01);
}

void CheckPackage_Growth() {
  if (!CanOfferAfterStart() || GetRemainingPurchases(GetShopID(Shop_Package_Starter_01)) > 0) return;
  OfferIfCooldownOver(GetRemainingPurchases(GetShopID(Shop_Package_Growth_01)) > 0 ? Shop_Package_Growth_01
                                                                                   : Shop_Package_Growth_02);
}

void CheckPackage_RemoveAds() {
  const TableShopPackageData* package =
      Table_Shop::Instance()->GetTableShopPackageData(GetShopID(Shop_Package_RemoveAds_01));
  const int neededAdverts = package ? std::atoi(package->Condition.c_str()) : 0;
  if (CanOfferAfterStart() && Shop().ViewAdsCount >= (neededAdverts > 0 ? neededAdverts : 10) &&
      OfferIfCooldownOver(Shop_Package_RemoveAds_01))
    Shop().ClearAdsCount();
}

// ---- after a battle ----

// Chooses the package that wasn't shown for the longest time, but not the last one again.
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
  PutOnSale(*Table_Shop::Instance()->GetTableShopPackageData(GetShopID(chosen)));
  Shop().AddHeroGrowthPackage(chosen);
  OfferIfCooldownOver(chosen);
}

void CheckPackage_DungeonPackage_Stone() { OfferAfterFirstBattle(StageType::Dungeon_Stone); }
void CheckPackage_DungeonPackage_Ingredient() { OfferAfterFirstBattle(StageType::Dungeon_Ingredient); }
void CheckPackage_DungeonPackage_Gold() { OfferAfterFirstBattle(StageType::Dungeon_Gold); }

// ---- when something is missing ----

// Offers the large package if the shop shows it, else the small one.
void CheckPackage_Stone() {
  if (!CanShowOffer() || !IsTutorialDone(TutorialType::Tutorial_Dungeon)) return;
  const UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance();
  UIItem_Shop_Package* largePackage = shop ? shop->GetPackageList(GetShopID(Shop_Package_Stone_02)) : nullptr;
  if (largePackage) largePackage->Refresh();
  if (!largePackage || !largePackage->Owner().IsActive() || !OfferPackage(Shop_Package_Stone_02))
    OfferPackage(Shop_Package_Stone_01);
}

bool CheckPackage_DungeonPackage_Ticket(StageType dungeon) {
  const auto offer = std::ranges::find(dungeonOffers, dungeon, &DungeonOffer::dungeon);
  return offer != std::end(dungeonOffers) && CanShowOffer() && IsTutorialDone(TutorialType::Tutorial_Dungeon) &&
         Resources().GetRealCurrency(UserResourceManager::GetDungeonCurrencyType(dungeon)) < 1 &&
         UserDataManager::GetDungeonAdsCount(dungeon) < 1 && OfferPackage(offer->package);
}

// ---- after recruits ----

void CheckPackage_HeroRecruit_Bell() {
  if (CanShowOffer() && IsHeroTutorialDone() && Resources().GetRealCurrency(CurrencyType::HeroTicket_Silver) < 1 &&
      Resources().GetRealCurrency(CurrencyType::HeroTicket_Gold) < 1)
    OfferIfCooldownOver(Shop_Package_Recruit_01);
}

// If several new heroes come at once, only the package of the hero with the highest number is offered. The packages of
// the others are in the shop.
void CheckPackage_HeroGrowth_NewHero(CharacterType hero) {
  const std::string shopID = fmt::format("zimo_aos_shop_growth_{}", int(hero));
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  if (!package || !UserDataManager::UserHeroData.IsNewHeroCard(hero) ||
      Shop().GetBuyPackageCount(shopID) >= package->TotalBuyCount)
    return;
  PutOnSale(*package);
  if (TutorialManager::CurrentType() != TutorialType::None || TutorialManager::Instance()->TutorialSequnce() ||
      Session::Current().IsLoading)
    return QueueOffer(shopID);
  if (const UIPopup_PackageRecommend* openOffer = UIPopup_PackageRecommend::Instance()) {
    const int openNumber = GetOfferNumber(openOffer->ShopID);
    if (openNumber < 1 || openNumber >= int(hero)) return;
  } else if (!HasExpired(cooldownKey)) {
    return QueueOffer(shopID);
  }
  ShowOffer(shopID);
}

// Shows a queued offer. If a tutorial or a new branch was shown since the player entered the restaurant, the offers
// stay queued until the next time.
void CheckPackage_Queued() {
  if (TutorialManager::Instance()->HasShownNewFeature() || !CanShowOffer() || !IsHeroTutorialDone() ||
      !IsOn<MenuType::Main>() || !HasExpired(cooldownKey))
    return;
  std::string chosen;
  for (const TableShopPackageData& package : Table_Shop::Instance()->ShopPackageData) {
    const std::string& shopID = package.ShopID;
    if (HasExpired(QueuedOfferKey(shopID))) continue;
    UserDataManager::RemoveShopRefillTime(QueuedOfferKey(shopID));
    if (GetRemainingPurchases(shopID) > 0 && GetOfferNumber(shopID) >= GetOfferNumber(chosen)) chosen = shopID;
  }
  if (!chosen.empty()) ShowOffer(chosen);
}

void QueueOpenOffer() {
  if (const UIPopup_PackageRecommend* openOffer = UIPopup_PackageRecommend::Instance()) QueueOffer(openOffer->ShopID);
}
