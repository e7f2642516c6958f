// Somebody who has never played, from his first tap on: he follows the hand, and otherwise goes home and starts the
// next stage.
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "engine/view/visual.h"
#include "newcomer_test.h"
#include "tutorial/tutorial_manager.h"

using enum TutorialType;

namespace {
struct FirstHour : NewcomerTest, testing::WithParamInterface<int> {
  FirstHour() { StartNew(GetParam()); }
};

TEST_P(FirstHour, NeverStandsStill) {
  Newcomer player(*world, uint64_t(GetParam()));
  EXPECT_EQ(Play(player, 4000, [this] { return world->time.real > 3600; }), "");
  for (const TutorialType lesson :
       {Tutorial_FirstStage_Direct, Tutorial_TouchToGetExp, Tutorial_Evolution, Tutorial_RecipeGet,
        Tutorial_AutoCollect, Tutorial_Restaurant_Welcome, Tutorial_FacilityOpen_FirePit, Tutorial_FacilityOpen_Table,
        Tutorial_RecruitHero, Tutorial_HeroEquip, Tutorial_GetTip, Tutorial_SpeedUp_OutGame, Tutorial_Talent,
        Tutorial_RecruitHero_Special})
    EXPECT_TRUE(Knows(lesson)) << Name(lesson);
}
INSTANTIATE_TEST_SUITE_P(Seeds, FirstHour, testing::Range(1, 6));

// The first recipe may fall in the frame in which a level opens its cards: those come first.
struct FirstBattle : NewcomerTest {};
TEST_F(FirstBattle, LessonsWaitForOpenCards) {
  StartNew(1);
  EXPECT_TRUE(Arrive(GameStep::InGame));
  UserDataManager::AddClearTutorial(Tutorial_TouchToGetExp);
  TutorialManager::Instance()->ClearTutorial();
  InGameStage& stage = *InGameStage::Instance();
  for (int i = 0; i < 20 && !stage.EnableUserAct(); ++i) ClosePopup("UIPopup_SkillSelect"), world->Step(0.5);
  stage.Exp->CurrentExp = stage.Exp->MaxExp;
  stage.Exp->CheckLevelUp();
  ASSERT_TRUE(IsPopupOpen("UIPopup_SkillSelect"));
  stage.Drops->GenerateRecipe(CurrencyType::Food_1001, {0, 0});
  world->Step(2);
  EXPECT_NE(Lesson(), Tutorial_RecipeGet);
  ClosePopup("UIPopup_SkillSelect");
  Newcomer player(*world, 1);
  EXPECT_EQ(Play(player, 60, [] { return Knows(Tutorial_RecipeGet); }), "");
}

// He taps anywhere for some minutes. Whoever follows the hand from there on still gets into a battle.
struct AnyTap : FirstHour {};
TEST_P(AnyTap, LocksNobodyIn) {
  Random chance{uint64_t(GetParam())};
  for (int tap = 0; tap < 1200; ++tap) {
    std::vector<Button*> buttons = world->Root().All<Button>();
    const Vec2 place = chance.Chance(0.6f) && !buttons.empty()
                           ? Canvas::ToScreen(chance.Pick(buttons)->GetBox().CanvasArea().Center())
                           : Screen::Get().size.Times({chance.Float(), chance.Float()});
    Input::Get().Tap(place);
    if (chance.Chance(0.05f)) Back();
    world->Step(chance.Float(0.05f, 0.8f));
  }
  Newcomer player(*world, uint64_t(GetParam()));
  const auto isHome = [] { return Session::Current().GameStep == GameStep::OutGame && !Session::Current().IsLoading; };
  EXPECT_EQ(Play(player, 1500, isHome), "");
  Owned().AddCurrency(CurrencyType::Energy, 100);
  EXPECT_EQ(Play(player, 300, [] { return Session::Current().GameStep == GameStep::InGame; }), "");
}
INSTANTIATE_TEST_SUITE_P(Seeds, AnyTap, testing::Range(1, 9));

// His first visit breaks off somewhere: he closes the program, it dies, he is called away for a while or for long. He
// goes on from there, and misses nothing.
struct BrokenOff : FirstHour {};
TEST_P(BrokenOff, GoesOn) {
  Random chance{uint64_t(GetParam())};
  Newcomer player(*world, uint64_t(GetParam()));
  const int from = chance.Int(0, 2);  // the battle, or the restaurant
  EXPECT_EQ(Play(player, 1000, [&] { return from == 0 || Session::Current().GameStep == GameStep::OutGame; }), "");
  const double moment = world->time.real + chance.Float(0, from == 0 ? 60 : 40);
  EXPECT_EQ(Play(player, 100, [&] { return world->time.real > moment; }), "");
  world->Step(chance.Float());
  switch (chance.Int(0, 4)) {
    case 0: Close(), Start(); break;
    case 1:
      now += world->time.real;
      world = nullptr;
      Store::Get().Close();
      Start();
      break;
    case 2: Leave(5); break;
    case 3: Leave(700); break;
  }
  Newcomer later(*world, uint64_t(GetParam()));
  EXPECT_EQ(
      Play(later, 3000, [] { return Knows(Tutorial_HeroEquip) && Session::Current().GameStep == GameStep::InGame; }),
      "");
  for (const TutorialType lesson :
       {Tutorial_FirstStage_Direct, Tutorial_RecipeGet, Tutorial_Restaurant_Welcome, Tutorial_FacilityOpen_FirePit,
        Tutorial_FacilityOpen_Table, Tutorial_RecruitHero, Tutorial_HeroEquip})
    EXPECT_TRUE(Knows(lesson)) << Name(lesson);
}
INSTANTIATE_TEST_SUITE_P(Seeds, BrokenOff, testing::Range(1, 41));
}  // namespace
