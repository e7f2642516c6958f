// Tests the popups of stages, chapters, goals and mails in the whole running game.
#include <SDL2/SDL_keycode.h>

#include <map>
#include <set>

#include "engine/view/widgets/input.h"
#include "flow/game_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/monster.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tests/ui/screen.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/rewards/goal_row.h"
#include "ui/screens/goals/attendance.h"
#include "ui/screens/goals/chapter_achievement.h"
#include "ui/screens/goals/quest_list.h"
#include "ui/screens/goals/reward_track.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/rewards/mailbox.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/stages/chapter_select.h"
#include "ui/screens/stages/stage_card.h"
#include "ui/screens/stages/stage_select.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Player = UserDataManager;

namespace {
// Each test gets a freshly started game and works in the same way: it sets up player data or
// tables through the global accessors, opens a popup, lets the world play, and then compares the
// widgets with the data behind them. The helpers cover the steps that the tests share: clearing
// stages, reading currencies and dismissing the reward popup.
struct Stages : ScreenTest {
  Stages() {
    // Several checks follow Tap() directly, for example those after go_Sweep, so the game needs
    // this time to react to a tap.
    delayAfterTap = 0.5;
    StartGame();
  }

  // Both checks matter: a call also proves that the action before it has opened the popup, and
  // that the popup doesn't cover the screen for the next step.
  void CloseRewardPopup() {  // closes the reward popup with the back key
    EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.PlayFor(0.6);
    EXPECT_FALSE(UIPopup_RewardReceived::GetActive());
  }
  // Clears a stage of the first chapter, with the wall's health in percent.
  static void ClearStage(int stage, int wallPercent) {
    // Both achievement kinds get the same raw percentage. ClearStage(2, 60) passes 60 for
    // RemainHP50 and for RemainHP100, and the game decides which of the goals are reached.
    Player::AddClearStage(1, stage);
    for (const auto kind : {UserEventType::RemainHP50, UserEventType::RemainHP100})
      Player::UserAchievementData.AddAchievementCount(QuestType::Stage, stage, kind, wallPercent);
  }
  // The amount is returned by value, so a result kept before an action stays as it was and can be
  // compared with a later one.
  static BigInteger Amount(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type); }
};

TEST_F(Stages, StageInTheCenterIsStarted) {
  for (int stage = 1; stage <= 4; ++stage) ClearStage(stage, 30);
  Player::SetSelectedStageNo(11);  // after the last stage
  UIPopup_StageSelect& popup = *UIPopup_StageSelect::Open();
  // Builds one string from the shown parts, in the order of the list and without their "go_", so
  // "go_Start" becomes "Start ". The short play first lets the popup update after a move.
  const auto getVisibleParts = [&] {
    world.PlayFor(0.1);
    std::string visibleParts;
    for (const char* part : {"go_Start", "go_Sweep", "go_Locked", "go_StageInfo", "go_ItemInfo"})
      if (IsShown(part)) visibleParts += std::string(part).substr(3) + " ";
    return visibleParts;
  };
  // The selection of 11 is brought back to the last stage, 10. That stage is locked because only
  // stages 1 to 4 are cleared, so it has neither a start button nor item information.
  EXPECT_EQ(popup.CurrentSelectStage(), 10);
  EXPECT_EQ(getVisibleParts(), "Locked StageInfo ");
  // Stage 5 follows the last cleared stage, so it can be started, but not swept.
  popup.MoveToStage(5);
  EXPECT_EQ(getVisibleParts(), "Start StageInfo ItemInfo ");

  // No stage can be started while the list is moving.
  const Vec2 center = Canvas::ToScreen({0, 400}), left = Canvas::ToScreen({-420, 400});
  // The world plays after each event, so the game sees the drag as separate steps instead of a
  // single jump.
  const auto movePointer = [&](PointerPhase phase, Vec2 position) {
    Input::Get().Post(PointerEvent{phase, position});
    world.PlayFor(0.05);
  };
  movePointer(PointerPhase::Down, left);
  movePointer(PointerPhase::Move, (left + center) / 2);
  movePointer(PointerPhase::Move, center);
  // While the list moves, the current stage is 0, which stands for no stage. The start button must
  // disappear with it.
  EXPECT_EQ(popup.CurrentSelectStage(), 0);
  EXPECT_EQ(getVisibleParts(), "ItemInfo ");
  movePointer(PointerPhase::Up, center);
  while (popup.CurrentSelectStage() == 0) world.PlayFor(0.05);
  // The drag moved the list to the right by 420 canvas units, which brings the card on the left of
  // stage 5 to the center.
  EXPECT_EQ(popup.CurrentSelectStage(), 4);

  const BigInteger energy = Amount(CurrencyType::Energy);
  // The button has no tap delay, because the player has chosen the stage himself.
  EXPECT_TRUE(Input::Get().Tap(world, "go_Start"));
  world.PlayFor(0.1);
  FinishLoading();
  EXPECT_EQ(Session::Current().GameStep, GameStep::InGame);
  EXPECT_EQ(Session::Current().LastStageNo, 4);
  // The selection was 11 before the popup opened, so 4 shows that the start has stored the stage
  // in the center.
  EXPECT_EQ(Player::SelectedStageNo(), 4);
  EXPECT_EQ(energy - Amount(CurrencyType::Energy), GameConfigManager::Instance()->GameStartNeedEnergy);
}

