// The board: who comes, who merges, who is dragged, and what heroes do.
#include "battle/field.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"

namespace {
using testing::ElementsAre;
using enum CharacterType;

struct Board : Field {
  InGameStage& stage = Begin({.stageNo = 4});
  InGameCharacterController& board = *stage.Board;
  void Come(CharacterType hero, int step, int times = 1) {
    for (; times > 0; --times) board.GenerateCharacter(hero, step);
  }
  std::vector<int> Counts(CharacterType hero) const {
    return {board.GetCharacterCount(hero, 1), board.GetCharacterCount(hero, 2), board.GetCharacterCount(hero, 3)};
  }
  InGameSlot& SlotOf(CharacterType hero) const {
    for (InGameSlot* slot : board.Slots())
      if (!slot->IsBlank() && slot->type == hero) return *slot;
    throw std::runtime_error("nobody");
  }
  Vec2 Pixel(Vec2 place) const { return stage.Camera->stageCamera->WorldToScreen(place); }
};

TEST_F(Board, ThreeEqualHeroesMergeIntoTheLastOnesPlace) {
  Come(Knight, 1, 2);
  std::vector<InGameSlot*> before;
  for (InGameSlot* slot : board.Slots())
    if (!slot->IsBlank()) before.push_back(slot);
  Come(Knight, 1);
  EXPECT_TRUE(before[0]->IsBlank() && before[1]->IsBlank());
  InGameSlot& target = SlotOf(Knight);
  EXPECT_EQ(target.CharacterController->Step, 1);  // until the sparks have arrived
  EXPECT_THAT(Counts(Knight), ElementsAre(0, 1, 0));
  world.Step(3);
  EXPECT_EQ(target.CharacterController->Step, 2);
  EXPECT_EQ(board.GetCharacterCountAll(Knight), 3);
}

TEST_F(Board, MergesLeadToTheTop) {
  std::vector<CharacterType> upgraded;
  const Subscription heard = stage.Events.heroUpgraded.Listen([&](CharacterType hero) { upgraded.push_back(hero); });
  Come(Archer, 2, 2);
  Come(Archer, 1, 3);
  world.Step(5);
  EXPECT_THAT(Counts(Archer), ElementsAre(0, 0, 1));
  EXPECT_THAT(upgraded, ElementsAre(Archer));
  Come(Archer, 3, 2);  // nobody goes beyond
  world.Step(5);
  EXPECT_THAT(Counts(Archer), ElementsAre(0, 0, 3));

  Come(Knight, 2, 3);
  stage.SetStageClear();
  world.Step(5);
  EXPECT_THAT(Counts(Knight), ElementsAre(0, 0, 1));
  EXPECT_THAT(upgraded, ElementsAre(Archer));  // the last word is the result's
}

TEST_F(Board, AMergeGoesOnInAPauseAndRefusesDrops) {
  Come(Thief, 1);
  Come(Knight, 1, 3);
  InGameSlot &merging = SlotOf(Knight), &other = SlotOf(Thief);
  EXPECT_FALSE(board.Drop(other, merging));
  EXPECT_FALSE(board.Drop(merging, other));
  stage.SetGamePause();
  world.Step(3);
  EXPECT_THAT(Counts(Knight), ElementsAre(0, 1, 0));
  EXPECT_EQ(merging.CharacterController->Step, 2);
  EXPECT_TRUE(board.Drop(other, merging));
  EXPECT_EQ(merging.type, Thief);
  EXPECT_EQ(other.type, Knight);
  for (const InGameSlot* slot : {&merging, &other}) EXPECT_EQ(slot->step, slot->CharacterController->Step);
}

TEST_F(Board, AFingerMovesAndSwaps) {
  Come(Knight, 1);
  InGameSlot& from = SlotOf(Knight);
  InGameSlot& to = *board.Slots()[board.Slots()[0] == &from ? 1 : 0];
  InputManager& input = *InputManager::Instance();
  using enum InputManager::Touch;
  const auto drag = [&](Vec2 place) {
    input.Callback(M1_Down, Pixel(from.GetPosition() + Vec2{0, 0.4f}));
    input.Callback(M1_Press, Pixel(from.GetPosition() + Vec2{0, 0.4f}));
    EXPECT_FALSE(board.IsMoveCharacter());  // a tap is no drag
    input.Callback(M1_Press, Pixel(place));
    EXPECT_EQ(stage.State, InGameState::Stop);
    world.Step(0.1);
    input.Callback(M1_Up, Pixel(place));
    EXPECT_EQ(stage.State, InGameState::Play);
  };
  drag({0, 5});  // nobody lives there
  EXPECT_EQ(from.CharacterController->Owner().WorldPosition(), from.GetPosition());
  drag(to.GetPosition() + Vec2{0, 0.4f});
  EXPECT_TRUE(from.IsBlank());
  EXPECT_EQ(to.CharacterController->Owner().WorldPosition(), to.GetPosition());
}

TEST_F(Board, TheEndOfTheBattleEndsADrag) {
  Come(Knight, 1);
  InGameSlot& from = SlotOf(Knight);
  board.OnTouchDown(Pixel(from.GetPosition() + Vec2{0, 0.4f}));
  board.OnTouchPress(Pixel({0, 5}));
  EXPECT_TRUE(board.IsMoveCharacter());
  stage.SetStageFail();
  EXPECT_FALSE(board.IsMoveCharacter());
  EXPECT_EQ(from.CharacterController->Owner().WorldPosition(), from.GetPosition());
}

TEST_F(Board, AMergeTakesItsHeroFromTheFinger) {
  Come(Knight, 2);
  InGameSlot& from = SlotOf(Knight);
  Come(Knight, 2);
  Come(Knight, 1, 3);
  board.OnTouchDown(Pixel(from.GetPosition() + Vec2{0, 0.4f}));
  board.OnTouchPress(Pixel({0, 5}));
  ASSERT_TRUE(board.IsMoveCharacter());
  const CharacterController& dragged = *from.CharacterController;
  world.Step(5);
  EXPECT_TRUE(from.IsBlank());
  EXPECT_EQ(stage.State, InGameState::Play);
  EXPECT_EQ(dragged.Owner().Scale().x, 1);  // whoever he is next doesn't float
  EXPECT_THAT(Counts(Knight), ElementsAre(0, 0, 1));
}

TEST_F(Board, ATouchWhoseEndWasLostLeavesNobodyInTheAir) {
  Come(Knight, 1);
  Come(Archer, 1);
  for (const CharacterType hero : {Knight, Archer}) {
    board.OnTouchDown(Pixel(SlotOf(hero).GetPosition() + Vec2{0, 0.4f}));
    board.OnTouchPress(Pixel({0, 5}));
  }
  EXPECT_EQ(board.Dragged(), &SlotOf(Archer));
  EXPECT_EQ(SlotOf(Knight).CharacterController->Owner().WorldPosition(), SlotOf(Knight).GetPosition());
}

// ---- heroes ----

TEST_F(Board, EveryShotThatIsDueIsLoosed) {
  stage.Spawner->SetEnabled(false);
  MonsterController& target = Place(101, {0, 3});
  target.Move->SetEnabled(false);
  target.State->SetState(UnitState::Idle, true);
  const auto shots = [&](int speedStep, int step) {
    stage.Board->Clear();
    board.GenerateCharacter(Knight, step);
    while (stage.Time->TimeScale() != std::array{1.f, 1.5f, 2.f}[size_t(speedStep - 1)]) stage.Time->ChangeTimeScale();
    const CharacterController& hero = *board.GetCharacters()[0];
    const float before = board.GetCharacterDamage(Knight);
    float hits = 0;
    const double end = world.time.game + 120;
    while (world.time.game < end) {
      target.HP->CurHP = target.HP->MaxHP = 1e9f;
      world.Frame(1 / 60.);
    }
    hits = board.GetCharacterDamage(Knight) - before;
    EXPECT_GT(hits, 0) << hero.Step;
    return hits;
  };
  const float slow = shots(1, 1), quick = shots(3, 1);
  EXPECT_NEAR(quick / slow, 1, 0.1);  // fast play costs no damage
}

TEST_F(Board, AwakeningsOfOneKindAddUp) {
  Table_Character& table = *Table_Character::Instance();
  for (CharacterAwakeAbilityData& row : table.CharacterAwakeAbilityData)
    if (row.CharacterType == Knight) row.Type = UpgradeAbilityType::Skill_Damage, row.Value01 = 2, row.Value02 = 30;
  table.Initialize();
  UserDataManager::UserHeroData.HeroCardAwakeDictionary[Knight] = 2;
  Come(Knight, 2);
  EXPECT_FLOAT_EQ(board.GetCharacters()[0]->Attack->Upgrade(2, UpgradeAbilityType::Skill_Damage), 60);
}

TEST_F(Board, PassivesReachWhoIsThereAndWhoComes) {
  Come(Knight, 1);
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease, 2);
  const float value = stage.Skill->GetPassiveSkillValue(PassiveSkillType::Passive_DamageIncrease) / 100;
  EXPECT_GT(value, 0);
  Come(Archer, 1);
  for (const CharacterController* hero : board.GetCharacters())
    EXPECT_FLOAT_EQ(hero->Buff->AttackPowerBuffRatio, value);
  EXPECT_EQ(stage.Skill->GetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease), 2);
  // Who comes is counted at once, for himself and for all others.
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_Assembly, 1);
  const float each = stage.Skill->GetPassiveSkillValue(PassiveSkillType::Passive_Assembly) / 100;
  const float kinds = float(board.GetCharacterTypeCount());
  for (const CharacterType hero : {Thief, FireMage}) Come(hero, 1);
  for (const CharacterController* hero : board.GetCharacters())
    EXPECT_FLOAT_EQ(hero->Buff->AssemblePowerBuffRatio, each * (kinds + 2));
}
}  // namespace
