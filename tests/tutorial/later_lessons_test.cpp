// From saves that stand just before it, the newcomer gets through each lesson.
#include "battle/board/drops.h"
#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "newcomer_test.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "players/lessons.h"
#include "tables/dungeon.h"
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

// GoogleTest finds this by argument-dependent lookup, so it has to stay outside the unnamed
// namespace below; failures then show the name of the lesson in place of raw bytes.
void PrintTo(const TutorialSetup& moment, std::ostream* out) { *out << Name(moment.lesson); }

namespace {
struct Later : NewcomerTest, testing::WithParamInterface<TutorialSetup> {
  // The lesson goes into left ahead of Start, and the tests then expect it to be still unknown. A
  // test that needs further lessons left puts them there before it calls this.
  void Come(const TutorialSetup& moment) {
    left.push_back(moment.lesson);
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    Return(moment);
  }
  // Works on the game that is already running: the save is changed first, and the trip to the
  // restaurant then makes him arrive with it. So a test can call this again and again after one
  // Start.
  void Return(const TutorialSetup& moment) {
    moment.Bring();
    Travel::Get().ToRestaurant();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
  // Counts the recorded events of one lesson. The closing colon matters: without it
  // Tutorial_RecruitHero would also count the events of Tutorial_RecruitHero_Special.
  static size_t Steps(TutorialType lesson) {
    return size_t(std::ranges::count_if(Analytics::Instance()->Events(), [&](const std::string& event) {
      return event.find(fmt::format("Tutorial:{}:", Name(lesson))) != std::string::npos;
    }));
  }
};

TEST_P(Later, LessonsLeadThrough) {
  const TutorialType lesson = GetParam().lesson;
  Come(GetParam());
  EXPECT_FALSE(Knows(lesson));
  Newcomer player(*world, 1);
  // Play gives an empty string once the condition holds. Both halves are needed, since a lesson
  // may be known while one is still on screen.
  EXPECT_EQ(Play(player, 100, [&] { return Knows(lesson) && Lesson() == None; }), "");
  // It leaves him free, and never comes again.
  EXPECT_EQ(Play(player, 100, [&] { return Session::Current().GameStep == GameStep::InGame; }), "");
  const size_t steps = Steps(lesson);
  // Without this the comparison at the end would also pass with 0 on both sides, for instance if
  // the text of the events no longer matched.
  EXPECT_GT(steps, 0);
  if (lesson == Tutorial_StageSweep) {
    EXPECT_EQ(Session::Current().LastStageNo, 3);  // and not the one that he swept
  }
  Travel::Get().ToRestaurant();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  world->Step(3);
  EXPECT_EQ(Lesson(), None);
  EXPECT_EQ(Steps(lesson), steps);
}

// Whatever he looks at as he comes home, the lesson comes once he is where it can begin.
TEST_P(Later, LessonsWaitForWhoLooksElsewhere) {
  const TutorialType lesson = GetParam().lesson;
  if (lesson == Tutorial_StageSweep) return;  // it begins in the list of stages
  Come(GetParam());
  // Each round arrives anew and looks away after a different wait, so that the taps fall before,
  // during and after the start of the lesson.
  for (const double moment : {0.0, 0.4, 0.8, 1.2, 1.6, 2.4}) {
    SCOPED_TRACE(moment);
    Return(GetParam());
    world->Step(moment);
    for (const char* page : {"Menu/Talent", "Menu/Collection", "Menu/Shop"}) {
      // The result is ignored on purpose: a lesson that has already begun may refuse a tap beside
      // its target.
      Input::Get().Tap(*world, page);
      world->Step(0.3);
    }
    // He has 20 tries of half a second, so the lesson must come within 10 seconds of his turning
    // back.
    for (int tries = 0; tries < 20 && Lesson() != lesson; ++tries) {
      Input::Get().Tap(*world, "Menu/Main");
      world->Step(0.5);
    }
    EXPECT_EQ(Lesson(), lesson);
    // Once it is known it is not due again, and a further round would wait for it in vain.
    if (Knows(lesson)) break;
  }
}
// However fast he hurries on to the next battle, and by whichever way.
TEST_P(Later, WhoHurriesOnIsTaughtAllTheSame) {
  struct Way {
    std::vector<const char*> taps;
    double pace;
  };
  // The pace is the wait in seconds after each tap: the first way is through in 0.6 seconds, the
  // second in 2.1.
  std::vector<Way> ways = {{{"GameStart", "UIPopup_StageSelect/go_Start", "UIPopup_StageSelect/go_Start"}, 0.2},
                           {{"GameStart", "GameStart", "UIPopup_StageSelect/go_Start"}, 0.7}};
  const TutorialType lesson = GetParam().lesson;
  if (lesson != Tutorial_StageSweep) {  // which begins in the list of stages
    ways.push_back({{"InfinityTower", "InfinityTower", "m_go_Enter_Currency"}, 0.7});
    ways.push_back({{"Menu/Dungeon", "go_Button", "go_EnableEnter"}, 0.2});
  }
  Come(GetParam());
  // Chapters, moments and ways multiply: 2 x 3 x 4 makes up to 24 rounds, or 2 x 3 x 2 = 12 for
  // the sweep, which has two ways and runs chapter 1 twice.
  for (const int chapter : {1, lesson == Tutorial_StageSweep ? 1 : 3})  // where he has swept nothing
    for (const double moment : {0.0, 0.7, 1.4})
      for (const Way& way : ways) {
        SCOPED_TRACE(fmt::format("chapter {}, {} seconds, {}", chapter, moment, way.taps.front()));
        // The chapter is chosen before Return, so that he already arrives with it; the stage below
        // is set after Return, so that it has the last word.
        UserDataManager::SetSelectedChapterNo(chapter);
        TutorialSetup before = GetParam();
        if (chapter == 3) before.stages = 20;
        Return(before);
        if (chapter == 3) UserDataManager::SetSelectedStageNo(1);
        world->Step(moment);
        for (const char* widget : way.taps) {
          Input::Get().Tap(*world, widget);
          world->Step(way.pace);
        }
        for (int tries = 0; tries < 20 && Lesson() != lesson; ++tries) {  // he comes back from wherever he looks
          UIPopupManager::Instance()->AllPopupClose();
          Input::Get().Tap(*world, "Menu/Main");
          world->Step(0.5);
        }
        // These two assert rather than expect, because the next round has to start from home with
        // the lesson still to come.
        ASSERT_EQ(Session::Current().GameStep, GameStep::OutGame);
        ASSERT_EQ(Lesson(), lesson);
        if (Knows(lesson)) return;
      }
}
// The lesson names the test, and GoogleTest wants such names unique and made of letters, digits
// and underscores. Two setups for the same lesson would clash here.
INSTANTIATE_TEST_SUITE_P(All, Later, testing::ValuesIn(TutorialSetup::All()),
                         [](const auto& moment) { return std::string(Name(moment.param.lesson)); });

// Then its lesson opens the page.
TEST_F(Later, TheTowerMayOpenBeforeTheDungeons) {
  // Come adds the tower itself, so three lessons are left.
  left = {Tutorial_Dungeon, Tutorial_Rift};
  Come({Tutorial_InfinityTower, 3, 2});
  Table_Dungeon& table = *Table_Dungeon::Instance();
  // The three dungeons now wait for chapter 4 while the tower needs only 1-3, so the lock of their
  // common page has to name the tower's condition, the earliest one.
  for (auto* rows : {&table.DungeonData_Gold, &table.DungeonData_Stone, &table.DungeonData_Ingredient})
    rows->front().UnlockChapterNo = 4;
  table.DungeonData_InfinityTower.front().UnlockChapterNo = 1;
  table.DungeonData_InfinityTower.front().UnlockStageNo = 3;
  Tap("Menu/Dungeon/go_Lock");
  world->Step(0.2);
  EXPECT_EQ(world->Root().Find<Label>("UIPopup_GeneralNotify/text_Notify")->text, "Clear 1-3 first");
  // Only the last number differs from the first visit, 3 instead of 2, and that meets the 1-3
  // asked for above.
  Return({Tutorial_InfinityTower, 3, 3});
  Newcomer player(*world, 1);
  EXPECT_EQ(Play(player, 100, [&] { return Knows(Tutorial_InfinityTower) && Lesson() == None; }), "");
  Travel::Get().ToRestaurant();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  // The page is open although the three dungeons on it still wait for chapter 4.
  EXPECT_FALSE(world->Root().Find("Menu/Dungeon/go_Lock")->IsActive());
}

TEST_F(Later, ATapThatWaitedOpensNothingOnAnotherPage) {
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  Return({None, 4, 6});
  Travel::Get().ToBattle({.stageNo = 5});
  EXPECT_TRUE(Arrive(GameStep::InGame));
  InGameStage::Instance()->Drops->AddCurrency(CurrencyType::Exp, 3);  // which flies first
  InGameStage::Instance()->SetStageClear();
  Travel::Get().ToRestaurant();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  // No time passes between the two taps, so the page changes while the first may still be waiting.
  // The 4 seconds after them give a late popup time to show itself.
  Tap("GameStart");
  Tap("Menu/Shop");
  world->Step(4);
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageSelect"));
}

// Nobody gets stuck in a lesson, whatever comes between.
TEST_F(Later, LessonsMakeRoom) {
  Come({Tutorial_Talent, 3, 3});
  world->Step(4);
  EXPECT_EQ(Lesson(), Tutorial_Talent);
  // The lesson points at another button, so this tap is refused. That is why the test later
  // changes the page by calling the navigator directly.
  EXPECT_FALSE(Input::Get().Tap(*world, "Menu/Main"));
  UIPopup_Inventory::Open();
  world->Step(1);
  EXPECT_FALSE(IsShown("go_TutorialHand"));
  Tap("UIPopup_Inventory/Close");
  world->Step(1);
  EXPECT_TRUE(IsShown("go_TutorialHand"));
  Tap("Menu/Talent");
  world->Step(1);
  EXPECT_TRUE(IsShown("go_TutorialHand"));
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(MenuType::Main);  // what is lit is gone
  // Half a second after the target has gone the lesson still holds; a second later the hand must
  // be gone, with the lesson not counted as known.
  world->Step(0.5);
  EXPECT_EQ(Lesson(), Tutorial_Talent);
  world->Step(1);
  EXPECT_FALSE(IsShown("go_TutorialHand"));
  EXPECT_FALSE(Knows(Tutorial_Talent));
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(MenuType::Main);
  world->Step(1);
  EXPECT_EQ(Lesson(), Tutorial_Talent);  // it comes again
}

// The "+2%" of the first talent is seen before the guide speaks of auditions.
TEST_F(Later, LessonsLeaveABreath) {
  // A second lesson must be left, or nothing would follow the talent and the wait below would run
  // to its limit.
  left.push_back(Tutorial_RecruitHero_Special);
  Come({Tutorial_Talent, 3, 3});
  world->Step(4);
  Tap("Menu/Talent");
  world->Step(1);
  ASSERT_EQ(Lesson(), Tutorial_Talent);
  // Raising the level directly completes the lesson without a purchase, so the measured time
  // starts at a known point.
  UserDataManager::AddTalentLv(TalentUpgradeType::Damage, 1);
  double quiet = 0;
  // Counted frame by frame to measure finely: the bounds below allow roughly 91 to 101 frames. The
  // limit of 5 seconds turns a lesson that never comes into a failure instead of an endless loop.
  for (; Lesson() != Tutorial_RecruitHero_Special && quiet < 5; quiet += 1 / 60.) world->Frame(1 / 60.);
  EXPECT_GT(quiet, 1.5);
  EXPECT_LT(quiet, 1.7);
}

TEST_F(Later, WhoTapsHasSeenEnough) {
  Come({Tutorial_SpeedUp_OutGame, 2, 2});
  world->Step(4);
  ASSERT_EQ(Lesson(), Tutorial_SpeedUp_OutGame);
  // An end time in the future means that the speed-up is running, which is what finishes this
  // lesson.
  UserDataManager::SetRestaurantSpeedUpEndTime(TimeManager::GetCurrentTime(true) + 60);
  world->Step(0.1);
  ASSERT_EQ(Lesson(), None);
  // Only 0.1 seconds after the lesson ended the tap must already work; the pause between lessons
  // must not hold him up.
  Tap("GameStart");
  world->Step(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageSelect"));
}

// Whatever closes in the middle of a lesson, it ends well and comes again.
TEST_F(Later, LessonsOutliveTheirPopups) {
  const struct {
    TutorialType lesson;
    std::vector<const char*> taps;
    const char* popup;
  } cases[] = {{Tutorial_StageSweep, {"GameStart"}, "UIPopup_StageSelect"},
               {Tutorial_RecruitHero_Special, {"Menu/Shop", "go_RecruitButton"}, "UIPopup_HeroRecruit_Special"}};
  // Come adds only the lesson of the first case, so that of the second has to be left from the
  // start.
  left.push_back(Tutorial_RecruitHero_Special);
  for (const auto& [lesson, taps, popup] : cases) {
    SCOPED_TRACE(Name(lesson));
    const TutorialSetup& moment = *std::ranges::find(TutorialSetup::All(), lesson, &TutorialSetup::lesson);
    // The number of taps also tells the cases apart: the one with a single tap comes first and
    // starts the game, the other goes on in it. A new case has to respect that.
    taps.size() == 1 ? Come(moment) : Return(moment);
    world->Step(4);
    for (const char* widget : taps) {
      Tap(widget);
      // Waits up to 1.5 seconds, but stops as soon as the popup is there, so that it is closed
      // while the lesson is in the middle of it.
      for (int tenth = 0; tenth < 15 && !IsPopupOpen(popup); ++tenth) world->Step(0.1);
    }
    ASSERT_TRUE(IsPopupOpen(popup));
    ASSERT_EQ(Lesson(), lesson);
    ClosePopup(popup);
    for (int tap = 0; tap < 3; ++tap) {
      Input::Get().Tap(*world, "UIPopup_Tutorial/btn_Close");
      world->Step(0.8);
    }
    EXPECT_EQ(Lesson(), None);
    // Not being known is what lets the lesson come again.
    EXPECT_FALSE(Knows(lesson));
  }
}

// No old word of the guide comes to a new place.
TEST_F(Later, TheGuideMovesOnlyWithNewWords) {
  const auto moment = std::ranges::find(TutorialSetup::All(), Tutorial_HeroEquip, &TutorialSetup::lesson);
  Come(*moment);
  world->Step(4);
  ASSERT_EQ(Lesson(), Tutorial_HeroEquip);
  const auto place = [] { return UIPopup_Tutorial::Instance()->Owner().Find<Box>("go_Guide")->CanvasArea().Center(); };
  const Vec2 before = place();
  Tap("Menu/Collection");
  int pictures = 0;
  // Looks at every frame for as long as the old step lasts. The instance is checked first each
  // time, because the guide may close meanwhile.
  for (; UIPopup_Tutorial::Instance() && UIPopup_Tutorial::Instance()->Step() == 1; ++pictures) {
    EXPECT_EQ(place(), before);
    world->Frame(1 / 60.);
  }
  // The old words may linger for less than ten frames, a sixth of a second.
  EXPECT_LT(pictures, 10);
}

// Measured after the tap and 2 seconds on the shop page, where the guide must leave the
// highlighted area uncovered.
TEST_F(Later, TheGuideStandsBesideTheHand) {
  Come(*std::ranges::find(TutorialSetup::All(), Tutorial_RecruitHero, &TutorialSetup::lesson));
  world->Step(4);
  Tap("Menu/Shop");
  world->Step(2);
  ASSERT_EQ(Lesson(), Tutorial_RecruitHero);
  const Rect guide = UIPopup_Tutorial::Instance()->Owner().Find<Box>("go_Guide")->CanvasArea();
  EXPECT_FALSE(guide.Overlaps(UITutorial::Instance()->HighlightedArea()));
}

// His diner may come from elsewhere: quests and mail open all the same.
TEST_F(Later, WhoHasTakenDailyGiftsKnowsThem) {
  // One day already received takes the place of the lesson, which is itself still left.
  Come({Tutorial_Attendance, 4, 6, [] { UserDataManager::UserAttendanceData.AddReceivedDay(1); }});
  world->Step(4);
  EXPECT_EQ(Lesson(), None);
  EXPECT_TRUE(IsShown("Quest"));
  EXPECT_TRUE(IsShown("Mail"));
}

// Refill times 1000 seconds ahead and empty currencies take away other reasons for a badge.
// Between the two checks only the lesson changes, so the badge must come from it.
TEST_F(Later, AnAuditionCallsOnceItIsOpen) {
  Come({Tutorial_RecruitHero_Special, 2, 2});
  for (const TableShopPriceData& draw : Table_Shop::Instance()->ShopPriceData)
    UserDataManager::SetShopRefillTime(draw.ShopID, TimeManager::GetCurrentTime(true) + 1000);
  for (const CurrencyType type : members<CurrencyType>) UserDataManager::UserResourceData.ResetCurrency(type);
  EXPECT_FALSE(HasShopBadge(ShopPage::Hero));
  UserDataManager::AddClearTutorial(Tutorial_RecruitHero_Special);
  EXPECT_TRUE(HasShopBadge(ShopPage::Hero));
}

// The new branch comes unasked, and its button slides to where the menu was.
TEST_F(Later, ATapOnTheMenuLeadsToNoNewBranch) {
  // Reports whether the tap set off a journey, judged one frame later by the loading that it
  // starts.
  const auto tap = [&] {
    Input::Get().Tap(*world, "UIPopup_ChapterSelect_New/go_ChapterSelect_Enable");
    world->Frame(1 / 60.0);
    return Session::Current().IsLoading;
  };
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  Return({None, 9, 20, [] { UserDataManager::AddNewOpenChapter(3); }});
  // Goes by single frames, up to 10 seconds, so that the times below count from the first frame
  // that shows the branch: a tap after 0.25 seconds does nothing, one about 1.2 seconds later
  // leads on.
  for (int frame = 0; frame < 600 && !IsShown("UIPopup_ChapterSelect_New/info"); ++frame) world->Frame(1 / 60.0);
  world->Step(0.25);
  EXPECT_FALSE(tap());
  world->Step(1.2);
  EXPECT_TRUE(tap());
}

// Any fifth stage that was won brings the question for a rating, once, whatever he answers.
TEST_F(Later, TheRatingIsAskedForOnce) {
  for (int battle = 0; battle < 2; ++battle) {
    // Only the first round starts the game; the second must go on with the same save, or being
    // asked once could not be told from being asked each time.
    if (battle == 0) Come({Review, 3, 4});
    Travel::Get().ToBattle({.stageNo = 5});
    EXPECT_TRUE(Arrive(GameStep::InGame));
    InGameStage::Instance()->SetStageClear();
    Newcomer player(*world, 1);
    EXPECT_EQ(Play(player, 60, [] { return Session::Current().GameStep == GameStep::OutGame; }), "");
    // In the second round Play has to run out of its 15 seconds, so a text other than the empty
    // one is the right result there.
    EXPECT_EQ(Play(player, 15, [] { return IsPopupOpen("UIPopup_RateReview"); }) == "", battle == 0);
    ClosePopup("UIPopup_RateReview");
  }
}
}  // namespace
