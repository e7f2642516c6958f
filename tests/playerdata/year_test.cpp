// Simulates a player who plays nearly every day for a year, with the real tables. No reward may be granted twice or get
// lost, and no amount may become negative.
#include <gmock/gmock.h>

#include <set>

#include "engine/base/random.h"
#include "engine/files/assets.h"
#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "tables/dungeon.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "tables/table_data_manager.h"

using testing::IsEmpty;
using testing::SizeIs;
using Manager = UserDataManager;
using enum CurrencyType;

namespace {
// Fixture that plays sessions on the real player data and keeps separate books in `expected`.
// Grants and payments change both sides, and CheckAmounts compares them at the end of a session.
// Play makes the progress that the claiming methods then turn into rewards, while Buy and
// UpgradeRelics spend what earlier sessions have brought. A reward that is granted without an
// entry in the books, or the other way round, shows up as a difference.
class YearTest : public testing::Test {
 protected:
  YearTest() {
    game.tables = TableDataManager::ReadFolder(AssetPath("tables"));
    for (const auto& table : game.tables) table->Initialize();
    Start();
    // The initial amounts are read after Start, because Start loads the config.
    const GameConfigManager& config = *GameConfigManager::Instance();
    expected = {{Gold, config.Initial_Gold}, {Gem, config.Initial_Gem}};
  }

  // This also serves the restarts during the year. It adds the managers to the root of the newly
  // started world and renews `quests`, which would otherwise still point to the manager of the
  // stopped game.
  void Start() {
    game.Start();
    GameConfigManager::Instance()->Load();
    Manager::Instance()->Load();
    Object& root = game.world->Root();
    UserResourceManager& resources = root.Add<UserResourceManager>();
    quests = &root.Add<QuestManager>();
    quests->Load();
    root.Add<RelicManager>().Load();
    quests->ResetChapterAchievement();
    game.LoadComplete();
    resources.LoadComplete();
  }

  // ---- the amounts that the player must have ----

  void GrantAndExpect(const Rewards& rewards) {
    for (const auto& [type, amount] : rewards) expected[type] += amount;
    UserResourceManager::SetRewardReceivedPopup(rewards, "Year", {}, true);
  }
  // The callback writes to a local variable, so this relies on UseCurrency answering before it
  // returns. Without a payment the books stay as they are, and the caller skips the purchase.
  bool Pay(CurrencyType type, const BigInteger& amount) {
    bool isPaid = false;
    playerResources.UseCurrency(type, amount, "Year", [&](bool answer) { isPaid = answer; });
    if (isPaid) expected[type] -= amount;
    return isPaid;
  }
  // Checks that a reward can be claimed only once, and grants it.
  template <class Claim>
  void ClaimOnce(Claim claim, const Rewards& rewards) {
    // A refusal is normal here, because the callers try earlier rewards again: on attendance day 6
    // they also try days 1 to 5. Rewards that are already claimed must be neither granted nor
    // counted.
    if (!claim()) return;
    EXPECT_FALSE(claim());
    GrantAndExpect(rewards);
    ++claims;
  }

  void CheckAmounts() {
    // The game grants the level rewards itself, so the books catch up here. If the player went
    // from level 1 to 3, the rows of levels 2 and 3 add two rewards each. `level` remembers how
    // far this has come, so that no level is booked twice.
    for (; level < Manager::Level(); ++level) {
      const TableLevelRewardData* row = Table_Level::Instance()->GetTableLevelRewardData(level + 1);
      for (const int no : {1, 2}) expected[row->GetRewardType(no, false)] += row->GetRewardAmount(no, false);
    }
    for (const CurrencyType type : {Gold, Gem, Crystal, HeroTicket_Silver, HeroTicket_Gold, HeroTicket_Crystal,
                                    RelicTicket_Silver, RelicTicket_Gold, HeroPiece_Legend})
      ASSERT_EQ(playerResources.GetCurrency(type), expected[type]) << Name(type);
    for (const auto& [type, amount] : playerResources.CurrencyDictionary) ASSERT_GE(amount.Value(), 0) << Name(type);
    for (const auto& [type, shares] : playerResources.DelayedCurrencyDictionary2)
      ASSERT_THAT(shares, IsEmpty()) << Name(type);
  }

