// What monsters endure, how they fall, and what is seen of it.
#include "battle/actors/pickups.h"
#include "battle/actors/treasure.h"
#include "battle/own_waves.h"
#include "battle/stage/channels.h"
#include "engine/view/figure.h"
#include "media/effect_manager.h"
#include "media/shake_manager.h"
#include "media/sound_manager.h"

namespace {
using enum DebuffType;
using testing::ElementsAre;

struct Monsters : OwnWaves {
  static constexpr DamageSource knight{CharacterType::Knight, 1, DamageType::Normal};
  // One that stands about with this much health and defence.
  MonsterController& Target(float hp = 100, float defence = 0, Vec2 at = {0, 3}) {
    MonsterController& monster = SpawnMonster(at);
    monster.HP->Initialize(hp);
    monster.Status->Data.Defense = defence;
    return monster;
  }
  static float Left(const MonsterController& monster) { return monster.HP->CurHP; }
  // Seconds until it walks again.
  float StoppedFor(const MonsterController& monster) {
    for (int frame = 0;; ++frame, world.Frame(1 / 60.))
      if (!monster.Buff->IsStopMove() || frame > 600) return float(frame) / 60;
  }
};

// ---- hits ----

TEST_F(Monsters, DefenceTakesItsShareOfAHit) {
  InGameStage& stage = BeginEmpty();
  struct Case {
    float defence, softened, hit, counts;
  };
  for (const Case& c : {Case{30, 0, 10, 7},
                        {30, 40, 10, 10},
                        {150, 0, 50, 1},
                        {-20, 0, 10, 10},
                        {0, 0, 12.345f, 12.34f},
                        {0, 0, 0.375f, 0.38f}}) {
    MonsterController& monster = Target(100, c.defence);
    if (c.softened > 0) monster.Buff->RegistDebuff(ArmorReduction_Percent, knight, 1, c.softened, 9);
    monster.HP->TakeDamage(knight, c.hit);
    EXPECT_NEAR(100 - Left(monster), c.counts, 1e-4) << c.defence << " against " << c.hit;
  }
  // Of a last hit the meter counts what was left to take.
  const float before = stage.Board->GetCharacterDamage();
  MonsterController& weak = Target(5);
  weak.HP->TakeDamage(knight, 40);
  weak.HP->TakeDamage(knight, 40);
  EXPECT_FLOAT_EQ(stage.Board->GetCharacterDamage() - before, 5);
  MonsterController& armoured = Target(500, 90);
  armoured.HP->TakeDamage(knight, 501, false, true);  // instant death
  EXPECT_FALSE(armoured.IsLive());
  MonsterController& giant = Target(1e9f);
  giant.HP->TakeDamage(knight, 5e7f);
  EXPECT_FLOAT_EQ(Left(giant), 9.5e8f);
}

TEST_F(Monsters, FallOnceWithAllThatItBringsAndComeBackFresh) {
  InGameStage& stage = BeginEmpty();
  MonsterController& monster = Target();
  world.Step(0.1);
  EXPECT_EQ(stage.Detect->Count(), 1);
  for (const DebuffType type : {Burn, Freeze}) monster.Buff->RegistDebuff(type, knight, 9, 1, 0.5f);
  monster.State->SetState(UnitState::Dead);
  monster.State->SetState(UnitState::Dead);
  monster.State->SetState(UnitState::Move);
  EXPECT_EQ(monster.State->State, UnitState::Dead);
  EXPECT_EQ(stage.Exp->KillCount, 1);
  EXPECT_EQ(stage.Detect->Count(), 0);
  EXPECT_EQ(monster.Buff->RegistDebuff(Burn, knight, 1, 1, 1), 0);
  EXPECT_EQ(stage.Spawner->KillCount, 0);  // its clip plays
  world.Step(1);
  EXPECT_EQ(stage.Spawner->KillCount, 1);
  EXPECT_TRUE(stage.Spawner->GetMonsters().empty());
  MonsterController& next = SpawnMonster({1, 3});
  EXPECT_EQ(&next, &monster);
  EXPECT_EQ(next.State->State, UnitState::Move);
  EXPECT_FALSE(next.Buff->IsDebuff(Burn));
  EXPECT_FALSE(next.Buff->IsStopMove()) << "it would never strike";
  world.Step(0.1);
  EXPECT_EQ(stage.Detect->Count(), 1);
}

// At the wall a blow is always due. The lights beneath them fade with their bodies, instead of going out at a stroke.
TEST_F(Monsters, FallOnlyOnceWhereTheyStrikeAndTheirLightsFade) {
  for (const StageType type : {StageType::Normal, StageType::Dungeon_Rift}) {
    InGameStage& stage = BeginEmpty();
    stage.Setup.stageType = type;
    MonsterController& monster = Target(100, 0, {0, -2});
    monster.Status->AttackDelay = 0.2f;
    monster.State->SetState(UnitState::Attack);
    for (const bool strikes : {true, false})  // he falls between two blows
      for (int i = 0; i < 120 && monster.Attack->IsPlayAttack != strikes; ++i) world.Frame(1 / 60.);
    std::vector<const Object*> lights{monster.State->attackIcon.Get()};
    if (type != StageType::Normal) lights.push_back(monster.Buff->Aura());
    monster.HP->TakeDamage(knight, 1e6f);
    std::set<float> shares;
    for (; !stage.Spawner->GetMonsters().empty(); world.Frame(1 / 60.)) {
      ASSERT_EQ(monster.Owner().Get<Animator>()->State(), "Dead");
      for (const Object* light : lights) {
        ASSERT_TRUE(light && light->IsShown());
        const Appearance* look = light->Get<Appearance>();
        shares.insert(look ? look->alpha : 1);
      }
    }
    EXPECT_LT(*shares.begin(), 0.2f);
    EXPECT_GT(shares.size(), 6);
    Target().State->SetState(UnitState::Attack);
    for (const Object* light : lights) EXPECT_EQ(light->Get<Appearance>()->alpha, 1);
  }
}

// For a box that lands in their place. Late shots and the box itself still mean the fallen, whom the pool has made
// somebody else of.
TEST_F(Monsters, WhoIsSweptAwayPaysOnceAndHisSuccessorLives) {
  InGameStage& stage =
      BeginWith({{.Sec = 2, .SpawnCount = 1, .SpawnRepeat = 1, .ClearMonster = true, .BoxReward = "Box_102"}});
  MonsterController& monster = Target();
  while (stage.Exp->KillCount == 0 && world.time.game < 5) world.Frame(1 / 60.);
  stage.Spawner->ReturnMonster(monster);
  monster.HP->TakeDamage(knight, 1e6f);
  EXPECT_EQ(stage.Exp->KillCount, 1);
  ASSERT_EQ(&Target(), &monster);
  world.Step(1);
  ASSERT_EQ(stage.Spawner->Boxes().size(), 1);
  EXPECT_TRUE(stage.Spawner->Boxes()[0]->IsClearMonster);
  EXPECT_TRUE(monster.IsLive());
  EXPECT_EQ(monster.State->State, UnitState::Move);
  EXPECT_EQ(stage.Exp->KillCount, 1);
}

TEST_F(Monsters, FallAtTheEndOfTheTimeAndStayWhereTheWallFell) {
  for (const bool isTimeUp : {false, true}) {
    InGameStage& stage = BeginEmpty();
    MonsterController& monster = Target();
    if (isTimeUp) stage.Time->CurrentTime = float(stage.Info->Time);
    isTimeUp ? stage.SetStageClear() : stage.SetStageFail();
    EXPECT_EQ(monster.State->State == UnitState::Dead, isTimeUp);
    EXPECT_EQ(stage.Exp->KillCount, isTimeUp);
  }
}

TEST_F(Monsters, TreasureFallsInPieces) {
  InGameStage& stage = BeginEmpty();
  InGameStageInfoData row = *stage.Info;
  stage.Info = &row;
  const auto pieces = [&](int no, const char* value) {
    row.Goblin_Type = row.MidBoss_Type = row.LastBoss_Type = CurrencyType::Gem;
    row.Goblin_Min = row.Goblin_Max = row.MidBoss_Min = row.MidBoss_Max = value;
    row.Initialize();
    stage.Drops->Clear();
    InGameDropItemManager::Instance()->Clear();
    MonsterController& monster = Target();
    monster.MonsterNo = no;
    monster.IsBoss = no > 500;
    monster.State->SetState(UnitState::Dead);
    std::vector<int> found;
    for (const CurrencyObject* piece : world.Root().All<CurrencyObject>())
      if (piece->CurrencyType == CurrencyType::Gem) found.push_back(piece->Value.ToInt());
    std::sort(found.begin(), found.end());
    return found;
  };
  EXPECT_THAT(pieces(401, "17"), ElementsAre(1, 2, 2, 2, 2, 2, 2, 2, 2));
  EXPECT_THAT(pieces(401, "3"), ElementsAre(1, 1, 1));
  EXPECT_THAT(pieces(501, "16"), ElementsAre(2, 2, 2, 2, 2, 2, 2, 2));
  EXPECT_THAT(pieces(101, "17"), ElementsAre());
  Wear(UpgradeAbilityType::IG_Goblin_Gem_Extra_Normal, 2.5f);
  EXPECT_THAT(pieces(401, "100"), ElementsAre(6, 12, 12, 12, 12, 12, 12, 12, 12));
}

// The stone opens a level of the rift: only that of its last boss leads on.
TEST_F(Monsters, TheRiftsLastBossLeadsDeeper) {
  InGameStage& stage = BeginEmpty();
  stage.Setup.stageType = StageType::Dungeon_Rift;
  stage.Setup.stageNo = 4;
  InGameStageInfoData row{.MidBoss_RSMin = 100, .MidBoss_RSMax = 100, .LastBoss_RSMin = 100, .LastBoss_RSMax = 100};
  stage.Info = &row;
  for (const auto& [no, level] : {std::pair{MonsterNumber::MidBoss, 4}, {MonsterNumber::LastBoss, 5}}) {
    stage.Drops->Clear();
    InGameDropItemManager::Instance()->Clear();
    DropTreasure(SpawnMonster({0, 3}, no));
    int found = 0;
    for (const CurrencyObject* piece : world.Root().All<CurrencyObject>())
      if (piece->CurrencyType == CurrencyType::RiftStone) found = piece->Value.ToInt();
    EXPECT_EQ(found, level) << no;
  }
}

// ---- debuffs ----

TEST_F(Monsters, StopsAreShortenedByDefence) {
  BeginEmpty();
  struct Case {
    DebuffType type;
    float defence, time, lasts;
  };
  for (const Case& c : {Case{Stun, 20, 1.5f, 1.2f},
                        {Freeze, -50, 1.5f, 2.25f},
                        {Charm, 100, 1.5f, 0},
                        {Vine, 0, 1, 1},
                        {AbsoluteZero, 50, 1, 1}}) {
    MonsterController& monster = Target(100, c.defence);
    const float before = monster.Feet().y;
    EXPECT_NE(monster.Buff->RegistDebuff(c.type, knight, 1, 0, c.time), 0);
    EXPECT_EQ(monster.State->State, UnitState::Idle);
    EXPECT_NEAR(StoppedFor(monster), c.lasts, 0.05) << Name(c.type);
    EXPECT_EQ(monster.Feet().y, before);
    EXPECT_EQ(monster.State->State, UnitState::Move);
  }
}

TEST_F(Monsters, CannotBeStoppedForGood) {
  BeginEmpty();
  MonsterController& monster = Target();
  monster.Buff->RegistDebuff(Stun, knight, 1, 0, 2.1f);
  monster.Buff->RegistDebuff(Charm, knight, 1, 0, 2.1f);  // at the same time counts once
  world.Step(1.5);
  EXPECT_NE(monster.Buff->RegistDebuff(Vine, knight, 1, 0, 0.1f), 0);
  world.Step(0.8);
  EXPECT_EQ(monster.Buff->RegistDebuff(Freeze, knight, 1, 0, 1), 0);
  for (const DebuffType other : {MoveSpeedReduction_Percent, Burn, AbsoluteZero})
    EXPECT_NE(monster.Buff->RegistDebuff(other, knight, 1, 1, 0.1f), 0) << Name(other);
  world.Step(2.5);
  EXPECT_NE(monster.Buff->RegistDebuff(Freeze, knight, 1, 0, 2.1f), 0);
  world.Step(2.2);
  monster.State->SetState(UnitState::Dead);
  world.Step(1);
  MonsterController& next = Target();
  ASSERT_EQ(&next, &monster);
  EXPECT_NE(next.Buff->RegistDebuff(Freeze, knight, 1, 0, 1), 0) << "it pays for who fell before";
}

TEST_F(Monsters, BurnAtTheEndOfEachPeriod) {
  BeginEmpty();
  MonsterController& monster = Target();
  monster.Buff->RegistDebuff(Burn, knight, 4, 10, 0.5f);
  std::vector<float> left;
  for (int i = 0; i < 5; ++i) world.Step(0.52), left.push_back(Left(monster));
  EXPECT_THAT(left, ElementsAre(90, 80, 70, 60, 60));
  EXPECT_FALSE(monster.Buff->IsDebuff(Burn));
  // The last tick may be its end, whatever else it carries.
  MonsterController& weak = Target(5);
  for (const DebuffType type : {Poison, Stun, ElectricShock}) weak.Buff->RegistDebuff(type, knight, 3, 10, 0.1f);
  world.Step(0.2);
  EXPECT_FALSE(weak.IsLive());
}

TEST_F(Monsters, DebuffsAddUpAndAreLiftedByTheirNumber) {
  BeginEmpty();
  MonsterController& monster = Target();
  MonsterBuffController& debuffs = *monster.Buff;
  for (const DebuffType type : {MoveSpeedReduction_Percent, ArmorReduction_Percent, Miss})
    for (const float value : {20.f, 60.f}) debuffs.RegistDebuff(type, knight, 1, value, 5);
  EXPECT_EQ(debuffs.GetDebuffValue(MoveSpeedReduction_Percent), 60);
  EXPECT_EQ(debuffs.GetDebuffValue(ArmorReduction_Percent), 80);
  EXPECT_EQ(debuffs.GetDebuffValue(Miss), 80);
  const float before = monster.Feet().y;
  world.Step(1);
  EXPECT_NEAR(before - monster.Feet().y, monster.Data().MoveSpeed * 0.4f, 0.03);
  const uint32_t no = debuffs.RegistDebuff(Stun, knight, 1, 0, 5);
  debuffs.DeregistDebuff(no);
  debuffs.DeregistDebuff(no);
  EXPECT_EQ(monster.State->State, UnitState::Move);
  // Whoever lifts a debuff of its last life changes nothing in the next one.
  const uint32_t old = debuffs.RegistDebuff(Burn, knight, 1, 1, 5);
  monster.State->SetState(UnitState::Dead);
  world.Step(1);
  ASSERT_EQ(&SpawnMonster({0, 3}), &monster);
  for (int i = 0; i < 20; ++i) debuffs.RegistDebuff(Burn, knight, 1, 1, 5);
  debuffs.DeregistDebuff(old);
  world.Step(5.1);
  EXPECT_NEAR(monster.HP->MaxHP - Left(monster), 20, 0.1);
}

TEST_F(Monsters, OfTowerAndRiftHaveAnAura) {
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
    InGameStage& stage = BeginEmpty();
    stage.Setup.stageType = c.type;
    stage.Setup.stageNo = c.stage;
    MonsterController& monster = Target();
    for (const EffectType aura : {EffectType::DungeonEffect_Red, EffectType::DungeonEffect_Blue})
      EXPECT_EQ(EffectManager::GetUseEffect(aura) != nullptr, aura == c.aura) << Name(c.type);
    monster.State->SetState(UnitState::Dead);
    world.Step(1);
    EXPECT_EQ(EffectManager::GetUseEffect(c.aura), nullptr);
  }
}

