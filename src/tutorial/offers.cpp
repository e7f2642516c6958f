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
  TutorialType afterFirstBattle;  // marks that it was made
};
constexpr DungeonOffer dungeonOffers[] = {
    {StageType::Dungeon_Stone, Shop_Package_Dungoen_Stone_01, TutorialType::Package_DungeonOpen_Stone},
    {StageType::Dungeon_Ingredient, Shop_Package_Dungeon_Ingredient_01, TutorialType::Package_DungeonOpen_Ingredient},
    {StageType::Dungeon_Gold, Shop_Package_Dungeon_Gold_01, TutorialType::Package_DungeonOpen_Gold},
    {StageType::Dungeon_Rift, Shop_Package_Dungeon_Rift_01, TutorialType::None},
};

UserShopData& Shop() { return UserDataManager::UserShopData; }
UserResourceData& Owned() { return UserDataManager::UserResourceData; }
const std::string& IdOf(InAppProduct package) { return Table_Shop::Instance()->GetShopID(package); }
int Now() { return TimeManager::GetCurrentTime(true); }

// ---- whether it is the moment ----

bool IsQuiet() {
  return TutorialManager::CurrentType() == TutorialType::None && !UIPopup_PackageRecommend::GetActive();
}
// Players of old times had a lesson of their own about training.
bool KnowsHeroes() {
  return IsTutorialDone(TutorialType::Tutorial_HeroEquip) || IsTutorialDone(TutorialType::Tutorial_UpgradeHero);
}
bool MayGreet() { return IsQuiet() && KnowsHeroes() && Session::Current().PrevGameStep == GameStep::None; }
bool ComesFrom(StageType battle) {
  return IsQuiet() && KnowsHeroes() && Session::Current().PrevGameStep == GameStep::InGame &&
         Session::Current().LastStageType == battle;
}

// ---- what is done then ----

void PutOnSale(const TableShopPackageData& package) {
  if (package.Period > 0) UserDataManager::SetShopRefillTime(package.ShopID, Now() + package.Period);
  Shop().RefillPackageCount(package.ShopID);
}
void PutOnSale(InAppProduct package) { Shop().RefillPackageCount(IdOf(package)); }

// Kept like the pauses of the shop, so that a new start doesn't forget them.
const std::string rest = "Offer";
constexpr int offerCooldown = 15 * 60;
std::string SeenToday(const std::string& shopID) { return "Offer " + shopID; }
bool IsOver(const std::string& pause) { return UserDataManager::GetShopRefillTime(pause) <= Now(); }

void Show(const std::string& shopID) {
  UserDataManager::SetShopRefillTime(rest, Now() + offerCooldown);
  UserDataManager::SetShopRefillDays(SeenToday(shopID), 1);
  UIPopup_PackageRecommend::Open(shopID);
}

// One that is on sale for a while and had no quiet moment waits for it, as long as the sale.
std::string QueuedOfferKey(const std::string& shopID) { return std::string(queuedOfferPrefix) + shopID; }
void QueueOffer(const std::string& shopID) {
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  if (package && package->Period > 0)
    UserDataManager::SetShopRefillTime(QueuedOfferKey(shopID), UserDataManager::GetShopRefillTime(shopID));
}
int NumberOf(const std::string& shopID) { return std::atoi(shopID.c_str() + shopID.rfind('_') + 1); }

// Both answer whether it is open; it isn't if there is none left.
bool Help(InAppProduct package) {
  if (GetRemainingPurchases(IdOf(package)) > 0) Show(IdOf(package));
  return UIPopup_PackageRecommend::GetActive();
}
bool IsFree(InAppProduct package) {
  const TableShopPackageData* row = Table_Shop::Instance()->GetTableShopPackageData(IdOf(package));
  return row && row->PriceType == CurrencyType::Free;
}
bool IsCooldownOver(InAppProduct package) { return IsOver(rest) || IsFree(package); }
bool Recommend(InAppProduct package) {
  return IsCooldownOver(package) && IsOver(SeenToday(IdOf(package))) && Help(package);
}

void RecommendAfterFirstBattle(StageType dungeon) {
  const DungeonOffer& offer = *std::ranges::find(dungeonOffers, dungeon, &DungeonOffer::dungeon);
  if (!ComesFrom(dungeon) || IsTutorialDone(offer.afterFirstBattle)) return;
  if (!IsCooldownOver(offer.package)) return;  // after his next battle there
  UserDataManager::AddClearTutorial(offer.afterFirstBattle);
  PutOnSale(offer.package);
  Recommend(offer.package);
}
}  // namespace

// ---- after a start ----

void CheckPackage_Starter() {
  if (!IsQuiet() || !KnowsHeroes()) return;
  if (!IsTutorialDone(TutorialType::Package_Starter)) {
    UserDataManager::AddClearTutorial(TutorialType::Package_Starter);
    PutOnSale(Shop_Package_Starter_01);
    if (!Owned().IsObtainCurrency(CurrencyType::RemoveAds)) PutOnSale(Shop_Package_RemoveAds_01);
  }
  if (MayGreet()) Recommend(Shop_Package_Starter_01);
}

void CheckPackage_Growth() {
  if (!MayGreet() || GetRemainingPurchases(IdOf(Shop_Package_Starter_01)) > 0) return;
  Recommend(GetRemainingPurchases(IdOf(Shop_Package_Growth_01)) > 0 ? Shop_Package_Growth_01 : Shop_Package_Growth_02);
}

