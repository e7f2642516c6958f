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
#include "restaurant/out_game_stage.h"
#include "shop/audition.h"
#include "shop/daily_shop.h"
#include "shop/exchange.h"
#include "shop/packages.h"
#include "shop/purchases.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"

using Player = UserDataManager;
using enum CurrencyType;

namespace {
double Owned(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type).ToDouble(); }
}  // namespace

// ---- gifts ----

void Claim() {
  Claims::Mails(std::vector(Player::UserMailData.LocalRewardInfoList));
  if (Player::Level() >= GameConfigManager::Instance()->Attendance_OpenLevel)
    for (int day = 1; day <= Player::UserAttendanceData.AttendanceDay; ++day) Claims::Attendance(day);

  const Table_Achievement& table = *Table_Achievement::Instance();
  for (const QuestType group : {QuestType::Common, QuestType::Chapter, QuestType::Stage})
    for (const int no : table.GetAchievementNoList(group))
      for (const UserEventType type : table.GetAchievementCategoryList(group, no))
        while (Claims::CanClaimAchievement(group, no, type) && Claims::Achievement(group, no, type)) {
        }
  for (int chapter = 1; chapter <= Player::Chapter(); ++chapter)
    if (const auto* rewards = table.GetChapterAchievementReward(chapter))
      for (const auto& [step, row] : *rewards) Claims::ChapterReward(chapter, step);

  for (const int quest : std::vector(Player::UserDailyQuestData.QuestClearList)) Claims::DailyQuest(quest);
  for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
    Claims::DailyChest(row.PointCount);
}

// ---- the shop ----

namespace {
void BuyAll(const std::string& shopID) {
  for (bool isBought = true; isBought;) {
    isBought = false;
    BuyProduct(shopID, [&](const Purchase* won) { isBought = won != nullptr; });
  }
}

// The free gift, and what helps the team: relics, and cards of heroes.
void BuyDailyOffers() {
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
  for (;;) {
    if (!Player::UserShopData.IsSpecialRecruitState || IsSpecialRerollFree()) RerollSpecialRecruit();
    const auto price = GetSpecialRecruitPrice(1);
    if (!price || Owned(price->type) < price->amount.ToDouble() || !RecruitSpecial(1)) return;
  }
}
}  // namespace

void Shop() {
  if (Player::Level() < GameConfigManager::Instance()->Shop_OpenLevel) return;
  BuyDailyOffers();
  for (const TableShopPriceData& offer : Table_Shop::Instance()->ShopPriceData)
    if (offer.PriceType == Ad && SecondsUntilOffer(offer.ShopID) == 0) BuyProduct(offer.ShopID);
  const std::string& bells = Table_Shop::Instance()->GetShopID(InAppProduct::Shop_Package_Recruit_01);
  if (Owned(Gem) >= 400 && CountPackageLeft(bells) > 0) BuyPackage(bells);
  if (Owned(Gem) >= 600) BuyProduct("Bell_Silver_02");
  if (Owned(Crystal) >= 300) BuyProduct("Bell_Crystal_02");
  for (const char* tickets : {"Hero_Silver_02", "Hero_Gold_02", "Relic_Silver_02", "Relic_Gold_02"}) BuyAll(tickets);
  Audition();
  constexpr int page = 2, legend = 1;  // pieces of legends become one
  if (const auto legends = GetExchangeHeroes(page, legend); !legends.empty() && CountExchanges(page, legend) > 0)
    Exchange(page, legend, 1, legends.front());
}

// ---- the diner ----

void BuildDiner() {
  OutGameStage& diner = *OutGameStage::Instance();
  for (FacilityObject* facility : diner.Facility.FacilityObjects())
    while (facility->facilityNo >= 0 && facility->HasUpgrade()) diner.Facility.UpgradeFacility(*facility);
}

void TakeTips() {
  for (const FacilityObject* table : OutGameStage::Instance()->Facility.GetOpenFacilityObject(FacilityType::Table))
    Player::UserRestaurantData.CollectTableGold(table->facilityNo);
}
