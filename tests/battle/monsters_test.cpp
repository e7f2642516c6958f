// Tests damage, death and debuffs of monsters, and what is visible of them.
#include "battle/actors/boss_drops.h"
#include "battle/actors/drop_objects.h"
#include "battle/custom_waves_fixture.h"
#include "battle/stage/display_values.h"
#include "engine/view/figure.h"
#include "media/effect_manager.h"
#include "media/shake_manager.h"
#include "media/sound_manager.h"

namespace {
using enum DebuffType;
using testing::ElementsAre;

// Exercises monsters in a running stage: each test starts a stage first, spawns monsters into it,
// then hits them, debuffs them or sets their state directly. Battle time passes only when a test
// plays frames, so results can be checked both at the instant of an action and after its effects
// have run. Dead monsters go back to a pool once their death animation is over, and the next spawn
// receives the same object. Several tests therefore compare addresses to prove the reuse, then
// check that nothing of the former monster is left.
struct Monsters : CustomWavesTest {
  static constexpr DamageSource knight{CharacterType::Knight, 1, DamageType::Normal};
  // Spawns a monster with this health and defense.
  MonsterController& SpawnTarget(float hp = 100, float defense = 0, Vec2 position = {0, 3}) {
    MonsterController& monster = SpawnMonster(position);
    monster.HP->Initialize(hp);
    monster.Status->Data.Defense = defense;
    return monster;
  }
  static float GetHP(const MonsterController& monster) { return monster.HP->CurHP; }
  // Runs the battle until the monster walks again. Returns the seconds that this has taken.
  float WaitUntilMoving(const MonsterController& monster) {
    // The check comes before the first frame is played, so a monster that is not stopped gives 0.
    // After 600 frames the loop gives up and returns a little more than 10 seconds, which makes
    // the caller's comparison fail instead of hanging the test.
    for (int frame = 0;; ++frame, world.PlayFrame(1 / 60.))
      if (!monster.Buff->IsStopMove() || frame > 600) return float(frame) / 60;
  }
};

// ---- hits ----

TEST_F(Monsters, DefenseReducesTheDamageOfHits) {
  InGameStage& stage = StartWithoutWaves();
  struct Case {
    float defense, defenseReduction, damage, expectedDamage;
  };
  // Defense is a percentage: 30 turns 10 damage into 7. A reduction of 40 brings it to -10, but
  // defense below 0 adds no damage. Defense of 150 still lets 1 of 50 through, while the last case
  // shows that small damage is not raised to 1. The last two cases expect two decimals with ties
  // going to the even digit: 12.345 becomes 12.34 and 0.375 becomes 0.38.
  for (const Case& c : {Case{30, 0, 10, 7},
                        {30, 40, 10, 10},
                        {150, 0, 50, 1},
                        {-20, 0, 10, 10},
                        {0, 0, 12.345f, 12.34f},
                        {0, 0, 0.375f, 0.38f}}) {
    MonsterController& monster = SpawnTarget(100, c.defense);
    if (c.defenseReduction > 0) monster.Buff->RegistDebuff(ArmorReduction_Percent, knight, 1, c.defenseReduction, 9);
    monster.HP->TakeDamage(knight, c.damage);
    EXPECT_NEAR(100 - GetHP(monster), c.expectedDamage, 1e-4) << c.defense << " against " << c.damage;
  }
  // The damage meter counts only the health that the monster had before the hit.
  const float startDamage = stage.Board->GetCharacterDamage();
  // The first hit of 40 counts as 5, the health that was left, and the second hit on the dead
  // monster counts as 0. The meter already holds the damage of the cases above, hence the
  // difference from startDamage.
  MonsterController& weakMonster = SpawnTarget(5);
  weakMonster.HP->TakeDamage(knight, 40);
  weakMonster.HP->TakeDamage(knight, 40);
  EXPECT_FLOAT_EQ(stage.Board->GetCharacterDamage() - startDamage, 5);
  // With 90 defense, a normal hit of 501 would take only about 50 of the 500 health. The monster
  // dies only if the last argument makes the hit ignore defense.
  MonsterController& armouredMonster = SpawnTarget(500, 90);
  armouredMonster.HP->TakeDamage(knight, 501, false, true);  // instant death
  EXPECT_FALSE(armouredMonster.IsAlive());
  // In hundredths, 5e7 is 5e9, which is more than a 32-bit integer can hold. Rounding damage to
  // two decimals through such an integer would break this case.
  MonsterController& strongMonster = SpawnTarget(1e9f);
  strongMonster.HP->TakeDamage(knight, 5e7f);
  EXPECT_FLOAT_EQ(GetHP(strongMonster), 9.5e8f);
}

TEST_F(Monsters, DieOnceAndAreResetForTheNextSpawn) {
  InGameStage& stage = StartWithoutWaves();
  MonsterController& monster = SpawnTarget();
  world.PlayFor(0.1);
  EXPECT_EQ(stage.MonsterDetector->GetTargetCount(), 1);
  // Nine burn periods of 0.5 seconds last 4.5 seconds, far longer than the death animation.
  // Without a reset, the burn would therefore still be active on the next monster that gets this
  // object.
  for (const DebuffType type : {Burn, Freeze}) monster.Buff->RegistDebuff(type, knight, 9, 1, 0.5f);
  monster.State->SetState(UnitState::Dead);
  // A second death must not count another kill, and the change to Move must not revive the
  // monster.
  monster.State->SetState(UnitState::Dead);
  monster.State->SetState(UnitState::Move);
  EXPECT_EQ(monster.State->State, UnitState::Dead);
  EXPECT_EQ(stage.Exp->KillCount, 1);
  EXPECT_EQ(stage.MonsterDetector->GetTargetCount(), 0);
  // RegistDebuff returns 0 when it refuses a debuff, as it does for a dead monster. Any other
  // result is the number under which the debuff can be removed.
  EXPECT_EQ(monster.Buff->RegistDebuff(Burn, knight, 1, 1, 1), 0);
  // There are two counts of kills. The one in Exp rises at the moment of death, the one in the
  // spawner only when the monster has finished dying and leaves the list of monsters.
  EXPECT_EQ(stage.Spawner->KillCount, 0);  // the death animation is still playing
  world.PlayFor(1);
  EXPECT_EQ(stage.Spawner->KillCount, 1);
  EXPECT_TRUE(stage.Spawner->GetMonsters().empty());
  MonsterController& nextMonster = SpawnMonster({1, 3});
  EXPECT_EQ(&nextMonster, &monster);
  EXPECT_EQ(nextMonster.State->State, UnitState::Move);
  EXPECT_FALSE(nextMonster.Buff->IsDebuff(Burn));
  EXPECT_FALSE(nextMonster.Buff->IsStopMove()) << "it could never attack";
  world.PlayFor(0.1);
  EXPECT_EQ(stage.MonsterDetector->GetTargetCount(), 1);
}

// At the wall, the next attack is always pending, and must not interrupt the death animation. The glow of the monster
// fades with its figure.
TEST_F(Monsters, FadeOutWithTheirGlowWhenTheyDieAtTheWall) {
  for (const StageType type : {StageType::Normal, StageType::Dungeon_Rift}) {
    InGameStage& stage = StartWithoutWaves();
    // The type is set before the spawn, so that the monster in the rift gets its aura as a second
    // glowing object.
    stage.Setup.stageType = type;
    MonsterController& monster = SpawnTarget(100, 0, {0, -2});
    monster.Status->AttackDelay = 0.2f;
    monster.State->SetState(UnitState::Attack);
    // The first pass waits until an attack plays, the second until it has ended. Waiting only for
    // the end would stop at once if the first attack had not begun. Each pass is limited to 120
    // frames, or 2 seconds.
    for (const bool isAttacking : {true, false})  // waits for the time between two attacks
      for (int i = 0; i < 120 && monster.Attack->IsPlayAttack != isAttacking; ++i) world.PlayFrame(1 / 60.);
    std::vector<const Object*> glowObjects{monster.State->attackIcon.Get()};
    if (type != StageType::Normal) glowObjects.push_back(monster.Buff->GetDungeonAura());
    monster.HP->TakeDamage(knight, 1e6f);
    std::set<float> alphas;
    for (; !stage.Spawner->GetMonsters().empty(); world.PlayFrame(1 / 60.)) {
      // If the pending attack still fired, it would switch the animator away from the death clip,
      // so the state is checked in every frame until the monster has left the field.
      ASSERT_EQ(monster.Owner().Get<Animator>()->GetStateName(), "Dead");
      for (const Object* glowObject : glowObjects) {
        ASSERT_TRUE(glowObject && glowObject->IsShown());
        const Appearance* appearance = glowObject->Get<Appearance>();
        alphas.insert(appearance ? appearance->alpha : 1);
      }
    }
    // The set is sorted, so its first element is the lowest alpha. More than six different values
    // show a gradual fade rather than a sudden jump to a low alpha.
    EXPECT_LT(*alphas.begin(), 0.2f);
    EXPECT_GT(alphas.size(), 6);
    // The next monster shows the same glow objects again, so the alpha that the fade lowered must
    // be back at 1.
    SpawnTarget().State->SetState(UnitState::Attack);
    for (const Object* glowObject : glowObjects) EXPECT_EQ(glowObject->Get<Appearance>()->alpha, 1);
  }
}

// A box that clears the field kills the monster. The spawner and a late hit may still refer to it when the pool has
// already used its object for another monster.
TEST_F(Monsters, CountOnceWhenABoxClearsTheField) {
  InGameStage& stage =
      StartWithWaves({{.Sec = 2, .SpawnCount = 1, .SpawnRepeat = 1, .ClearMonster = true, .BoxReward = "Box_102"}});
  MonsterController& monster = SpawnTarget();
  while (stage.Exp->KillCount == 0 && world.time.game < 5) world.PlayFrame(1 / 60.);
  // The loop above ends in the frame that counts the kill, so the monster is handed back while it
  // is still dying. Neither this return nor the hit after it may count a second kill.
  stage.Spawner->ReturnMonster(monster);
  monster.HP->TakeDamage(knight, 1e6f);
  EXPECT_EQ(stage.Exp->KillCount, 1);
  ASSERT_EQ(&SpawnTarget(), &monster);
  // This second gives leftovers of the first death time to act. If the old death still finished on
  // the reused object, it would remove or kill the new monster, which must instead be alive and
  // walking.
  world.PlayFor(1);
  ASSERT_EQ(stage.Spawner->GetUnopenedBoxes().size(), 1);
  EXPECT_TRUE(stage.Spawner->GetUnopenedBoxes()[0]->IsClearMonster);
  EXPECT_TRUE(monster.IsAlive());
  EXPECT_EQ(monster.State->State, UnitState::Move);
  EXPECT_EQ(stage.Exp->KillCount, 1);
}

TEST_F(Monsters, DieWhenTheTimeIsUpButNotWhenTheWallIsDestroyed) {
  for (const bool isTimeUp : {false, true}) {
    InGameStage& stage = StartWithoutWaves();
    MonsterController& monster = SpawnTarget();
    if (isTimeUp) stage.Time->CurrentTime = float(stage.Info->Time);
    isTimeUp ? stage.SetStageClear() : stage.SetStageFail();
    EXPECT_EQ(monster.State->State == UnitState::Dead, isTimeUp);
    // The flag converts to 1 or 0: running out of time counts the monster as killed, while losing
    // the wall leaves both the monster and the count alone.
    EXPECT_EQ(stage.Exp->KillCount, isTimeUp);
  }
}

TEST_F(Monsters, DropTreasureInPieces) {
  InGameStage& stage = StartWithoutWaves();
  // The stage is pointed at a copy of its row, so the treasure can be changed for each call
  // without touching the row that the stage was started with.
  InGameStageInfoData row = *stage.Info;
  stage.Info = &row;
  const auto getPieceValues = [&](int no, const char* value) {
    row.Goblin_Type = row.MidBoss_Type = row.LastBoss_Type = CurrencyType::Gem;
    row.Goblin_Min = row.Goblin_Max = row.MidBoss_Min = row.MidBoss_Max = value;
    row.Initialize();
    // Pieces from the previous call would otherwise still be in the tree and be counted again
    // below.
    stage.Drops->Clear();
    InGameDropItemManager::Instance()->Clear();
    MonsterController& monster = SpawnTarget();
    monster.MonsterNo = no;
    monster.IsBoss = no > 500;
    monster.State->SetState(UnitState::Dead);
    std::vector<int> values;
    for (const CurrencyObject* drop : world.Root().GetAllInTree<CurrencyObject>())
      if (drop->CurrencyType == CurrencyType::Gem) values.push_back(drop->Value.ToInt());
    std::sort(values.begin(), values.end());
    return values;
  };
  // Treasure is split into eight equal pieces plus one for the remainder: 17 gives eight times 2
  // and one 1, and 16 leaves no remainder. An amount below eight falls into pieces of 1. The
  // ordinary monster with number 101 drops none of it.
  EXPECT_THAT(getPieceValues(401, "17"), ElementsAre(1, 2, 2, 2, 2, 2, 2, 2, 2));
  EXPECT_THAT(getPieceValues(401, "3"), ElementsAre(1, 1, 1));
  EXPECT_THAT(getPieceValues(501, "16"), ElementsAre(2, 2, 2, 2, 2, 2, 2, 2));
  EXPECT_THAT(getPieceValues(101, "17"), ElementsAre());
  // The relic adds 2.5 percent: 100 becomes 102.5, of which 102 are dropped, as eight pieces of 12
  // and a remainder of 6.
  EquipRelic(UpgradeAbilityType::IG_Goblin_Gem_Extra_Normal, 2.5f);
  EXPECT_THAT(getPieceValues(401, "100"), ElementsAre(6, 12, 12, 12, 12, 12, 12, 12, 12));
}

// A rift stone opens a level of the rift. Only the last boss drops the stone of the next level.
TEST_F(Monsters, LastBossOfTheRiftDropsTheStoneOfTheNextLevel) {
  InGameStage& stage = StartWithoutWaves();
  stage.Setup.stageType = StageType::Dungeon_Rift;
  stage.Setup.stageNo = 4;
  InGameStageInfoData row{.MidBoss_RSMin = 100, .MidBoss_RSMax = 100, .LastBoss_RSMin = 100, .LastBoss_RSMax = 100};
  stage.Info = &row;
  for (const auto& [no, level] : {std::pair{MonsterNumber::MidBoss, 4}, {MonsterNumber::LastBoss, 5}}) {
    stage.Drops->Clear();
    InGameDropItemManager::Instance()->Clear();
    DropTreasure(SpawnMonster({0, 3}, no));
    // The value of a rift stone is its level, not an amount. Starting at 0 makes the test fail if
    // no stone drops at all.
    int stoneLevel = 0;
    for (const CurrencyObject* drop : world.Root().GetAllInTree<CurrencyObject>())
      if (drop->CurrencyType == CurrencyType::RiftStone) stoneLevel = drop->Value.ToInt();
    EXPECT_EQ(stoneLevel, level) << no;
  }
}

// ---- debuffs ----

TEST_F(Monsters, DefenseShortensStops) {
  StartWithoutWaves();
  struct Case {
    DebuffType type;
    float defense, time, expectedTime;
  };
  // The time of a stop shrinks by the defense in percent: 1.5 seconds become 1.2 at 20 defense,
  // grow to 2.25 at -50 and vanish at 100. AbsoluteZero ignores defense, so it keeps its full
  // second at 50.
  for (const Case& c : {Case{Stun, 20, 1.5f, 1.2f},
                        {Freeze, -50, 1.5f, 2.25f},
                        {Charm, 100, 1.5f, 0},
                        {Vine, 0, 1, 1},
                        {AbsoluteZero, 50, 1, 1}}) {
    MonsterController& monster = SpawnTarget(100, c.defense);
    const float startHeight = monster.GetFeetPosition().y;
    // Even the stop that defense shortens to 0 is accepted and puts the monster into Idle. It ends
    // as soon as the battle runs on, within the tolerance of three frames.
    EXPECT_NE(monster.Buff->RegistDebuff(c.type, knight, 1, 0, c.time), 0);
    EXPECT_EQ(monster.State->State, UnitState::Idle);
    EXPECT_NEAR(WaitUntilMoving(monster), c.expectedTime, 0.05) << Name(c.type);
    EXPECT_EQ(monster.GetFeetPosition().y, startHeight);
    EXPECT_EQ(monster.State->State, UnitState::Move);
  }
}

TEST_F(Monsters, CannotBeStoppedForever) {
  StartWithoutWaves();
  MonsterController& monster = SpawnTarget();
  monster.Buff->RegistDebuff(Stun, knight, 1, 0, 2.1f);
  monster.Buff->RegistDebuff(Charm, knight, 1, 0, 2.1f);  // the time of two simultaneous stops counts only once
  world.PlayFor(1.5);
  // After 1.5 seconds of being stopped, one more stop is still accepted. Counted separately, the
  // two overlapping stops would already amount to 3 seconds.
  EXPECT_NE(monster.Buff->RegistDebuff(Vine, knight, 1, 0, 0.1f), 0);
  world.PlayFor(0.8);
  // By now the monster has stood still for more than 2 seconds, so a further stop is refused. The
  // limit covers only ordinary stops: slowing, burning and even AbsoluteZero, which also halts the
  // monster, are still accepted.
  EXPECT_EQ(monster.Buff->RegistDebuff(Freeze, knight, 1, 0, 1), 0);
  for (const DebuffType other : {MoveSpeedReduction_Percent, Burn, AbsoluteZero})
    EXPECT_NE(monster.Buff->RegistDebuff(other, knight, 1, 1, 0.1f), 0) << Name(other);
  world.PlayFor(2.5);
  // After a pause without stops the monster can be stopped again. This long stop uses up the
  // allowance once more, so that the next monster would be refused if the count survived the
  // death.
  EXPECT_NE(monster.Buff->RegistDebuff(Freeze, knight, 1, 0, 2.1f), 0);
  world.PlayFor(2.2);
  monster.State->SetState(UnitState::Dead);
  world.PlayFor(1);
  MonsterController& nextMonster = SpawnTarget();
  ASSERT_EQ(&nextMonster, &monster);
  EXPECT_NE(nextMonster.Buff->RegistDebuff(Freeze, knight, 1, 0, 1), 0)
      << "the stops of the monster that used this object before are still counted";
}

TEST_F(Monsters, TakeBurnDamageAtTheEndOfEachPeriod) {
  StartWithoutWaves();
  MonsterController& monster = SpawnTarget();
  monster.Buff->RegistDebuff(Burn, knight, 4, 10, 0.5f);
  std::vector<float> remainingHP;
  // Ticks fall at 0.5, 1, 1.5 and 2 seconds, and the samples are taken shortly after, at 0.52,
  // 1.04, 1.56 and 2.08. The fifth sample stays at 60 because the burn ends with its fourth tick.
  for (int i = 0; i < 5; ++i) world.PlayFor(0.52), remainingHP.push_back(GetHP(monster));
  EXPECT_THAT(remainingHP, ElementsAre(90, 80, 70, 60, 60));
  EXPECT_FALSE(monster.Buff->IsDebuff(Burn));
  // A tick can kill the monster while it has other debuffs.
  MonsterController& weakMonster = SpawnTarget(5);
  for (const DebuffType type : {Poison, Stun, ElectricShock}) weakMonster.Buff->RegistDebuff(type, knight, 3, 10, 0.1f);
  world.PlayFor(0.2);
  EXPECT_FALSE(weakMonster.IsAlive());
}

TEST_F(Monsters, DebuffsAddUpAndAreRemovedByTheirNumber) {
  StartWithoutWaves();
  MonsterController& monster = SpawnTarget();
  MonsterBuffController& debuffs = *monster.Buff;
  for (const DebuffType type : {MoveSpeedReduction_Percent, ArmorReduction_Percent, Miss})
    for (const float value : {20.f, 60.f}) debuffs.RegistDebuff(type, knight, 1, value, 5);
  // Of several slowing debuffs only the strongest counts, so 20 and 60 give 60. Armor reduction
  // and Miss add up to 80.
  EXPECT_EQ(debuffs.GetDebuffValue(MoveSpeedReduction_Percent), 60);
  EXPECT_EQ(debuffs.GetDebuffValue(ArmorReduction_Percent), 80);
  EXPECT_EQ(debuffs.GetDebuffValue(Miss), 80);
  const float startHeight = monster.GetFeetPosition().y;
  world.PlayFor(1);
  // Slowed by 60 percent, the monster covers 0.4 of its normal distance in one second.
  EXPECT_NEAR(startHeight - monster.GetFeetPosition().y, monster.Data().MoveSpeed * 0.4f, 0.03);
  const uint32_t number = debuffs.RegistDebuff(Stun, knight, 1, 0, 5);
  debuffs.DeregistDebuff(number);
  // Removing the same number twice must do no harm. The first removal already ends the stun, so
  // the monster walks again without a frame being played.
  debuffs.DeregistDebuff(number);
  EXPECT_EQ(monster.State->State, UnitState::Move);
  // The number of a debuff from before the monster's death removes no debuff of the next monster that uses the same
  // object.
  const uint32_t oldNumber = debuffs.RegistDebuff(Burn, knight, 1, 1, 5);
  monster.State->SetState(UnitState::Dead);
  world.PlayFor(1);
  ASSERT_EQ(&SpawnMonster({0, 3}), &monster);
  // Each of the 20 burns ticks once, for 1 damage after 5 seconds. If the old number matched one
  // of them, its removal would leave only 19 damage. The reference to the debuffs remains valid
  // because the object is the same.
  for (int i = 0; i < 20; ++i) debuffs.RegistDebuff(Burn, knight, 1, 1, 5);
  debuffs.DeregistDebuff(oldNumber);
  world.PlayFor(5.1);
  EXPECT_NEAR(monster.HP->MaxHP - GetHP(monster), 20, 0.1);
}

TEST_F(Monsters, HaveAnAuraInTheTowerAndTheRift) {
  using enum StageType;
  struct Case {
    StageType type;
    int stage;
    EffectType aura;
  };
  for (const Case& c : {Case{Normal, 5, EffectType::None},
                        {Dungeon_InfinityTower, 10, EffectType::DungeonEffect_Red},
                        {Dungeon_InfinityTower, 4, EffectType::DungeonEffect_Blue},
                        {Dungeon_Rift, 4, EffectType::DungeonEffect_Red}}) {
    InGameStage& stage = StartWithoutWaves();
    stage.Setup.stageType = c.type;
    stage.Setup.stageNo = c.stage;
    MonsterController& monster = SpawnTarget();
    // Both colours are looked up in each case, so an aura of the wrong colour or a second aura
    // fails as well as a missing one.
    for (const EffectType aura : {EffectType::DungeonEffect_Red, EffectType::DungeonEffect_Blue})
      EXPECT_EQ(EffectManager::GetUseEffect(aura) != nullptr, aura == c.aura) << Name(c.type);
    monster.State->SetState(UnitState::Dead);
    world.PlayFor(1);
    EXPECT_EQ(EffectManager::GetUseEffect(c.aura), nullptr);
  }
}

// ---- visuals ----

// The camera shakes when the boss bursts, not when he dies, and VisibleArea doesn't change.
TEST_F(Monsters, OnlyBossesShakeTheCameraWhenTheyDie) {
  world.Root().Add<ShakeManager>();
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::InGame, {});
  for (const bool isBoss : {false, true}) {
    const Camera& camera = *StartWithoutWaves().Camera->stageCamera;
    const Rect visibleArea = camera.VisibleArea();
    MonsterController& monster = SpawnTarget();
    monster.IsBoss = isBoss;
    monster.State->SetState(UnitState::Dead);
    world.PlayFrame(1 / 60.0);
    EXPECT_EQ(EffectManager::GetUseEffect(EffectType::BossFall), nullptr);
    bool hasBurst = false, hasShaken = false;
    for (int i = 0; i < 120; ++i) {
      world.PlayFrame(1 / 60.0);
      // The exchange stores whether the burst has been seen by now and yields what was known one
      // frame earlier. The sound is therefore compared up to and including the frame of the burst:
      // none may play before it, and exactly one must play in it. Later frames are exempt, since
      // the sound may end.
      const bool hadBurst = std::exchange(hasBurst, hasBurst || EffectManager::GetUseEffect(EffectType::BossFall));
      // The sound starts in the same frame as the effect.
      EXPECT_TRUE(hadBurst || sounds.CountPlaying(SoundType::InGame_Bomb_03) == hasBurst);
      hasShaken |= camera.viewpoint && camera.viewpoint->Position() != Vec2();
      EXPECT_EQ(camera.VisibleArea(), visibleArea);
    }
    EXPECT_EQ(hasBurst, isBoss);
    EXPECT_EQ(hasShaken, isBoss);
  }
}

