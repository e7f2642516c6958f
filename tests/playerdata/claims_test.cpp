// Tests what the player can claim, and the rewards of stages.
#include "playerdata/rules/claims.h"

#include <gmock/gmock.h>

#include "foundation/ids/currency_kinds.h"
#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/rules/reward_track.h"
#include "playerdata/rules/stage_rewards.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/monster.h"
#include "tables/progress.h"
#include "tables/restaurant.h"
#include "tables/stage.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Player = UserDataManager;
using enum CurrencyType;

namespace {
// Fills the tables so that the total of a currency tells which rewards were granted. Each reward
// that can be reached pays a different power of ten, so a missing one leaves a 0 in the sum and a
// doubled one a 2. The rewards that must stay out of reach pay 7.
struct ClaimsTest : testing::Test {
  ClaimsTest() {
    // These rewards pay gems, from 1 to 10m. The chapter rewards need 50 and 100 percent progress,
    // so they can't be claimed before the achievements of the chapter.
    game.FillTable<Table_Achievement>(R"({
      "Common": [{"AchieveCategory": "MonsterKill", "Step": 1, "GoalCount": "10", "RewardType01": "Gem", "RewardCount01": "1"},
                 {"AchieveCategory": "MonsterKill", "Step": 2, "GoalCount": "20", "RewardType01": "Gem", "RewardCount01": "10"}],
      "Chapter": [{"No": 1, "AchieveCategory": "SellDish", "Step": 1, "GoalCount": "2", "RewardType01": "Gem", "RewardCount01": "100"},
                  {"No": 1, "AchieveCategory": "SellDish", "Step": 2, "GoalCount": "3", "RewardType01": "Gem", "RewardCount01": "1000"}],
      "ChapterReward": [{"No": 1, "Step": 1, "Progress": 50, "RewardType01": "Gem", "RewardCount01": "10000"},
                        {"No": 1, "Step": 2, "Progress": 100, "RewardType01": "Gem", "RewardCount01": "100000"}],
      "Stage": [{"No": 3, "AchieveCategory": "RemainHP50", "Step": 1, "GoalCount": "50", "RewardType01": "Gem", "RewardCount01": "1m"},
                {"No": 3, "AchieveCategory": "RemainHP100", "Step": 1, "GoalCount": "100", "RewardType01": "Gem", "RewardCount01": "10m"}]})");
    // Two quests give 20 points each, so the chests at 20 and 40 can be opened and the one at 60
    // can't. The test attends two days, which leaves day 7 out of reach.
    game.FillTable<Table_Quest>(R"({
      "DailyAttendance": [{"Day": 1, "RewardType01": "Crystal", "RewardCount01": "1"}, {"Day": 2, "RewardType01": "Crystal", "RewardCount01": "10"},
                          {"Day": 7, "RewardType01": "Crystal", "RewardCount01": "5"}],
      "DailyQuest": [{"QuestID": 1, "QuestType": "MonsterKill", "GoalCount": "3", "RewardCount": 20},
                     {"QuestID": 2, "QuestType": "SellDish", "GoalCount": "3", "RewardCount": 20}],
      "DailyQuest_Reward": [{"PointCount": 20, "RewardType01": "Crystal", "RewardCount01": "100"},
                            {"PointCount": 40, "RewardType01": "Crystal", "RewardCount01": "1000"},
                            {"PointCount": 60, "RewardType01": "Crystal", "RewardCount01": "7"}]})");
    // The player gets to level 3, so the 7 of level 4 must never be paid. Level 3 has two rewards,
    // which are claimed separately by their number.
    game.FillTable<Table_Level>(R"({
      "LevelReward": [{"Level": 2, "PassRewardType01": "Crystal", "PassRewardCount01": "10000"},
                      {"Level": 3, "PassRewardType01": "Crystal", "PassRewardCount01": "100k", "PassRewardType02": "Crystal", "PassRewardCount02": "1m"},
                      {"Level": 4, "PassRewardType01": "Crystal", "PassRewardCount01": "7"}]})");
    game.FillTable<Table_Dungeon>(R"({
      "DungeonData_InfinityTower": [{"Level": 1}, {"Level": 2}, {"Level": 3}],
      "DungeonData_Tower": [{"Stage": 1}, {"Stage": 2}, {"Stage": 3}],
      "DungeonData_TowerReward": [{"No": 1, "PassType1": "Crystal", "PassValue1": "10m"},
                                  {"No": 2, "PassType1": "Crystal", "PassValue1": "100m", "PassType2": "Crystal", "PassValue2": "1b"},
                                  {"No": 3, "PassType1": "Crystal", "PassValue1": "7"}]})");
    Start();
  }
  // Also starts the game again after a kill. It doesn't fill the tables, so they have to outlast
  // game.Kill(). QuestManager is added and loaded again each time, before LoadComplete.
  void Start() {
    game.Start();
    game.world->Root().Add<QuestManager>().Load();
    QuestManager::Instance()->ResetChapterAchievement();
    game.LoadComplete();
  }
  static BigInteger GetAmount(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type); }

  GameFixture game;
};
}  // namespace

