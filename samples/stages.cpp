/*
 * Builds the scenes for choosing stages and chapters, and for goals, quests, attendance, passes
 * and mail. Each sample builds a sample player first, then writes progress into the global user
 * data, and only then opens its popup, so that the popup finds the data finished. Rewards are
 * claimed through the game's own rules after the progress they need. Where those claims could
 * leave the reward popup open, it is closed before the screen to be shown opens.
 */
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/reward_track.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"
#include "ui/screens/goals/attendance.h"
#include "ui/screens/goals/chapter_achievement.h"
#include "ui/screens/goals/quest_list.h"
#include "ui/screens/goals/reward_track.h"
#include "ui/screens/rewards/mailbox.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/stages/chapter_select.h"
#include "ui/screens/stages/stage_select.h"

namespace {
// Clears the first four stages, with different damage to the wall. The fifth is the next.
void ClearStages() {
  // The same percentage goes to both RemainHP events. Stage 2 gets 60 and the others 100, so its
  // goals stand differently from theirs.
  for (const auto& [stage, wallPercent] : {std::pair(1, 100), {2, 60}, {3, 100}, {4, 100}}) {
    UserDataManager::AddClearStage(1, stage);
    for (const UserEventType event : {UserEventType::RemainHP50, UserEventType::RemainHP100})
      UserDataManager::UserAchievementData.AddAchievementCount(QuestType::Stage, Function::GetStageLevel(1, stage),
                                                               event, wallPercent);
  }
  UserDataManager::SetSelectedChapterNo(1);
  // Selects the last cleared stage, not the open fifth one.
  UserDataManager::SetSelectedStageNo(4);
}
}  // namespace

SAMPLE(StageSelect) {
  BuildSamplePlayer(world);
  ClearStages();
  UIPopup_StageSelect::Open();
}

namespace {
// Clears this number of chapters, so that the next one has just opened.
void ClearChapters(int count = 2) {
  // A chapter has ten stages here, so the default of two chapters clears twenty.
  for (int chapter = 1; chapter <= count; ++chapter)
    for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(chapter, stage);
  UserDataManager::SetSelectedChapterNo(count);
  UserDataManager::SetSelectedStageNo(10);
}
}  // namespace

SAMPLE(ChapterSelect) {
  BuildSamplePlayer(world);
  ClearChapters();
  UIPopup_ChapterSelect::Open();
}

SAMPLE(ChapterSelectLast) {
  BuildSamplePlayer(world);
  ClearChapters(5);
  UIPopup_ChapterSelect::Open();
}

SAMPLE(ChapterOpens) {
  BuildSamplePlayer(world);
  ClearChapters();
  // Chapter 3 follows the two that ClearChapters clears by default, so this number has to change
  // along with that count.
  UserDataManager::AddNewOpenChapter(3);
  UIPopup_ChapterSelect::Open();
}

SAMPLE(ChapterGoals) {
  BuildSamplePlayer(world);
  using enum UserEventType;
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  // Adds the count first, because the claims draw on it, then claims as many times as told.
  const auto addProgress = [&](UserEventType type, const BigInteger& count, int claimed) {
    achievements.AddAchievementCount(QuestType::Chapter, 1, type, count);
    for (int i = 0; i < claimed; ++i) Claims::ClaimAchievement(QuestType::Chapter, 1, type);
  };
  addProgress(SellDish, 430, 2);
  addProgress(RestaurantRevenue, 100000000, 4);
  // Three foods are put in stock before the three FoodRecipe claims, whose own added count is 0.
  for (const CurrencyType food : {CurrencyType::Food_1001, CurrencyType::Food_1002, CurrencyType::Food_1003})
    UserDataManager::UserResourceData.CurrencyDictionary[food] = BigInteger(1);
  addProgress(FoodRecipe, 0, 3);
  // Closes the reward popup that the claims may have opened, so that the goals are seen alone.
  UIPopup_RewardReceived::CloseIfOpen();
  UIPopup_ChapterAchievement::Open(1);
}

namespace {
// Completes some daily quests and some permanent ones.
void CompleteQuests(World& world) {
  world.Root().Add<QuestManager>().Load();
  // The reset comes before the events; after them it would undo the daily progress.
  QuestManager::Instance()->ResetDailyQuest();
  using enum UserEventType;
  for (const auto& [type, count] : {std::pair(Sweep, 2),
                                    {GamePlay, 2},
                                    {MonsterKill, 730},
                                    {SellDish, 38},
                                    {HeroUpgrade, 1},
                                    {HeroEvolution, 163},
                                    {HeroSpawn, 40},
                                    {StageClear, 7}})
    QuestManager::SendUserEventAction(type, count);
  Claims::ClaimDailyQuest(1);
  // Added before the chest at 20 is claimed, so the points are there for it.
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::DailyQuestPoint, 40);
  Claims::ClaimDailyChest(20);
  UIPopup_RewardReceived::CloseIfOpen();
}
}  // namespace

