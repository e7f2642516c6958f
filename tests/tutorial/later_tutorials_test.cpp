// Tests each later tutorial with a save in which it is about to start.
#include "battle/board/drops.h"
#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "new_player_test.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "players/tutorial_setup.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/shop.h"
#include "tutorial/tutorial_manager.h"
#include "tutorial/ui_popup_tutorial.h"
#include "tutorial/ui_tutorial.h"
#include "ui/screens/home/menu.h"
#include "ui/screens/profile/inventory.h"
#include "ui/screens/shop/shop.h"

using testing::IsEmpty;
using testing::Not;
using enum TutorialType;

// Runs the whole game with a save that is prepared for one tutorial, and checks that this tutorial
// starts, can be finished and doesn't get in the player's way. A test lists the open tutorials,
// starts the game, applies a TutorialSetup to the player and loads the restaurant again, because
// that second visit is the one that sees the prepared player. From there it taps widgets and
// advances the world's time, then reads the running tutorial and the done flags. The parameterized
// tests repeat this for the entries of TutorialSetup::All(), while the single tests bring their
// own setups.
void PrintTo(const TutorialSetup& setup, std::ostream* out) { *out << Name(setup.tutorial); }

namespace {
// Serves both TEST_P and TEST_F. A TEST_F on this fixture must not call GetParam(), because
// GoogleTest only provides a parameter in TEST_P.
struct LaterTutorialTest : NewPlayerFixture, testing::WithParamInterface<TutorialSetup> {
  // Adds to openTutorials instead of replacing it, so a test can put further tutorials there
  // first. This has to happen before Start().
  void StartAndReturn(const TutorialSetup& setup) {
    openTutorials.push_back(setup.tutorial);
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    ReturnToRestaurant(setup);
  }
  // Needs a running game, and can be called repeatedly: the tests with several delays use it to
  // begin each attempt with the same player.
  void ReturnToRestaurant(const TutorialSetup& setup) {
    setup.PreparePlayer();
    SceneChanger::Get().ChangeToRestaurant();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  // The colon after the name matters: without it, the steps of Tutorial_RecruitHero_Special would
  // also count for Tutorial_RecruitHero.
  static size_t CountLoggedSteps(TutorialType tutorial) {
    return size_t(std::ranges::count_if(Analytics::Instance()->Events(), [&](const std::string& event) {
      return event.find(fmt::format("Tutorial:{}:", Name(tutorial))) != std::string::npos;
    }));
  }
};

TEST_P(LaterTutorialTest, TutorialsCanBeFinished) {
  const TutorialType tutorial = GetParam().tutorial;
  StartAndReturn(GetParam());
  // Play() checks its condition before the first tap, so a tutorial that was already done would
  // pass the next check without being played.
  EXPECT_FALSE(IsTutorialDone(tutorial));
  NewPlayerBot player(*world, 1);
  // Waits for both conditions, because a tutorial may be marked as done while its last step is
  // still running.
  EXPECT_EQ(Play(player, 100, [&] { return IsTutorialDone(tutorial) && GetRunningTutorial() == None; }), "");
  // The player can start a battle afterwards, and the tutorial doesn't start again.
  EXPECT_EQ(Play(player, 100, [&] { return Session::Current().GameStep == GameStep::InGame; }), "");
  const size_t steps = CountLoggedSteps(tutorial);
  // Without any logged step, the comparison at the end would be 0 == 0 and prove nothing.
  EXPECT_GT(steps, 0);
  if (tutorial == Tutorial_StageSweep) {
    EXPECT_EQ(Session::Current().LastStageNo, 3);  // the stage after it, and not the one that he has swept
  }
  SceneChanger::Get().ChangeToRestaurant();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  world->PlayFor(3);
  EXPECT_EQ(GetRunningTutorial(), None);
  // GetRunningTutorial() only shows the state after the three seconds. The number of steps also
  // reveals a tutorial that started and ended in between.
  EXPECT_EQ(CountLoggedSteps(tutorial), steps);
}

// The player opens other pages when he returns. The tutorial starts as soon as he is on a page where it can start.
TEST_P(LaterTutorialTest, TutorialsWaitWhileOtherPagesAreOpen) {
  const TutorialType tutorial = GetParam().tutorial;
  if (tutorial == Tutorial_StageSweep) return;  // starts in the list of stages
  StartAndReturn(GetParam());
  // The delays shift the page changes against the start of the tutorial. With 0.4, for example,
  // the pages are tapped at about 0.4, 0.7 and 1.0 seconds, and the main page at 1.3.
  for (const double delay : {0.0, 0.4, 0.8, 1.2, 1.6, 2.4}) {
    SCOPED_TRACE(delay);
    ReturnToRestaurant(GetParam());
    world->PlayFor(delay);
    for (const char* page : {"Menu/Talent", "Menu/Collection", "Menu/Shop"}) {
      // The result is ignored, because a tutorial that has already started can refuse taps on
      // other widgets.
      Input::Get().Tap(*world, page);
      world->PlayFor(0.3);
    }
    // Gives the tutorial up to 20 * 0.5 = 10 seconds, and stops tapping as soon as it runs.
    for (int tries = 0; tries < 20 && GetRunningTutorial() != tutorial; ++tries) {
      Input::Get().Tap(*world, "Menu/Main");
      world->PlayFor(0.5);
    }
    // If the taps have finished the tutorial, it no longer runs and the comparison below would
    // fail, so the remaining delays are left out.
    if (IsTutorialDone(tutorial)) break;
    // Compares the names, so that a failure prints readable text.
    EXPECT_EQ(Name(GetRunningTutorial()), Name(tutorial));
  }
}
// The player tries to start the next battle as fast as possible, in different ways. The tutorial still starts first.
TEST_P(LaterTutorialTest, TutorialsStartBeforeTheNextBattle) {
  struct TapSequence {
    std::vector<const char*> taps;
    double secondsBetweenTaps;
  };
  // A widget that is listed twice gets a second tap in case the first one came too early. The
  // first sequence sends its three taps within 0.4 seconds, the second one within 1.4.
  std::vector<TapSequence> sequences = {
      {{"GameStart", "UIPopup_StageSelect/go_Start", "UIPopup_StageSelect/go_Start"}, 0.2},
      {{"GameStart", "GameStart", "UIPopup_StageSelect/go_Start"}, 0.7}};
  const TutorialType tutorial = GetParam().tutorial;
  if (tutorial != Tutorial_StageSweep) {  // starts in the list of stages
    sequences.push_back({{"InfinityTower", "InfinityTower", "m_go_Enter_Currency"}, 0.7});
    sequences.push_back({{"Menu/Dungeon", "go_Button", "go_EnableEnter"}, 0.2});
  }
  StartAndReturn(GetParam());
  // For Tutorial_StageSweep both entries are chapter 1, which makes 2 * 3 * 2 = 12 attempts. The
  // other tutorials use chapters 1 and 3 with four sequences, so 2 * 3 * 4 = 24.
  for (const int chapter : {1, tutorial == Tutorial_StageSweep ? 1 : 3})  // in the third chapter he has swept nothing
    for (const double delay : {0.0, 0.7, 1.4})
      for (const TapSequence& sequence : sequences) {
        SCOPED_TRACE(fmt::format("chapter {}, {} seconds, {}", chapter, delay, sequence.taps.front()));
        UserDataManager::SetSelectedChapterNo(chapter);
        // A copy, because the parameter is shared by all attempts and clearedStages is only
        // changed for the third chapter.
        TutorialSetup setup = GetParam();
        if (chapter == 3) setup.clearedStages = 20;
        ReturnToRestaurant(setup);
        // Comes after the return, so that neither PreparePlayer() nor the loading can replace the
        // selected stage.
        if (chapter == 3) UserDataManager::SetSelectedStageNo(1);
        world->PlayFor(delay);
        for (const char* widget : sequence.taps) {
          Input::Get().Tap(*world, widget);
          world->PlayFor(sequence.secondsBetweenTaps);
        }
        // The condition is checked before each AllPopupClose(), so a tutorial that has just
        // started is left alone.
        for (int tries = 0; tries < 20 && GetRunningTutorial() != tutorial; ++tries) {  // returns to the main page
          UIPopupManager::Instance()->AllPopupClose();
          Input::Get().Tap(*world, "Menu/Main");
          world->PlayFor(0.5);
        }
        // An assertion, because the further attempts would mean nothing once a battle has started.
        ASSERT_EQ(Session::Current().GameStep, GameStep::OutGame);
        if (IsTutorialDone(tutorial)) return;
        ASSERT_EQ(Name(GetRunningTutorial()), Name(tutorial));
      }
}
// A new entry in TutorialSetup::All() is tested without further changes here. Each tutorial may
// occur there only once, because the names of the tests are made from it and GoogleTest requires
// them to be unique.
INSTANTIATE_TEST_SUITE_P(All, LaterTutorialTest, testing::ValuesIn(TutorialSetup::All()),
                         [](const auto& setup) { return std::string(Name(setup.param.tutorial)); });

// If the tower is unlocked before the dungeons, its tutorial also unlocks the dungeon page.
TEST_F(LaterTutorialTest, TowerCanBeUnlockedBeforeTheDungeons) {
  openTutorials = {Tutorial_Dungeon, Tutorial_Rift};
  // The last value is 2, one less than the UnlockStageNo of 3 that the tower gets below. The later
  // setup with 3 reaches it.
  StartAndReturn({Tutorial_InfinityTower, 3, 2});
  Table_Dungeon& table = *Table_Dungeon::Instance();
  // Moves the dungeons to the fourth chapter, so that the tower is the first thing that can unlock
  // the page.
  for (auto* rows : {&table.DungeonData_Gold, &table.DungeonData_Stone, &table.DungeonData_Ingredient})
    rows->front().UnlockChapterNo = 4;
  table.DungeonData_InfinityTower.front().UnlockChapterNo = 1;
  table.DungeonData_InfinityTower.front().UnlockStageNo = 3;
  Tap("Menu/Dungeon/go_Lock");
  world->PlayFor(0.2);
  // The text has to name chapter 1 and stage 3 of the tower, and not chapter 4 of the dungeons.
  EXPECT_EQ(world->Root().Find<Label>("UIPopup_GeneralNotify/text_Notify")->text,
            FormatText(Translate("Desc_Dungeon_Lock"), 1, 3));
  ReturnToRestaurant({Tutorial_InfinityTower, 3, 3});
  NewPlayerBot player(*world, 1);
  EXPECT_EQ(Play(player, 100, [&] { return IsTutorialDone(Tutorial_InfinityTower) && GetRunningTutorial() == None; }),
            "");
  // Loads the page again, so the lock must stay open beyond the tutorial itself.
  SceneChanger::Get().ChangeToRestaurant();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_FALSE(world->Root().Find("Menu/Dungeon/go_Lock")->IsActive());
}

// A tap on the start button is held back while a reward flies, and the player goes to the shop in
// the meantime. When the delay is over, the old tap must not open the list of stages there.
TEST_F(LaterTutorialTest, DelayedTapIsIgnoredOnAnotherPage) {
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  ReturnToRestaurant({None, 4, 6});
  SceneChanger::Get().ChangeToBattle({.stageNo = 5});
  EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));
  InGameStage::Instance()->Drops->AddCurrency(CurrencyType::Exp, 3);  // its icon flies first and delays the tap
  InGameStage::Instance()->SetStageClear();
  SceneChanger::Get().ChangeToRestaurant();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  Tap("GameStart");
  Tap("Menu/Shop");
  // Has to be longer than the delay. An earlier check would pass merely because the tap is still
  // waiting.
  world->PlayFor(4);
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageSelect"));
}

