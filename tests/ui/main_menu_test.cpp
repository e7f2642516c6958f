// Tests the main menu of the restaurant in the whole running game, for a new player, and the closing animation of
// popups.
#include "engine/recording_painter.h"
#include "engine/view/widgets/input.h"
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/restaurant.h"
#include "tests/ui/screen.h"
#include "ui/frame/closing_animation.h"
#include "ui/screens/battle/warning_exit.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/home/menu.h"

using testing::IsEmpty;

namespace {
// Drives the started game through its player data and singletons, lets frames run with
// world.PlayFor, and then reads widgets by object name through Text and IsShown. The fixture
// starts the game in its constructor, so a test body begins with the menu already there. Where a
// test checks right after a change, without playing frames, the page has to react to the change
// itself. The animation test does without the fixture and builds a small world of its own, in
// which it compares recorded drawings.
struct MainMenu : ScreenTest {
  MainMenu() { StartGame(); }
  UIOutGame_MenuPage_Main& Page() { return *UIOutGame_MenuPage_Main::Instance(); }
  UserResourceData& Resources() { return UserDataManager::UserResourceData; }
  // Reads from the first rift row which stage unlocks the rift and marks just that stage as
  // cleared, so the tests need no fixed chapter or stage number for it.
  static void OpenRift() {
    const TableDungeonData& rift = *Table_Dungeon::Instance()->GetTableDungeonData(StageType::Dungeon_Rift, 1);
    UserDataManager::AddClearStage(rift.UnlockChapterNo, rift.UnlockStageNo);
  }
};

TEST_F(MainMenu, CountersShowThePlayersCurrencies) {
  // 1234567 reads as 1.23m, in millions with two decimals. Gold the player already owns counts
  // too, so a large starting amount would change the text.
  Resources().AddCurrency(CurrencyType::Gold, BigInteger(1234567));
  // The expected 95/100 needs a player who begins with exactly 100 energy. Falling below the limit
  // is what brings up the refill timer.
  Resources().UseCurrency(CurrencyType::Energy, BigInteger(5), "Test", {});
  world.PlayFor(2);
  EXPECT_EQ(Text("goldCount"), "1.23m");
  EXPECT_EQ(Text("energyCount"), "95/100");
  EXPECT_TRUE(IsShown("go_EnergyRefillTimer"));
  // Only the form of the time is checked, because the countdown has already moved on while the
  // frames were played.
  EXPECT_THAT(Text("txt_EnergyRefillTimer"), testing::MatchesRegex("[0-9][0-9]:[0-9][0-9]"));

  // 95 + 5 reaches the limit of 100 again, so there is nothing left to wait for and the timer has
  // to go.
  Resources().AddCurrency(CurrencyType::Energy, BigInteger(5));
  world.PlayFor(2);
  EXPECT_FALSE(IsShown("go_EnergyRefillTimer"));
}

TEST_F(MainMenu, BubbleListsTheIngredientsOfAChapter) {
  EXPECT_TRUE(IsShown("go_IngredientRunOut"));
  // The ingredient comes from the table, so the list of chapter 1 must not be empty.
  const CurrencyType bread = Table_Food::Instance()->GetIngredientIDList(1).front();
  Resources().AddCurrency(bread, BigInteger(12));
  world.PlayFor(1);
  EXPECT_FALSE(IsShown("go_IngredientRunOut"));
  EXPECT_EQ(Text("txt_IngdCount"), "12");
  // The same button opens and closes the bubble; the second tap below has to hide it again.
  Tap("ingredientCountButton");
  EXPECT_TRUE(IsShown("go_IngredientBubble"));
  EXPECT_EQ(Text("Cells/items/txt_Count"), "12");
  Tap("ingredientCountButton");
  EXPECT_FALSE(IsShown("go_IngredientBubble"));

  // The arrow buttons must not move when the next chapter has more ingredients.
  for (const CurrencyType ingredient : Table_Food::Instance()->GetIngredientIDList(2))
    Resources().AddCurrency(ingredient, 1);
  // Chapters 1 and 2 are cleared while the bubble is closed, so that it can turn to the second
  // page once it is opened again.
  for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(1, stage);
  for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(2, stage);
  Tap("ingredientCountButton");
  // Looks the button up at each call and returns its area by value, so the earlier area stays as
  // it was when the page turns.
  const auto arrow = [&] { return Box::Find(*world.Root().Find("go_IngredientBubble/go_NextButton"))->CanvasArea(); };
  // The opened bubble gets half a second before it is measured, so that the first area isn't taken
  // while it is still appearing.
  world.PlayFor(0.5);
  const Rect previousArea = arrow();
  Tap("go_NextButton");
  EXPECT_EQ(Text("txt_Page"), FormatText(Translate("Desc_Branch"), 2));
  EXPECT_EQ(arrow(), previousArea);
}

// The copy of a closed popup must look like the popup: heroes keep their pose, and objects that have faded out stay
// invisible.
TEST(ClosingAnimation, LooksLikeTheClosedPopup) {
  // The popup is made from a template with two figures: one held in a pose by its clip, and one
  // whose clip fades it out.
  World world;
  Object& canvas = world.Root().AddChild("Canvas");
  canvas.Add<Canvas>();
  Object& popup = Template::Parse(R"({"children": [
      {"name": "Hero", "Box": {"size": [100, 100]}, "FigureImage": {"art": "figure/Knight"},
       "ClipPlayer": {"clip": "ui/hero#cheer"}},
      {"name": "Flash", "FigureImage": {"art": "figure/Chef"}, "ClipPlayer": {"clip": "ui/show#flash"}}]})",
                                  "popup")
                      ->CreateObject(canvas);
  // Draws into a fresh recorder at each call, so two results can be compared entry by entry
  // without traces of earlier drawings.
  const auto getDrawnTransforms = [&] {
    RecordingPainter notebook;
    DrawCanvases(world, notebook);
    return notebook.transforms;
  };
  // 30 frames of 1/60 second move the clips half a second on. The comma makes the drawing part of
  // the loop body, so each frame is also drawn, as in a running game.
  for (int frame = 0; frame < 30; ++frame) world.PlayFrame(1 / 60.), getDrawnTransforms();
  const std::vector<Matrix> before = getDrawnTransforms();
  // The order matters: the copy is made while the popup is still active, and hiding the popup
  // afterwards leaves only the copy in the second drawing. No frame is played in between, so the
  // copy is compared before the animation has moved it.
  PlayClosingAnimation(popup);
  popup.SetActive(false);
  const std::vector<Matrix> after = getDrawnTransforms();
  // This must stop the test on a difference, because the loop below uses the size of the first
  // list to index both. A faded object that is drawn again would show up here.
  ASSERT_EQ(after.size(), before.size());
  // The point lies 50 units away from the origin, so a wrong rotation or scale is noticed as well
  // as a wrong position.
  for (size_t i = 0; i < before.size(); ++i)
    EXPECT_LT((after[i].TransformPoint({0, 50}) - before[i].TransformPoint({0, 50})).Length(), 0.1f);
}

