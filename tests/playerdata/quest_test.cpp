/*
 * Sends events to a running game and checks what achievements, daily quests, attendance days and
 * profile frames make of them. Events enter through QuestManager::SendUserEventAction or follow
 * from other changes, such as an opened facility, and small tables set the goals. Counts and
 * claims are then read from the player's data. That data is saved, so some tests stop the game,
 * change a table or the save, and start again to see what is kept, repaired or begun anew. A new
 * day needs both a later game.now and a world that plays on or a restart.
 */
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "tables/profile.h"
#include "tables/progress.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Manager = UserDataManager;
using UserEventType::Firepit, UserEventType::FoodRecipe, UserEventType::HeroSpawn, UserEventType::MonsterKill,
    UserEventType::SellDish, UserEventType::UseGold;

namespace {
class QuestTest : public testing::Test {
 protected:
  QuestTest() {
    // UseGold has two steps, so that one claim can follow another. For FoodRecipe, GoalCount is
    // the number of a dish and not an amount.
    game.FillTable<Table_Achievement>(R"({
      "Common": [{"AchieveCategory": "UseGold", "Step": 1, "GoalCount": "5"},
                 {"AchieveCategory": "UseGold", "Step": 2, "GoalCount": "8"},
                 {"AchieveCategory": "MonsterKill", "Step": 1, "GoalCount": "1"}],
      "Chapter": [{"No": 1, "AchieveCategory": "SellDish", "Step": 1, "GoalCount": "2"},
                  {"No": 1, "AchieveCategory": "Firepit", "Step": 1, "GoalCount": "2"},
                  {"No": 1, "AchieveCategory": "FoodRecipe", "Step": 1, "GoalCount": "1001"},
                  {"No": 1, "AchieveCategory": "FoodRecipe", "Step": 2, "GoalCount": "1003"},
                  {"No": 2, "AchieveCategory": "SellDish", "Step": 1, "GoalCount": "2"}]})");
    game.FillTable<Table_Quest>(R"({
      "DailyAttendance": [{"Day": 1}, {"Day": 14}],
      "DailyQuest": [{"QuestID": 11, "QuestType": "UseGold", "GoalCount": "3", "RewardCount": 20},
                     {"QuestID": 12, "QuestType": "UseGold", "GoalCount": "30", "RewardCount": 20},
                     {"QuestID": 13, "QuestType": "Login", "GoalCount": "1", "RewardCount": 10}],
      "DailyQuest_Reward": [{"PointCount": 20}, {"PointCount": 40}]})");
    game.FillTable<Table_Profile>(R"({
      "Frame": [{"ProfileID": "Frame_1", "Index": 1, "Condition01": "Monster", "Condition02": "2"}]})");
    Start();
  }
  // Tests call this again after game.Stop() to continue from the save. It adds a new manager to
  // the world, so quests has to be set again each time.
  void Start() {
    game.Start();
    quests = &game.world->Root().Add<QuestManager>();
    quests->Load();
    quests->ResetChapterAchievement();
  }

  GameFixture game;
  QuestManager* quests;
  UserAchievementData& achievements = Manager::UserAchievementData;
  UserDailyQuestData& daily = Manager::UserDailyQuestData;
};
}  // namespace

TEST_F(QuestTest, AchievementsKeepTheCountBeyondTheirGoal) {
  int refreshes = 0;
  Subscription subscription = QuestManager::OnQuestRefresh(QuestType::Common).Listen([&] { ++refreshes; });
  QuestManager::SendUserEventAction(UseGold, 4);
  EXPECT_FALSE(achievements.ReceiveAchievementReward(QuestType::Common, 0, UseGold, 5));
  EXPECT_FALSE(QuestManager::IsExistAchievementPendingReward(QuestType::Common, 0));
  // A claim subtracts its goal from the count: 4 + 9 = 13, and 13 - 5 leaves 8, just enough for
  // the second step.
  QuestManager::SendUserEventAction(UseGold, 9);
  EXPECT_THAT(achievements.GetPendingRewardList(QuestType::Common, 0), ElementsAre(UseGold));

  EXPECT_TRUE(achievements.ReceiveAchievementReward(QuestType::Common, 0, UseGold, 5));
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Common, 0, UseGold), 8);
  // The current step now has the goal 8, so a claim that still names 5 is refused, though the
  // count would cover it.
  EXPECT_FALSE(achievements.ReceiveAchievementReward(QuestType::Common, 0, UseGold, 5));  // like a second tap
  EXPECT_TRUE(achievements.ReceiveAchievementReward(QuestType::Common, 0, UseGold, 8));
  EXPECT_EQ(refreshes, 4);

  // A finished achievement still counts, but has no more rewards.
  QuestManager::SendUserEventAction(UseGold, 100);
  EXPECT_THAT(achievements.GetPendingRewardList(QuestType::Common, 0), IsEmpty());
  EXPECT_FALSE(achievements.ReceiveAchievementReward(QuestType::Common, 0, UseGold, 8));
  QuestManager::SendUserEventAction(HeroSpawn, 3);  // no achievement counts this event
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Common, 0, HeroSpawn), 3);

  QuestManager::SendUserEventAction(MonsterKill, 1);
  EXPECT_TRUE(QuestManager::IsExistAchievementPendingReward(QuestType::Common, 0));
  game.FillTable<Table_Achievement>(R"({"Common": []})");  // an update removes the achievement before it was claimed
  achievements.AfterLoad();
  EXPECT_FALSE(QuestManager::IsExistAchievementPendingReward(QuestType::Common, 0));
}