// ---- what is seen ----

// It comes when he bursts, not when he dies, and whatever reckons with the camera doesn't notice.
TEST_F(Monsters, OnlyBossesBurstInLightAndShakeThePicture) {
  world.Root().Add<ShakeManager>();
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::InGame, {});
  for (const bool isBoss : {false, true}) {
    const Camera& camera = *BeginEmpty().Camera->stageCamera;
    const Rect seen = camera.VisibleArea();
    MonsterController& monster = Target();
    monster.IsBoss = isBoss;
    monster.State->SetState(UnitState::Dead);
    world.Frame(1 / 60.0);
    EXPECT_EQ(EffectManager::GetUseEffect(EffectType::BossFall), nullptr);
    bool isLit = false, hasShaken = false;
    for (int i = 0; i < 120; ++i) {
      world.Frame(1 / 60.0);
      const bool wasLit = std::exchange(isLit, isLit || EffectManager::GetUseEffect(EffectType::BossFall));
      EXPECT_TRUE(wasLit || sounds.Playing(SoundType::InGame_Bomb_03) == isLit);  // in the same frame
      hasShaken |= camera.eye && camera.eye->Position() != Vec2();
      EXPECT_EQ(camera.VisibleArea(), seen);
    }
    EXPECT_EQ(isLit, isBoss);
    EXPECT_EQ(hasShaken, isBoss);
  }
}