// Claims all rewards in random order, repeatedly, and kills the program in between.
TEST_F(ClaimsTest, EachRewardIsGrantedOnce) {
  // Without the passes, the level and tower tracks would refuse their rewards.
  for (const CurrencyType pass : {LevelUpPass01, InfinityTowerPass01}) Player::UserResourceData.AddCurrency(pass, 1);
  Player::SetLevel(3);
  // At tower level 3, the rewards of floors 1 and 2 can be claimed, but the 7 of floor 3 can't.
  Player::SetDungeonLv(StageType::Dungeon_InfinityTower, 3);
  // The daily quests must be drawn before the events are sent, or they would miss the progress. 35
  // kills and 5 dishes cover the steps even when added up, 10 + 20 = 30 and 2 + 3 = 5, and also
  // the quest goals of 3.
  QuestManager::Instance()->ResetDailyQuest();
  QuestManager::SendUserEventAction(UserEventType::MonsterKill, 35);
  QuestManager::SendUserEventAction(UserEventType::SellDish, 5);
  for (const auto kind : {UserEventType::RemainHP50, UserEventType::RemainHP100})
    Player::UserAchievementData.AddAchievementCount(QuestType::Stage, 3, kind, 100);
  while (Player::UserAttendanceData.AttendanceDay < 2) Player::UserAttendanceData.AddAttendanceDay();
  for (int mail = 0; mail < 2; ++mail)
    Player::UserMailData.AddLocalRewardInfo({.RewardList = {{MailItemType::Currency, int(HeroTicket_Gold), 3}}},
                                            TimeManager::GetCurrentTime(false) + TimeManager::Month);
  const BigInteger gems = GetAmount(Gem), crystals = GetAmount(Crystal), tickets = GetAmount(HeroTicket_Gold);
  // Gives the game time to save the preparations, because they aren't repeated after a kill.
  game.world->PlayFor(0.1);

  // The list deliberately contains claims that must be refused, such as quest 3, the chest at 60
  // or step 0 of a track. The results are ignored, since the final amounts show whether a refusal
  // failed.
  std::vector<std::function<bool()>> claims{
      [] { return Claims::ClaimAchievement(QuestType::Common, 0, UserEventType::MonsterKill); },
      [] { return Claims::ClaimAchievement(QuestType::Chapter, 1, UserEventType::SellDish); },
      [] { return Claims::ClaimAchievement(QuestType::Stage, 3, UserEventType::RemainHP50); },
      [] { return Claims::ClaimAchievement(QuestType::Stage, 3, UserEventType::RemainHP100); }};
  // A copy, so that mails can be claimed again after they have left the player's list. The two
  // claims overlap: once the last mail is claimed, claiming both may grant only the first.
  const std::vector<MailRewardInfoData> mails = Player::UserMailData.LocalRewardInfoList;
  claims.push_back([mails] { return Claims::ClaimMails({mails.back()}); });
  claims.push_back([mails] { return Claims::ClaimMails(mails); });
  for (const int no : {1, 2, 3}) {
    claims.push_back([no] { return Claims::ClaimChapterReward(1, no); });
    claims.push_back([no] { return Claims::ClaimDailyQuest(no); });
    claims.push_back([no] { return Claims::ClaimDailyChest(no * 20); });
    claims.push_back([no] { return Claims::ClaimAttendance(no); });
    for (int step = 0; step <= 5; ++step)
      for (const RewardTrack* track : {&RewardTrack::OfLevelPass(), &RewardTrack::OfTowerPass()})
        claims.push_back([=] { return track->Claim(step, no); });
  }
  // The fixed seed repeats the same taps in each run, so a failure can be reproduced.
  Random random(7);
  // There are 6 + 3 * 16 = 54 claims, so 3000 taps try each about 55 times, with around 30 kills
  // in between.
  for (int tap = 0; tap < 3000; ++tap) {
    random.Pick(claims)();
    // Time passes after just some of the taps, so a kill hits claims that are saved as well as
    // claims that aren't. A reward and the mark that it's claimed must be kept or lost together.
    if (random.Chance(0.1f)) game.world->PlayFor(0.05);
    if (!random.Chance(0.01f)) continue;
    game.Kill();
    Start();
  }
  // One round isn't enough: an achievement with two steps needs two claims, and the second chapter
  // reward has to wait for both steps.
  for (int round = 0; round < 3; ++round)  // claims again what the last killed program had not saved
    for (const auto& claim : claims) claim();
  // Eight gem rewards, from 1 to 10m, give eight ones.
  EXPECT_EQ(GetAmount(Gem) - gems, 11111111);
  // Ten crystal rewards, from 1 to 1b, give ten ones.
  EXPECT_EQ(GetAmount(Crystal) - crystals, 1111111111);
  EXPECT_EQ(GetAmount(HeroTicket_Gold) - tickets, 6);
  // Nothing may be left to claim. HasLevelPassReceivedReward is false although rewards were
  // received, so it doesn't tell whether the player has received any.
  EXPECT_THAT(Player::UserMailData.LocalRewardInfoList, IsEmpty());
  EXPECT_FALSE(Claims::HasClaimableChapterReward(1));
  EXPECT_FALSE(QuestManager::IsExistDailyQuestPendingReward());
  EXPECT_FALSE(Player::UserShopData.HasLevelPassReceivedReward());
  EXPECT_FALSE(RewardTrack::OfTowerPass().CanClaimAny());
}

