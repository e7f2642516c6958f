// Random taps, while all popups and events of a battle happen, and the player sometimes leaves the game. No reward may
// be lost, and the battle must never stay paused.
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "engine/base/random.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "program.h"
#include "tables/skill.h"
#include "ui/frame/popup_manager.h"

using testing::IsEmpty;

namespace {
struct RandomTaps : ProgramTest, testing::WithParamInterface<int> {
  RandomTaps() {
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  InGameStage& Stage() { return *InGameStage::Instance(); }
  bool IsInBattle() { return Session::Current().GameStep == GameStep::InGame && !Session::Current().IsLoading; }

  bool IsRunning() {
    const double previousTime = world->time.game;
    world->PlayFor(0.1);
    return world->time.game > previousTime || OpenPopupCount() > 0;  // another popup may have opened
  }

  // Triggers a random event of a battle.
  void TriggerRandomEvent() {
    if (Stage().IsOver) return;
    const char* const boxes[] = {"Box_102", "Box_103", "Box_201"};
    switch (random.Int(0, 13)) {
      case 0: return Stage().Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData(boxes[random.Int(0, 3)]));
      case 1: return Stage().Events.bossHourStarted.Emit(MonsterType::Boss_Carrot);
      case 2: return Stage().Events.rushHourStarted.Emit();
      case 3: return Stage().Events.heroReachedMaxStep.Emit(CharacterType::Archer);
      case 4: return Stage().Wall->HP().TakeDamage({}, 80);
      case 5: return ResourceData().AddCurrency(CurrencyType::InGameItem_Revive, 1);
      case 6: return ResourceData().AddCurrency(CurrencyType::InGameItem_Heal, 1);
      case 7: Stage().Skill->AbilityRetryCount = 2; return;
      case 8: return Stage().Drops->AddCurrency(CurrencyType::HeroStone_Fire, 1), void(++stones);
      case 9: return random.Chance(0.2f) ? Stage().SetStageClear() : void();
      default: Stage().Exp->CurrentExp += 3; return Stage().Exp->CheckLevelUp();
    }
  }
  void TapAnywhere() {
    const std::vector<Button*> buttons = world->Root().GetAllInTree<Button>();
    const Vec2 position = random.Chance(0.5f) && !buttons.empty()
                              ? Canvas::ToScreen(random.Pick(buttons)->GetBox().CanvasArea().Center())
                              : Screen::Get().size.Times({random.Float(), random.Float()});
    Input& input = Input::Get();
    input.Post(PointerEvent{PointerPhase::Down, position});
    world->PlayFrame(1 / 60.0);
    if (random.Chance(0.2f))
      input.Post(PointerEvent{PointerPhase::Move, position + Vec2{random.Float(-300, 300), random.Float(-300, 300)}});
    input.Post(PointerEvent{PointerPhase::Up, position});
  }

  Random random{uint64_t(GetParam())};
  int stones = 0;
};

TEST_P(RandomTaps, NeitherLoseRewardsNorLeaveTheBattlePaused) {
  const BigInteger previousStones = ResourceData().GetRealCurrency(CurrencyType::HeroStone_Fire);
  int battles = 0;
  for (int round = 0; round < 1500; ++round) {
    if (!IsInBattle()) {
      EXPECT_FALSE(IsPopupOpen("UIPopup_StageAlarm_BossHour"));
      if (!Session::Current().IsLoading) SceneChanger::Get().ChangeToBattle({}), ++battles;
      world->PlayFor(0.5);
      continue;
    }
    if (random.Chance(0.15f) && OpenPopupCount() == 0) TriggerRandomEvent();
    TapAnywhere();
    if (random.Chance(0.05f)) PressBackKey();
    if (random.Chance(0.01f)) MinimizeFor(random.Float(1, 100));
    world->PlayFor(random.Float(0, 0.4f));
    ASSERT_TRUE(!IsInBattle() || Stage().IsOver || OpenPopupCount() > 0 || IsRunning()) << "round " << round;
  }
  EXPECT_GT(battles, 1);
  while (Session::Current().IsLoading) world->PlayFor(0.5);

  for (int i = 0; i < 100 && OpenPopupCount() > 0; ++i) UIPopupManager::Instance()->Clear();
  EXPECT_TRUE(!IsInBattle() || Stage().IsOver || IsRunning());
  CloseProgram();
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_GE(ResourceData().GetRealCurrency(CurrencyType::HeroStone_Fire), previousStones + stones);
  EXPECT_THAT(errors, IsEmpty());
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomTaps, testing::Range(1, 7));

// The program is killed while the result of the battle is being shown.
TEST_F(ProgramTest, TheRewardOfABattleIsSavedAtItsEnd) {
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  const BigInteger previousStones = ResourceData().GetRealCurrency(CurrencyType::HeroStone_Fire);
  SceneChanger::Get().ChangeToBattle({});
  ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
  world->PlayFor(5);
  InGameStage::Instance()->Drops->GenerateCurrency(CurrencyType::HeroStone_Fire, 5, {});
  InGameStage::Instance()->SetStageFail();
  world->PlayFrame(1 / 60.0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageFail"));
  world = nullptr;
  KeyValueStore::Get().Close();
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(ResourceData().GetRealCurrency(CurrencyType::HeroStone_Fire), previousStones + 5);
}
}  // namespace
