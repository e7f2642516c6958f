// Functions that check, take a price and grant something in one call: battle entries, sweeps, and changes of the
// featured stone and of the player's name.
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "playerdata/rules/player_profile.h"
#include "playerdata/rules/stage_rewards.h"
#include "tables/dungeon.h"

using testing::Contains;
using testing::StartsWith;
using enum CurrencyType;
using enum StageType;
using Player = UserDataManager;

namespace {
// The fixture's progress is just far enough for the cases below. Stage 1-1 is cleared with an
// undamaged wall, so it can be swept. Gold dungeon level 2 means that level 1 is beaten and level
// 2 comes next. There is one rift stone, of level 4.
struct PaymentTest : testing::Test {
  PaymentTest() {
    game.FillTable<Table_Dungeon>(R"({
      "DungeonData_Gold": [{"Level": 1, "RewardType01": "Gold", "RewardCount01": "100"}, {"Level": 2}, {"Level": 3}],
      "DungeonData_Rift": [{"Level": 1}], "DungeonData_InfinityTower": [{"Level": 1}, {"Level": 2}]})");
    game.Start();
    Player::AddClearStage(1, 1);
    Player::UserAchievementData.AddAchievementCount(QuestType::Stage, 1, UserEventType::RemainHP100, 100);
    Player::SetDungeonLv(Dungeon_Gold, 2);
    Player::UserRiftData.AddRiftStone(4);
    for (const CurrencyType type : {Energy, EnergyMax, Crystal, Gold, Gem}) SetAmount(type, 0);
  }
  static void SetAmount(CurrencyType type, int amount) {
    Player::UserResourceData.CurrencyDictionary[type] = BigInteger(amount);
  }
  static int GetAmount(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type).ToInt(); }
  // While adverts are left, one of them can stand in for a missing ticket. They must be gone
  // before a missing ticket leads to a refusal.
  static void UseUpAdverts() {
    for (const StageType dungeon : {Dungeon_Gold, Dungeon_Rift})
      while (Player::GetDungeonAdsCount(dungeon) > 0) Player::UseDungeonAdsCount(dungeon);
  }
  GameFixture game;
};

TEST_F(PaymentTest, EntriesTakeTheirWholePriceOnce) {
  UseUpAdverts();
  // Each row holds an entry, the currency it should choose and the price. The bool marks a sweep,
  // which needs a beaten level: gold level 1 is swept, level 2 is fought. The tower appears twice,
  // because it takes 8 energy by default, or one ticket if the entry names that currency.
  const std::tuple<BattleEntry, CurrencyType, int> cases[] = {
      {{{.stageNo = 2}}, Energy, 20},
      {{{.stageNo = 1}, true}, Energy, 20},
      {{{Dungeon_Gold, 902, 2}}, DungeonTicket_Gold, 1},
      {{{Dungeon_Gold, 902, 1}, true}, DungeonTicket_Gold, 1},
      {{{Dungeon_InfinityTower, 960, 1}}, Energy, 8},
      {{{Dungeon_InfinityTower, 960, 1}, false, DungeonTicket_InfinityTower}, DungeonTicket_InfinityTower, 1},
      {{{Dungeon_Rift, 950, 4}}, DungeonTicket_Rift, 1}};
  for (const auto& [entry, price, amount] : cases) {
    SCOPED_TRACE(Name(entry.setup.stageType) + " for " + Name(price));
    EXPECT_EQ(entry.currency, price);
    SetAmount(price, amount - 1);
    game.callbackRecorder.calls.clear();
    EXPECT_FALSE(entry.PayEntryFee());
    EXPECT_EQ(GetAmount(price), amount - 1);
    EXPECT_THAT(game.callbackRecorder.calls, Contains(StartsWith("OpenPopup(UIPopup_Purchase")));
    SetAmount(price, amount);
    // The tower's ticket row begins with 0 energy, left by the row before it, so here the ticket
    // alone must count as enough.
    EXPECT_TRUE(CanPayDungeonEntry(entry.setup.stageType));
    EXPECT_TRUE(entry.PayEntryFee());
    EXPECT_EQ(GetAmount(price), 0);
    EXPECT_FALSE(entry.PayEntryFee());
  }
  EXPECT_EQ(Player::UserRiftData.GetRiftStoneCount(4), 0);
}