TEST_F(Stages, CardShowsTheMonstersOfTheWaves) {
  // The card is created on a canvas of its own, without the stage popup, so it can be filled
  // directly for each stage of the table.
  Object& canvas = world.Root().AddChild("Canvas");
  canvas.Add<Canvas>();
  auto& card = *CreateObject("layouts/cells/stage-place", canvas).Get<UIPopup_StageList_ListItem_StageInfo>();
  int stages = 0;
  for (const InGameStageInfoData& stage : Table_InGameStage::Instance()->StageInfo) {
    if (stage.Type != StageType::Normal) continue;
    // The figures are compared as sets, because a monster can come in several waves and the order
    // on the card doesn't matter here.
    std::set<std::string> expectedFigures;
    std::map<int, std::string> bosses;  // by the second in which they spawn
    for (const auto& [second, wave] :
         Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(stage.SpawnInfoIndex))
      for (const InGameStageSpawnInfoData* entry : wave) {
        // Boxes and goblins are left out here, so the comparison below fails if the card shows
        // them.
        if (entry->IsBox() || entry->No == MonsterNumber::Goblin) continue;
        const auto* monster = Table_Monster::Instance()->GetMonsterData(stage.Chapter, stage.StageNo, entry->No);
        const std::string figure = "figure/" + Name(monster->MonsterType);
        // The two branches have different types, a string and the result of insert(), so both are
        // cast to void to fit into one conditional expression.
        entry->Boss ? void(bosses[second] = figure) : void(expectedFigures.insert(figure));
      }
    // One card is used for all the stages, so Show() must also replace the figures of the stage
    // before.
    card.Show(stage.Chapter, stage.StageNo);
    std::set<std::string> shownFigures;
    for (const FigureImage* figure : card.Owner().GetAllInTree<FigureImage>()) shownFigures.insert(figure->art);
    // The map is sorted by second, so rbegin() is the boss that spawns last: with bosses at 60 and
    // 120, it is the one at 120. Earlier bosses aren't expected on the card. Each normal stage
    // needs at least one boss, because rbegin() of an empty map must not be dereferenced.
    expectedFigures.insert(bosses.rbegin()->second);
    EXPECT_EQ(shownFigures, expectedFigures) << stage.Chapter << "-" << stage.StageNo;
    EXPECT_EQ(card.Owner().Find<FigureImage>("tr_BossParent")->art, bosses.rbegin()->second);
    ++stages;
  }
  // Without this count, the test would also pass if the table had lost some of its normal stages.
  EXPECT_EQ(stages, Table_InGameStage::Instance()->MaxChapter * Function::GetStageCount());
}