// A boss brings a level, and its choice is made in a pause.
TEST_F(Monsters, ThePictureStandsStillInAPause) {
  world.Root().Add<ShakeManager>();
  InGameStage& stage = BeginEmpty();
  stage.Camera->Shake(1, 1);
  world.Frame(1 / 60.0);
  const Object& eye = *stage.Camera->stageCamera->eye;
  EXPECT_NE(eye.Position(), Vec2());
  stage.SetGamePause();
  stage.Camera->Shake(1, 1);
  world.Frame(1 / 60.0);
  EXPECT_EQ(eye.Position(), Vec2());
}

TEST_F(Monsters, NumbersKeepABudget) {
  BeginEmpty();
  std::vector<MonsterController*> crowd;
  for (int i = 0; i < 20; ++i) crowd.push_back(&Target(100, 0, {-3 + 0.3f * float(i), 3}));
  const auto numbers = [&] {
    std::vector<std::string> texts;
    for (const Effect_DamageText* text : world.Root().All<Effect_DamageText>()) texts.push_back(text->damageText->text);
    return texts;
  };
  for (MonsterController* monster : crowd) monster->HP->TakeDamage(knight, 2);
  EXPECT_THAT(numbers(), testing::ElementsAre("2.0", "2.0"));
  for (MonsterController* monster : crowd) monster->HP->TakeDamage(knight, 50, true);  // there is room for what matters
  EXPECT_THAT(numbers(), testing::UnorderedElementsAre("2.0", "2.0", "50.0"));
  world.Step(1);
  EXPECT_TRUE(numbers().empty());
}

