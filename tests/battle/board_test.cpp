// Tests the board: adding, merging and dragging heroes, and the heroes' attacks.
#include "battle/battle_fixture.h"
#include "engine/view/widgets/input.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"

namespace {
using testing::ElementsAre;
using enum CharacterType;

// Drives the board of a battle on stage 4 that has no player. The tests put heroes on it, check
// what changes at once, and then let time pass with PlayFor, because a merge changes the counts
// immediately but the hero only later. Touches enter at three levels: as calls of the board, as
// callbacks of the InputManager, and as posted pointer events that need a frame to arrive. The
// tests of attacks and bonuses read the heroes' values or the damage that the board has counted.
struct Board : BattleTest {
  InGameStage& stage = StartBattle({.stageNo = 4});
  InGameCharacterController& board = *stage.Board;
  // Adds the heroes one by one, so a merge can start within the loop, as soon as the third equal
  // hero arrives.
  void AddHeroes(CharacterType hero, int step, int times = 1) {
    for (; times > 0; --times) board.GenerateCharacter(hero, step);
  }
  std::vector<int> GetCountsByStep(CharacterType hero) const {
    return {board.GetCharacterCount(hero, 1), board.GetCharacterCount(hero, 2), board.GetCharacterCount(hero, 3)};
  }
  // Returns the first slot with this hero, whatever his step. The reference stays with the slot
  // and not with the hero, so after a move or a merge the test has to search again. It throws
  // because a reference can't be null.
  InGameSlot& FindSlot(CharacterType hero) const {
    for (InGameSlot* slot : board.GetSlots())
      if (!slot->IsBlank() && slot->type == hero) return *slot;
    throw std::runtime_error("the hero isn't on the board");
  }
  Vec2 ToPixel(Vec2 position) const { return stage.Camera->stageCamera->WorldToScreen(position); }
};

TEST_F(Board, ThreeMatchingHeroesMergeInTheSlotOfTheLastOne) {
  AddHeroes(Knight, 1, 2);
  // The slots are noted before the third knight arrives, because his arrival empties them at once.
  std::vector<InGameSlot*> firstSlots;
  for (InGameSlot* slot : board.GetSlots())
    if (!slot->IsBlank()) firstSlots.push_back(slot);
  AddHeroes(Knight, 1);
  EXPECT_TRUE(firstSlots[0]->IsBlank() && firstSlots[1]->IsBlank());
  InGameSlot& target = FindSlot(Knight);
  EXPECT_EQ(target.CharacterController->Step, 1);  // the hero changes when the sparks have reached him
  EXPECT_THAT(GetCountsByStep(Knight), ElementsAre(0, 1, 0));
  world.PlayFor(3);
  EXPECT_EQ(target.CharacterController->Step, 2);
  // This count is in heroes of step 1: the one knight of step 2 stands for the three that were
  // added.
  EXPECT_EQ(board.GetCharacterCountAll(Knight), 3);
}

TEST_F(Board, ResultsOfMergesMergeUpToTheTopStep) {
  std::vector<CharacterType> upgradedHeroes;
  const Subscription subscription =
      stage.Events.heroReachedMaxStep.Listen([&](CharacterType hero) { upgradedHeroes.push_back(hero); });
  // The three archers of step 1 become the third one of step 2, and those three become one of step
  // 3. So five calls lead to one hero and one event.
  AddHeroes(Archer, 2, 2);
  AddHeroes(Archer, 1, 3);
  world.PlayFor(5);
  EXPECT_THAT(GetCountsByStep(Archer), ElementsAre(0, 0, 1));
  EXPECT_THAT(upgradedHeroes, ElementsAre(Archer));
  AddHeroes(Archer, 3, 2);  // heroes of the top step don't merge
  world.PlayFor(5);
  EXPECT_THAT(GetCountsByStep(Archer), ElementsAre(0, 0, 3));

  // The battle ends while this merge is running. The merge must still reach step 3, but without a
  // second event.
  AddHeroes(Knight, 2, 3);
  stage.SetStageClear();
  world.PlayFor(5);
  EXPECT_THAT(GetCountsByStep(Knight), ElementsAre(0, 0, 1));
  EXPECT_THAT(upgradedHeroes, ElementsAre(Archer));  // there is no banner after the end of the battle
}

// The banner of a finished hero is shown for the same time at all speeds of the battle.
TEST_F(Board, LevelUpWaitsUntilTheBannerOfAFinishedHeroWasRead) {
  while (stage.Time->TimeScale() != 2) stage.Time->ChangeTimeScale();
  bool isFinished = false;
  const Subscription subscription = stage.Events.heroReachedMaxStep.Listen([&](CharacterType) { isFinished = true; });
  AddHeroes(Knight, 2, 3);
  // Stops within a tenth of a second after the event, or gives up after 5 seconds. The checks
  // below therefore happen 1.5 to 1.6 and 2.0 to 2.1 seconds after it.
  for (int tenth = 0; tenth < 50 && !isFinished; ++tenth) world.PlayFor(0.1);
  ASSERT_TRUE(isFinished);
  world.PlayFor(1.5);
  EXPECT_TRUE(stage.Exp->AreChoicesDelayed());
  world.PlayFor(0.5);
  EXPECT_FALSE(stage.Exp->AreChoicesDelayed());
}

TEST_F(Board, MergeContinuesInAPauseAndBlocksItsSlot) {
  AddHeroes(Thief, 1);
  AddHeroes(Knight, 1, 3);
  InGameSlot &merging = FindSlot(Knight), &other = FindSlot(Thief);
  // Both directions are tried, since a merging slot must neither receive a hero nor give its own
  // away.
  EXPECT_FALSE(board.MoveOrSwapHeroes(other, merging));
  EXPECT_FALSE(board.MoveOrSwapHeroes(merging, other));
  stage.SetGamePause();
  world.PlayFor(3);
  EXPECT_THAT(GetCountsByStep(Knight), ElementsAre(0, 1, 0));
  EXPECT_EQ(merging.CharacterController->Step, 2);
  // The same move that was refused above succeeds once the merge is over, even though the battle
  // is still paused.
  EXPECT_TRUE(board.MoveOrSwapHeroes(other, merging));
  EXPECT_EQ(merging.type, Thief);
  EXPECT_EQ(other.type, Knight);
  // A slot keeps its own step beside that of its hero, so a swap has to exchange both.
  for (const InGameSlot* slot : {&merging, &other}) EXPECT_EQ(slot->step, slot->CharacterController->Step);
}

TEST_F(Board, HeroesCanBeDraggedToAnotherSlot) {
  AddHeroes(Knight, 1);
  InGameSlot& from = FindSlot(Knight);
  // The knight is the only hero, so the other slot is blank: slot 0, or slot 1 if he stands in
  // slot 0.
  InGameSlot& to = *board.GetSlots()[board.GetSlots()[0] == &from ? 1 : 0];
  InputManager& input = *InputManager::Instance();
  using enum InputManager::Touch;
  // Each drag starts at the slot `from`, so the second one works only if the first has brought the
  // hero back. The battle stands still from the first real movement until the finger is lifted.
  const auto drag = [&](Vec2 position) {
    input.Callback(M1_Down, ToPixel(from.GetPosition() + Vec2{0, 0.4f}));
    input.Callback(M1_Press, ToPixel(from.GetPosition() + Vec2{0, 0.4f}));
    EXPECT_FALSE(board.IsMoveCharacter());  // a touch without movement is no drag
    input.Callback(M1_Press, ToPixel(position));
    EXPECT_EQ(stage.State, InGameState::Stop);
    world.PlayFor(0.1);
    input.Callback(M1_Up, ToPixel(position));
    EXPECT_EQ(stage.State, InGameState::Play);
  };
  drag({0, 5});  // there is no slot
  EXPECT_EQ(from.CharacterController->Owner().WorldPosition(), from.GetPosition());
  drag(to.GetPosition() + Vec2{0, 0.4f});
  EXPECT_TRUE(from.IsBlank());
  EXPECT_EQ(to.CharacterController->Owner().WorldPosition(), to.GetPosition());
}

// The head of the hero in slot 5 covers the place of the hero in slot 0, so the nearest slot isn't
// always that of the hero under the finger. Each case runs with a frame after every event and with
// all events in a single frame.
TEST_F(Board, TouchMovesTheHeroWhomThePlayerSees) {
  // The screen is shared by all tests in the process, so its size is put back at the end.
  const Vec2 previousSize = std::exchange(Screen::Get().size, {2160, 3840});
  InGameSlot &behind = *board.GetSlots()[0], &inFront = *board.GetSlots()[5], &blank = *board.GetSlots()[12];
  // The second point is about 0.28 units from the first. That is too little to count as a drag,
  // and a drag that returns there must leave both heroes in place.
  const Vec2 headInFront = inFront.GetPosition() + Vec2{0, 1.45f}, nearHeadInFront = headInFront + Vec2{0.2f, 0.2f};
  const struct {
    const char* description;
    std::vector<Vec2> fingerPositions;
    InGameSlot &knightSlot, &archerSlot;  // where they are at the end; at first, the knight is in front of the archer
  } cases[] = {{"the head in front", {headInFront, blank.GetPosition()}, blank, behind},
               {"the feet behind", {behind.GetPosition(), blank.GetPosition()}, inFront, blank},
               {"a trembling tap", {headInFront, nearHeadInFront}, inFront, behind},
               {"back to the start", {headInFront, blank.GetPosition(), nearHeadInFront}, inFront, behind}};
  for (const auto& test : cases)
    for (const bool isWithinOneFrame : {false, true}) {
      SCOPED_TRACE(fmt::format("{}, {}", test.description, isWithinOneFrame ? "quick" : "slow"));
      board.Clear();
      // GenerateCharacter chooses the slot itself, so each hero is moved to his place afterwards.
      for (const auto& [hero, slot] : {std::pair{Knight, &inFront}, {Archer, &behind}}) {
        AddHeroes(hero, 1);
        board.MoveOrSwapHeroes(FindSlot(hero), *slot);
      }
      const auto sendTouch = [&](PointerPhase phase, Vec2 position) {
        Input::Get().Post(PointerEvent{phase, ToPixel(position)});
        if (!isWithinOneFrame) world.PlayFor(0.1);
      };
      sendTouch(PointerPhase::Down, test.fingerPositions.front());
      for (const Vec2 position : test.fingerPositions) sendTouch(PointerPhase::Move, position);
      sendTouch(PointerPhase::Up, test.fingerPositions.back());
      world.PlayFor(0.1);
      EXPECT_EQ(&FindSlot(Knight), &test.knightSlot);
      EXPECT_EQ(&FindSlot(Archer), &test.archerSlot);
      EXPECT_EQ(stage.State, InGameState::Play);
    }
  Screen::Get().size = previousSize;
}

TEST_F(Board, MergingHeroIsMarkedAsTargetOnlyAfterTheMerge) {
  AddHeroes(Thief, 1);
  AddHeroes(Knight, 1, 3);
  const InGameSlot& merging = FindSlot(Knight);
  const Object& marker = *merging.Owner().Find("Target");
  board.OnTouchDown(ToPixel(FindSlot(Thief).GetPosition()));
  board.OnTouchPress(ToPixel(merging.GetPosition()));
  world.PlayFor(0.1);
  EXPECT_FALSE(merging.EnableMerge);
  EXPECT_FALSE(marker.IsActive());
  // The finger hasn't moved since the merge began. The marker must appear anyway, so the target
  // has to be examined again as time passes and not only when a touch arrives.
  world.PlayFor(3);
  EXPECT_TRUE(marker.IsActive());
  board.OnTouchUp(ToPixel(merging.GetPosition()));
  EXPECT_EQ(merging.type, Thief);
}

TEST_F(Board, DragEndsWithTheBattle) {
  AddHeroes(Knight, 1);
  InGameSlot& from = FindSlot(Knight);
  board.OnTouchDown(ToPixel(from.GetPosition() + Vec2{0, 0.4f}));
  board.OnTouchPress(ToPixel({0, 5}));
  EXPECT_TRUE(board.IsMoveCharacter());
  // No touch is lifted and no frame passes: the end of the battle itself must put the hero back.
  stage.SetStageFail();
  EXPECT_FALSE(board.IsMoveCharacter());
  EXPECT_EQ(from.CharacterController->Owner().WorldPosition(), from.GetPosition());
}

TEST_F(Board, DragEndsWhenItsHeroMerges) {
  AddHeroes(Knight, 2);
  // Searched now, while there is only one knight; later the search could return another slot.
  InGameSlot& from = FindSlot(Knight);
  AddHeroes(Knight, 2);
  // These become the third knight of step 2 while the first is being dragged. The next merge then
  // takes the dragged hero away from under the finger.
  AddHeroes(Knight, 1, 3);
  board.OnTouchDown(ToPixel(from.GetPosition() + Vec2{0, 0.4f}));
  board.OnTouchPress(ToPixel({0, 5}));
  ASSERT_TRUE(board.IsMoveCharacter());
  const CharacterController& dragged = *from.CharacterController;
  world.PlayFor(5);
  EXPECT_TRUE(from.IsBlank());
  EXPECT_EQ(stage.State, InGameState::Play);
  EXPECT_EQ(dragged.Owner().Scale().x, 1);  // the pool uses the object again, and it must not stay enlarged
  EXPECT_THAT(GetCountsByStep(Knight), ElementsAre(0, 0, 1));
}

TEST_F(Board, NewTouchEndsADragWhoseEndWasLost) {
  AddHeroes(Knight, 1);
  AddHeroes(Archer, 1);
  for (const CharacterType hero : {Knight, Archer}) {
    board.OnTouchDown(ToPixel(FindSlot(hero).GetPosition() + Vec2{0, 0.4f}));
    // No OnTouchUp follows, so the archer's touch begins while the knight is still being dragged.
    board.OnTouchPress(ToPixel({0, 5}));
  }
  EXPECT_EQ(board.GetDraggedSlot(), &FindSlot(Archer));
  EXPECT_EQ(FindSlot(Knight).CharacterController->Owner().WorldPosition(), FindSlot(Knight).GetPosition());
}

// ---- heroes ----

TEST_F(Board, DamageIsTheSameAtEverySpeed) {
  stage.Spawner->SetEnabled(false);
  MonsterController& target = PlaceMonster(101, {0, 3});
  // Without movement and in the idle state, the target stays in reach at the same distance in both
  // measurements.
  target.Move->SetEnabled(false);
  target.State->SetState(UnitState::Idle, true);
  const auto measureDamage = [&](int speedStep, int step) {
    stage.Board->Clear();
    board.GenerateCharacter(Knight, step);
    while (stage.Time->TimeScale() != std::array{1.f, 1.5f, 2.f}[size_t(speedStep - 1)]) stage.Time->ChangeTimeScale();
    const CharacterController& hero = *board.GetCharacters()[0];
    // The count belongs to the type of hero and may hold damage from before, so only the increase
    // is used.
    const float startDamage = board.GetCharacterDamage(Knight);
    float damage = 0;
    // The end is set in game time and not as a number of frames, so that both speeds are compared
    // over the same stretch of battle.
    const double end = world.time.game + 120;
    while (world.time.game < end) {
      // Refilled before each frame, so the target never dies and no hit is cut short by a lack of
      // health.
      target.HP->CurHP = target.HP->MaxHP = 1e9f;
      world.PlayFrame(1 / 60.);
    }
    damage = board.GetCharacterDamage(Knight) - startDamage;
    EXPECT_GT(damage, 0) << hero.Step;
    return damage;
  };
  const float slowDamage = measureDamage(1, 1), fastDamage = measureDamage(3, 1);
  EXPECT_NEAR(fastDamage / slowDamage, 1, 0.1);  // a higher speed doesn't reduce the damage
}

TEST_F(Board, AwakeningsOfTheSameTypeAddUp) {
  Table_Character& table = *Table_Character::Instance();
  // Every awakening of the knight now gives 30 percent to skill 2. At awakening level 2, two rows
  // count, and 30 + 30 makes the expected 60.
  for (CharacterAwakeAbilityData& row : table.CharacterAwakeAbilityData)
    if (row.CharacterType == Knight) row.Type = UpgradeAbilityType::Skill_Damage, row.Value01 = 2, row.Value02 = 30;
  table.Initialize();
  UserDataManager::UserHeroData.HeroCardAwakeDictionary[Knight] = 2;
  AddHeroes(Knight, 2);
  EXPECT_FLOAT_EQ(board.GetCharacters()[0]->Attack->GetUpgradeValue(2, UpgradeAbilityType::Skill_Damage), 60);
}

TEST_F(Board, PassiveSkillsApplyToPresentAndNewHeroes) {
  AddHeroes(Knight, 1);
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease, 2);
  const float value = stage.Skill->GetPassiveSkillValue(PassiveSkillType::Passive_DamageIncrease) / 100;
  EXPECT_GT(value, 0);
  AddHeroes(Archer, 1);
  for (const CharacterController* hero : board.GetCharacters())
    EXPECT_FLOAT_EQ(hero->Buff->AttackPowerBuffRatio, value);
  EXPECT_EQ(stage.Skill->GetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease), 2);
  // A new hero changes the bonus of all heroes at once.
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_Assembly, 1);
  const float bonusPerType = stage.Skill->GetPassiveSkillValue(PassiveSkillType::Passive_Assembly) / 100;
  // Read before the new heroes arrive. With the knight and the archer it is 2, so the thief and
  // the fire mage raise the factor to 4.
  const float typeCount = float(board.GetCharacterTypeCount());
  for (const CharacterType hero : {Thief, FireMage}) AddHeroes(hero, 1);
  for (const CharacterController* hero : board.GetCharacters())
    EXPECT_FLOAT_EQ(hero->Buff->AssemblePowerBuffRatio, bonusPerType * (typeCount + 2));
}
}  // namespace
