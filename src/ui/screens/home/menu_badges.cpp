// Decides which buttons of the menu have a badge, because the player can do something on their pages.
#include <algorithm>

#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/battle_entry.h"
#include "playerdata/rules/hero_upgrade.h"
#include "shop/exchange.h"
#include "shop/purchases.h"
#include "tables/dungeon.h"
#include "tables/talent.h"
#include "ui/screens/home/menu.h"
#include "ui/screens/shop/shop.h"

namespace {
// Whether the player has enough of these tickets for at least one recruit.
bool HasEnoughTickets(CurrencyType ticket) {
  const BigInteger owned = UserDataManager::UserResourceData.GetCurrency(ticket);
  return std::ranges::any_of(Table_Shop::Instance()->ShopPriceData, [&](const TableShopPriceData& offer) {
    return offer.PriceType == ticket && offer.Price <= owned;
  });
}

bool HasCollectionBadge() {
  return UserDataManager::UserHeroData.IsNewHeroCard() || UserDataManager::UserRelicData.IsNewRelic() ||
         CanUpgradeTeam();
}

bool HasDungeonBadge() {
  if (RankDataManager::IsInstance() && RankDataManager::Instance()->currentState.prevWeekNo >= 1) return true;
  const auto canEnter = [](StageType type) {
    if (!Table_Dungeon::Instance()->IsOpenDungeonCondition(type, 1)) return false;
    if (type == StageType::Dungeon_InfinityTower) return CanEnterTower();
    const bool hasStone =
        type != StageType::Dungeon_Rift || !UserDataManager::UserRiftData.RiftStoneDataDictionary.empty();
    return hasStone && CanPayEntry(type);
  };
  return std::ranges::any_of(members<StageType>, canEnter);
}

bool HasTalentBadge() {
  const Table_Talent& table = *Table_Talent::Instance();
  for (const TalentUpgradeType type : members<TalentUpgradeType>) {
    const int level = UserDataManager::GetTalentLv(type);
    const TableTalentData* row = table.GetTalentData(level);
    if (row && level < table.GetTalentMaxLevel() &&
        UserDataManager::UserResourceData.CheckCurrencyBalance(row->CurrencyType, row->Currency))
      return true;
  }
  return false;
}

// Whether the shop has something that costs no money: a recruit if `isRecruit`, otherwise other goods.
bool HasFreeOffer(bool isRecruit) {
  return std::ranges::any_of(Table_Shop::Instance()->ShopPriceData, [isRecruit](const TableShopPriceData& offer) {
    const bool isFree = offer.PriceType == CurrencyType::Ad || offer.PriceType == CurrencyType::Free ||
                        (offer.Cooltime > 0 && offer.PriceValue.empty());
    return isFree && CanBeGranted(offer) && UserResourceManager::CanGrant(offer.RewardType) != isRecruit &&
           GetOfferCooldown(offer.ShopID) == 0;
  });
}
}  // namespace

bool CanExchange() {
  for (const auto& [page, no] : {std::pair(1, 1), {3, 1}, {2, 1}, {2, 2}, {2, 3}})
    if (GetAffordableExchangeCount(page, no) > 0) return true;
  return false;
}

bool HasShopBadge(ShopPage page) {
  UserShopData& shop = UserDataManager::UserShopData;
  if (page == ShopPage::Hero) {
    if (HasFreeOffer(true)) return true;
    for (const CurrencyType ticket : {CurrencyType::HeroTicket_Silver, CurrencyType::HeroTicket_Gold,
                                      CurrencyType::RelicTicket_Silver, CurrencyType::RelicTicket_Gold})
      if (HasEnoughTickets(ticket)) return true;
    const bool hasAudition = UserDataManager::IsClearTutorial(TutorialType::Tutorial_RecruitHero_Special);
    return (hasAudition && (!shop.IsSpecialRecruitState || shop.EnableSpecialRecruit())) || CanExchange();
  }
  if (page == ShopPage::Asset) return HasFreeOffer(false);
  const DailyShopData* dailyOffer = shop.GetDailyShopInfo(1);
  return dailyOffer && !dailyOffer->SoldOut;
}

bool HasMenuBadge(MenuType menuType) {
  switch (menuType) {
    case MenuType::Collection: return HasCollectionBadge();
    case MenuType::Dungeon: return HasDungeonBadge();
    case MenuType::Shop:
      return HasShopBadge(ShopPage::Package) || HasShopBadge(ShopPage::Hero) || HasShopBadge(ShopPage::Asset);
    case MenuType::Talent: return HasTalentBadge();
    case MenuType::Main:
    case MenuType::Rift: break;
  }
  return false;
}