TEST_F(Monsters, KeepTheirColoursUnderSteadyFire) {
  BeginEmpty();
  MonsterController& monster = Target(1e6f);
  const Visual& look = *monster.Owner().Get<Visual>();
  int white = 0;
  for (int frame = 0; frame < 120; ++frame) {
    monster.HP->TakeDamage(knight, 1);
    white += look.flash > 0.3f;
    world.Frame(1 / 60.);
  }
  EXPECT_GT(white, 12);
  EXPECT_LT(white, 40);
  world.Step(0.5);
  EXPECT_EQ(look.flash, 0);
}

TEST_F(Monsters, FlashInTheColourOfWhoHitsThem) {
  BeginEmpty();
  MonsterController& monster = Target(1e6f);
  const Visual& look = *monster.Owner().Get<Visual>();
  std::set<std::string> colors;
  for (const DamageType type : {DamageType::Electric, DamageType::Grass, DamageType::Fire, DamageType::Ice}) {
    monster.HP->TakeDamage({CharacterType::Archer, 1, type}, 1);
    colors.insert(WriteText(look.flashColor));
    world.Frame(1 / 60.);
    monster.HP->TakeDamage(knight, 1);  // in the middle of it
    EXPECT_NE(look.flashColor, Color());
    world.Step(1);
  }
  EXPECT_EQ(colors.size(), 4);
  monster.HP->TakeDamage(knight, 1);
  EXPECT_EQ(look.flashColor, Color());
}