TEST_F(PaymentTest, LockedEntriesTakeNothing) {
  for (const CurrencyType type : {Energy, DungeonTicket_Gold, DungeonTicket_Rift}) SetAmount(type, 100);
  // These entries lie one step beyond the fixture's progress, for example gold level 3 while level
  // 2 is next, or a sweep of level 2 while just level 1 is beaten. With 100 of each currency, a
  // refusal can't come from the price.
  for (const BattleEntry& entry :
       std::vector<BattleEntry>{{{.stageNo = 3}},
                                {{.stageNo = 2}, true},  // wasn't cleared with an undamaged wall
                                {{Dungeon_Gold, 902, 3}},
                                {{Dungeon_Gold, 902, 2}, true},
                                {{Dungeon_InfinityTower, 960, 2}},
                                {{Dungeon_Rift, 950, 3}}})  // the player has no stone of this level
    EXPECT_FALSE(entry.PayEntryFee()) << Name(entry.setup.stageType) << entry.setup.stageNo;
  for (const CurrencyType type : {Energy, DungeonTicket_Gold, DungeonTicket_Rift}) EXPECT_EQ(GetAmount(type), 100);
}

TEST_F(PaymentTest, AdvertsReplaceMissingTickets) {
  SetAmount(DungeonTicket_Gold, 0);
  const int adverts = Player::GetDungeonAdsCount(Dungeon_Gold);
  ASSERT_GT(adverts, 0);
  // How the entry is paid is settled when it is constructed, here with no tickets but some
  // adverts. It has to exist before the next line adds tickets.
  const BattleEntry entry{{Dungeon_Gold, 902, 1}, true};
  SetAmount(DungeonTicket_Gold, 3);  // a new day begins while the player watches the advert
  EXPECT_TRUE(DungeonRewards::Sweep(entry));
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Gold), adverts - 1);
  EXPECT_EQ(GetAmount(DungeonTicket_Gold), 3);
  EXPECT_EQ(GetAmount(Gold), 100);
  UseUpAdverts();
  // The same entry still wants an advert, so it is refused despite the 3 tickets.
  EXPECT_FALSE(DungeonRewards::Sweep(entry));
  EXPECT_EQ(GetAmount(Gold), 100);
}

TEST_F(PaymentTest, EntriesOfATutorialStayFree) {
  Session::Current().CurrentTutorial = TutorialType::Tutorial_InfinityTower;
  // Built during the tower's tutorial, this entry stays free after the tutorial has ended: it is
  // paid below with 0 energy.
  const BattleEntry tower{{Dungeon_InfinityTower, 960, 1}};
  Session::Current().CurrentTutorial = TutorialType::Tutorial_StageSweep;
  EXPECT_TRUE(StageRewards::Sweep(1, 1));
  EXPECT_FALSE((BattleEntry{{.stageNo = 1}}.PayEntryFee()));
  Session::Current().CurrentTutorial = TutorialType::None;
  EXPECT_TRUE(tower.PayEntryFee());
  EXPECT_FALSE(StageRewards::Sweep(1, 1));
}

TEST_F(PaymentTest, FeaturedStoneCanBeChangedForAPrice) {
  GameConfigManager::Instance()->HeroStoneInfo = {Gem, 10};
  const CurrencyType& stone = Player::UserResourceData.CurrentStoneType;
  int changes = 0;
  const Subscription subscription =
      UserScheduleManager::Get(SchedulerType::HeroStone).TimerEnd.Listen([&] { ++changes; });
  EXPECT_FALSE(DungeonRewards::PayToChangeFeaturedStone());
  EXPECT_EQ(stone, HeroStone_Normal);
  // 19 gems pay for one change at 10 and leave 9, too few for a second. Refused attempts must not
  // fire TimerEnd.
  SetAmount(Gem, 19);
  EXPECT_TRUE(DungeonRewards::PayToChangeFeaturedStone());
  EXPECT_FALSE(DungeonRewards::PayToChangeFeaturedStone());
  EXPECT_EQ(stone, HeroStone_Electric);
  EXPECT_EQ(changes, 1);
}

TEST_F(PaymentTest, OnlyTheFirstNameChangeIsFree) {
  const auto rename = [](const char* name) { return ChangePlayerName(name) ? Player::Name() : "refused"; };
  // Empty names, spaces and nine characters are refused, and these attempts don't use up the free
  // change.
  for (const char* invalidName : {"", "Mi na", "Minaminam"}) EXPECT_EQ(rename(invalidName), "refused");
  EXPECT_EQ(GetNameChangePrice(), 0);
  // These eight characters take 24 bytes in UTF-8, so the length limit counts characters.
  EXPECT_EQ(rename("미나미나미나미나"), "미나미나미나미나");
  SetAmount(Crystal, 49);
  EXPECT_EQ(rename("Ann"), "refused");
  SetAmount(Crystal, 60);
  EXPECT_EQ(rename("Ann"), "Ann");
  EXPECT_EQ(GetAmount(Crystal), 10);
}
}  // namespace