  // ---- a day ----

  void Play() {
    for (const auto& [event, count] : {std::pair(UserEventType::GamePlay, 3),
                                       {UserEventType::MonsterKill, 700},
                                       {UserEventType::SellDish, 60},
                                       {UserEventType::HeroSpawn, 60},
                                       {UserEventType::Sweep, 2},
                                       {UserEventType::StageClear, 2}})
      QuestManager::SendUserEventAction(event, count);
    GrantAndExpect({{Gold, 2000 * Manager::Level()}, {Exp, 40 * Manager::Level()}});
    // Counts the cleared stages over chapters of 10 stages. Chapter 2, stage 3 gives 3 + 10 = 13,
    // and the next one is chapter 13 / 10 + 1 = 2, stage 13 % 10 + 1 = 4. This ends at 50, the
    // last stage of chapter 5.
    const int stages = Manager::HighestStageNo() + 10 * (Manager::HighestChapter() - 1);
    if (stages < 50) Manager::AddClearStage(stages / 10 + 1, stages % 10 + 1);
    const CurrencyType dish = CurrencyType(int(Food_Start) + 1000 * random.Int(1, 6) + random.Int(1, 9));
    GrantAndExpect({{dish, 1}});
    Manager::UserRestaurantData.AddOpenFacilityList(FacilityType::Table, random.Int(0, 8), 1);
    Manager::AddDungeonLv(StageType::Dungeon_InfinityTower, 1);
  }

  void ClaimQuests() {
    const Table_Achievement& table = *Table_Achievement::Instance();
    UserAchievementData& achievements = Manager::UserAchievementData;
    for (const QuestType group : {QuestType::Common, QuestType::Chapter})
      for (const int no : table.GetAchievementNoList(group))
        for (const UserEventType type : std::vector(achievements.GetPendingRewardList(group, no))) {
          const auto* row =
              table.GetTableAchievementData(group, no, type, achievements.GetAchievementStep(group, no, type));
          ASSERT_TRUE(row);
          ASSERT_TRUE(achievements.ReceiveAchievementReward(group, no, type, row->Goal)) << Name(type);
          GrantAndExpect(row->RewardDictionary);
          ++claims;
        }

    UserDailyQuestData& daily = Manager::UserDailyQuestData;
    // The quests pay the points that decide which rewards below can be claimed, so they come
    // first. The loop runs over a copy, because claiming may change the list.
    for (const int id : std::vector(daily.QuestClearList))
      ClaimOnce([&] { return daily.AddClaimedDailyQuestPoint(id); },
                {{DailyQuestPoint, Table_Quest::Instance()->GetTableDailyQuestData(id)->RewardCount}});
    EXPECT_FALSE(daily.IsExistPendingReward());
    for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
      if (row.PointCount <= playerResources.GetCurrency(DailyQuestPoint))
        ClaimOnce([&] { return daily.AddReceiveDailyQuestReward(row.PointCount); }, row.GetRewardDictionary());
    EXPECT_FALSE(QuestManager::IsExistDailyQuestPendingReward());

    UserAttendanceData& attendance = Manager::UserAttendanceData;
    for (int day = 1; day <= attendance.AttendanceDay; ++day)
      ClaimOnce([&] { return attendance.AddReceivedDay(day); },
                Table_Quest::Instance()->GetTableDailyAttendance(day)->RewardDictionary);
  }

  void ClaimMails() {
    UserMailData& mails = Manager::UserMailData;
    // The loop needs a copy, because RemoveLocalRewardInfo takes the mails out of the original
    // list.
    for (const MailRewardInfoData& mail : std::vector(mails.LocalRewardInfoList)) {
      EXPECT_TRUE(mails.AddReceivedRewardMail(mail.RewardType, mail.RewardIndex)) << mail.RewardIndex;
      mails.RemoveLocalRewardInfo(mail);
      for (const MailRewardItemInfo& item : mail.RewardList)
        GrantAndExpect({{CurrencyType(item.RewardNo), item.RewardAmount}});
    }
    EXPECT_THAT(mails.LocalRewardInfoList, IsEmpty());
  }