TEST_F(Stages, ChestsHaveBadgesUntilTheyAreClaimed) {
  // The three stages differ in the health of the wall: full, above half and below half. Stage 3,
  // the selected one, can't be swept, and the chests to claim are in the stages before it.
  ClearStage(1, 100), ClearStage(2, 60), ClearStage(3, 20);
  Player::SetSelectedStageNo(3);
  EXPECT_TRUE(IsShown("GameStart/go_Noti"));
  UIPopup_StageSelect& popup = *UIPopup_StageSelect::Open();
  world.PlayFor(0.3);
  EXPECT_TRUE(IsShown("go_StageReward_Prev"));
  EXPECT_FALSE(IsShown("go_StageReward_Next"));
  EXPECT_FALSE(IsShown("go_Sweep"));
  // The button leads to the nearest earlier stage with a chest to claim, so from stage 3 it stops
  // at 2 and not at 1.
  Tap("go_StageReward_Prev");
  EXPECT_EQ(popup.CurrentSelectStage(), 2);
  const std::vector<UIChest*> chests = popup.Owner().GetAllInTree<UIChest>();
  EXPECT_TRUE(chests[0]->IsClaimable());
  const BigInteger gems = Amount(CurrencyType::Gem);
  chests[0]->Owner().Get<Button>()->Click();  // also claims the chests of the other stages
  world.PlayFor(0.5);
  CloseRewardPopup();
  // This leaves time for another reward popup to open. None may come, because the rewards of all
  // the stages belong in the one just closed.
  world.PlayFor(3);
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));
  EXPECT_GT(Amount(CurrencyType::Gem), gems);
  popup.MoveToStage(1);
  world.PlayFor(0.1);
  // The chests were collected at stage 2, but they are read again after the move to stage 1, whose
  // rewards were claimed along with those of stage 2.
  for (const UIChest* chest : chests) EXPECT_FALSE(chest->IsClaimable());
  EXPECT_FALSE(IsShown("GameStart/go_Noti"));
  EXPECT_FALSE(IsShown("go_StageReward_Next"));

  // The wall had full health in stage 1, so it can still be swept after its chests were claimed.
  EXPECT_TRUE(IsShown("go_Sweep"));
  const BigInteger energy = Amount(CurrencyType::Energy), gold = Amount(CurrencyType::Gold);
  Tap("go_Sweep");
  // A sweep costs as much energy as starting the stage.
  EXPECT_EQ(energy - Amount(CurrencyType::Energy), GameConfigManager::Instance()->GameStartNeedEnergy);
  EXPECT_GT(Amount(CurrencyType::Gold), gold);
  EXPECT_TRUE(IsShown("go_IngredientDouble"));
  CloseRewardPopup();
  // Spends exactly what is left, so the energy is 0 afterwards. It is needed again before the last
  // sweep, because energy from a new level would pay for that sweep.
  const auto useAllEnergy = [&] {
    Player::UserResourceData.UseCurrency(CurrencyType::Energy, Amount(CurrencyType::Energy), "Test", {});
  };
  useAllEnergy();
  Session::Current().CurrentTutorial = TutorialType::Tutorial_StageSweep;  // the first sweep is free, in a tutorial
  const BigInteger goldBeforeFreeSweep = Amount(CurrencyType::Gold);
  Tap("go_Sweep");
  EXPECT_GT(Amount(CurrencyType::Gold), goldBeforeFreeSweep);
  // The tutorial must end here, or the last sweep could be free as well and wouldn't show that
  // energy is needed.
  Session::Current().CurrentTutorial = TutorialType::None;
  CloseRewardPopup();
  world.PlayFor(3);
  ClosePopup("UIPopup_LevelUp");  // opened by the experience of two sweeps; a new level also gives energy
  world.PlayFor(0.5);
  useAllEnergy();
  const BigInteger goldWithoutEnergy = Amount(CurrencyType::Gold);
  // With no energy and no tutorial, the tap gives nothing, so there is no reward popup to close
  // either.
  Tap("go_Sweep");
  EXPECT_EQ(Amount(CurrencyType::Gold), goldWithoutEnergy);
}

