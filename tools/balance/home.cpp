/*
 * Plays a player's time between battles: it collects what is due, spends what is owned, and builds
 * up the diner. Everything works on the global player data and the global diner, so both must
 * belong to the right player before a call. Hardly anything is remembered here; the functions try
 * each reward or offer and go by what the game's own rules answer. Loops that buy or claim
 * repeatedly end when a call is refused or nothing is left to do.
 */
#include "tools/balance/home.h"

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
#include "shop/audition.h"
#include "shop/crystal_jar.h"
#include "shop/daily_shop.h"
#include "shop/exchange.h"
#include "shop/packages.h"
#include "shop/purchases.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "tools/balance/team.h"

using Player = UserDataManager;
using enum CurrencyType;

namespace {
double Owned(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type).ToDouble(); }
}  // namespace

// ---- gifts ----

void Claim() {
  // Hands over a copy, so that the list itself may change while its mails are claimed.
  Claims::Mails(std::vector(Player::UserMailData.LocalRewardInfoList));
  // Goes through all days from the first at each call, since no note is kept here of those already
  // claimed.
  if (Player::Level() >= GameConfigManager::Instance()->Attendance_OpenLevel)
    for (int day = 1; day <= Player::UserAttendanceData.AttendanceDay; ++day) Claims::Attendance(day);

  const Table_Achievement& table = *Table_Achievement::Instance();
  // One achievement can be claimed several times in a row, hence the inner loop. It also stops
  // when the claim itself fails; otherwise a claim that is allowed but doesn't go through would
  // repeat forever.
  for (const QuestType group : {QuestType::Common, QuestType::Chapter, QuestType::Stage})
    for (const int no : table.GetAchievementNoList(group))
      for (const UserEventType type : table.GetAchievementCategoryList(group, no))
        while (Claims::CanClaimAchievement(group, no, type) && Claims::Achievement(group, no, type)) {
        }
  for (int chapter = 1; chapter <= Player::Chapter(); ++chapter)
    if (const auto* rewards = table.GetChapterAchievementReward(chapter))
      for (const auto& [step, row] : *rewards) Claims::ChapterReward(chapter, step);

  // Walks a copy again, as claiming may change the list of cleared quests.
  for (const int quest : std::vector(Player::UserDailyQuestData.QuestClearList)) Claims::DailyQuest(quest);
  for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
    Claims::DailyChest(row.PointCount);

  // Stops at the first step that isn't reached, so it relies on steps being reached in order. Each
  // step has two rewards, 1 and 2, and both are tried.
  for (const RewardTrack* track : {&RewardTrack::Level(), &RewardTrack::Tower()})
    for (int step = track->First(); step <= track->Last() && track->IsReached(step); ++step)
      for (const int no : {1, 2}) track->Claim(step, no);
}

// ---- the shop ----