  void Buy() {
    UserShopData& shop = Manager::UserShopData;
    for (int no = 1; no <= 6; ++no) {
      const DailyShopData offer = *shop.GetDailyShopInfo(no);
      EXPECT_GE(offer.RewardValue, 1);
      EXPECT_FALSE(offer.SoldOut) << "the offers are not from the present day";
      const CurrencyType price = Table_Shop::Instance()->GetTableDailyShopData(no, offer.ItemNo)->PriceType;
      if (!Pay(price, offer.PriceValue)) continue;
      EXPECT_TRUE(shop.SoldOutDailyShopItem(no));
      const int amount = offer.RewardValue.Value().ToInt();
      if (offer.SubRewardType == Hero)
        Manager::UserHeroData.AddHeroCard(CharacterType(offer.SubRewardID), amount);
      else if (offer.SubRewardType == Relic)
        Manager::UserRelicData.AddRelicCount(offer.SubRewardID, amount);
      else
        GrantAndExpect({{offer.SubRewardType, offer.RewardValue.Value()}});
    }

    if (!shop.IsSpecialRecruitState) shop.RerollSpecialRecruit();
    EXPECT_THAT(shop.HeroSpecialRecruitDataDictionary, SizeIs(3));
    for (const auto& [no, offer] : shop.HeroSpecialRecruitDataDictionary) {
      // Pay comes last because it takes the ticket: an offer that is already recruited or not
      // available must not cost one.
      if (offer.IsRecruit || !shop.EnableSpecialRecruit() || !Pay(HeroTicket_Crystal, 1)) continue;
      const BigInteger pieces = playerResources.GetCurrency(HeroPiece_Legend);
      shop.SetHeroSpecialRecruitSelected(no, 1, 1);
      // The test doesn't predict how many pieces a recruit brings, so the books take over the
      // measured difference.
      expected[HeroPiece_Legend] += playerResources.GetCurrency(HeroPiece_Legend) - pieces;
      ++recruits;
    }
  }

  void UpgradeRelics() {
    UserRelicData& relics = Manager::UserRelicData;
    const std::vector<int> ids = Table_Relic::Instance()->GetRelicRealKeyList(Tier::Normal);
    relics.AddRelicCount(random.Pick(ids), 2);
    const std::vector<int> keys = relics.UserRelicInfoDictionary.Keys();
    const int best = keys[0];
    relics.SwapDeck(1, random.Int(1, 6), best);
    if (keys.size() < 8) return;
    // With at least 8 relics, the last 4 keys can't include the first one, so the best relic is
    // never its own ingredient.
    const std::vector<int> ingredients(keys.end() - 4, keys.end());
    const UserRelicInfo before = *relics.GetUserRelicInfo(best);
    if (Table_Relic::Instance()->IsRelicMaxLevel(before.Tier, before.Lv) && before.Tier != Tier::Legend) {
      // Evolving uses up two relics. Two more of the same ID are added for it, so the count ends
      // where it was, while an upgrade takes 4 from the stock.
      relics.AddRelicCount(before.ID(), 2);
      const std::vector<int> owned = relics.UserRelicInfoDictionary.Keys();
      EXPECT_TRUE(relics.EvolveRelic(best, {owned.end() - 2, owned.end()}));
      EXPECT_EQ(int(relics.GetUserRelicInfo(best)->Tier), int(before.Tier) + 1);
      EXPECT_THAT(relics.UserRelicInfoDictionary, SizeIs(keys.size()));
    } else {
      EXPECT_TRUE(relics.UpgradeRelic(best, ingredients));
      EXPECT_GT(relics.GetUserRelicInfo(best)->Exp, before.Exp);
      EXPECT_THAT(relics.UserRelicInfoDictionary, SizeIs(keys.size() - 4));
    }
  }