TEST_F(MainMenu, RewardsFlyToVisibleWidgets) {
  using enum CurrencyType;
  // Asks for the target again at each call, since the widget that rewards fly to may differ after
  // a change of page.
  const auto isTargetVisible = [](CurrencyType type) {
    return Box::Find(*GameCallbacks::Get().GetCurrencyTarget(type))->IsCenterVisible();
  };
  // Gold has a visible target on both pages, while the ingredient and the silver ticket have one
  // on the main page only.
  const struct {
    MenuType page;
    CurrencyType type;
    bool isVisible;
  } cases[] = {
      {MenuType::Main, Ingd_1001, true},  {MenuType::Main, Gold, true}, {MenuType::Main, HeroTicket_Silver, true},
      {MenuType::Shop, Ingd_1001, false}, {MenuType::Shop, Gold, true}, {MenuType::Shop, HeroTicket_Silver, false}};
  for (const auto& [page, type, isVisible] : cases) {
    UIOutGame::Instance()->SetMenu(page);
    world.PlayFor(1);
    EXPECT_EQ(isTargetVisible(type), isVisible) << Name(page) << " " << Name(type);
  }
  // Goes back to the page where gold was visible in the cases above, so that the popup alone can
  // be the reason for the different result.
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  OpenPopup("UIPopup_Attendance");
  world.PlayFor(1);
  EXPECT_FALSE(isTargetVisible(Gold));  // the popup covers the whole screen
}

