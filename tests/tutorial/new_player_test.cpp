// Simulates new players from their first tap on. They follow the hand, and without a hand they return to the restaurant
// and start the next stage.
#include "new_player_test.h"

#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "engine/view/visual.h"
#include "tutorial/tutorial_manager.h"

using enum TutorialType;

namespace {
struct NewPlayerTest : NewPlayerFixture, testing::WithParamInterface<int> {
  NewPlayerTest() { StartNew(GetParam()); }
};

TEST_P(NewPlayerTest, DoesNotGetStuckInTheFirstHour) {
  NewPlayerBot player(*world, uint64_t(GetParam()));
  EXPECT_EQ(Play(player, 4000, [this] { return world->time.real > 3600; }), "");
  for (const TutorialType tutorial :
       {Tutorial_FirstStage_Direct, Tutorial_TouchToGetExp, Tutorial_Evolution, Tutorial_RecipeGet,
        Tutorial_AutoCollect, Tutorial_Restaurant_Welcome, Tutorial_FacilityOpen_FirePit, Tutorial_FacilityOpen_Table,
        Tutorial_RecruitHero, Tutorial_HeroEquip, Tutorial_GetTip, Tutorial_SpeedUp_OutGame, Tutorial_Talent,
        Tutorial_RecruitHero_Special})
    EXPECT_TRUE(IsTutorialDone(tutorial)) << Name(tutorial);
}
INSTANTIATE_TEST_SUITE_P(Seeds, NewPlayerTest, testing::Range(1, 6));

// The first recipe can drop in the same frame in which a level-up opens its cards. Then the cards come first.
struct FirstBattleTest : NewPlayerFixture {};
TEST_F(FirstBattleTest, TutorialsWaitForOpenCards) {
  StartNew(1);
  EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));
  UserDataManager::AddClearTutorial(Tutorial_TouchToGetExp);
  TutorialManager::Instance()->ClearTutorial();
  InGameStage& stage = *InGameStage::Instance();
  for (int i = 0; i < 20 && !stage.EnableUserAct(); ++i) ClosePopup("UIPopup_SkillSelect"), world->PlayFor(0.5);
  stage.Exp->CurrentExp = stage.Exp->MaxExp;
  stage.Exp->CheckLevelUp();
  ASSERT_TRUE(IsPopupOpen("UIPopup_SkillSelect"));
  stage.Drops->GenerateRecipe(CurrencyType::Food_1001, {0, 0});
  world->PlayFor(2);
  EXPECT_NE(GetRunningTutorial(), Tutorial_RecipeGet);
  ClosePopup("UIPopup_SkillSelect");
  NewPlayerBot player(*world, 1);
  EXPECT_EQ(Play(player, 60, [] { return IsTutorialDone(Tutorial_RecipeGet); }), "");
}

// The player taps random widgets for some minutes. After that, a player who follows the hand still gets into a battle.
struct RandomTapTest : NewPlayerTest {};
TEST_P(RandomTapTest, PlayerCanAlwaysContinue) {
  Random random{uint64_t(GetParam())};
  for (int tap = 0; tap < 1200; ++tap) {
    std::vector<Button*> buttons = world->Root().GetAllInTree<Button>();
    const Vec2 position = random.Chance(0.6f) && !buttons.empty()
                              ? Canvas::ToScreen(random.Pick(buttons)->GetBox().CanvasArea().Center())
                              : Screen::Get().size.Times({random.Float(), random.Float()});
    Input::Get().Tap(position);
    if (random.Chance(0.05f)) PressBackKey();
    world->PlayFor(random.Float(0.05f, 0.8f));
  }
  NewPlayerBot player(*world, uint64_t(GetParam()));
  const auto isInRestaurant = [] {
    return Session::Current().GameStep == GameStep::OutGame && !Session::Current().IsLoading;
  };
  EXPECT_EQ(Play(player, 1500, isInRestaurant), "");
  ResourceData().AddCurrency(CurrencyType::Energy, 100);
  EXPECT_EQ(Play(player, 300, [] { return Session::Current().GameStep == GameStep::InGame; }), "");
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomTapTest, testing::Range(1, 9));

// The first visit is interrupted at a random time: the player closes the program, the program is killed, or he is away
// for a short or a long time. Afterwards he still gets all tutorials.
struct InterruptedVisitTest : NewPlayerTest {};
TEST_P(InterruptedVisitTest, AllTutorialsStillRun) {
  Random random{uint64_t(GetParam())};
  NewPlayerBot player(*world, uint64_t(GetParam()));
  const int startScene = random.Int(0, 2);  // 0: during the battle, 1: in the restaurant
  EXPECT_EQ(Play(player, 1000, [&] { return startScene == 0 || Session::Current().GameStep == GameStep::OutGame; }),
            "");
  const double interruptionTime = world->time.real + random.Float(0, startScene == 0 ? 60 : 40);
  EXPECT_EQ(Play(player, 100, [&] { return world->time.real > interruptionTime; }), "");
  world->PlayFor(random.Float());
  switch (random.Int(0, 4)) {
    case 0: CloseProgram(), Start(); break;
    case 1:
      clockOffset += world->time.real;
      world = nullptr;
      KeyValueStore::Get().Close();
      Start();
      break;
    case 2: MinimizeFor(5); break;
    case 3: MinimizeFor(700); break;
  }
  NewPlayerBot returnedPlayer(*world, uint64_t(GetParam()));
  EXPECT_EQ(Play(returnedPlayer, 3000,
                 [] { return IsTutorialDone(Tutorial_HeroEquip) && Session::Current().GameStep == GameStep::InGame; }),
            "");
  for (const TutorialType tutorial :
       {Tutorial_FirstStage_Direct, Tutorial_RecipeGet, Tutorial_Restaurant_Welcome, Tutorial_FacilityOpen_FirePit,
        Tutorial_FacilityOpen_Table, Tutorial_RecruitHero, Tutorial_HeroEquip})
    EXPECT_TRUE(IsTutorialDone(tutorial)) << Name(tutorial);
}
INSTANTIATE_TEST_SUITE_P(Seeds, InterruptedVisitTest, testing::Range(1, 41));
}  // namespace