  void PlayTowerAndRift(int week) {
    UserInfinityData& tower = Manager::UserInfinityData;
    // The dungeon level is one above the highest floor with a reward: at level 4, floors 3, 2 and
    // 1 are tried, and ClaimOnce passes over those already claimed.
    for (int floor = Manager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1; floor > 0; --floor)
      ClaimOnce([&] { return tower.ReceiveNormalReward(floor); },
                Table_Dungeon::Instance()->GetTowerRewardData(floor)->GetRewardDictionary(false));
    EXPECT_FALSE(tower.IsExistNormalReward());

    UserRiftData& rift = Manager::UserRiftData;
    if (rift.WeekNo != week) {
      rift.SetTopRiftRank(rift.RiftRank);
      rift.ResetWeekInfo(week);
    }
    rift.AddRiftStone(1);
    rift.CombineAllRiftStone();
    // Two stones become one of the next level, so no level may still hold a pair. A level that has
    // run out of stones must have no entry, because a size of 0 would fail too.
    for (const auto& [stoneLevel, stones] : rift.RiftStoneDataDictionary) EXPECT_THAT(stones, SizeIs(1));
    if (rift.UseRiftStone({1})) rift.SetRiftLevel(rift.RiftLevel + 1);
    rift.SetRiftRankRecordFromServer(random.Int(1, 500), rift.RiftPoint + 100);
  }

  GameFixture game;
  QuestManager* quests;
  // The fixed seed makes each run play the same year, so a failure can be repeated.
  Random random{7};
  UserResourceData& playerResources = Manager::UserResourceData;
  OrderedMap<CurrencyType, BigInteger> expected;
  int level = 1, claims = 0, recruits = 0;
};
}  // namespace

TEST_F(YearTest, RewardsAreNeitherLostNorGrantedTwice) {
  constexpr int day = TimeManager::Day;
  const int first = TimeManager::GetCurrentDay(false);
  int days = 1;  // the start has begun the first day
  // `today` follows the calendar, while `days` counts the days played. Usually the next day
  // follows, but with a chance of 2% the player comes back after 2 to 20 days.
  for (int today = first; today < first + 365; today += random.Chance(0.02f) ? random.Int(2, 20) : 1, ++days) {
    // Sets the local time to between 0:00 and 12:00 of `today`. The hours in the loop add up to 0,
    // 3 and 11, so the last session begins at about 23:00 at the latest and all three stay within
    // one day. The time that the world has already run is subtracted, because the game's clock
    // includes it.
    game.now = today * day + random.Int(0, day / 2) - game.zone - game.world->time.real;
    for (const int hours : {0, 3, 8}) {  // the player plays three times a day
      game.now += hours * TimeManager::Hour;
      game.world->PlayFrame(1.1);
      if (hours == 0) {
        Buy();
        UpgradeRelics();
      }
      Play();
      game.world->PlayFrame(1.1);
      ClaimQuests();
      ClaimMails();
      PlayTowerAndRift(today / 7);
      CheckAmounts();
      // A failed ASSERT only leaves the helper that contains it, so the test has to stop the year
      // itself.
      if (HasFatalFailure()) return;
    }
    ASSERT_EQ(Manager::UserStatData.playDay, days);
    ASSERT_EQ(Manager::UserDailyQuestData.Day, today);
    // The restart shows that the amounts survive saving and loading. If a break skips a day that
    // is divisible by 28, this restart is left out.
    if (today % 28 == 0) {
      game.Stop();
      Start();
      CheckAmounts();
    }
  }
  EXPECT_THAT(game.reports, IsEmpty());
  EXPECT_EQ(Manager::UserAttendanceData.AttendanceDay, Table_Quest::Instance()->MaxAttendanceDay);

  // Checks that the player has really played for a year.
  EXPECT_GT(days, 300);
  // Refused claims and payments pass silently in the helpers, so without these minimums a year
  // without any rewards could pass as well.
  EXPECT_GT(claims, 4000);
  EXPECT_GT(recruits, 300);
  EXPECT_GE(Manager::UserRelicData.UserRelicInfoDictionary.begin()->second.Tier, Tier::Epic);
}
