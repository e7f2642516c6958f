// From saves that stand just before it, the newcomer gets through each lesson.
#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/travel.h"
#include "newcomer_test.h"
#include "platform/analytics.h"
#include "players/lessons.h"
#include "ui/pages/menu/menu.h"
#include "ui/popups/profile/inventory.h"

using testing::IsEmpty;
using testing::Not;
using enum TutorialType;

void PrintTo(const LessonMoment& moment, std::ostream* out) { *out << Name(moment.lesson); }

namespace {
struct Later : NewcomerTest, testing::WithParamInterface<LessonMoment> {
  void Come(const LessonMoment& moment) {
    left.push_back(moment.lesson);
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    Return(moment);
  }
  void Return(const LessonMoment& moment) {
    moment.Bring();
    Travel::Get().ToRestaurant();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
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
  EXPECT_EQ(Play(player, 100, [&] { return Knows(lesson) && Lesson() == None; }), "");
  // It leaves him free, and never comes again.
  EXPECT_EQ(Play(player, 100, [&] { return Session::Current().GameStep == GameStep::InGame; }), "");
  const size_t steps = Steps(lesson);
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
  for (const double moment : {0.0, 0.4, 0.8, 1.2, 1.6, 2.4}) {
    SCOPED_TRACE(moment);
    Return(GetParam());
    world->Step(moment);
    for (const char* page : {"Menu/Talent", "Menu/Collection", "Menu/Shop"}) {
      Input::Get().Tap(*world, page);
      world->Step(0.3);
    }
    for (int tries = 0; tries < 20 && Lesson() != lesson; ++tries) {
      Input::Get().Tap(*world, "Menu/Main");
      world->Step(0.5);
    }
    EXPECT_EQ(Lesson(), lesson);
    if (Knows(lesson)) break;
  }
}
INSTANTIATE_TEST_SUITE_P(All, Later, testing::ValuesIn(LessonMoment::All()),
                         [](const auto& moment) { return std::string(Name(moment.param.lesson)); });

TEST_F(Later, WhoHurriesOnIsTaughtAllTheSame) {
  const auto hurry = [&](TutorialType lesson) {
    Tap("GameStart");
    world->Step(4);
    EXPECT_FALSE(IsShown("UIPopup_StageSelect"));
    EXPECT_EQ(Lesson(), lesson);
    UserDataManager::AddClearTutorial(lesson);
  };
  left = {Tutorial_InfinityTower};
  Come({Tutorial_RecruitHero, 2});
  hurry(Tutorial_RecruitHero);
  Return({Tutorial_InfinityTower, 7, 11, [] { UserDataManager::SetSelectedChapterNo(2); }});
  hurry(Tutorial_InfinityTower);
}

// Nobody gets stuck in a lesson, whatever comes between.
TEST_F(Later, LessonsMakeRoom) {
  Come({Tutorial_Talent, 3, 3});
  world->Step(4);
  EXPECT_EQ(Lesson(), Tutorial_Talent);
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
  world->Step(0.5);
  EXPECT_EQ(Lesson(), Tutorial_Talent);
  world->Step(1);
  EXPECT_FALSE(IsShown("go_TutorialHand"));
  EXPECT_FALSE(Knows(Tutorial_Talent));
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(MenuType::Main);
  world->Step(1);
  EXPECT_EQ(Lesson(), Tutorial_Talent);  // it comes again
}

// Any fifth stage that was won brings the question for a rating, once, whatever he answers.
TEST_F(Later, TheRatingIsAskedForOnce) {
  for (int battle = 0; battle < 2; ++battle) {
    if (battle == 0) Come({Review, 3, 4});
    Travel::Get().ToBattle({.stageNo = 5});
    EXPECT_TRUE(Arrive(GameStep::InGame));
    InGameStage::Instance()->SetStageClear();
    Newcomer player(*world, 1);
    EXPECT_EQ(Play(player, 60, [] { return Session::Current().GameStep == GameStep::OutGame; }), "");
    EXPECT_EQ(Play(player, 15, [] { return IsPopupOpen("UIPopup_RateReview"); }) == "", battle == 0);
    ClosePopup("UIPopup_RateReview");
  }
}
}  // namespace