// A tutorial can't block the player when other popups open.
TEST_F(LaterTutorialTest, TutorialsAreHiddenWhilePopupsAreOpen) {
  StartAndReturn({Tutorial_Talent, 3, 3});
  world->PlayFor(4);
  EXPECT_EQ(GetRunningTutorial(), Tutorial_Talent);
  EXPECT_FALSE(Input::Get().Tap(*world, "Menu/Main"));
  // Opened by code, because the tutorial refuses taps on other widgets, as the line above shows.
  // The same goes for the change of the page below.
  UIPopup_Inventory::Open();
  world->PlayFor(1);
  EXPECT_FALSE(IsShown("go_TutorialHand"));
  Tap("UIPopup_Inventory/Close");
  world->PlayFor(1);
  EXPECT_TRUE(IsShown("go_TutorialHand"));
  Tap("Menu/Talent");
  world->PlayFor(1);
  EXPECT_TRUE(IsShown("go_TutorialHand"));
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(MenuType::Main);  // hides the highlighted widget
  world->PlayFor(0.5);
  EXPECT_EQ(GetRunningTutorial(), Tutorial_Talent);
  // A missing widget is tolerated for a moment: after 0.5 seconds the tutorial still runs, and
  // after 1.5 the hand is gone without the tutorial being marked as done.
  world->PlayFor(1);
  EXPECT_FALSE(IsShown("go_TutorialHand"));
  EXPECT_FALSE(IsTutorialDone(Tutorial_Talent));
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(MenuType::Main);
  world->PlayFor(1);
  EXPECT_EQ(GetRunningTutorial(), Tutorial_Talent);  // the tutorial starts again
}