// The death of a boss often brings a level-up, whose choice pauses the battle while the camera shakes.
TEST_F(Monsters, CameraDoesNotShakeInAPause) {
  world.Root().Add<ShakeManager>();
  InGameStage& stage = StartWithoutWaves();
  stage.Camera->Shake(1, 1);
  world.PlayFrame(1 / 60.0);
  const Object& eye = *stage.Camera->stageCamera->viewpoint;
  EXPECT_NE(eye.Position(), Vec2());
  stage.SetGamePause();
  // A shake that is requested during the pause must have no effect either. The camera also has to
  // return to its centre, not freeze at the offset that it had when the pause began.
  stage.Camera->Shake(1, 1);
  world.PlayFrame(1 / 60.0);
  EXPECT_EQ(eye.Position(), Vec2());
}

TEST_F(Monsters, NumberOfVisibleDamageTextsIsLimited) {
  StartWithoutWaves();
  std::vector<MonsterController*> crowd;
  for (int i = 0; i < 20; ++i) crowd.push_back(&SpawnTarget(100, 0, {-3 + 0.3f * float(i), 3}));
  const auto getDamageTexts = [&] {
    std::vector<std::string> texts;
    for (const Effect_DamageText* text : world.Root().GetAllInTree<Effect_DamageText>())
      texts.push_back(text->damageText->text);
    return texts;
  };
  // All 20 monsters are hit without a frame in between, yet only two texts appear. The critical
  // hits that follow add just one more, so they have a small allowance of their own. No monster
  // dies, as 100 health minus 2 and 50 leaves 48.
  for (MonsterController* monster : crowd) monster->HP->TakeDamage(knight, 2);
  EXPECT_THAT(getDamageTexts(), testing::ElementsAre("2.0", "2.0"));
  // Critical hits may still be shown.
  for (MonsterController* monster : crowd) monster->HP->TakeDamage(knight, 50, true);
  EXPECT_THAT(getDamageTexts(), testing::UnorderedElementsAre("2.0", "2.0", "50.0"));
  world.PlayFor(1);
  EXPECT_TRUE(getDamageTexts().empty());
}