TEST_F(QuestTest, ChaptersCountTheirOwnEventsAndFacilities) {
  QuestManager::SendUserEventAction(SellDish, 1);
  // The third argument names the chapter. Without it, the event counts for the selected chapter,
  // here 1.
  QuestManager::SendUserEventAction(SellDish, 2, 2);
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Chapter, 1, SellDish), 1);
  EXPECT_THAT(achievements.GetPendingRewardList(QuestType::Chapter, 2), ElementsAre(SellDish));

  for (const int pit : {0, 1}) Manager::UserRestaurantData.AddOpenFacilityList(FacilityType::FirePit, pit, 1);
  Manager::UserRestaurantData.AddOpenFacilityList(FacilityType::FirePit, 1, 2);
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Chapter, 1, Firepit), 2);
  EXPECT_TRUE(achievements.ReceiveAchievementReward(QuestType::Chapter, 1, Firepit, 2));
  // The count follows the pits that the player owns. Upgrading pit 1 didn't raise it, and a claim
  // doesn't reduce it as it does with used gold.
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Chapter, 1, Firepit), 2);

  // The step for a dish can be claimed as soon as the dish is learnt. The next step needs its own dish.
  Manager::UserResourceData.AddCurrency(CurrencyType::Food_1001, 1);
  EXPECT_THAT(achievements.GetPendingRewardList(QuestType::Chapter, 1), ElementsAre(FoodRecipe));
  // The claim passes 1 and not 1001, because the goal is one learnt dish. Repeating it fails,
  // since the next step waits for dish 1003.
  EXPECT_TRUE(achievements.ReceiveAchievementReward(QuestType::Chapter, 1, FoodRecipe, 1));
  EXPECT_FALSE(achievements.ReceiveAchievementReward(QuestType::Chapter, 1, FoodRecipe, 1));
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Chapter, 1), 2);

  // If the selected chapter has no such achievement, events for other chapters don't count.
  Manager::SetSelectedChapterNo(3);
  quests->ResetChapterAchievement();
  QuestManager::SendUserEventAction(SellDish, 5, 2);
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Chapter, 2, SellDish), 2);
}

TEST_F(QuestTest, DailyQuestsStartWithTheDay) {
  QuestManager::SendUserEventAction(UseGold, 1);
  EXPECT_EQ(daily.GetDailyQuestProgress(11), 0);
  // No day has begun before this call, so the gold sent above didn't count.
  game.LoadComplete();
  EXPECT_TRUE(daily.IsClearDailyQuest(13));  // the first login of the day counts for the new quests
  QuestManager::SendUserEventAction(UseGold, 10);
  // Progress stops at the goal: 10 gold fill quest 11 up to 3, while quest 12 has room for the
  // whole amount.
  EXPECT_EQ(daily.GetDailyQuestProgress(11), 3);
  EXPECT_EQ(daily.GetDailyQuestProgress(12), 10);

  EXPECT_TRUE(daily.IsExistPendingReward());
  EXPECT_TRUE(daily.AddClaimedDailyQuestPoint(11));
  EXPECT_FALSE(daily.AddClaimedDailyQuestPoint(11));
  Manager::UserResourceData.AddCurrency(CurrencyType::DailyQuestPoint, 40);
  EXPECT_TRUE(daily.AddReceiveDailyQuestReward(40));
  EXPECT_TRUE(QuestManager::IsExistDailyQuestPendingReward());  // the chest for 20 points isn't claimed yet
  EXPECT_TRUE(daily.AddReceiveDailyQuestReward(20));
  // Quest 13 is reached but unclaimed, yet nothing is reported as pending once both chests are
  // claimed.
  EXPECT_FALSE(QuestManager::IsExistDailyQuestPendingReward());

  // While the quest list is open, it keeps the quests of the previous day.
  bool isOpen = true;
  Popups::Get().isOpen = [&](std::string_view popup) { return isOpen && popup == "UIPopup_QuestList"; };
  game.now += TimeManager::Day;
  game.world->PlayFor(1.1);
  QuestManager::SendUserEventAction(UseGold, 10);
  // A day has passed, but quest 12 goes on from 10 to 20. Active is already false, and
  // ResetDailyQuest begins the new day after the list has closed: progress and points return to 0,
  // and the login counts again.
  EXPECT_EQ(daily.GetDailyQuestProgress(12), 20);
  EXPECT_FALSE(daily.Active);
  isOpen = false;
  quests->ResetDailyQuest();
  EXPECT_EQ(daily.GetDailyQuestProgress(12), 0);
  EXPECT_TRUE(daily.IsClearDailyQuest(13));
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint), 0);

  // If the game ends while the list is open, the next start begins the new day.
  isOpen = true;
  game.now += TimeManager::Day;
  game.world->PlayFor(1.1);
  isOpen = false;
  game.Stop();
  // This start completes the change of day by itself, without the LoadComplete that the first day
  // needed.
  Start();
  QuestManager::SendUserEventAction(UseGold, 7);
  EXPECT_EQ(daily.GetDailyQuestProgress(12), 7);
  EXPECT_TRUE(daily.IsClearDailyQuest(13));
  EXPECT_EQ(achievements.GetAchievementCount(QuestType::Common, 0, UserEventType::Login), 3);  // one for each day

  // New tables change the quests of the present day.
  EXPECT_TRUE(daily.AddClaimedDailyQuestPoint(13));
  game.Stop();
  game.FillTable<Table_Quest>(R"({
    "DailyQuest": [{"QuestID": 12, "QuestType": "UseGold", "GoalCount": "5", "RewardCount": 20},
                   {"QuestID": 14, "QuestType": "UseGold", "GoalCount": "9", "RewardCount": 20},
                   {"QuestID": 15, "QuestType": "Login", "GoalCount": "1", "RewardCount": 10}]})");
  Start();
  // Quest 13 stays because it was claimed, although the new table lacks it. Quest 12 is now
  // reached, as its goal fell from 30 to 5 and 7 gold were used. Quest 15 is new and counts
  // today's login at once.
  EXPECT_THAT(daily.QuestClearList, ElementsAre(13, 12, 15));  // quest 11 was also reached, but no longer exists
  QuestManager::SendUserEventAction(UseGold, 7);
  // Quest 14 starts at 0. With the 7 gold from before the update, it would have reached its goal
  // of 9.
  EXPECT_EQ(daily.GetDailyQuestProgress(14), 7);
}