TEST_F(Stages, NewChapterIsShownOnceAndCanBeEntered) {
  for (int stage = 1; stage <= 10; ++stage) ClearStage(stage, 30);
  Player::AddNewOpenChapter(2);
  UIPopup_ChapterSelect::Open();
  world.PlayFor(3);
  // The test must stop here if the popup is missing, because the next line uses its instance.
  ASSERT_TRUE(UIPopup_ChapterSelect_New::GetActive());
  UIPopup_ChapterSelect_New::Instance()->Close();
  UIPopup_ChapterSelect::Instance()->Close();
  // The chapter list is opened a second time to prove that the announcement of chapter 2 isn't
  // repeated.
  UIPopup_ChapterSelect::Open();
  world.PlayFor(0.3);
  EXPECT_FALSE(UIPopup_ChapterSelect_New::GetActive());

  const UIPopup_ChapterSelect& popup = *UIPopup_ChapterSelect::Instance();
  // Clicks the item of a chapter, which opens its information. A second click on the same chapter
  // closes it again, as the two clicks on chapter 1 show.
  const auto choose = [&](int chapter) {
    popup.GetChapterItem(chapter)->Owner().Get<Button>()->Click();
    world.PlayFor(0.3);
  };
  std::vector<bool> areVisible;
  for (int chapter = 1; chapter <= 4; ++chapter) areVisible.push_back(popup.GetChapterItem(chapter)->Owner().IsShown());
  // Chapters 1 and 2 are open, chapter 3 is shown although it can't be entered yet, and chapter 4
  // stays hidden.
  EXPECT_THAT(areVisible, ElementsAre(true, true, true, false));
  choose(1);
  EXPECT_FALSE(popup.Info().Button_Enable().IsShown());  // the player is in this chapter
  choose(1);
  EXPECT_FALSE(popup.ActiveInfoPopup());
  choose(3);
  EXPECT_FALSE(popup.Info().Button_Enable().IsShown());
  choose(2);
  popup.Info().Button_Enable().Get<Button>()->Click();
  EXPECT_TRUE(Session::Current().IsLoading);
  FinishLoading();
  EXPECT_EQ(Player::SelectedChapterNo(), 2);
  // Ten stages of chapter 1 are cleared, but entering chapter 2 must begin at its stage 1.
  EXPECT_EQ(Player::SelectedStageNo(), 1);
  EXPECT_FALSE(UIPopup_ChapterSelect::GetActive());
}

TEST_F(Stages, ClaimableGoalsAreFirst) {
  Table_Achievement& table = *Table_Achievement::Instance();
  for (TableAchievementData& row : table.Common)
    if (row.AchieveCategory == UserEventType::HeroRecruit && row.Step == 1) row.Goal = 5;
  // With the goal of step 1 set to 5, seven recruits give "7/5" and a claimable row. Claiming uses
  // up 5 of them, so step 2 begins with 7 - 5 = 2.
  QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 7);
  AchievementData& goals = Player::UserAchievementData.AchievementDictionary[QuestType::Common][0];
  goals.AchievementStepDictionary[UserEventType::MonsterKill] = 99;  // a step that the table doesn't have any more
  UIPopup_QuestList& popup = *UIPopup_QuestList::Open();
  popup.PageController->SetPage(1);
  world.PlayFor(0.3);
  // The first row is taken without looking at its title, so the text check below also proves that
  // the claimable goal was sorted to the top.
  UIGoalRow& row = *popup.Owner().Find("Goals")->GetAllInTree<UIGoalRow>().front();
  // Joins the title, the step and the count, and adds "!" if the row can be claimed.
  const auto getText = [&] {
    std::string text;
    for (const char* label : {"txt_Title", "txt_Level", "txt_QuestCount"}) text += row.Owner().Find<Label>(label)->text;
    return text + (row.Owner().Find("go_Claim")->IsShown() ? "!" : "");
  };
  const std::string title = Translate("Title_Achievement_HeroRecruit");
  const int steps = table.GetAchievementCount(QuestType::Common, 0, UserEventType::HeroRecruit);
  EXPECT_EQ(getText(), FormatText("{0}(1/{1})7/5!", title, steps));
  EXPECT_TRUE(IsShown("GoalTab/go_Noties"));
  row.Owner().Find<Button>("go_Claim")->Click();
  world.PlayFor(0.5);
  CloseRewardPopup();
  world.PlayFor(2);
  // Only the beginning is compared, because the goal of step 2 comes from the table and isn't
  // fixed by this test.
  EXPECT_THAT(getText(), testing::StartsWith(FormatText("{0}(2/{1})2/", title, steps)));
  // Scrolling far down fills the last rows too, so that a goal with an unknown step, like 99
  // above, would be noticed by its empty title.
  popup.Owner().Find("Goals")->Get<List>()->ScrollTo(99);
  world.PlayFor(0.3);
  for (const UIGoalRow* line : popup.Owner().Find("Goals")->GetAllInTree<UIGoalRow>())
    EXPECT_NE(line->Owner().Find<Label>("txt_Title")->text, "");
  EXPECT_FALSE(IsShown("GoalTab/go_Noties"));
}