void CheckPackage_RemoveAds() {
  const TableShopPackageData* package =
      Table_Shop::Instance()->GetTableShopPackageData(IdOf(Shop_Package_RemoveAds_01));
  const int adverts = package ? std::atoi(package->Condition.c_str()) : 0;
  if (MayGreet() && Shop().ViewAdsCount >= (adverts > 0 ? adverts : 10) && Recommend(Shop_Package_RemoveAds_01))
    Shop().ClearAdsCount();
}

// ---- after a battle ----

// Not the same one twice in a row, and the one that wasn't seen for longest comes first.
void CheckPackage_HeroGrowth() {
  const Session& session = Session::Current();
  if (!ComesFrom(StageType::Normal) || session.IsLastClearStage ||
      session.LastStageTime <= GameConfigManager::Instance()->HeroGrowthPackageShowCondition)
    return;
  const int level = Function::GetStageLevel(session.LastChapterNo, session.LastStageNo);
  std::vector<InAppProduct> fitting;
  for (const TableShopPackageData& package : Table_Shop::Instance()->ShopPackageData) {
    const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(package.ShopID);
    const bool isUsedUp =
        package.TotalBuyCount > 0 && Shop().GetBuyPackageCount(package.ShopID) >= package.TotalBuyCount;
    if (package.CheckCondition(product, level) && !isUsedUp &&
        UserDataManager::GetShopRefillTime(package.ShopID) < Now() && product != Shop().GetLastHeroGrowthShow())
      fitting.push_back(product);
  }
  if (fitting.empty()) return;
  std::ranges::sort(fitting);
  const InAppProduct chosen = Shop().GetCurrentShowHeroGrowthPackage(fitting);
  if (!IsCooldownOver(chosen)) return;  // after the next lost battle
  PutOnSale(*Table_Shop::Instance()->GetTableShopPackageData(IdOf(chosen)));
  Shop().AddHeroGrowthPackage(chosen);
  Recommend(chosen);
}

void CheckPackage_DungeonPackage_Stone() { RecommendAfterFirstBattle(StageType::Dungeon_Stone); }
void CheckPackage_DungeonPackage_Ingredient() { RecommendAfterFirstBattle(StageType::Dungeon_Ingredient); }
void CheckPackage_DungeonPackage_Gold() { RecommendAfterFirstBattle(StageType::Dungeon_Gold); }

// ---- when something is missing ----

// The large one, if the shop shows it by now.
void CheckPackage_Stone() {
  if (!IsQuiet() || !IsTutorialDone(TutorialType::Tutorial_Dungeon)) return;
  const UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance();
  UIItem_Shop_Package* large = shop ? shop->GetPackageList(IdOf(Shop_Package_Stone_02)) : nullptr;
  if (large) large->Refresh();
  if (!large || !large->Owner().IsActive() || !Help(Shop_Package_Stone_02)) Help(Shop_Package_Stone_01);
}

bool CheckPackage_DungeonPackage_Ticket(StageType dungeon) {
  const auto offer = std::ranges::find(dungeonOffers, dungeon, &DungeonOffer::dungeon);
  return offer != std::end(dungeonOffers) && IsQuiet() && IsTutorialDone(TutorialType::Tutorial_Dungeon) &&
         Owned().GetRealCurrency(UserResourceManager::GetDungeonCurrencyType(dungeon)) < 1 &&
         UserDataManager::GetDungeonAdsCount(dungeon) < 1 && Help(offer->package);
}

// ---- after recruits ----

void CheckPackage_HeroRecruit_Bell() {
  if (IsQuiet() && KnowsHeroes() && Owned().GetRealCurrency(CurrencyType::HeroTicket_Silver) < 1 &&
      Owned().GetRealCurrency(CurrencyType::HeroTicket_Gold) < 1)
    Recommend(Shop_Package_Recruit_01);
}

// Of several who came at once, the one of the highest number is shown; the others' packages are in the shop.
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
  if (const UIPopup_PackageRecommend* open = UIPopup_PackageRecommend::Instance()) {
    const int other = NumberOf(open->ShopID);
    if (other < 1 || other >= int(hero)) return;
  } else if (!IsOver(rest)) {
    return QueueOffer(shopID);
  }
  Show(shopID);
}

// Whom the guide has just shown something wants to look at that: they wait for his next visit.
void CheckPackage_Queued() {
  if (TutorialManager::Instance()->HasBroughtNews() || !IsQuiet() || !KnowsHeroes() || !IsOn<MenuType::Main>() ||
      !IsOver(rest))
    return;
  std::string chosen;
  for (const TableShopPackageData& package : Table_Shop::Instance()->ShopPackageData) {
    const std::string& shopID = package.ShopID;
    if (IsOver(QueuedOfferKey(shopID))) continue;
    UserDataManager::RemoveShopRefillTime(QueuedOfferKey(shopID));
    if (GetRemainingPurchases(shopID) > 0 && NumberOf(shopID) >= NumberOf(chosen)) chosen = shopID;
  }
  if (!chosen.empty()) Show(chosen);
}

void QueueOpenOffer() {
  if (const UIPopup_PackageRecommend* open = UIPopup_PackageRecommend::Instance()) QueueOffer(open->ShopID);
}
