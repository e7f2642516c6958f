// Decides which buttons of the menu have a badge. A badge means that the player can do something on the button's page.
#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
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
bool CanBuyAnyOfferWith(CurrencyType ticket) {
  const BigInteger owned = UserDataManager::UserResourceData.GetCurrency(ticket);
  // Owning exactly the price is enough: 10 tickets pay for an offer that costs 10. One affordable
  // offer ends the search.
  return std::ranges::any_of(Table_Shop::Instance()->ShopPriceData, [&](const TableShopPriceData& offer) {
    return offer.PriceType == ticket && offer.Price <= owned;
  });
}

bool HasCollectionBadge() {
  return UserDataManager::UserHeroData.IsNewHeroCard() || UserDataManager::UserRelicData.IsNewRelic() ||
         HasAffordableTeamUpgrade();
}

bool HasDungeonBadge() {
  const bool canClaimRiftResult =
      RankDataManager::IsInstance() && RankDataManager::Instance()->currentState.prevWeekNo >= 1;
  // A rift result from an earlier week gives a badge by itself, even if the player can't enter any
  // dungeon now. A prevWeekNo of 0 means that there is none to claim.
  if (canClaimRiftResult) return true;
  const auto canEnter = [](StageType type) {
    constexpr int firstLevel = 1;
    // Checks the first level only, since a dungeon can be entered once that level is open.
    if (!Table_Dungeon::Instance()->IsOpenDungeonCondition(type, firstLevel)) return false;
    // The tower has its own entry rule, so the checks for stones and entry costs below don't apply
    // to it.
    if (type == StageType::Dungeon_InfinityTower) return CanEnterTower();
    // Only the rift needs a stone. For the other types this is true at once, and the entry cost
    // alone decides.
    const bool hasStone =
        type != StageType::Dungeon_Rift || !UserDataManager::UserRiftData.RiftStoneDataDictionary.empty();
    return hasStone && CanPayDungeonEntry(type);
  };
  return std::ranges::any_of(enumValues<StageType>, canEnter);
}

bool CanUpgradeAnyTalent() {
  const Table_Talent& talentTable = *Table_Talent::Instance();
  for (const TalentUpgradeType type : enumValues<TalentUpgradeType>) {
    const int level = UserDataManager::GetTalentLv(type);
    // The row of the current level holds the price of the next upgrade. A talent without a row, or
    // at the maximum level, is passed over, and each talent is checked against its own currency.
    const TableTalentData* talentData = talentTable.GetTalentData(level);
    if (talentData && level < talentTable.GetTalentMaxLevel() &&
        UserDataManager::UserResourceData.CheckCurrencyBalance(talentData->CurrencyType, talentData->Currency))
      return true;
  }
  return false;
}

// Returns whether the shop has a free offer now. If `isRecruit` is true, checks the offers that recruit heroes or
// relics. If it is false, checks the other offers.
bool HasFreeOffer(bool isRecruit) {
  return std::ranges::any_of(Table_Shop::Instance()->ShopPriceData, [isRecruit](const TableShopPriceData& offer) {
    // An offer paid by watching an ad counts as free. So does one without a price value if it has
    // a cooldown: a Cooltime of 60 qualifies, a Cooltime of 0 doesn't.
    const bool isFree = offer.PriceType == CurrencyType::Ad || offer.PriceType == CurrencyType::Free ||
                        (offer.Cooltime > 0 && offer.PriceValue.empty());
    // A recruit gives a random reward.
    const bool isRecruitOffer = !Function::IsGrantableCurrency(offer.RewardType);
    // A free offer that is still cooling down, or that can't be delivered, gives no badge.
    const bool isAvailable = CanDeliverProduct(offer) && GetOfferCooldown(offer.ShopID) == 0;
    return isFree && isAvailable && isRecruitOffer == isRecruit;
  });
}
}  // namespace

bool CanAffordAnyExchange() {
  // Each pair is a page and the number of an exchange on it. An exchange that isn't listed here
  // has no influence on the badge.
  for (const auto& [page, exchangeNo] : {std::pair(1, 1), {3, 1}, {2, 1}, {2, 2}, {2, 3}})
    if (GetAffordableExchangeCount(page, exchangeNo) > 0) return true;
  return false;
}

bool HasShopBadge(ShopPage page) {
  UserShopData& shop = UserDataManager::UserShopData;
  constexpr bool recruits = true, otherOffers = false;
  if (page == ShopPage::Hero) {
    if (HasFreeOffer(recruits)) return true;
    for (const CurrencyType ticket : {CurrencyType::HeroTicket_Silver, CurrencyType::HeroTicket_Gold,
                                      CurrencyType::RelicTicket_Silver, CurrencyType::RelicTicket_Gold})
      if (CanBuyAnyOfferWith(ticket)) return true;
    const bool isAuditionUnlocked = UserDataManager::IsClearTutorial(TutorialType::Tutorial_RecruitHero_Special);
    const bool hasAuditionHeroes = shop.IsSpecialRecruitState;
    // Once the audition is unlocked, it gives a badge in two cases: no heroes have been drawn up
    // for it yet, or they have and EnableSpecialRecruit allows a recruit. Before the unlock,
    // neither case counts.
    const bool canRecruitInAudition = isAuditionUnlocked && (!hasAuditionHeroes || shop.EnableSpecialRecruit());
    return canRecruitInAudition || CanAffordAnyExchange();
  }
  if (page == ShopPage::Asset) return HasFreeOffer(otherOffers);
  // Pages other than Hero and Asset end up here. Their badge stays until the first daily offer is
  // sold out, and a missing offer gives no badge.
  constexpr int freeOfferNo = 1;
  const DailyShopData* freeOffer = shop.GetDailyShopInfo(freeOfferNo);
  return freeOffer && !freeOffer->SoldOut;
}

bool HasMenuBadge(MenuType menuType) {
  switch (menuType) {
    case MenuType::Collection: return HasCollectionBadge();
    case MenuType::Dungeon: return HasDungeonBadge();
    case MenuType::Shop:
      // The menu button sums up three pages of the shop, and the first one with a badge settles
      // it.
      return HasShopBadge(ShopPage::Package) || HasShopBadge(ShopPage::Hero) || HasShopBadge(ShopPage::Asset);
    case MenuType::Talent: return CanUpgradeAnyTalent();
    case MenuType::Main:
    case MenuType::Rift: break;
  }
  return false;
}
