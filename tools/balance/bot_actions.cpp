/*
 * Lets a simulated player collect and spend what he has, by calling the game's own rules on the
 * shared player data. ClaimRewards takes in mails, quests and passes, BuyOffers goes from free
 * offers to paid ones and ends with recruits and exchanges, and the restaurant functions upgrade
 * facilities and collect gold from tables. Many steps repeat until a rule refuses, so those loops
 * depend on each success using something up.
 */
#include "tools/balance/bot_actions.h"

#include <vector>

#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/rules/reward_track.h"
#include "restaurant/out_game_stage.h"
#include "shop/crystal_jar.h"
#include "shop/daily_shop.h"
#include "shop/exchange.h"
#include "shop/hero_audition.h"
#include "shop/packages.h"
#include "shop/purchases.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "tools/balance/team_upgrades.h"

using Player = UserDataManager;
using enum CurrencyType;

namespace {
double GetAmount(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type).ToDouble(); }
}  // namespace

// ---- rewards ----

void ClaimRewards() {
  // Passes a copy of the list, so that claiming can't change it during the walk.
  Claims::ClaimMails(std::vector(Player::UserMailData.LocalRewardInfoList));
  if (Player::Level() >= GameConfigManager::Instance()->Attendance_OpenLevel)
    for (int day = 1; day <= Player::UserAttendanceData.AttendanceDay; ++day) Claims::ClaimAttendance(day);

  const Table_Achievement& table = *Table_Achievement::Instance();
  // One category can have several rewards in a row, hence the inner loop. It also ends when a
  // claim fails, or it would try the same one forever.
  for (const QuestType group : {QuestType::Common, QuestType::Chapter, QuestType::Stage})
    for (const int groupNo : table.GetAchievementNoList(group))
      for (const UserEventType type : table.GetAchievementCategoryList(group, groupNo))
        while (Claims::CanClaimAchievement(group, groupNo, type) && Claims::ClaimAchievement(group, groupNo, type)) {
        }
  for (int chapter = 1; chapter <= Player::Chapter(); ++chapter)
    if (const auto* rewards = table.GetChapterAchievementReward(chapter))
      for (const auto& [step, row] : *rewards) Claims::ClaimChapterReward(chapter, step);

  // Walks over a copy too, as claiming a quest may alter the list.
  for (const int quest : std::vector(Player::UserDailyQuestData.QuestClearList)) Claims::ClaimDailyQuest(quest);
  for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
    Claims::ClaimDailyChest(row.PointCount);

  // Steps are reached in order, so the first one not reached ends the track. Both rewards of a
  // step are tried.
  for (const RewardTrack* track : {&RewardTrack::OfLevelPass(), &RewardTrack::OfTowerPass()})
    for (int step = track->GetFirstStep(); step <= track->GetLastStep() && track->IsReached(step); ++step)
      for (const int rewardNo : {1, 2}) track->Claim(step, rewardNo);
}

// ---- the shop ----