TEST_F(Monsters, StayVisibleDuringManyHits) {
  StartWithoutWaves();
  MonsterController& monster = SpawnTarget(1e6f);
  const Visual& visual = *monster.Owner().Get<Visual>();
  int whiteFrames = 0;
  for (int frame = 0; frame < 120; ++frame) {
    monster.HP->TakeDamage(knight, 1);
    whiteFrames += visual.flash > 0.3f;
    world.PlayFrame(1 / 60.);
  }
  // The monster is hit in each of 120 frames. It must look white in more than a tenth of them, so
  // that hits are noticed, but in fewer than a third, so that its figure stays recognisable.
  EXPECT_GT(whiteFrames, 12);
  EXPECT_LT(whiteFrames, 40);
  world.PlayFor(0.5);
  EXPECT_EQ(visual.flash, 0);
}

// More than three flashes a second on large areas can cause seizures.
TEST_F(Monsters, AndTheWallFlashAtMostThreeTimesASecondAtAnySpeed) {
  InGameStage& stage = StartWithoutWaves();
  MonsterController& monster = SpawnTarget(1e6f);
  const Visual& monsterVisual = *monster.Owner().Get<Visual>();
  const Visual& wallVisual = *stage.Owner().Find<Visual>("Rampart/Whole");
  for (const float speed : {1.f, 2.f, 3.f}) {
    world.time.scale = speed;
    constexpr int seconds = 3;
    int monsterFlashes = 0, wallFlashes = 0;
    for (int frame = 0; frame < seconds * 60; ++frame) {
      // A flash is counted only where the value rises from exactly 0 through the hit of this
      // frame. Hits during a running flash add nothing to the count.
      const bool wasMonsterNormal = monsterVisual.flash == 0, wasWallNormal = wallVisual.flash == 0;
      monster.HP->TakeDamage(knight, 1);
      stage.Wall->HP().TakeDamage({}, 0.001f);
      monsterFlashes += wasMonsterNormal && monsterVisual.flash > 0;
      wallFlashes += wasWallNormal && wallVisual.flash > 0;
      world.PlayFrame(1 / 60.);
    }
    // Both bounds apply to the monster and the wall alike: more than 3 and at most 9 flashes in
    // 180 frames. The bounds don't grow with the time scale, so a flash timed purely in battle
    // time could exceed them at triple speed.
    EXPECT_GT(std::min(monsterFlashes, wallFlashes), seconds) << speed;
    EXPECT_LE(std::max(monsterFlashes, wallFlashes), 3 * seconds) << speed;
  }
}