// Signals and the popup come once for all mails that are claimed together.
TEST_F(ClaimsTest, ManyMailsAreClaimedTogether) {
  game.FillTable<Table_Character>(R"({"CharacterData": [{"CharacterType": "Knight"}, {"CharacterType": "Chef"}]})");
  const int knight = int(CharacterType::Knight), chef = int(CharacterType::Chef);
  std::vector<MailRewardInfoData> mails;
  // The mails differ in their index. Without that, they would count as the same mail, and just one
  // could be claimed.
  for (int index = 1; index <= 300; ++index)
    mails.push_back(
        {.RewardType = MailRewardType::User,
         .RewardIndex = index,
         .RewardList = {{MailItemType::Hero, knight, 100}, {MailItemType::Hero, chef, 1}, {MailItemType::Rift, 2, 5}}});
  // Rank 2 of the mails lies between 1 and 10, so each mail pays 2 crystals, 300 * 2 = 600 in all.
  // The 5 in the mail doesn't multiply this.
  game.FillTable<Table_Dungeon>(R"({"DungeonData_RiftRankReward": [
    {"RankMin": 1, "RankMax": 10, "RewardType01": "Crystal", "RewardCount01": "2"}]})");
  const int before = Player::UserHeroData.GetHeroCardCount(CharacterType::Knight);
  const BigInteger crystals = GetAmount(Crystal);
  int heroSignals = 0, mailSignals = 0;
  const Subscription heroSubscription = PlayerDataChanged(PlayerTopic::Heroes).Listen([&] { ++heroSignals; }),
                     mailSubscription = PlayerDataChanged(PlayerTopic::Mail).Listen([&] { ++mailSignals; });
  // Drops the calls made by the preparations, so that the popups counted below come from the
  // claims.
  game.callbackRecorder.calls.clear();
  EXPECT_TRUE(Claims::ClaimMails(mails));
  // The second claim must be refused. The amounts, signals and popups are checked after it, so
  // they also show that it did nothing.
  EXPECT_FALSE(Claims::ClaimMails(mails));
  EXPECT_EQ(Player::UserHeroData.GetHeroCardCount(CharacterType::Knight) - before, 30000);
  EXPECT_EQ(GetAmount(Crystal) - crystals, 600);
  // One signal for each of the two heroes, Knight and Chef, instead of one for each of the 600
  // hero rewards.
  EXPECT_EQ(heroSignals, 2);
  EXPECT_EQ(mailSignals, 1);
  const auto isRewardPopup = [](const std::string& call) { return call.starts_with("TryShowRewardPopup("); };
  EXPECT_EQ(std::ranges::count_if(game.callbackRecorder.calls, isRewardPopup), 1);
}