// A newer table can raise the goal of a quest that is already completed.
TEST_F(Stages, CompletedQuestCanBeClaimedAfterItsGoalWasRaised) {
  // The dishes are sold before the goals are doubled, so the quest is completed under the old
  // goal. In the other order, this would only test an ordinary quest.
  QuestManager::SendUserEventAction(UserEventType::SellDish, 1000);
  std::string title;
  for (TableDailyQuestData& quest : Table_Quest::Instance()->DailyQuest) {
    quest.Goal *= 2;
    if (quest.QuestType == UserEventType::SellDish)
      title = FormatText(Translate("Title_DailyQuest_SellDish"), quest.GoalCount);
  }
  UIPopup_QuestList& popup = *UIPopup_QuestList::Open();
  world.PlayFor(0.3);
  const int previousCount = int(Player::UserDailyQuestData.QuestClaimedList.size());
  // The row is recognized by its translated title, which contains the goal count.
  for (const UIGoalRow* row : popup.Owner().Find("Quests")->GetAllInTree<UIGoalRow>())
    if (row->Owner().Find<Label>("txt_Title")->text == title) row->Owner().Find<Button>("go_Claim")->Click();
  EXPECT_GT(int(Player::UserDailyQuestData.QuestClaimedList.size()), previousCount);
}

// The quests of the new day start when the list closes. Goals that are already reached at midnight must count for the
// new day.
TEST_F(Stages, DailyQuestsStayUntilTheListCloses) {
  const UserDailyQuestData& daily = Player::UserDailyQuestData;
  // The list is closed once by its own Close() and once by Clear() of the popup manager, and the
  // new day must start in both cases. The second pass can claim quest 1 again because the first
  // one ends with it completed and unclaimed.
  for (const bool byBackKey : {true, false}) {
    UIPopup_QuestList::Open();
    EXPECT_TRUE(Claims::ClaimDailyQuest(1));
    QuestManager::Instance()->ResetDailyQuest();  // midnight
    // The reset came while the list was open, so the claim of the old day must still be there.
    EXPECT_TRUE(daily.IsClaimedDailyQuestPoint(1));
    if (byBackKey)
      UIPopup_QuestList::Instance()->Close();
    else
      UIPopupManager::Instance()->Clear();
    EXPECT_TRUE(daily.Active);
    EXPECT_FALSE(daily.IsClaimedDailyQuestPoint(1));
    EXPECT_TRUE(daily.IsClearDailyQuest(1));  // quest 1 is to open the game on this day
    world.PlayFor(1);
  }
}

TEST_F(Stages, AttendanceShowsTheRewardsOfAWeek) {
  UserAttendanceData& attendance = Player::UserAttendanceData;
  // Brings the player to day 8 with days 1 to 7 received, so the second week has just begun. The
  // condition skips the days that the started game has already counted.
  for (int day = 1; day <= 8; ++day) {
    if (day > attendance.AttendanceDay) attendance.AddAttendanceDay();
    if (day < 8) attendance.AddReceivedDay(day);
  }
  // Day 9 is the second cell of the second week, index (9 - 1) % 7 = 1. Its reward becomes a hero
  // before the popup opens, so that the portrait can be checked.
  for (TableDailyAttendance& row : Table_Quest::Instance()->DailyAttendance)
    if (row.Day == 9) row.RewardDictionary = {{CurrencyType::Hero, int(CharacterType::Pirate)}};
  const UIPopup_Attendance& popup = *UIPopup_Attendance::Open();
  world.PlayFor(0.3);
  // Returns the text of the day and the state that is shown, without its "go", for example
  // "_Enabled". The result is empty if no state is shown.
  const auto getDayState = [&](int index) {
    const Object& item = popup.GetItem(index)->Owner();
    for (const char* state : {"go_Disabled", "go_Enabled", "go_Passed"})
      if (item.Find(state)->IsShown()) return item.Find<Label>("txt_Day")->text + std::string(state + 2);
    return std::string();
  };
  const auto getDayText = [](int day) { return FormatText(Translate("Title_Attendance_Day"), day); };
  // Day 8 is labeled as day 1, because the cells count the days within the week.
  EXPECT_EQ(getDayState(0), getDayText(1) + "_Enabled");
  EXPECT_EQ(getDayState(1), getDayText(2) + "_Disabled");
  EXPECT_EQ(popup.GetItem(1)->Owner().Find<Image>("img_Currency")->picture, "figure/Pirate#portrait");
  // The cell of day 9 is clicked first, and this must have no effect since that day hasn't come.
  // The last received day is therefore 8.
  for (const int index : {1, 0}) popup.GetItem(index)->Owner().Get<Button>()->Click();
  world.PlayFor(0.5);
  EXPECT_EQ(attendance.ReceivedList.back(), 8);
  CloseRewardPopup();
  EXPECT_EQ(getDayState(0), getDayText(1) + "_Passed");
  // The popup is still open, so its next cell must become claimable without being opened again.
  attendance.AddAttendanceDay();  // midnight
  EXPECT_EQ(getDayState(1), getDayText(2) + "_Enabled");
}