TEST_F(Monsters, FlashInTheColourOfTheDamageType) {
  StartWithoutWaves();
  MonsterController& monster = SpawnTarget(1e6f);
  const Visual& visual = *monster.Owner().Get<Visual>();
  std::set<std::string> colors;
  for (const DamageType type : {DamageType::Electric, DamageType::Grass, DamageType::Fire, DamageType::Ice}) {
    monster.HP->TakeDamage({CharacterType::Archer, 1, type}, 1);
    colors.insert(ToJson(visual.flashColor));
    world.PlayFrame(1 / 60.);
    // Normal damage flashes in the default colour. While the flash of another type is running,
    // such a hit must not replace its colour.
    monster.HP->TakeDamage(knight, 1);  // another hit during the flash
    EXPECT_NE(visual.flashColor, Color());
    // The flash has to end before the next type is tried, or the next hit could keep the old
    // colour and the set would hold fewer than four.
    world.PlayFor(1);
  }
  EXPECT_EQ(colors.size(), 4);
  monster.HP->TakeDamage(knight, 1);
  EXPECT_EQ(visual.flashColor, Color());
}

TEST_F(Monsters, UseTheClipsOfTheirFigure) {
  StartWithoutWaves();
  std::set<std::string> clipMaps;
  for (const MonsterData& row : Table_Monster::Instance()->MonsterDatas()) {
    if (row.Chapter >= 900) continue;
    const MonsterParameters parameters{row.MonsterType, 101, {0, 3}};
    MonsterController& monster = *InGameMonsterManager::Instance()->Generate(parameters);
    Animator& animator = *monster.Owner().Get<Animator>();
    // Many rows can share a clip set, so the attack is played only for the first monster that uses
    // it. Each set must raise its Hit event exactly once per attack.
    if (clipMaps.insert(animator.clipSet).second) {
      int hits = 0;
      // The listener refers to the local counter. The subscription is declared after the counter
      // and is therefore destroyed before it.
      const Subscription subscription =
          animator.event.Listen([&](const ClipEvent& event) { hits += event.name == "Hit"; });
      monster.State->SetAttackMotion();
      world.PlayFor(1);
      EXPECT_EQ(hits, 1) << animator.clipSet;
    }
    InGameMonsterManager::Instance()->Return(monster);
  }
  EXPECT_EQ(clipMaps.size(), 13);
  EXPECT_TRUE(clipMaps.contains("figure/monster-leap"));
  EXPECT_THAT(reports, testing::IsEmpty());
}