// The progress of a stage is read from the counts of its achievements, which claiming also works
// on. It must not fall back when a reward is taken.
TEST_F(ClaimsTest, ClearProgressStaysAfterItsRewardsAreClaimed) {
  const auto clearStage = [](int remainingWall, UserEventType kind) {
    Player::UserAchievementData.AddAchievementCount(QuestType::Stage, 3, kind, remainingWall);
  };
  const auto claim = [](UserEventType kind) { Claims::ClaimAchievement(QuestType::Stage, 3, kind); };
  std::vector<int> progress;
  const auto addProgress = [&] { progress.push_back(StageRewards::GetBestWallHealthPercent(1, 3)); };
  addProgress();
  clearStage(50, UserEventType::RemainHP50), clearStage(50, UserEventType::RemainHP100), addProgress();
  claim(UserEventType::RemainHP50), addProgress();
  // The counts add up, they aren't replaced by the best clear: 50 + 20 = 70, and the next clear
  // makes it 100.
  clearStage(20, UserEventType::RemainHP100), addProgress();
  clearStage(30, UserEventType::RemainHP100), addProgress();
  claim(UserEventType::RemainHP100), addProgress();
  EXPECT_THAT(progress, ElementsAre(0, 50, 50, 70, 100, 100));
}

TEST_F(ClaimsTest, SelectedChapterContinuesAtItsNextStage) {
  game.FillTable<Table_InGameStage>(R"({"StageInfo": [
    {"Chapter": 1, "StageNo": 10}, {"Chapter": 2, "StageNo": 10}, {"Chapter": 3, "StageNo": 10}, {"Chapter": 4, "StageNo": 10}]})");
  using enum Chapters::State;
  // Asks for five chapters although the table has four, to cover the state of a chapter that isn't
  // there.
  const auto getStates = [] {
    std::vector<Chapters::State> states;
    for (int chapter = 1; chapter <= 5; ++chapter) states.push_back(Chapters::GetState(chapter));
    return states;
  };
  Player::SetSelectedChapterNo(1);
  for (int stage = 1; stage <= 10; ++stage) Player::AddClearStage(1, stage);
  for (int stage = 1; stage <= 4; ++stage) Player::AddClearStage(2, stage);
  EXPECT_THAT(getStates(), ElementsAre(Open, Open, Next, Hidden, Hidden));
  // Chapter 1 is open but already selected, so selecting it again returns false like the chapters
  // that aren't open.
  for (const int closed : {1, 3, 4, 5, 0}) EXPECT_FALSE(Chapters::Select(closed)) << closed;
  EXPECT_TRUE(Chapters::Select(2));
  EXPECT_EQ(Player::SelectedStageNo(), 5);
  EXPECT_TRUE(Chapters::Select(1));
  // All ten stages are cleared, so the selection stays at the last one instead of moving to an
  // eleventh. In chapter 2, with four stages cleared, it's the fifth.
  EXPECT_EQ(Player::SelectedStageNo(), 10);

  // Clearing the last stage is enough to complete a chapter, even if the ones before it were
  // skipped.
  for (int chapter = 2; chapter <= 4; ++chapter) Player::AddClearStage(chapter, 10);
  // The fifth chapter doesn't exist yet, but is announced.
  EXPECT_THAT(getStates(), ElementsAre(Open, Open, Open, Open, Next));
  EXPECT_FALSE(Chapters::Select(5));
}

namespace {
// Writes the entries in the order of the container, each on its own, so the expected texts also
// check the order and that amounts are merged.
std::string ToText(const RewardLists& rewards) {
  std::string text;
  for (const auto& [type, entries] : rewards)
    for (const BigInteger& entry : entries) text += (text.empty() ? "" : " ") + Name(type) + ":" + entry.ToString();
  return text;
}
}  // namespace