TEST_F(Monsters, MoveInTheWayOfTheirFigure) {
  BeginEmpty();
  std::set<std::string> ways;
  for (const MonsterData& row : Table_Monster::Instance()->MonsterDatas()) {
    if (row.Chapter >= 900) continue;
    const MonsterParameters parameters{row.MonsterType, 101, {0, 3}};
    MonsterController& monster = *InGameMonsterManager::Instance()->Generate(parameters);
    Animator& animator = *monster.Owner().Get<Animator>();
    if (ways.insert(animator.map).second) {
      int hits = 0;
      const Subscription heard = animator.event.Listen([&](const ClipEvent& event) { hits += event.name == "Hit"; });
      monster.State->SetAttackMotion();
      world.Step(1);
      EXPECT_EQ(hits, 1) << animator.map;
    }
    InGameMonsterManager::Instance()->Return(monster);
  }
  EXPECT_EQ(ways.size(), 13);
  EXPECT_TRUE(ways.contains("figure/monster-leap"));
  EXPECT_THAT(reports, testing::IsEmpty());
}

TEST_F(Monsters, OfABrokenTemplateCanStillBeBeaten) {
  InGameStage& stage = BeginEmpty();
  Object& made = Template::Parse(R"({"name": "Ghost", "MonsterController": {}})", "ghost")->Make(stage.Owner());
  MonsterController& monster = *made.Get<MonsterController>();
  monster.Initialize();
  monster.Generate({MonsterType::Normal_Ghost, 101, {0, 3}});
  world.Step(1);
  monster.HP->TakeDamage(knight, 1e6f);
  world.Step(1);
  EXPECT_EQ(stage.Exp->KillCount, 1);
  EXPECT_THAT(reports, testing::Contains("Ghost lacks its Collider"));
}