// The player can see the "+2%" of the first talent before the next tutorial starts.
TEST_F(LaterTutorialTest, NextTutorialStartsAfterADelay) {
  openTutorials.push_back(Tutorial_RecruitHero_Special);
  StartAndReturn({Tutorial_Talent, 3, 3});
  world->PlayFor(4);
  Tap("Menu/Talent");
  world->PlayFor(1);
  ASSERT_EQ(GetRunningTutorial(), Tutorial_Talent);
  // Raises the talent directly, which completes the running tutorial at a known moment from which
  // the delay is measured.
  UserDataManager::AddTalentLv(TalentUpgradeType::Damage, 1);
  double delay = 0;
  // Counts in single frames to measure precisely: the allowed range from 1.5 to 1.7 seconds is
  // about 90 to 102 frames. If the tutorial never starts, the loop ends at 5 seconds and the upper
  // limit fails.
  for (; GetRunningTutorial() != Tutorial_RecruitHero_Special && delay < 5; delay += 1 / 60.) world->PlayFrame(1 / 60.);
  EXPECT_GT(delay, 1.5);
  EXPECT_LT(delay, 1.7);
}

TEST_F(LaterTutorialTest, TutorialDelayIsSkippedByATap) {
  StartAndReturn({Tutorial_SpeedUp_OutGame, 2, 2});
  world->PlayFor(4);
  ASSERT_EQ(GetRunningTutorial(), Tutorial_SpeedUp_OutGame);
  // A speed-up that is still active for 60 seconds completes the tutorial without a tap.
  UserDataManager::SetRestaurantSpeedUpEndTime(TimeManager::GetCurrentTime(true) + 60);
  // Much shorter than the pause of about 1.6 seconds between tutorials, so the tap below comes
  // during that pause.
  world->PlayFor(0.1);
  ASSERT_EQ(GetRunningTutorial(), None);
  Tap("GameStart");
  world->PlayFor(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageSelect"));
}

// If a popup closes during its tutorial, the tutorial ends and can start again later.
TEST_F(LaterTutorialTest, TutorialsEndWhenTheirPopupCloses) {
  const struct {
    TutorialType tutorial;
    std::vector<const char*> taps;
    const char* popup;
  } cases[] = {{Tutorial_StageSweep, {"GameStart"}, "UIPopup_StageSelect"},
               {Tutorial_RecruitHero_Special, {"Menu/Shop", "go_RecruitButton"}, "UIPopup_HeroRecruit_Special"}};
  // Must be added before the game starts, because the second case only returns to the restaurant
  // and doesn't add its tutorial itself.
  openTutorials.push_back(Tutorial_RecruitHero_Special);
  for (const auto& [tutorial, taps, popup] : cases) {
    SCOPED_TRACE(Name(tutorial));
    // The result is used without a check, so each tutorial in the cases needs an entry in
    // TutorialSetup::All().
    const TutorialSetup& setup = *std::ranges::find(TutorialSetup::All(), tutorial, &TutorialSetup::tutorial);
    // The number of taps tells the cases apart: the first has one tap and starts the game, the
    // second has two and continues in the same game. A further case with a single tap would start
    // the game again.
    taps.size() == 1 ? StartAndReturn(setup) : ReturnToRestaurant(setup);
    world->PlayFor(4);
    for (const char* widget : taps) {
      Tap(widget);
      // Waits up to 1.5 seconds, but goes on at once when the popup is open. After "Menu/Shop" the
      // whole time passes, because that tap only changes the page.
      for (int tenth = 0; tenth < 15 && !IsPopupOpen(popup); ++tenth) world->PlayFor(0.1);
    }
    ASSERT_TRUE(IsPopupOpen(popup));
    ASSERT_EQ(GetRunningTutorial(), tutorial);
    ClosePopup(popup);
    for (int tap = 0; tap < 3; ++tap) {
      Input::Get().Tap(*world, "UIPopup_Tutorial/btn_Close");
      world->PlayFor(0.8);
    }
    EXPECT_EQ(GetRunningTutorial(), None);
    EXPECT_FALSE(IsTutorialDone(tutorial));
  }
}

// The guide doesn't move while she shows an old text.
TEST_F(LaterTutorialTest, GuideOnlyMovesWithANewText) {
  const auto setup = std::ranges::find(TutorialSetup::All(), Tutorial_HeroEquip, &TutorialSetup::tutorial);
  StartAndReturn(*setup);
  world->PlayFor(4);
  ASSERT_EQ(GetRunningTutorial(), Tutorial_HeroEquip);
  // Looks the guide up on each call instead of keeping a pointer. It may only be called while
  // UIPopup_Tutorial::Instance() exists, which the loop checks first.
  const auto getGuidePosition = [] {
    return UIPopup_Tutorial::Instance()->Owner().Find<Box>("go_Guide")->CanvasArea().Center();
  };
  const Vec2 startPosition = getGuidePosition();
  Tap("Menu/Collection");
  int frames = 0;
  for (; UIPopup_Tutorial::Instance() && UIPopup_Tutorial::Instance()->Step() == 1; ++frames) {
    EXPECT_EQ(getGuidePosition(), startPosition);
    world->PlayFrame(1 / 60.);
  }
  // The next text has to appear in less than 10 frames, a sixth of a second, so the guide can't
  // pass the test by standing still for long.
  EXPECT_LT(frames, 10);
}

TEST_F(LaterTutorialTest, GuideDoesNotCoverTheHand) {
  StartAndReturn(*std::ranges::find(TutorialSetup::All(), Tutorial_RecruitHero, &TutorialSetup::tutorial));
  world->PlayFor(4);
  Tap("Menu/Shop");
  world->PlayFor(2);
  ASSERT_EQ(GetRunningTutorial(), Tutorial_RecruitHero);
  const Rect guide = UIPopup_Tutorial::Instance()->Owner().Find<Box>("go_Guide")->CanvasArea();
  EXPECT_FALSE(guide.Overlaps(UITutorial::Instance()->GetHandAndTargetArea()));
}

// The player may continue another save that has already used the attendance. Then quests and mails are unlocked without
// the tutorial.
TEST_F(LaterTutorialTest, AttendanceTutorialIsSkippedIfItWasUsed) {
  // The last value is a function that changes the save further, here before the restaurant is
  // loaded for the prepared player.
  StartAndReturn({Tutorial_Attendance, 4, 6, [] { UserDataManager::UserAttendanceData.AddReceivedDay(1); }});
  world->PlayFor(4);
  EXPECT_EQ(GetRunningTutorial(), None);
  EXPECT_TRUE(IsShown("Quest"));
  EXPECT_TRUE(IsShown("Mail"));
}

TEST_F(LaterTutorialTest, SpecialRecruitHasABadgeOnceUnlocked) {
  StartAndReturn({Tutorial_RecruitHero_Special, 2, 2});
  // Refill times in the future and empty currencies remove the other reasons for a badge, so that
  // only the cleared tutorial can make the difference below.
  for (const TableShopPriceData& price : Table_Shop::Instance()->ShopPriceData)
    UserDataManager::SetShopRefillTime(price.ShopID, TimeManager::GetCurrentTime(true) + 1000);
  for (const CurrencyType type : enumValues<CurrencyType>) UserDataManager::UserResourceData.ResetCurrency(type);
  EXPECT_FALSE(HasShopBadge(ShopPage::Hero));
  UserDataManager::AddClearTutorial(Tutorial_RecruitHero_Special);
  EXPECT_TRUE(HasShopBadge(ShopPage::Hero));
}

// The popup for the new restaurant opens by itself, and its button slides to the position of the menu. A tap that was
// meant for the menu must not press it.
TEST_F(LaterTutorialTest, TapOnTheMenuDoesNotOpenTheNewRestaurant) {
  // Returns whether the tap started to load the new restaurant. One frame is played first, so that
  // the tap can take effect.
  const auto tap = [&] {
    Input::Get().Tap(*world, "UIPopup_ChapterSelect_New/go_ChapterSelect_Enable");
    world->PlayFrame(1 / 60.0);
    return Session::Current().IsLoading;
  };
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  ReturnToRestaurant({None, 9, 20, [] { UserDataManager::AddNewOpenChapter(3); }});
  // Waits up to 600 frames, or 10 seconds, and checks each frame so that the times below count
  // from the moment the popup appears.
  for (int frame = 0; frame < 600 && !IsShown("UIPopup_ChapterSelect_New/info"); ++frame) world->PlayFrame(1 / 60.0);
  world->PlayFor(0.25);
  EXPECT_FALSE(tap());
  // The button ignores a tap after 0.25 seconds but must accept one about 1.45 seconds after the
  // popup appeared. Otherwise the player could never open the restaurant.
  world->PlayFor(1.2);
  EXPECT_TRUE(tap());
}

// After a victory in a fifth stage, the game asks for a rating once, whatever the player answers.
TEST_F(LaterTutorialTest, RatingIsRequestedOnce) {
  for (int battle = 0; battle < 2; ++battle) {
    // Only the first battle starts the game. The second one continues in it, so that the game can
    // remember its request.
    if (battle == 0) StartAndReturn({Review, 3, 4});
    GameConfigManager::Instance()->ReviewClearStage = 5;
    SceneChanger::Get().ChangeToBattle({.stageNo = 5});
    EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));
    InGameStage::Instance()->SetStageClear();
    NewPlayerBot player(*world, 1);
    EXPECT_EQ(Play(player, 60, [] { return Session::Current().GameStep == GameStep::OutGame; }), "");
    // Play() returns "" only if the popup opens within 15 seconds. This has to happen after the
    // first battle and must not happen after the second.
    EXPECT_EQ(Play(player, 15, [] { return IsPopupOpen("UIPopup_RateReview"); }) == "", battle == 0);
    ClosePopup("UIPopup_RateReview");
  }
}
}  // namespace