TEST_F(Monsters, WithAnIncompleteTemplateCanStillBeKilled) {
  InGameStage& stage = StartWithoutWaves();
  // The template has nothing but the controller, so the monster is initialized and generated by
  // hand. It must report the lacking part and still die and count as a kill, or it would stay on
  // the field.
  Object& object =
      Template::Parse(R"({"name": "Ghost", "MonsterController": {}})", "ghost")->CreateObject(stage.Owner());
  MonsterController& monster = *object.Get<MonsterController>();
  monster.Initialize();
  monster.Generate({MonsterType::Normal_Ghost, 101, {0, 3}});
  world.PlayFor(1);
  monster.HP->TakeDamage(knight, 1e6f);
  world.PlayFor(1);
  EXPECT_EQ(stage.Exp->KillCount, 1);
  EXPECT_THAT(reports, testing::Contains("Ghost lacks its Collider"));
}

// ---- targets ----

TEST_F(Monsters, AreTargetedInTheOrderOfTheirArrival) {
  InGameStage& stage = StartWithoutWaves();
  InGameMonsterDetectController& detect = *stage.MonsterDetector;
  EXPECT_EQ(detect.GetNormalTargetMonster(nullptr), nullptr);
  EXPECT_EQ(detect.GetRandomTargetMonster(0, 1), nullptr);
  std::vector<MonsterController*> all;
  for (int i = 0; i < 10; ++i) {
    all.push_back(&SpawnTarget(100, 0, {-3 + 0.6f * float(i), 2}));
    // The short play between spawns lets the monsters arrive one after another, so the index in
    // the list equals the order of arrival.
    world.PlayFor(0.02);
  }
  ASSERT_EQ(detect.GetTargetCount(), 10);
  const auto getPickedIndices = [&](auto pickTarget) {
    std::set<int> indices;
    // A result that isn't in the list, such as null, gives the index 10 and fails the comparison.
    // With 300 draws, it is practically certain that each possible target is picked at least once.
    for (int i = 0; i < 300; ++i) indices.insert(int(std::find(all.begin(), all.end(), pickTarget()) - all.begin()));
    return indices;
  };
  // The arguments are fractions of the queue: 0.2 to 0.5 of ten monsters covers the indices 2 to
  // 4, without the upper end. An empty range still yields one target, as 0.25 of ten is cut to 2.
  EXPECT_THAT(getPickedIndices([&] { return detect.GetRandomTargetMonster(0.2f, 0.5f); }), ElementsAre(2, 3, 4));
  EXPECT_THAT(getPickedIndices([&] { return detect.GetRandomTargetMonster(0.25f, 0.25f); }), ElementsAre(2));
  // A current target among the first two is kept. One farther back, such as the sixth, is given up
  // for one of the first two.
  EXPECT_THAT(getPickedIndices([&] { return detect.GetNormalTargetMonster(all[1]); }), ElementsAre(1));
  EXPECT_THAT(getPickedIndices([&] { return detect.GetNormalTargetMonster(all[5]); }), ElementsAre(0, 1));
  // The dead leave the queue at once, without a frame being played. With only five monsters left
  // the fractions no longer narrow the choice: 0.2 to 0.3 would select just index 6, but all five
  // are picked.
  for (int i = 0; i < 5; ++i) all[size_t(i)]->State->SetState(UnitState::Dead);
  EXPECT_THAT(getPickedIndices([&] { return detect.GetRandomTargetMonster(0.2f, 0.3f); }), ElementsAre(5, 6, 7, 8, 9));
}
}  // namespace