SAMPLE(Quests) {
  BuildSamplePlayer(world);
  CompleteQuests(world);
  UIPopup_QuestList::Open();
}

SAMPLE(Attendance) {
  BuildSamplePlayer(world);
  UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  // Starts from empty data, so the days below are the only ones that count.
  attendance = {};
  for (int day = 1; day <= 4; ++day) attendance.AddAttendanceDay();
  // Four days are attended but three received, which leaves day 4 to be claimed.
  for (int day = 1; day <= 3; ++day) attendance.AddReceivedDay(day);
  UIPopup_Attendance::Open();
}

SAMPLE(AttendanceLastDay) {
  BuildSamplePlayer(world);
  UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  attendance = {};
  for (int day = 1; day <= 14; ++day) {
    attendance.AddAttendanceDay();
    // Day 14 is attended but not received, so the last reward is still open.
    if (day < 14) attendance.AddReceivedDay(day);
  }
  UIPopup_Attendance::Open();
}

SAMPLE(LevelPass) {
  BuildSamplePlayer(world);
  UserDataManager::SetLevel(14);
  UIPopup_LevelUpPass::Open();
}

SAMPLE(TowerPass) {
  BuildSamplePlayer(world);
  UserDataManager::SetDungeonLv(StageType::Dungeon_InfinityTower, 15);
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::InfinityTowerPass01, 1);
  // The floor and the pass are set above, before the claims. Floors 1 to 12 of 15 are claimed, and
  // 13 to 15 are left.
  for (int floor = 1; floor <= 12; ++floor) RewardTrack::OfTowerPass().Claim(floor, 1);
  UIPopup_InfinityTowerPass::Open();
}

SAMPLE(Mailbox) {
  BuildSamplePlayer(world);
  // Loads the config before the loop below reads its mail rewards.
  GameConfigManager::Instance()->Load();
  UserMailData& box = UserDataManager::UserMailData;
  box = {};
  box.Initialize();
  const int now = TimeManager::GetCurrentTime(false);
  for (const LocalMailRewardInfo& mail : GameConfigManager::Instance()->DailyEnergyMailRewards)
    for (const int days : {2, 1}) box.AddLocalRewardInfo(mail, now + days * TimeManager::Day / 2);
  // Claims the mail added last, so the box holds claimed and unclaimed ones. The list must not be
  // empty here.
  Claims::ClaimMails({box.LocalRewardInfoList.back()});
  UIPopup_Mailbox::Open();
}

// A mail with the longest text and the most rewards that are allowed.
SAMPLE(MailLetter) {
  BuildSamplePlayer(world);
  // The assignment yields the global object itself, so box refers to the player's data and not to
  // a copy.
  UserMailData& box = UserDataManager::UserMailData = {};
  LocalMailRewardInfo mail{.Title = "The diner of the year"};
  for (int i = 0; i < 7; ++i)
    mail.Desc += "Dear chef, all the town talks of your soup, and the horde does so too, wherever it comes from. ";
  for (const CurrencyType type : {CurrencyType::Gem, CurrencyType::Gold, CurrencyType::HeroTicket_Silver,
                                  CurrencyType::HeroTicket_Gold, CurrencyType::RelicTicket_Gold})
    mail.RewardList.push_back({MailItemType::Currency, int(type), 30});
  box.AddLocalRewardInfo(mail, TimeManager::GetCurrentTime(false) + 3 * TimeManager::Day);
  // The box was emptied above, so the last entry is the mail just added.
  UIPopup_Mailbox_Letter::Open(box.LocalRewardInfoList.back());
}

SAMPLE(MailboxEmpty) {
  BuildSamplePlayer(world);
  // Clears whatever mail the sample player has before the popup opens.
  UserDataManager::UserMailData = {};
  UIPopup_Mailbox::Open();
}

SAMPLE(Sweep) {
  BuildSamplePlayer(world);
  ClearStages();
  // The session is set to the menus, with loading over, before the popup opens and its button is
  // clicked.
  Session::Current().GameStep = GameStep::OutGame;
  Session::Current().IsLoading = false;
  UIPopup_StageSelect::Open();
  // Lets the world run for half a second, so that the popup has frames to open in before the
  // click.
  world.PlayFor(0.5);
  UIPopup_StageSelect::Instance()->SweepButton().Get<Button>()->Click();
}