TEST_F(ClaimsTest, SweepGivesTheRewardsOfItsStage) {
  // In stage 1 the second drop has no count, so neither Ingd_1002 nor its recipe Food_1002 appears
  // in the sweep.
  game.FillTable<Table_InGameStage>(R"({
    "StageInfo": [{"Chapter": 1, "StageNo": 1, "Exp": 12, "MidBoss_Type": "Gold", "MidBoss_Min": "5"},
                  {"Chapter": 1, "StageNo": 2, "SpawnInfoIndex": 1, "Goblin_Type": "Gem", "Goblin_Min": "3", "MidBoss_Type": "Gold", "MidBoss_Min": "5",
                   "LastBoss_Type": "Crystal", "LastBoss_Min": "2", "Stone_Min": "2", "Stone_Max": "4"}],
    "StageDropInfo": [{"Stage": 1, "DropItemID_01": "Ingd_1001", "DropItemCount_01": 3, "DropItemID_02": "Ingd_1002"},
                      {"Stage": 2, "DropItemID_01": "Ingd_1001", "DropItemCount_01": 3, "DropItemID_02": "Ingd_1002", "DropItemCount_02": 4}]})");
  // In stage 2 the first monster drops Ingd_1002, which also comes first in the expected texts,
  // although StageDropInfo names Ingd_1001 first.
  game.FillTable<Table_Monster>(R"({"MonsterData": [
    {"Chapter": 1, "Stage": 1, "No": 101, "DropItemID01": "Ingd_1001"}, {"Chapter": 1, "Stage": 1, "No": 102, "DropItemID01": "Ingd_1001"},
    {"Chapter": 1, "Stage": 1, "No": 103, "DropItemID01": "Ingd_1002"}, {"Chapter": 1, "Stage": 1, "No": 104},
    {"Chapter": 1, "Stage": 2, "No": 101, "DropItemID01": "Ingd_1002"}, {"Chapter": 1, "Stage": 2, "No": 102, "DropItemID01": "Ingd_1001"}]})");
  game.FillTable<Table_Food>(R"({"FoodData": [{"Chapter": 1, "FoodID": "Food_1001", "ReqType": "Ingd_1001"},
                                         {"Chapter": 1, "FoodID": "Food_1002", "ReqType": "Ingd_1002"}]})");
  game.FillTable<Table_EarningGold>(R"({"InGameBattle_Gold": [
    {"Level": 1, "ChapterNo": 1, "StageNo": 1, "RewardType01": "Gold", "RewardCount01": "2"},
    {"Level": 2, "ChapterNo": 1, "StageNo": 2, "RewardType01": "Gold", "RewardCount01": "3"}]})");
  EXPECT_EQ(ToText(StageRewards::RollSweepRewards(1, 1)), "Exp:12 Ingd_1001:3 Food_1001:1 Gold:40");
  // A recipe drops along with its ingredient until the player owns it, so Food_1001 is missing
  // from the next roll.
  Player::UserResourceData.AddCurrency(Food_1001, 1);
  EXPECT_EQ(ToText(StageRewards::RollSweepRewards(1, 1)), "Exp:12 Ingd_1001:3 Gold:40");

  RewardLists rewards = StageRewards::RollSweepRewards(1, 2);
  BigInteger stones = 0;
  // The kind of stone is random, so the stones are summed and taken out before the rest is
  // compared as text. The loop erases from rewards while it runs, so Keys() must return a separate
  // list.
  for (const CurrencyType stone : rewards.Keys())
    if (Function::IsStone(stone)) stones += rewards[stone].front(), rewards.erase(stone);
  EXPECT_EQ(stones, 2);
  EXPECT_EQ(ToText(rewards), "Ingd_1002:4 Food_1002:1 Ingd_1001:3 Gem:6 Gold:190 Crystal:4");

  std::string preview;
  // An item with a text shows it instead of the amount, as in "2+" for the stones. The preview
  // lists no recipes, and less gold and crystals than the sweep gives: 185 instead of 190, and 2
  // instead of 4.
  for (const StageRewards::PreviewItem& item : StageRewards::GetPreview(1, 2))
    preview += Name(item.type) + ":" + (item.text.empty() ? item.amount.ToString() : item.text) + " ";
  EXPECT_EQ(preview, "Ingd_1002:4 Ingd_1001:3 HeroStone_Unknown:2+ Gem:6 Crystal:2 Gold:185 ");

  const BigInteger gold = GetAmount(Gold);
  // Sweeping needs the stage's full 100 percent of wall health.
  Player::UserAchievementData.AddAchievementCount(QuestType::Stage, 2, UserEventType::RemainHP100, 100);
  EXPECT_TRUE(StageRewards::Sweep(1, 2));
  EXPECT_EQ(GetAmount(Gold) - gold, 190);
  // A sweep pays the rewards and counts as a Sweep event, but doesn't mark the stage as cleared.
  EXPECT_FALSE(Player::IsClearStage(1, 2));
  EXPECT_EQ(Player::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::Sweep), 1);
  // A chapter that isn't in the tables gives an empty list.
  EXPECT_THAT(StageRewards::RollSweepRewards(9, 1), IsEmpty());
}