TEST_F(MainMenu, ButtonsCanBeHidden) {
  Page().SetHideUI(true);
  EXPECT_FALSE(IsShown("GameStart"));
  Page().SetHideUI(false);
  EXPECT_TRUE(IsShown("GameStart"));
}

TEST_F(MainMenu, ButtonTextsFollowTheLanguage) {
  // Whatever language the game began with, the step from KOR to ENG is a real change, so a text
  // that is only set once can't pass.
  for (const LanguageType language : {LanguageType::KOR, LanguageType::ENG}) {
    LocalizeManager::Instance()->ChangeLanguage(language);
    EXPECT_EQ(Text("txt_Stage"), FormatText(Table_Language::Instance()->GetLanguage("Label_Battle", language), 1, 1));
  }
}

TEST_F(MainMenu, BadgesFollowThePlayersProgress) {
  // The badge is a child of its button, so "Attendance" is looked up as "Attendance/go_Noti".
  const auto hasBadge = [&](std::string_view button) { return IsShown(std::string(button) + "/go_Noti"); };
  UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  EXPECT_TRUE(hasBadge("Attendance"));
  EXPECT_TRUE(attendance.AddReceivedDay(1));
  EXPECT_FALSE(hasBadge("Attendance"));
  // Each round adds a day, which brings the badge back, and claims it. The loop ends only because
  // AddAttendanceDay raises AttendanceDay towards the maximum.
  while (attendance.AttendanceDay < Table_Quest::Instance()->MaxAttendanceDay) {
    attendance.AddAttendanceDay();
    EXPECT_TRUE(hasBadge("Attendance"));
    attendance.AddReceivedDay(attendance.AttendanceDay);
  }
  EXPECT_FALSE(IsShown("Attendance"));  // all rewards for attendance were claimed
}

TEST_F(MainMenu, BubbleOfThePassIsHiddenByATap) {
  // The pass opens at a level from the configuration. SetHideUI(false) afterwards has the page
  // show its buttons with the new level, although they weren't hidden before.
  UserDataManager::SetLevel(GameConfigManager::Instance()->LevelUpPass_OpenLevel);
  Page().SetHideUI(false);
  EXPECT_TRUE(IsShown("LevelUpPass/go_Bubble"));
  Tap("LevelUpPass");
  EXPECT_FALSE(IsShown("LevelUpPass/go_Bubble"));
}

TEST_F(MainMenu, RiftNotificationCoversNoOtherText) {
  UserDataManager::AddClearStage(1, 10);
  OpenRift();
  UserDataManager::SetLevel(GameConfigManager::Instance()->LevelUpPass_OpenLevel);
  RankDataManager& ranks = *RankDataManager::Instance();
  // 90000 seconds are 25 hours. The twelve combinations below take only 0.1 seconds each, so the
  // week can't end during the test.
  ranks.currentState = {
      .weekNo = 1, .weekState = RiftWeekState::Ranking, .endTime = TimeManager::GetCurrentTime(true) + 90000};
  Page().SetHideUI(false);
  for (const LanguageType language : {LanguageType::KOR, LanguageType::ENG}) {
    LocalizeManager::Instance()->ChangeLanguage(language);
    for (const int lastWeek : {0, 1})
      for (const RiftNotification notification :
           {RiftNotification::ChangeRank, RiftNotification::TimeLeft, RiftNotification::Finish}) {
        ranks.currentState.prevWeekNo = lastWeek;
        // The state is written first and announced next, and the notification comes last, so that
        // the page meets it with the state of this round.
        ranks.riftStateUpdateNotification.Emit();
        ranks.riftNotification.Emit(notification);
        // The area depends on the text, so a few frames must pass before it is measured.
        world.PlayFor(0.1);
        const Rect notificationArea = Box::Find(*world.Root().Find("go_NotificationAlarm"))->CanvasArea();
        // A hidden widget may lie under the notification; only shown ones count. The names must
        // exist in the tree, because the result of Find is dereferenced at once.
        for (const char* name : {"LevelUpPass/go_Bubble", "InfinityTower", "Rift/txt_Title", "Rift/txt_RemainTime"}) {
          const Object& other = *world.Root().Find(name);
          EXPECT_FALSE(other.IsShown() && Box::Find(other)->CanvasArea().Overlaps(notificationArea))
              << name << ", " << Text("txt_NotificationAlarm");
        }
      }
  }
}