namespace {
// Relies on BuyProduct calling back before it returns. Without a call, or with a null purchase,
// the flag stays false and the loop ends.
void BuyWhilePossible(const std::string& shopID) {
  for (bool isBought = true; isBought;) {
    isBought = false;
    BuyProduct(shopID, [&](const Purchase* purchase) { isBought = purchase != nullptr; });
  }
}

// Buys what would cost real money in the app store. Here it is free, but some offers have a cooldown.
void BuyInAppOffers() {
  const Table_Shop& shop = *Table_Shop::Instance();
  // Puts the package on sale, as the offer for new players does.
  if (!Player::IsClearTutorial(TutorialType::Package_Starter)) {
    // Marks the step as done, so the refill happens once per player and not on each visit to the
    // shop.
    Player::AddClearTutorial(TutorialType::Package_Starter);
    Player::UserShopData.RefillPackageCount(shop.GetShopID(InAppProduct::Shop_Package_Starter_01));
  }
  for (const TableShopPackageData& package : shop.ShopPackageData)
    if (package.PriceType == InApp && GetRemainingPurchases(package.ShopID) > 0) BuyPackage(package.ShopID);
  // Takes only offers with a cooldown, since nothing here would limit the others.
  for (const TableShopPriceData& offer : shop.ShopPriceData)
    if (offer.PriceType == InApp && offer.Cooltime > 0) BuyProduct(offer.ShopID);
  for (const int step : {halfJarStep, fullJarStep}) BuyCrystalJar(step);
}

// Buys the free offer of the daily shop, and those that help the team: relics, and cards of its heroes.
void BuyDailyOffers() {
  for (int no = 1; no <= 6; ++no) {
    const DailyShopData* offer = Player::UserShopData.GetDailyShopInfo(no);
    const TableDailyShopData* row = offer ? Table_Shop::Instance()->GetTableDailyShopData(no, offer->ItemNo) : nullptr;
    // `row` is null whenever `offer` is, so this check covers both before `offer` is used.
    if (!row || offer->SoldOut) continue;
    const bool isRelic = Function::IsRelicCard(row->RewardType);
    const bool isCardOfTeam =
        offer->SubRewardType == Hero && Player::UserHeroData.IsEquip(CharacterType(offer->SubRewardID));
    const bool canPay = GetAmount(row->PriceType) >= offer->PriceValue.Value().ToDouble();
    // A free offer is taken whatever it contains. Others have to be affordable and useful.
    if (row->PriceType == Free || (canPay && (isRelic || isCardOfTeam))) BuyDailyOffer(no);
  }
}

void RecruitInAudition() {
  if (Player::Level() < GameConfigManager::Instance()->Shop_SpecialRecruit_OpenLevel) return;
  Player::AddClearTutorial(TutorialType::Tutorial_RecruitHero_Special);
  // Recruits one hero at a time, because the price and a free reroll are looked up anew after
  // each. Ends when there is no price, too little to pay it, or a refusal.
  for (;;) {
    if (!Player::UserShopData.IsSpecialRecruitState || IsSpecialRerollFree()) RerollSpecialRecruit();
    const auto price = GetSpecialRecruitPrice(1);
    if (!price || GetAmount(price->type) < price->amount.ToDouble() || !RecruitSpecial(1)) break;
  }
  while (Player::UserShopData.UseSpecialRecruitPityCount({})) {
  }
}

// The number of soul stones of this tier that the next infusions need.
double SoulStonesNeeded(Tier tier) {
  // Adds up one infusion per hero, each priced by the infusion level he has now.
  double neededCount = 0;
  const Table_Character& table = *Table_Character::Instance();
  for (const CharacterType hero : GetHeroesToInfuse())
    if (table.GetCharacterData(hero)->Tier == tier)
      neededCount +=
          table.GetCharacterInfusionData(tier)->GetNeedStoneCount(HeroLevels::GetPlayerHeroLevels(hero).infusion);
  return neededCount;
}

// Exchanges spare soul stones for those of the next tier, and in the end for legendary heroes or their soul stones.
void ExchangeSpareSoulStones() {
  // The order goes up the tiers, so stones gained in one exchange already count as owned in the
  // next.
  const struct {
    int page, no;
    Tier tier;
  } exchanges[] = {{3, 1, Tier::Normal}, {2, 3, Tier::Rare}, {2, 2, Tier::Epic}};
  for (const auto& [page, no, tier] : exchanges) {
    const TableExchangeData& row = *Table_Shop::Instance()->GetTableExchangeData(page, no);
    const double spareCount = GetAmount(row.PriceType) - SoulStonesNeeded(tier);
    // Rounds down to whole exchanges: 130 stones with 40 needed and a price of 25 leave 90 spare,
    // which makes 3. If too few are owned, the count isn't positive and nothing happens.
    if (const int count = int(spareCount / row.PriceValue); count > 0) Exchange(page, no, count);
  }
  constexpr int selectionPage = 2, legendExchangeNo = 1;
  while (GetAffordableExchangeCount(selectionPage, legendExchangeNo) > 0) {
    const auto heroes = GetExchangeHeroesNotFullyAwake(selectionPage, legendExchangeNo);
    // Soul stones come first while the next infusions lack them, and also when no hero is left to
    // choose. Otherwise the first hero of the list is taken.
    const bool needsSoulStones = heroes.empty() || GetAmount(HeroSoulStone_Legend) < SoulStonesNeeded(Tier::Legend);
    // Leaving on a refusal keeps the loop from repeating an exchange that can't succeed.
    if (!Exchange(selectionPage, legendExchangeNo, 1, needsSoulStones ? CharacterType::None : heroes.front())) return;
  }
}
}  // namespace

void BuyOffers() {
  if (Player::Level() < GameConfigManager::Instance()->Shop_OpenLevel) return;
  BuyInAppOffers();
  BuyDailyOffers();
  for (const TableShopPriceData& offer : Table_Shop::Instance()->ShopPriceData)
    if (offer.PriceType == Ad && GetOfferCooldown(offer.ShopID) == 0) BuyProduct(offer.ShopID);

  // The limits keep some gems and crystals for other purchases.
  const std::string& bellPackage = Table_Shop::Instance()->GetShopID(InAppProduct::Shop_Package_Recruit_01);
  // The package has the lower limit and goes first. The next line reads the gems again, so it sees
  // what this purchase has left.
  if (GetAmount(Gem) >= 400 && GetRemainingPurchases(bellPackage) > 0) BuyPackage(bellPackage);
  if (GetAmount(Gem) >= 600) BuyProduct("Bell_Silver_02");
  const std::string& legendPackage = Table_Shop::Instance()->GetShopID(InAppProduct::Shop_Package_LegendPiece_01);
  // As long as the package can still be bought, no crystals go to the other offer, even if there
  // are more than 300.
  if (GetRemainingPurchases(legendPackage) > 0)
    BuyPackage(legendPackage);
  else if (GetAmount(Crystal) >= 300)
    BuyProduct("Bell_Crystal_02");
  // Comes after the purchases above, so anything they brought in can be used here.
  for (const char* productID : {"Hero_Silver_02", "Hero_Gold_02", "Relic_Silver_02", "Relic_Gold_02"})
    BuyWhilePossible(productID);
  RecruitInAudition();
  ExchangeSpareSoulStones();
}

// ---- the restaurant ----

void BuildRestaurant() {
  OutGameStage& restaurant = *OutGameStage::Instance();
  // Upgrades one facility as far as it goes before the next, so those early in the list come
  // first. Negative numbers are skipped.
  for (FacilityObject* facility : restaurant.Facility.FacilityObjects())
    while (facility->facilityNo >= 0 && facility->HasUpgrade()) restaurant.Facility.UpgradeFacility(*facility);
}

void ClaimTips() {
  // Visits open tables only. The gold is kept by table number in the player's data.
  for (const FacilityObject* table : OutGameStage::Instance()->Facility.GetOpenFacilityObject(FacilityType::Table))
    Player::UserRestaurantData.CollectTableGold(table->facilityNo);
}