namespace {
// The flag is cleared before each try, so a purchase that never reports back ends the loop too.
// The callback must run before BuyProduct returns, because the flag is tested right after it.
void BuyAll(const std::string& shopID) {
  for (bool isBought = true; isBought;) {
    isBought = false;
    BuyProduct(shopID, [&](const Purchase* won) { isBought = won != nullptr; });
  }
}

// What a phone's store would sell costs nothing here: bundles, passes, crystals, and the jar that fills in battle.
void TakeWhatIsFree() {
  const Table_Shop& shop = *Table_Shop::Instance();
  // Runs once for a player: the tutorial mark is set here and keeps later visits from refilling
  // the starter package.
  if (!Player::IsClearTutorial(TutorialType::Package_Starter)) {  // the offer that puts it on sale
    Player::AddClearTutorial(TutorialType::Package_Starter);
    Player::UserShopData.RefillPackageCount(shop.GetShopID(InAppProduct::Shop_Package_Starter_01));
  }
  for (const TableShopPackageData& bundle : shop.ShopPackageData)
    if (bundle.PriceType == InApp && GetRemainingPurchases(bundle.ShopID) > 0) BuyPackage(bundle.ShopID);
  // Only offers with a cooldown are taken, one of each per visit.
  for (const TableShopPriceData& offer : shop.ShopPriceData)
    if (offer.PriceType == InApp && offer.Cooltime > 0) BuyProduct(offer.ShopID);
  for (int step = 1; step <= CrystalJarSteps; ++step) BuyCrystalJar(step);
}

// The free gift, and what helps the team: relics, and cards of heroes.
void BuyDailyOffers() {
  // A place without an offer, without its row in the table or already sold out is passed over. The
  // purse is read anew at each place, so an earlier purchase can make a later one too dear. Cards
  // count only for heroes who are in the team, and free offers skip the check of the price.
  for (int no = 1; no <= 6; ++no) {
    const DailyShopData* offer = Player::UserShopData.GetDailyShopInfo(no);
    const TableDailyShopData* row = offer ? Table_Shop::Instance()->GetTableDailyShopData(no, offer->ItemNo) : nullptr;
    if (!row || offer->SoldOut) continue;
    const bool isRelic = Function::IsRelicCard(row->RewardType);
    const bool isCard = offer->SubRewardType == Hero && Player::UserHeroData.IsEquip(CharacterType(offer->SubRewardID));
    const bool isAffordable = Owned(row->PriceType) >= offer->PriceValue.Value().ToDouble();
    if (row->PriceType == Free || (isAffordable && (isRelic || isCard))) BuyDailyOffer(no);
  }
}

void Audition() {
  if (Player::Level() < GameConfigManager::Instance()->Shop_SpecialRecruit_OpenLevel) return;
  // Recruits one at a time, because price and purse change with each. It ends when there is no
  // price, too little money, or a refusal.
  for (;;) {
    if (!Player::UserShopData.IsSpecialRecruitState || IsSpecialRerollFree()) RerollSpecialRecruit();
    const auto price = GetSpecialRecruitPrice(1);
    if (!price || Owned(price->type) < price->amount.ToDouble() || !RecruitSpecial(1)) break;
  }
  // The call in the condition does the work, and is repeated until it declines.
  while (Player::UserShopData.UseSpecialRecruitPityCount({})) {
  }
}

// What the next infusions ask for.
double SoulStonesNeeded(Tier tier) {
  // Adds up only the next infusion of each hero on the list: two heroes of the tier who ask for 20
  // and 30 stones make 50.
  double wished = 0;
  const Table_Character& table = *Table_Character::Instance();
  for (const CharacterType hero : WhomToInfuse())
    if (table.GetCharacterData(hero)->Tier == tier)
      wished += table.GetCharacterInfusionData(tier)->GetNeedStoneCount(HeroLevels::Of(hero).infusion);
  return wished;
}

// The spirits that nobody needs become better ones, and in the end legends, or theirs.
void TradeUp() {
  // Each row names an exchange and the tier whose stones must be kept back for it. The tiers go
  // upwards and the purse is read anew each time, so a later trade can use what an earlier one
  // brought in.
  const struct {
    int page, no;
    Tier tier;
  } trades[] = {{3, 1, Tier::Normal}, {2, 3, Tier::Rare}, {2, 2, Tier::Epic}};
  for (const auto& [page, no, tier] : trades) {
    const TableExchangeData& row = *Table_Shop::Instance()->GetTableExchangeData(page, no);
    // With 130 owned, 40 needed and a price of 20, the spare 90 pays for 4 trades. If more is
    // needed than owned, the count isn't positive and nothing is traded.
    const double spare = Owned(row.PriceType) - SoulStonesNeeded(tier);
    if (const int count = int(spare / row.PriceValue); count > 0) Exchange(page, no, count);
  }
  constexpr int page = 2, legend = 1;
  // Decides anew before each exchange: stones as long as the next infusions lack some or no hero
  // is on offer, else the first hero offered. A refusal leaves the function, since the count might
  // not fall and the loop wouldn't end.
  while (CountExchanges(page, legend) > 0) {
    const auto legends = GetExchangeHeroes(page, legend);
    const bool isForSpirits = legends.empty() || Owned(HeroSoulStone_Legend) < SoulStonesNeeded(Tier::Legend);
    if (!Exchange(page, legend, 1, isForSpirits ? CharacterType::None : legends.front())) return;
  }
}
}  // namespace

// The order matters: what costs nothing comes first, so that its yield can pay for the rest, and
// TradeUp comes last, when the draws no longer change which stones are spare.
void Shop() {
  if (Player::Level() < GameConfigManager::Instance()->Shop_OpenLevel) return;
  TakeWhatIsFree();
  BuyDailyOffers();
  for (const TableShopPriceData& offer : Table_Shop::Instance()->ShopPriceData)
    if (offer.PriceType == Ad && GetOfferCooldown(offer.ShopID) == 0) BuyProduct(offer.ShopID);
  const std::string& bells = Table_Shop::Instance()->GetShopID(InAppProduct::Shop_Package_Recruit_01);
  // Both checks read the gems as they are at that moment, so what the package costs counts against
  // the 600.
  if (Owned(Gem) >= 400 && GetRemainingPurchases(bells) > 0) BuyPackage(bells);
  if (Owned(Gem) >= 600) BuyProduct("Bell_Silver_02");
  const std::string& legends = Table_Shop::Instance()->GetShopID(InAppProduct::Shop_Package_LegendPiece_01);
  // Crystals go into bells only once no package is left to buy, so the bells don't eat up what the
  // package needs.
  if (GetRemainingPurchases(legends) > 0)
    BuyPackage(legends);
  else if (Owned(Crystal) >= 300)
    BuyProduct("Bell_Crystal_02");
  for (const char* tickets : {"Hero_Silver_02", "Hero_Gold_02", "Relic_Silver_02", "Relic_Gold_02"}) BuyAll(tickets);
  Audition();
  TradeUp();
}

// ---- the diner ----

void BuildDiner() {
  OutGameStage& diner = *OutGameStage::Instance();
  // Each facility is raised as far as it goes before the next gets its turn, so early ones have
  // the first claim on the money. The loop ends when HasUpgrade says no; those with a negative
  // number are left alone.
  for (FacilityObject* facility : diner.Facility.FacilityObjects())
    while (facility->facilityNo >= 0 && facility->HasUpgrade()) diner.Facility.UpgradeFacility(*facility);
}

void ClaimTips() {
  for (const FacilityObject* table : OutGameStage::Instance()->Facility.GetOpenFacilityObject(FacilityType::Table))
    Player::UserRestaurantData.CollectTableGold(table->facilityNo);
}