// ---- targets ----

TEST_F(Monsters, AreAimedAtInTheOrderInWhichTheyCame) {
  InGameStage& stage = BeginEmpty();
  InGameMonsterDetectController& detect = *stage.Detect;
  EXPECT_EQ(detect.GetNormalTargetMonster(nullptr), nullptr);
  EXPECT_EQ(detect.GetRandomTargetMonster(0, 1), nullptr);
  std::vector<MonsterController*> all;
  for (int i = 0; i < 10; ++i) {
    all.push_back(&Target(100, 0, {-3 + 0.6f * float(i), 2}));
    world.Step(0.02);
  }
  ASSERT_EQ(detect.Count(), 10);
  const auto picks = [&](auto pick) {
    std::set<int> found;
    for (int i = 0; i < 300; ++i) found.insert(int(std::find(all.begin(), all.end(), pick()) - all.begin()));
    return found;
  };
  EXPECT_THAT(picks([&] { return detect.GetRandomTargetMonster(0.2f, 0.5f); }), ElementsAre(2, 3, 4));
  EXPECT_THAT(picks([&] { return detect.GetRandomTargetMonster(0.25f, 0.25f); }), ElementsAre(2));
  EXPECT_THAT(picks([&] { return detect.GetNormalTargetMonster(all[1]); }), ElementsAre(1));
  EXPECT_THAT(picks([&] { return detect.GetNormalTargetMonster(all[5]); }), ElementsAre(0, 1));
  for (int i = 0; i < 5; ++i) all[size_t(i)]->State->SetState(UnitState::Dead);
  EXPECT_THAT(picks([&] { return detect.GetRandomTargetMonster(0.2f, 0.3f); }), ElementsAre(5, 6, 7, 8, 9));
}
}  // namespace