TEST_F(QuestTest, AttendanceWaitsUntilTheWeekIsClaimed) {
  UserAttendanceData& attendance = Manager::UserAttendanceData;
  EXPECT_EQ(attendance.CurrentAttendanceDay(), 0);
  // Days are added up to the end of an unclaimed week, so nine calls stop at day 7.
  for (int day = 1; day <= 9; ++day) attendance.AddAttendanceDay();
  EXPECT_EQ(attendance.AttendanceDay, 7);
  for (int day = 1; day <= 7; ++day) EXPECT_TRUE(attendance.AddReceivedDay(day));
  EXPECT_FALSE(attendance.AddReceivedDay(7));
  // Claiming each day at once lets the count pass 7. Nine more days would lead to 16, but the
  // table ends at day 14.
  for (int day = 1; day <= 9; ++day) {
    attendance.AddAttendanceDay();
    attendance.AddReceivedDay(attendance.AttendanceDay);
  }
  EXPECT_EQ(attendance.CurrentAttendanceDay(), 14);
  attendance.ReceivedList.pop_back();
  EXPECT_TRUE(attendance.IsRewardAvailable());
  game.FillTable<Table_Quest>(R"({"DailyAttendance": []})");
  EXPECT_EQ(attendance.CurrentAttendanceDay(), 0);
  EXPECT_FALSE(attendance.IsRewardAvailable());  // rewards that an update has removed can't be claimed
}

TEST_F(QuestTest, DefeatedMonstersUnlockFrames) {
  Session::Current().GameStep = GameStep::InGame;
  QuestManager::SendUserEventAction(MonsterKill, 1);
  // Kills for frames are counted apart from the achievement. Its count is back at 0 after the
  // claim, yet the next kill is the second for the frame, which requires 2. The third kill must
  // not grant the frame again.
  EXPECT_TRUE(achievements.ReceiveAchievementReward(QuestType::Common, 0, MonsterKill, 1));  // this uses up the count
  for (int i = 0; i < 2; ++i) {
    QuestManager::SendUserEventAction(MonsterKill, 1);
    EXPECT_EQ(Manager::UserResourceData.GetInGameRewardCurrency(CurrencyType::ProfileFrame), 1);
  }
}

TEST_F(QuestTest, IncreasedChapterRewardIsPaidOnce) {
  game.Stop();
  // The save is written while the game is stopped, or stopping would save over it. The 4 is in the
  // lists of two chapters, which fits the two pieces in the mail.
  GameFixture::WriteSavedPart("UserAchievementData",
                              R"({"ChapterAchievementReceivedRewardList": {"1": [1, 4], "2": [3], "3": [4]}})");
  const size_t mails = Manager::UserMailData.LocalRewardInfoList.size();
  // Both starts expect mails + 1: the first adds the mail, and the second keeps it without adding
  // another.
  for (int start = 1; start <= 2; ++start) {
    Start();
    ASSERT_EQ(Manager::UserMailData.LocalRewardInfoList.size(), mails + 1);
    const MailRewardItemInfo& item = Manager::UserMailData.LocalRewardInfoList.back().RewardList[0];
    EXPECT_EQ(item.RewardNo, int(CurrencyType::HeroPiece_Legend));
    EXPECT_EQ(item.RewardAmount, 2);
    game.Stop();
  }
}