TEST_F(Stages, AttendanceRewardOfEachDayCanBeClaimed) {
  UserAttendanceData& attendance = Player::UserAttendanceData;
  // These are the first and last days of both weeks, where a wrong week or index would show.
  for (const int day : {1, 7, 8, 14}) {
    // The earlier days are marked as received, so that the tested day is the one left to claim.
    for (int previousDay = 1; previousDay < day; ++previousDay) attendance.AddReceivedDay(previousDay);
    while (attendance.AttendanceDay < day) attendance.AddAttendanceDay();
    UIPopup_Attendance& popup = *UIPopup_Attendance::Open();
    world.PlayFor(0.3);
    // The reward is a hero in the first week, and tickets in the second.
    const Object& lastDay = popup.GetItem(6)->Owner();
    EXPECT_EQ(lastDay.Find("go_Character")->IsShown(), day <= 7);
    EXPECT_EQ(lastDay.Find("img_Gift")->IsShown(), day > 7);
    if (day > 7) {
      EXPECT_EQ(lastDay.Find<Image>("img_Gift")->picture, "icon/HeroTicket_Gold");
    }
    // Turns the day into an index within its week: 7 and 14 give 6, while 1 and 8 give 0.
    popup.GetItem((day - 1) % 7)->Owner().Get<Button>()->Click();
    world.PlayFor(0.5);
    ASSERT_TRUE(attendance.IsReceivedDay(day)) << "day " << day;
    CloseRewardPopup();
    popup.Close();
  }
}

TEST_F(Stages, PassCanBeBoughtInItsPopup) {
  Player::SetLevel(4);
  UIPopup_LevelUpPass& popup = *UIPopup_LevelUpPass::Open();
  // Counts the reward cells in which the widget is shown. It plays a moment first, so it can be
  // called right after a click.
  const auto countVisible = [&](const char* widget) {
    world.PlayFor(0.3);
    size_t count = 0;
    for (const UIPassReward* cell : popup.Owner().GetAllInTree<UIPassReward>())
      count += cell->Owner().Find(widget)->IsShown();
    return count;
  };
  EXPECT_GT(countVisible("go_Lock"), 0);
  // Nothing can be claimed at level 4 before the pass is bought, so the rewards counted later come
  // from the purchase.
  EXPECT_EQ(countVisible("go_Claim"), 0);
  Tap("Offer/buy/go_Free");
  CloseRewardPopup();
  world.PlayFor(2);  // until the pass has flown to its target
  EXPECT_EQ(countVisible("go_Lock"), 0);
  const size_t claimableCount = countVisible("go_Claim");
  EXPECT_GT(claimableCount, 0);
  const BigInteger crystals = Amount(CurrencyType::Crystal);
  // Visibility is checked again for each cell just before its click, so a reward that an earlier
  // click has already claimed is skipped.
  for (UIPassReward* cell : popup.Owner().GetAllInTree<UIPassReward>())
    if (cell->Owner().Find("go_Claim")->IsShown()) cell->Owner().Get<Button>()->Click();
  EXPECT_GT(Amount(CurrencyType::Crystal), crystals);
  EXPECT_EQ(countVisible("go_Claim"), 0);
}