TEST_F(MainMenu, RiftNotificationStaysUntilItsWeekEnds) {
  UserDataManager::AddClearStage(1, 10);
  OpenRift();
  RankDataManager& ranks = *RankDataManager::Instance();
  ranks.currentState = {
      .weekNo = 1, .weekState = RiftWeekState::Running, .endTime = TimeManager::GetCurrentTime(true) + 1000};
  // The notification is sent during the battle and has to be there after the return to the
  // restaurant, so it must outlive the change of scene.
  for (const bool toBattle : {true, false}) {
    toBattle ? SceneChanger::Get().ChangeToBattle({}) : SceneChanger::Get().ChangeToRestaurant();
    // Waits until loading is over, but for no more than 20 seconds, so a scene that never loads
    // fails the checks instead of hanging the test.
    for (int second = 0; second < 20 && Session::Current().IsLoading; ++second) world.PlayFor(1);
    if (toBattle) ranks.riftNotification.Emit(RiftNotification::ChangeRank);
  }
  EXPECT_TRUE(IsShown("go_NotificationAlarm"));
  EXPECT_FALSE(IsShown("Rift/txt_Title"));

  ranks.riftNotification.Emit(RiftNotification::TimeLeft);
  // The language changes while the notification is showing, so its text has to be translated again
  // without a new signal.
  LocalizeManager::Instance()->ChangeLanguage(LanguageType::KOR);
  EXPECT_EQ(Text("txt_NotificationAlarm"),
            Table_Language::Instance()->GetLanguage("Desc_Rift_Noti_TimeLeft", LanguageType::KOR));
  LocalizeManager::Instance()->ChangeLanguage(LanguageType::ENG);
  // Only the end time moves, while weekNo stays 1. That and the signal are enough for the
  // notification to count as belonging to a past week.
  ranks.currentState.endTime += TimeManager::Week;
  ranks.riftStateUpdateNotification.Emit();
  EXPECT_FALSE(IsShown("go_NotificationAlarm"));
}

TEST_F(MainMenu, BattleContinuesWhenAllPopupsHaveClosed) {
  SceneChanger::Get().ChangeToBattle({});
  for (int second = 0; second < 20 && Session::Current().IsLoading; ++second) world.PlayFor(1);
  // The battle runs if game time grows while half a second is played; a pause keeps it still. Each
  // call therefore uses up half a second itself.
  const auto isBattleRunning = [&] {
    const double previousTime = world.time.game;
    world.PlayFor(0.5);
    return world.time.game > previousTime;
  };
  UIPopup_WarningExit::Open();
  EXPECT_FALSE(isBattleRunning());
  // The toast is still there when the popup closes, and it must not keep the battle paused.
  ShowToast("Soup is ready");
  UIPopup_WarningExit::Instance()->Close();
  EXPECT_TRUE(isBattleRunning());

  UIPopup_WarningExit::Open();
  // Two popups are open now, so closing the one that was opened first must not let the battle go
  // on.
  OpenPopup("UIPopup_NormalLoading");  // waits for a response that never comes, and closes after 30 seconds
  UIPopup_WarningExit::Instance()->Close();
  EXPECT_FALSE(isBattleRunning());
  // With the half second spent in the check above, 30.5 seconds have passed, which is just beyond
  // the 30 after which the popup closes.
  world.PlayFor(30);
  EXPECT_TRUE(isBattleRunning());
}
}  // namespace