TEST_F(Stages, MailsCanBeClaimedOneByOneOrTogether) {
  const int now = TimeManager::GetCurrentTime(false);
  // The mails are added in the order 1, 3, 2, so the expected order 3, 2, 1 can only come from
  // sorting by time, latest first.
  for (const int days : {1, 3, 2})
    Player::UserMailData.AddLocalRewardInfo(
        {.Title = "Gift " + std::to_string(days), .RewardList = {{MailItemType::Currency, int(CurrencyType::Gem), 10}}},
        now + days * TimeManager::Day);
  UIPopup_Mailbox& box = *UIPopup_Mailbox::Open();
  // Lists the gifts from top to bottom, with "-" for received and "+" for open ones. Other mails
  // are skipped, and substr(5) drops "Gift ", so an open "Gift 3" becomes "3+ ".
  const auto getText = [&] {
    world.PlayFor(0.3);
    std::string text;
    for (const UIPopup_Mailbox_Item* row : box.Owner().GetAllInTree<UIPopup_Mailbox_Item>())
      if (const std::string& title = row->Owner().Find<Label>("txt_Titles")->text; title.starts_with("Gift"))
        text += title.substr(5) + (row->Owner().Find("go_Received")->IsShown() ? "- " : "+ ");
    return text;
  };
  EXPECT_EQ(getText(), "3+ 2+ 1+ ");
  const BigInteger gems = Amount(CurrencyType::Gem);
  box.Owner().GetAllInTree<UIPopup_Mailbox_Item>()[2]->Owner().Get<Button>()->Click();  // the first row is the welcome
                                                                                        // mail
  world.PlayFor(0.5);
  // The click on the row has only opened the letter. The reward is claimed there, and the letter
  // then has to be closed separately from the reward popup.
  Tap("go_Claimable");
  CloseRewardPopup();
  UIPopup_Mailbox_Letter::Instance()->Close();
  EXPECT_EQ(getText(), "3+ 2- 1+ ");
  EXPECT_EQ(Amount(CurrencyType::Gem) - gems, 10);
  // This mail arrives while the mailbox is open.
  Player::UserMailData.AddLocalRewardInfo({.Title = "Late"}, now + TimeManager::Day);
  // The late mail has no rewards, so claiming everything must cope with an empty one. It doesn't
  // appear in getText(), because its title doesn't start with "Gift".
  Tap("go_ClaimAll");
  CloseRewardPopup();
  EXPECT_EQ(getText(), "3- 2- 1- ");
  // The three gifts give 3 * 10 = 30 gems, including the 10 claimed before. Other mails may add
  // more, so this is a lower bound.
  EXPECT_GE(Amount(CurrencyType::Gem) - gems, 30);
  EXPECT_FALSE(IsShown("go_ClaimAll"));
  EXPECT_FALSE(IsShown("Mail/go_Noti"));
  UIPopup_Mailbox::Instance()->Close();
  UIPopup_Mailbox::Open();
  // Received mails stay in the list with their mark while the mailbox is open, and are gone once
  // it has been closed and opened again.
  EXPECT_THAT(Player::UserMailData.LocalRewardInfoList, IsEmpty());
}

TEST_F(Stages, RandomTapsCauseNoErrors) {
  // The wall's health runs from 10 to 100 percent, so the stages differ in what can be claimed.
  // With the chapter, energy, pass and goals below, the taps find many things to act on.
  for (int stage = 1; stage <= 10; ++stage) ClearStage(stage, stage * 10);
  Player::AddNewOpenChapter(2);
  Player::UserResourceData.AddCurrency(CurrencyType::Energy, 500);
  Player::UserResourceData.AddCurrency(CurrencyType::LevelUpPass01, 1);
  Player::SetLevel(9);
  QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 40);
  const std::vector<std::string> popups{"UIPopup_StageSelect", "UIPopup_ChapterSelect", "UIPopup_QuestList",
                                        "UIPopup_Attendance",  "UIPopup_LevelUpPass",   "UIPopup_InfinityTowerPass",
                                        "UIPopup_Mailbox"};
  // The fixed seed repeats the same choices in each run, so a failure can be reproduced.
  Random random(11);
  for (int tap = 0; tap < 1500; ++tap) {
    // A tap may have started a stage. Going back to the restaurant comes before the loading check,
    // so that a load begun here is finished before the next tap.
    if (Session::Current().GameStep == GameStep::InGame) SceneChanger::Get().ChangeToRestaurant();
    if (Session::Current().IsLoading) FinishLoading();
    if (random.Chance(0.1f)) OpenPopup(random.Pick(popups));
    if (random.Chance(0.02f)) UIPopup_ChapterAchievement::Open(random.Int(1, 3));
    if (random.Chance(0.02f)) QuestManager::Instance()->ResetDailyQuest();
    if (random.Chance(0.05f)) Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    // The range covers a canvas of 1080 by 1920 units around its center, so a tap can land
    // anywhere, also beside the open popup.
    Input::Get().Tap(Canvas::ToScreen({random.Float(-540, 540), random.Float(-960, 960)}));
    // The varying pauses let taps arrive both during animations and after them.
    world.PlayFor(random.Float(0.02f, 0.4f));
  }
}
}  // namespace
