// Tests the heroes' skills: each skill damages monsters, and its object returns to the pool.
#include "battle/actors/debuffs.h"
#include "battle/battle_fixture.h"
#include "battle/dungeons/resource_dungeon.h"
#include "battle/skills/movers.h"
#include "battle/skills/spawner.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "media/effect.h"

namespace {
using enum UpgradeAbilityType;
using Upgrades = std::map<UpgradeAbilityType, float>;

// Casts skills at monsters placed by hand and measures the damage as the health they have lost.
// Each test starts in a battle without waves, puts monsters in place with SpawnTarget, calls Cast
// and then lets time pass with world.PlayFor or PlayFrame, since a skill acts only while frames
// are played. Skill objects come from a pool: a cast is over when its State is None, and a later
// cast may get the same object. Tests of a single mechanism build small templates with
// AddTemplate, and logged errors are read from `reports`.
struct Skills : BattleTest {
  Skills() { StartWithoutWaves(); }

  // Tests also call this in their middle or in a loop to get a battle without monsters and skills
  // from before. It replaces `stage`, so monsters have to be spawned again afterwards.
  void StartWithoutWaves() {
    stage = &StartBattle();
    // ReturnMonster takes the monster out of the list, so the loop asks for the front again each
    // time instead of iterating over a list that shrinks.
    while (!stage->Spawner->GetMonsters().empty())  // monsters from the start would be hit, too
      stage->Spawner->ReturnMonster(*stage->Spawner->GetMonsters().front());
    stage->Spawner->SetEnabled(false);
    stage->Time->SetEnabled(false);
    // Without critical hits by chance, damage can be compared exactly. Tests that want them add
    // the chance as an upgrade, and 200 percent is then the base of their damage.
    GameConfigManager::Instance()->DefaultCriticalChance = 0;
    GameConfigManager::Instance()->DefaultCriticalDamage = 200;
  }

  // Spawns a monster with much health and without defense, which stands still by default.
  MonsterController& SpawnTarget(Vec2 position, bool isBoss = false, float speed = 0) {
    MonsterController& monster =
        *stage->Spawner->GenerateMonster({stage->Spawner->GetGenerateMonsterType(101), 101, position, isBoss});
    monster.Status->Data.MoveSpeed = speed;
    monster.Status->Data.Defense = 0;
    // Both values are set, because GetDamage takes their difference. At one million, a float has
    // steps of 1/16, so whole numbers of damage are measured without rounding.
    monster.HP->CurHP = monster.HP->MaxHP = 1e6f;
    return monster;
  }
  // Counts from the moment when CurHP was last equal to MaxHP. Tests that use a monster for
  // several casts refill CurHP in between to measure each cast alone.
  static float GetDamage(const MonsterController& monster) { return monster.HP->MaxHP - monster.HP->CurHP; }

  // Casts a skill. The hero is removed at once, so the skill must work without him.
  SkillController* Cast(const std::string& skill, const SkillData* row, MonsterController* target,
                        const Upgrades& upgrades = {}, CharacterType heroType = CharacterType::Knight,
                        Vec2 heroPosition = {0, -6.5f}) {
    // The result can be null if the skill has no template. The row is handed on as a pointer, so
    // the caller has to keep it alive while the skill plays; the upgrades are copied.
    CharacterController& hero = *InGameCharacterManager::Instance()->Generate(heroType, 1, heroPosition);
    const SkillDataInfo info{100, 50, row, std::make_shared<Upgrades>(upgrades)};
    SkillController* cast = InGameSkillManager::Instance()->Generate(skill, {&hero, target, info, {}});
    InGameCharacterManager::Instance()->Return(hero);
    return cast;
  }

  // Adds a skill template with this text in its root, and a projectile "Copy" with the text of `projectile`. Returns
  // the template's name.
  std::string AddTemplate(const std::string& root, const std::string& projectile = R"("SkillFunction_Copy": {})") {
    const std::string name = "Own" + std::to_string(++templateCount);
    // Both texts are members of a JSON object without the braces around them. The root
    // "SkillController": {} becomes {"SkillController": {}, "children": [{"name": "Copy",
    // "SkillFunction_Copy": {}}]}. The counter gives each template of a test a name of its own.
    InGameSkillManager::Instance()->Add(
        name, Template::Parse("{" + root + R"(, "children": [{"name": "Copy", )" + projectile + "}]}", name));
    return name;
  }

  InGameStage* stage;
  int templateCount = 0;
};

TEST_F(Skills, EachSkillDamagesACrowdAndABossAndEnds) {
  for (const bool isBoss : {false, true}) {
    StartWithoutWaves();
    std::vector<MonsterController*> crowd;
    for (int i = 0; i < (isBoss ? 1 : 25); ++i) crowd.push_back(&SpawnTarget({}, isBoss, 0.3f));
    for (const SkillData& row : Table_Skill::Instance()->SkillData) {
      if (row.Value01 == 0) continue;  // the skill does no damage
      // Step 4 is the active skill and has a word instead of a number: step 1 of the Archer gives
      // "Archer_1", step 4 of Yukionna gives "Yukionna_Active".
      const std::string name = Name(row.CharacterType) + (row.Step == 4 ? "_Active" : "_" + std::to_string(row.Step));
      SCOPED_TRACE(name + (isBoss ? ", boss" : ", crowd"));
      for (int i = 0; i < int(crowd.size()); ++i) {
        MonsterController& monster = *crowd[size_t(i)];
        // The same monsters serve for all rows, so each skill starts with what the one before has
        // changed undone: debuffs, state, health and position.
        monster.Buff->ClearAllDebuff();
        monster.State->SetState(UnitState::Move);
        monster.HP->CurHP = monster.HP->MaxHP;
        // Places the crowd in five columns and five rows, 1.1 apart. Monster 7 gets x = (2 - 2) *
        // 1.1 = 0 and y = 1 * 1.1. The cast aims at monster 12, which stands in the middle at (0,
        // 2.2).
        monster.Owner().SetWorldPosition(isBoss ? Vec2{0.5f, 1} : Vec2{float(i % 5 - 2) * 1.1f, float(i / 5) * 1.1f});
      }
      world.PlayFor(0.05);
      SkillController* skill = Cast(name, &row, crowd[crowd.size() / 2], {}, row.CharacterType);
      ASSERT_TRUE(skill);
      // Gives the skill up to 1200 frames, which are 20 seconds, and stops early when it ends.
      for (int i = 0; i < 1200 && skill->State == SkillState::Play; ++i) world.PlayFrame(1 / 60.);
      if (skill->maxSimultaneousCasts > 0) skill->Return();  // some traps still wait for monsters
      EXPECT_EQ(skill->State, SkillState::None);
      EXPECT_TRUE(std::any_of(crowd.begin(), crowd.end(), [](auto* monster) { return GetDamage(*monster) > 0; }));
    }
  }
  // An active skill stops this flow of time while it is shown. After all casts it has to run
  // again.
  EXPECT_TRUE(stage->Time->TimeFlow_Skill);
  EXPECT_THAT(reports, testing::IsEmpty());
}

// In the vault and the mine, no monster walks, so traps must land under the monsters.
TEST_F(Skills, EachSkillDamagesMonstersThatNeverWalk) {
  for (const StageType dungeon : {StageType::Dungeon_Gold, StageType::Dungeon_Stone}) {
    stage = &StartBattle({.stageType = dungeon, .stageNo = 1});
    stage->Time->SetEnabled(false);
    world.PlayFor(0.1);
    const auto& monsters = stage->Spawner->GetMonsters();
    for (const SkillData& row : Table_Skill::Instance()->SkillData) {
      if (row.Value01 == 0) continue;  // the skill does no damage
      const std::string name = Name(row.CharacterType) + (row.Step == 4 ? "_Active" : "_" + std::to_string(row.Step));
      SCOPED_TRACE(name + ", " + Name(dungeon));
      for (int cast = 0; cast < 3; ++cast) {
        // Refills the monsters before each of the three casts, so that each cast has to do damage
        // of its own and can't pass by that of the one before.
        for (const auto& monster : monsters) monster->HP->CurHP = monster->HP->MaxHP = 1e6f;
        Cast(name, &row, stage->MonsterDetector->GetNormalTargetMonster(nullptr), {}, row.CharacterType);
        world.PlayFor(4);
        EXPECT_TRUE(
            std::any_of(monsters.begin(), monsters.end(), [](const auto& monster) { return GetDamage(*monster) > 0; }));
      }
    }
  }
}

TEST_F(Skills, ChoicesWaitForAnActiveSkillUnlessThePlayerLeaves) {
  for (const bool hasLeft : {false, true}) {
    StartWithoutWaves();
    SpawnTarget({});
    int choiceCount = 0;
    const Subscription subscription = stage->Events.levelUpChoiceOpened.Listen([&] { ++choiceCount; });
    Cast("Yukionna_Active", Table_Skill::Instance()->GetActiveSkill(CharacterType::Yukionna), nullptr, {},
         CharacterType::Yukionna);
    // Waits until the active skill has really stopped the time, for at most 5 seconds. Only then
    // does the full experience below meet a running active skill.
    for (int i = 0; i < 300 && stage->Time->TimeFlow_Skill; ++i) world.PlayFrame(1 / 60.);
    stage->Exp->CurrentExp = stage->Exp->MaxExp;
    world.PlayFor(0.5);
    EXPECT_EQ(choiceCount, 0);
    // Either leaves the battle while the choice is still waiting, or gives the skill time to end.
    // The choice must open once for a player who stays, and not at all for one who has left.
    hasLeft ? InGameManager::Instance()->Clear() : world.PlayFor(10);
    EXPECT_EQ(choiceCount, !hasLeft);
  }
}

// Shots end at the edge of the visible area, and the frost of an active skill starts there, also after the window was
// enlarged.
TEST_F(Skills, ReachTheEdgesOfAResizedWindow) {
  // Keeps the old size to restore it at the end, because the screen is shared with other tests.
  // The camera gets 0.1 seconds to adapt before its visible area is read.
  const Vec2 sizeBefore = std::exchange(Screen::Get().size, {1920, 1016});
  world.PlayFor(0.1);
  const Rect visibleArea = stage->Camera->stageCamera->VisibleArea();
  MonsterController& distantMonster = SpawnTarget({visibleArea.max.x - 2, 2});
  const auto& rows = Table_Skill::Instance()->SkillData;
  const auto arrowData = std::ranges::find_if(
      rows, [](const SkillData& row) { return row.CharacterType == CharacterType::Archer && row.Step == 1; });
  ASSERT_NE(arrowData, rows.end());
  Cast("Archer_1", &*arrowData, &distantMonster, {}, CharacterType::Archer);
  world.PlayFor(5);
  EXPECT_GT(GetDamage(distantMonster), 0);

  Cast("Yukionna_Active", Table_Skill::Instance()->GetActiveSkill(CharacterType::Yukionna), nullptr, {},
       CharacterType::Yukionna);
  world.PlayFor(0.5);
  // Searches the tree in depth and skips hidden children with everything below them, so only a
  // frost that is really shown is found. It is a std::function because a lambda can't call itself
  // by name.
  const std::function<const Object*(const Object&)> findFrost = [&](const Object& parent) -> const Object* {
    if (parent.Name() == "Frost1") return &parent;
    for (const Object* child : parent.Children())
      if (const Object* found = child->IsShown() ? findFrost(*child) : nullptr) return found;
    return nullptr;
  };
  const Object* frost = findFrost(world.Root());
  ASSERT_TRUE(frost);
  EXPECT_NEAR(frost->WorldPosition().x, visibleArea.min.x, 0.01f);
  Screen::Get().size = sizeBefore;
}

// ---- hits ----

TEST_F(Skills, DamageDependsOnTheRowTheBossAndTheUpgrades) {
  // The template hits the target once, and its limit for instant death is read from Value10. In
  // the last two cases an upgrade raises it from 10 to 15 percent: 16 of 116 are left, 13.8
  // percent, and the monster dies; 20 of 120 are 16.7 percent, and it survives.
  const std::string skillName =
      AddTemplate(R"("SkillController": {"origin": "Target"}, "SkillFunction_CopyExecute": {"kind": "AreaShoot"})",
                  R"("SkillFunction_Copy": {"firstPhase": "Hit", "rules": [
      {"event": "Time", "sourcePhase": "Hit", "action": "HitTarget", "actionObject": "Hit"}, {"event": "Time", "sourcePhase": "Hit", "action": "Return"}]},
      "children": [{"name": "Hit", "SkillFunction_OnHit": {"instantDeathHPRatioColumn": 10}, "SkillFunction_CopyReturn": {"returnTime": 0.1}}])");
  struct Case {
    bool isBoss;
    float health, remainingHealth;
    SkillData row;
    Upgrades upgrades;
  };
  // Bosses take one and a half times the damage: 150 * 1.5 = 225 leaves 775 of 1000. A critical
  // hit does 200 percent and 100 more by the upgrade, so 150 * 3 = 450 leaves 550. An empty row
  // does no damage. The boss with 160 health keeps 10 after a hit of 150, which is 6 percent, and
  // still lives.
  const Case cases[] = {{false, 1000, 850, {.Value01 = 150}, {}},
                        {true, 1000, 775, {.Value01 = 150}, {}},
                        {false, 1000, 1000, {}, {}},
                        {false, 1000, 550, {.Value01 = 150}, {{Skill_CriticalRatio, 100}, {Skill_CriticalDamage, 100}}},
                        {false, 1000, 900, {.Value01 = 100, .Value10 = 10}, {}},
                        // 10 of 110 remain, which is below 10 percent.
                        {false, 110, 0, {.Value01 = 100, .Value10 = 10}, {}},
                        // Bosses can't die by instantDeathHPRatioColumn.
                        {true, 160, 10, {.Value01 = 100, .Value10 = 10}, {}},
                        {false, 116, 0, {.Value01 = 100, .Value10 = 10}, {{Skill_Upgrade_InstantDeath, 5}}},
                        {false, 120, 20, {.Value01 = 100, .Value10 = 10}, {{Skill_Upgrade_InstantDeath, 5}}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    MonsterController& monster = SpawnTarget({0, 1}, c.isBoss);
    monster.HP->CurHP = monster.HP->MaxHP = c.health;
    Cast(skillName, &c.row, &monster, c.upgrades);
    world.PlayFor(0.3);
    EXPECT_FLOAT_EQ(monster.HP->CurHP, c.remainingHealth);
  }
}

TEST_F(Skills, HitEffectsFitTheDamageAndTheMonster) {
  // Casts a skill at a new monster and watches 60 frames for the largest size, because an effect
  // may grow, shrink or vanish in between.
  const auto getLargestSize = [&](const char* skill, bool isBoss, float health, auto& getSize) {
    MonsterController& monster = SpawnTarget({0, 1}, isBoss);
    monster.HP->CurHP = monster.HP->MaxHP = health;
    const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 20};
    Cast(skill, &row, &monster);
    float size = 0;
    for (int i = 0; i < 60; ++i) {
      world.PlayFrame(1 / 60.);
      size = std::max(size, getSize());
    }
    // Removes the monster and waits for its effects to end, or the next measurement would find
    // them or aim at the wrong monster.
    if (monster.IsAlive()) monster.HP->TakeDamage({}, 1e7f);
    world.PlayFor(2);
    return size;
  };
  const auto getHitEffectSize = [&] {
    for (const Effect* effect : world.Root().GetAllInTree<Effect>())
      if (effect->EffectType() == EffectType::HitEffect_NormalHit) return effect->Owner().Scale().x;
    return 0.f;
  };
  const auto getBiteSize = [&] {
    for (const SkillFunction_PlaceAtTarget* part : world.Root().GetAllInTree<SkillFunction_PlaceAtTarget>())
      return part->Owner().Scale().x;
    return 0.f;
  };
  EXPECT_NEAR(getLargestSize("Archer_1", false, 1e6f, getHitEffectSize), 0.5f, 0.01f);
  // The same 100 damage takes all the health of this monster, but only a tiny part of the one
  // above, so its effect has to be larger.
  EXPECT_GT(getLargestSize("Archer_1", false, 100, getHitEffectSize), 0.8f);
  EXPECT_GT(getLargestSize("Werewolf_1", true, 1e6f, getBiteSize),
            getLargestSize("Werewolf_1", false, 1e6f, getBiteSize) * 1.3f);
}

TEST_F(Skills, DebuffsGetStrongerWithTheirUpgrades) {
  struct Case {
    DebuffType heroType;
    SkillData row;
    Upgrades upgrades;
    float value;
    double expectedSeconds;
  };
  // The value comes from Value07. The poison's upgrade is a percentage, 10 * 1.5 = 15, while the
  // other two are added, 20 + 5 = 25. The stun lasts 1 + 0.5 seconds, and the upgrade for freezing
  // must not lengthen it.
  const Case cases[] = {
      {DebuffType::Poison,
       {.Value05 = 1, .Value06 = 2, .Value07 = 10},
       {{Dot_Value_Poison, 50}, {Dot_Duration_Poison, 1.5f}},
       15,
       4},
      {DebuffType::ArmorReduction_Percent,
       {.Value05 = 1, .Value06 = 1, .Value07 = 20},
       {{Dot_Value_ArmorReduce, 5}},
       25,
       1},
      {DebuffType::Miss, {.Value05 = 1, .Value06 = 1, .Value07 = 20}, {{Dot_Value_Miss, 5}}, 25, 1},
      {DebuffType::Stun, {.Value05 = 1, .Value06 = 1}, {{Dot_Duration_Stun, 0.5f}, {Dot_Duration_Freeze, 3}}, 0, 1.5}};
  for (const Case& c : cases) {
    SCOPED_TRACE(Name(c.heroType));
    const std::string skillName =
        AddTemplate(R"("SkillController": {"origin": "Target"}, "SkillFunction_CopyExecute": {"kind": "AreaShoot"})",
                    R"("SkillFunction_Copy": {"firstPhase": "Hit", "rules": [
        {"event": "Time", "sourcePhase": "Hit", "action": "HitTarget", "actionObject": "Hit"}, {"event": "Time", "sourcePhase": "Hit", "action": "Return"}]},
        "children": [{"name": "Hit", "SkillFunction_OnHit": {"hitDebuffType": ")" +
                        Name(c.heroType) + R"("}, "SkillFunction_CopyReturn": {"returnTime": 0}}])");
    MonsterController& monster = SpawnTarget({0, 1});
    Cast(skillName, &c.row, &monster, c.upgrades);
    world.PlayFor(0.1);
    EXPECT_FLOAT_EQ(monster.Buff->GetDebuffValue(c.heroType), c.value);
    // Checks the end from both sides: 0.1 seconds before the expected time the debuff still acts,
    // and 0.1 seconds after it, it is gone. For the stun, that is at 1.4 and at 1.6 seconds.
    world.PlayFor(c.expectedSeconds - 0.2);
    EXPECT_TRUE(monster.Buff->IsDebuff(c.heroType));
    world.PlayFor(0.2);
    EXPECT_FALSE(monster.Buff->IsDebuff(c.heroType));
  }
}

// Each awakening adds one projectile, one jump or one second.
TEST_F(Skills, AwakeningsAddProjectilesJumpsAndTime) {
  struct Case {
    const char* skill;
    SkillData row;
    UpgradeAbilityType upgrade;
  };
  for (const Case& c : {Case{"GothLoli_3", {.Value02 = 2, .Value03 = 3, .Value04 = 0.15f}, Skill_ProjectileCount},
                        {"Patriarch_2", {.Value02 = 1, .Value03 = 9, .Value08 = 1, .Value09 = 5}, Skill_ReboundCount},
                        {"Monk_2", {.Value02 = 1, .Value03 = 10, .Value09 = 1, .Value10 = 1}, Skill_Duration}}) {
    SCOPED_TRACE(c.skill);
    SkillData row = c.row;
    row.Value01 = 100;
    // Each measurement has a battle of its own, so neither influences the other. The damage of
    // both monsters is added up, since an additional projectile or jump may hit either of them.
    const auto measureDamage = [&](float bonus) {
      StartWithoutWaves();
      MonsterController &first = SpawnTarget({0, 1}), &second = SpawnTarget({0.2f, 3});
      world.PlayFor(0.05);
      Cast(c.skill, &row, &first, {{c.upgrade, bonus}});
      world.PlayFor(6);
      return GetDamage(first) + GetDamage(second);
    };
    EXPECT_GT(measureDamage(1), measureDamage(0));
  }
}

TEST_F(Skills, PenetratingShotLosesDamageWithEachHit) {
  // The row allows 2 hits and the upgrade one more, and each hit takes 20 percent off the damage.
  // The column gets 100, 80 and 64 from below upwards, and the fourth monster nothing, although
  // the shot is aimed at it.
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10, .Value09 = 2, .Value10 = 20};
  std::vector<MonsterController*> column;
  for (int i = 0; i < 4; ++i) column.push_back(&SpawnTarget({0, float(i) * 1.3f - 1}));
  SkillController* skill = Cast("Archer_2", &row, column[3], {{Skill_PenetrateCount, 1}});
  world.PlayFor(1);
  EXPECT_EQ(skill->State, SkillState::None);
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(GetDamage(*column[size_t(i)]), i < 3 ? 100 * std::pow(0.8f, i) : 0, 0.01f);
}

// A wide wave touches the edge long before it is off the screen. From then on, it does no damage.
TEST_F(Skills, WaveStaysVisibleAfterItsColliderTouchesTheEdge) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 8, .Value09 = 9};
  SkillController* skill = Cast("Aquaman_3", &row, &SpawnTarget({4, -2}), {}, CharacterType::Aquaman);
  // The moving part and the object above it are looked up while the cast plays. They stay in use
  // after it has ended, because the wave remains visible for longer than its State says.
  const Object& wave = *skill->Owner().GetAllInTree<SkillFunction_Move>().at(0)->Owner().Parent();
  const Object& flying = skill->Owner().GetAllInTree<SkillFunction_Move>()[0]->Owner();
  while (skill->State == SkillState::Play) world.PlayFrame(1 / 60.);
  const Rect visibleArea = stage->Camera->stageCamera->VisibleArea();
  ASSERT_TRUE(flying.IsShown());
  ASSERT_TRUE(visibleArea.Contains(flying.WorldPosition()));
  // Stands one unit ahead in the direction of flight, so the wave passes over it after its damage
  // has ended.
  MonsterController& monsterAhead =
      SpawnTarget(flying.WorldPosition() + flying.WorldMatrix().TransformVector({1, 0}).Normalized());
  Vec2 lastPosition = flying.WorldPosition();
  // Remembers the position of the last frame in which the wave was shown. It must lie outside the
  // visible area, or the wave would vanish before the player's eyes.
  for (; wave.IsShown(); world.PlayFrame(1 / 60.)) lastPosition = flying.WorldPosition();
  EXPECT_FALSE(visibleArea.Contains(lastPosition));
  EXPECT_EQ(GetDamage(monsterAhead), 0);
  EXPECT_EQ(Cast("Aquaman_3", &row, &monsterAhead), skill);  // its object has returned to the pool, and works again
  world.PlayFor(1.5);
  EXPECT_GT(GetDamage(monsterAhead), 0);
}

// A projectile that ends after several hits fades out without further damage. After a single hit, it disappears at
// once.
TEST_F(Skills, ProjectilesFadeOutExceptAfterASingleHit) {
  struct Case {
    const char* skill;
    float hits;
    bool fades;
  };
  // The number of hits goes into Value09. Even 0 lets the shot hit one monster, which is why the
  // count at the end expects at least 1.
  for (const Case& c : {Case{"Archer_2", 2, true}, {"Archer_2", 1, false}, {"Archer_1", 0, false}}) {
    SCOPED_TRACE(fmt::format("{} {}", c.skill, c.hits));
    StartWithoutWaves();
    const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10, .Value09 = c.hits};
    for (int i = 0; i < 3; ++i) SpawnTarget({0, float(i) * 1.3f - 1});
    const SkillController* skill = Cast(c.skill, &row, stage->Spawner->GetMonsters().back().Get());
    while (skill->State == SkillState::Play) world.PlayFrame(1 / 60.);
    const double endTime = world.time.game;
    while (skill->Owner().IsShown()) world.PlayFrame(1 / 60.);
    // Fading takes 0.2 seconds. The tolerance of 0.04 covers the two frames by which the ends of
    // both loops can be off.
    EXPECT_NEAR(world.time.game - endTime, c.fades ? 0.2 : 0, 0.04);
    int hitMonsters = 0;
    for (const auto& monster : stage->Spawner->GetMonsters()) hitMonsters += GetDamage(*monster) > 0;
    EXPECT_EQ(hitMonsters, std::max(1.f, c.hits));
  }
}

// The dragon is moved below the screen's edge only after it was shown, and its size depends on its height.
TEST_F(Skills, DragonGrowsSteadilyFromTheEdge) {
  const SkillData* row = Table_Skill::Instance()->GetSkillData(CharacterType::DragonKnight, 3);
  const SkillController* skill = Cast("DragonKnight_3", row, &SpawnTarget({0, 3}), {}, CharacterType::DragonKnight);
  std::vector<float> sizes;
  for (int i = 0; i < 240 && skill->State == SkillState::Play; ++i) {
    world.PlayFrame(1 / 60.);
    // Takes the size in each frame from the first one in which the dragon exists. If it were shown
    // before it is moved to the edge, its first size would not fit the next one, and the
    // comparison of neighbours below would fail.
    for (const Sprite* sprite : skill->Owner().GetAllInTree<Sprite>())
      if (sprite->picture == "strike/dragon") sizes.push_back(sprite->Owner().WorldMatrix().Scale().x);
  }
  ASSERT_GT(sizes.size(), 60u);
  EXPECT_LT(sizes.front(), sizes.back() / 2);
  for (size_t i = 1; i < sizes.size(); ++i) EXPECT_NEAR(sizes[i], sizes[i - 1], 0.2f) << i;
}

// In slow motion, several frames are drawn between two fixed steps. Projectiles must move in each frame, and have the
// right direction from the first one on.
TEST_F(Skills, ProjectilesMoveSmoothlyBetweenFixedSteps) {
  for (const char* name : {"Archer_1", "GothLoli_2", "PlagueDoctor_1"}) {
    SCOPED_TRACE(name);
    StartWithoutWaves();
    world.time.scale = 0.25f;
    // At a quarter of the speed, the step becomes 0.02 / 0.25 = 0.08, so several frames of 1/60
    // second fall between two steps.
    world.time.step = 0.02f / world.time.scale;
    const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 8, .Value09 = 1};
    const SkillController* skill = Cast(name, &row, &SpawnTarget({-2, 4}));
    std::vector<SkillFunction_Move*> movers;
    // Plays frame by frame until the skill has its first moving part, so that the checks start
    // with the first frame of the flight.
    for (int i = 0; movers.empty() && i < 120; ++i)
      world.PlayFrame(1 / 60.), movers = skill->Owner().GetAllInTree<SkillFunction_Move>();
    const Object& shot = movers.at(0)->Owner();
    const auto getDrawnPosition = [&] {
      // The position itself changes only with the fixed steps. What is drawn adds the velocity
      // multiplied by the time since the last step.
      return shot.WorldPosition() + shot.Get<Appearance>()->motionSmoothingVelocity * world.time.secondsSinceStep;
    };
    for (int i = 0; i < 60; ++i) {
      const Vec2 positionBefore = getDrawnPosition();
      const float rotationBefore = shot.Rotation();
      world.PlayFrame(1 / 60.);
      // A shot with speed 8 covers 8 * 0.25 / 60 = 0.033 in a frame of slow motion. Standing still
      // until the next step would already exceed the tolerance.
      EXPECT_NEAR((getDrawnPosition() - positionBefore).Length(), 8 * 0.25f / 60, 0.012f) << i;
      // The remainder folds the difference into -180 to 180 degrees, so a turn from 359 to 1
      // counts as 2 degrees and not as 358.
      EXPECT_LT(std::abs(std::remainder(shot.Rotation() - rotationBefore, 360.f)), 30) << i;
    }
  }
}

TEST_F(Skills, DragonHitsAllMonstersOnItsWay) {
  std::vector<MonsterController*> column;
  // The monsters stand only 0.15 apart, from y = -1 to 4.85, so a hit that checks too few places
  // or too few monsters would leave gaps.
  for (int i = 0; i < 40; ++i) column.push_back(&SpawnTarget({0, float(i) * 0.15f - 1}));
  Cast("DragonKnight_3", Table_Skill::Instance()->GetSkillData(CharacterType::DragonKnight, 3), column.back());
  world.PlayFor(4);
  for (const MonsterController* monster : column) EXPECT_GT(GetDamage(*monster), 0) << monster->GetFeetPosition().y;
}

// The shot must not hide the heroes below it.
TEST_F(Skills, ShotIsDrawnSmallOverTheBoardButKeepsItsCollider) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10};
  const SkillController* skill = Cast("Archer_1", &row, &SpawnTarget({0, 4}), {}, CharacterType::Archer, {0, -10});
  const Collider& shot = *skill->Owner().GetAllInTree<Collider>().at(0);
  const auto getSpriteSize = [&] {
    // Measures the picture by the length its x axis has in the world, which includes the scales of
    // all objects above it. The collider is measured apart, because only the picture may shrink.
    return shot.Owner().Find("Picture")->WorldMatrix().TransformVector({1, 0}).Length();
  };
  const auto getColliderSize = [&] { return shot.Bounds().Size().x; };
  world.PlayFor(0.1);
  const float sizeOverBoard = getSpriteSize(), colliderSizeOverBoard = getColliderSize();
  world.PlayFor(0.8);
  EXPECT_LT(sizeOverBoard, getSpriteSize() / 2);
  EXPECT_NEAR(colliderSizeOverBoard, getColliderSize(), 1e-4f);
}

// The skill may also start in a frame without a fixed step, which is frequent at high frame rates.
TEST_F(Skills, RepeatedHitsAreEqualAtEachSpeedAndFrameRate) {
  // The start is shifted by 0 to 8 frames, so the cast begins at different moments between two
  // fixed steps. In each combination, exactly the 12 hits of Value08 must count, 12 * 100 = 1200.
  for (const auto& [speed, rate] : {std::pair(1.f, 60), {3.f, 60}, {1.f, 75}})
    for (int startFrame = 0; startFrame < 9; ++startFrame) {
      StartWithoutWaves();
      world.time.scale = speed;
      MonsterController& monster = SpawnTarget({0, 1});
      const auto play = [&](int frames) {
        for (int i = 0; i < frames; ++i) world.PlayFrame(1.0 / rate);
      };
      play(startFrame);
      const SkillData row{.Value01 = 100, .Value02 = 1, .Value08 = 12, .Value09 = 0.07f};
      Cast("Werewolf_3", &row, &monster);
      play(2 * rate);
      EXPECT_FLOAT_EQ(GetDamage(monster), 1200) << speed << " " << rate << " " << startFrame;
    }
}

// The damage consists of the burst, the hit at entering the area, and all hits in the row. The area must not disappear
// before the last one.
TEST_F(Skills, AreaStaysUntilItsLastHit) {
  const SkillData& row = *Table_Skill::Instance()->GetSkillData(CharacterType::ArseneLupin, 2);
  for (const int rate : {30, 60, 144}) {
    StartWithoutWaves();
    MonsterController& monster = SpawnTarget({0, 1});
    Cast("ArseneLupin_2", &row, &monster);
    for (int i = 0; i < 5 * rate; ++i) world.PlayFrame(1.0 / rate);
    // A row with 100 damage and 5 hits would give 100 * (2 + 5) = 700. One hit lost at the end, at
    // a low or a high frame rate, makes the comparison fail.
    EXPECT_FLOAT_EQ(GetDamage(monster), row.Value01 * (2 + row.Value08)) << rate;
  }
}

// With 10 frames per second and the game speed x3, a frame lasts 0.3 seconds. The first frame has different lengths, so
// that the steps of a skill are distributed differently over the frames.
TEST_F(Skills, LoseNoHitsInLongFrames) {
  const auto measureDamage = [&](const std::string& name, const SkillData& row, double firstFrame, double frame) {
    StartWithoutWaves();
    MonsterController& monster = SpawnTarget({0, 1});
    // Creates the objects of the pools now, because that uses random numbers.
    if (SkillController* skill = Cast(name, &row, &monster)) skill->Return();
    world.PlayFor(0.05);
    // Seeds after the pools are filled, so each measurement gets the same random numbers and
    // differs only by the lengths of its frames.
    world.random.Seed(1);
    Cast(name, &row, &monster);
    world.PlayFrame(firstFrame);
    for (double time = 0; time < 8; time += frame) world.PlayFrame(frame);
    return GetDamage(monster);
  };
  const auto compareDamage = [&](const std::string& name, const SkillData& row) {
    constexpr float minRatio = 0.75f;  // a beam that passes the monster can hit it once more or less
    const float usualDamage = measureDamage(name, row, 1 / 60., 1 / 60.);
    // Each first frame shifts the long ones after it. If a skill usually does 400 damage, at least
    // 300 must remain in each case.
    for (const double firstFrame : {0.05, 0.15, 0.3})
      EXPECT_GE(measureDamage(name, row, firstFrame, 0.3), usualDamage * minRatio) << name;
  };
  for (const SkillData& row : Table_Skill::Instance()->SkillData)
    compareDamage(GetSkillTemplateName(row.CharacterType, row.Step), row);
  // This template belongs to no row of the table, so the loop above doesn't reach it and it gets a
  // row of its own.
  compareDamage("blocks/SkillFunction_Parabola_Boom_BouncyBall", {.Value01 = 100, .Value02 = 1, .Value03 = 5});
}

// ---- projectiles ----

TEST_F(Skills, CastStartsAtTheOriginOfItsTemplate) {
  MonsterController& monster = SpawnTarget({1.5f, 2});
  // The hero is created here and not by Cast, because his start position is needed for the
  // expected values and the casts use an offset.
  CharacterController& hero = *InGameCharacterManager::Instance()->Generate(CharacterType::Knight, 1, {0, -6.5f});
  const Vec2 offset{0.5f, 0.7f}, center = monster.GetCenter();
  // The origins treat the offset differently: "Caster" takes only its x, "Target" and
  // "TargetHeight" take both parts, and "MapCenter" and "WallFront" ignore it. "TargetHeight"
  // starts from x = 0 at the monster's height, "WallFront" from the monster's x before the wall.
  const std::pair<const char*, Vec2> cases[] = {{"Caster", hero.GetSkillStartPosition() + Vec2{0.5f, 0}},
                                                {"Target", center + offset},
                                                {"TargetHeight", Vec2{0, center.y} + offset},
                                                {"MapCenter", {}},
                                                {"WallFront", {1.5f, -3.33f}}};
  const SkillData row{.Value02 = 1};
  const SkillDataInfo info{100, 50, &row, std::make_shared<Upgrades>(Upgrades{{Skill_Range, 1.2f}})};
  for (const auto& [origin, expected] : cases) {
    SCOPED_TRACE(origin);
    const std::string name = AddTemplate(R"("scale": 2, "SkillController": {"origin": ")" + std::string(origin) +
                                         R"("}, "SkillFunction_CopyExecute": {})");
    for (int i = 0; i < 2; ++i) {  // reusing the object doesn't multiply the scale again
      SkillController* skill = InGameSkillManager::Instance()->Generate(name, {&hero, &monster, info, offset});
      EXPECT_NEAR((skill->Owner().WorldPosition() - expected).Length(), 0, 1e-3f);
      // The template's scale of 2 is multiplied by the range of 1.2. If a reused object kept its
      // last scale, the second round would give 2.88.
      EXPECT_FLOAT_EQ(skill->Owner().Scale().x, 2.4f);
      skill->Return();
    }
  }
}

TEST_F(Skills, ProjectilesStartAtThePositionsOfTheirSpawnKind) {
  struct Case {
    const char* spawner;
    SkillData row;
    std::vector<Vec2> positions;  // relative to the skill's position
  };
  const float height = std::sqrt(3.f) / 2;
  // Projectiles start on a circle of radius 1. Three of them on the full circle are 120 degrees
  // apart, while a range that isn't connected uses both of its ends: two between 0 and 180 start
  // at (1, 0) and (-1, 0). Part of a projectile doesn't count, so 2.5 gives two. In the last case,
  // a count of 2 and 2 bursts make four.
  const Case cases[] = {
      {R"({})", {.Value02 = 1}, {{0, 1}}},
      {R"({})", {.Value02 = 3}, {{1, 0}, {-0.5f, height}, {-0.5f, -height}}},
      {R"({"angle": [0, 180], "connected": false})", {.Value02 = 2.5f}, {{1, 0}, {-1, 0}}},
      {R"({"angle": [60, 120], "connected": false, "generateToTarget": true})",
       {.Value02 = 3},
       {{0.5f, height}, {0, 1}, {-0.5f, height}}},
      {R"({"angle": [75, 105], "connected": false, "generateToTarget": true})",
       {.Value02 = 2},
       {{0.5f, height}, {0, 1}}},
      {R"({"kind": "AreaShoot"})", {}, {{0, 0}}},
      {R"({"kind": "ContinuosShoot"})", {.Value02 = 2}, {{0, 0}, {0, 0}}},
      {R"({"kind": "SequentialCopy"})", {}, {{0, 0}}},
      {R"({"kind": "AllAreaShoot", "areaRect": [1, 2, 1, 2]})", {.Value02 = 1}, {{0.8f, 7.7f}}},
      {R"({"kind": "SideShoot", "cameraHeightRatio": [0.5, 0.75]})",
       {.Value02 = 3},
       {{-5.6f, 3.7f}, {-5.6f, 8.5f}, {5.2f, 3.7f}}},
      {R"({"count": 2, "countColumn": 0, "burstCountColumn": 8, "intervalColumn": 4, "angle": [0, 180], "connected": false})",
       {.Value04 = 0.5f, .Value08 = 2},
       {{1, 0}, {-1, 0}, {1, 0}, {-1, 0}}}};
  MonsterController& target = SpawnTarget({0.2f, 3});
  for (const Case& c : cases) {
    SCOPED_TRACE(c.spawner);
    const std::string name =
        AddTemplate(R"("SkillController": {}, "SkillFunction_CopyExecute": )" + std::string(c.spawner));
    SkillController* skill = Cast(name, &c.row, &target);
    world.PlayFor(1);
    std::vector<Vec2> positions;
    // Children that aren't active belong to the skill, too, but weren't launched, so they are left
    // out.
    for (Object* projectile : skill->Owner().Children())
      if (projectile->IsActive()) positions.push_back(projectile->WorldPosition() - skill->Owner().WorldPosition());
    ASSERT_EQ(positions.size(), c.positions.size());
    for (size_t i = 0; i < positions.size(); ++i) EXPECT_NEAR((positions[i] - c.positions[i]).Length(), 0, 0.01f) << i;
    // The projectiles of these templates have no rule that ends them, so the cast is ended by hand
    // before the next case.
    skill->Return();
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}

TEST_F(Skills, CastReusesItsProjectilesAndEndsWithTheLast) {
  const std::string name = AddTemplate(
      R"("SkillController": {}, "SkillFunction_CopyExecute": {"kind": "ContinuosShoot", "intervalColumn": 4})",
      R"("SkillFunction_Copy": {"firstPhase": "Wait", "rules": [{"event": "Time", "sourcePhase": "Wait", "action": "Return"}]},
      "children": [{"name": "Wait", "SkillFunction_CopyReturn": {"returnTime": 0.3}}])");
  // The five projectiles start 0.1 seconds apart, and each lasts 0.3. The last one starts at 0.4
  // and ends at 0.7, so the cast still plays after 0.6 seconds and is over after 0.8.
  const SkillData five{.Value02 = 5, .Value04 = 0.1f}, three{.Value02 = 3, .Value04 = 0.1f};
  SkillController* skill = Cast(name, &five, nullptr);
  EXPECT_NE(Cast(name, &five, nullptr), skill);  // each cast has its own projectiles
  world.PlayFor(0.6);
  EXPECT_EQ(skill->State, SkillState::Play);
  world.PlayFor(0.2);
  EXPECT_EQ(skill->State, SkillState::None);
  // The skill's object has one child more than it has projectiles: 6 for five of them, and 4 after
  // the cast with three.
  EXPECT_EQ(skill->Owner().Children().size(), 6);
  // Repeats the cast until the pool hands out the first object again, as the other one may come
  // before it.
  while (Cast(name, &three, nullptr) != skill) {
  }
  EXPECT_EQ(skill->Owner().Children().size(), 4);
}

// The hero stands in the last row, and the monster has just come into range. Tests each skill with and without an
// additional projectile.
TEST_F(Skills, EachSkillHitsASingleDistantMonster) {
  for (const SkillData& row : Table_Skill::Instance()->SkillData) {
    if (row.Value01 == 0) continue;  // the skill does no damage
    const std::string name = GetSkillTemplateName(row.CharacterType, row.Step);
    // An additional projectile changes the angles or places of the others, and a single far
    // monster could then slip between them.
    for (const float bonus : {0.f, 1.f}) {
      StartWithoutWaves();
      MonsterController& monster = SpawnTarget({1, 3.7f});
      world.PlayFor(0.05);
      Cast(name, &row, &monster, {{Skill_ProjectileCount, bonus}}, row.CharacterType, {3.5f, -9});
      world.PlayFor(6);
      EXPECT_GT(GetDamage(monster), 0) << name << ", " << bonus << " additional projectiles";
    }
  }
}

// A projectile that launches others on its way launches them from its present position.
TEST_F(Skills, LaterBurstsFlyUpTheFieldToo) {
  // Three bursts come 0.5 seconds apart while the first projectile moves on. Each ball does 100
  // damage.
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 3, .Value04 = 0.5f, .Value08 = 3};
  MonsterController& target = SpawnTarget({0, 3});
  Cast("Yukionna_3", &row, &target);
  world.PlayFor(2.5);
  EXPECT_FLOAT_EQ(GetDamage(target), 300);  // one ball of each burst has hit
}

TEST_F(Skills, ProjectilesOfAMovingProjectileFlyIndependently) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 3, .Value04 = 5, .Value08 = 1};
  const SkillController* skill = Cast("Yukionna_3", &row, &SpawnTarget({0, 9}));
  world.PlayFor(0.1);
  std::vector<std::pair<const Object*, Vec2>> balls;
  for (const Collider* shot : skill->Owner().GetAllInTree<Collider>())
    if (shot->Owner().Name() == "Ball") balls.push_back({&shot->Owner(), shot->Owner().WorldPosition()});
  ASSERT_EQ(balls.size(), 5);
  world.PlayFor(0.3);
  for (size_t i = 0; i < 5; ++i) {
    const Vec2 offset = balls[i].first->WorldPosition() - balls[i].second;
    // In 0.3 seconds, a ball covers 2.7 units, three times the speed in the row. If the balls were
    // carried along by the projectile that launched them, its own motion would be added to the
    // distance.
    EXPECT_NEAR(offset.Length(), 9 * 0.3f, 0.01f);
    // The five balls form a fan at 36, 63, 90, 117 and 144 degrees, even on both sides of straight
    // up.
    EXPECT_NEAR(AngleOf(offset), 36 + 27 * float(i), 0.1f);
  }
}

// The sprite of a sheep looks to the right, and is mirrored if the sheep runs to the left.
TEST_F(Skills, SheepFaceTheirDirectionOnBothSides) {
  const SkillController* skill =
      Cast("Shepherd_2", Table_Skill::Instance()->GetSkillData(CharacterType::Shepherd, 2), &SpawnTarget({0, 9}));
  world.PlayFor(0.3);
  int sheepAtSides = 0;
  for (const Collider* shot : skill->Owner().GetAllInTree<Collider>()) {
    const Matrix& matrix = shot->Owner().WorldMatrix();
    // The x axis is the direction of running, and the negative y axis the side of the face. A
    // sheep that runs at 120 degrees has the direction (-0.5, 0.87), and without mirroring its
    // face would point to (0.87, 0.5), to the right. The product of both x values would then be
    // negative.
    const Vec2 direction = matrix.TransformVector({1, 0}), face = matrix.TransformVector({0, -1});
    // A sheep that runs almost straight up has no clear side. The count below makes sure that two
    // others were really compared.
    if (std::abs(direction.x) < 0.1f) continue;
    ++sheepAtSides;
    EXPECT_GT(face.x * direction.x, 0);
  }
  EXPECT_EQ(sheepAtSides, 2);
}

// Shots that hover above the hero choose their targets when they leave, so the death of the cast's target doesn't
// matter.
TEST_F(Skills, EachHoveringShotPicksItsOwnTarget) {
  const SkillData row{.Value01 = 100, .Value02 = 4, .Value03 = 9, .Value04 = 0.1f, .Value09 = 1};
  for (const char* skill : {"IceMage_2", "ArseneLupin_3"}) {
    MonsterController& otherMonster = SpawnTarget({-4, 2});
    MonsterController& target = SpawnTarget({4, 2});
    world.PlayFor(0.05);
    // Kills the target before the cast. All four shots then have to find the other monster, 4 *
    // 100 = 400.
    target.HP->TakeDamage({}, 1e7f);
    Cast(skill, &row, &target);
    world.PlayFor(2);
    EXPECT_FLOAT_EQ(GetDamage(otherMonster), 400) << skill;
    // Leaves no monster for the next skill, and gives what is still flying time to end.
    otherMonster.HP->TakeDamage({}, 1e7f);
    world.PlayFor(2);
  }
}

// The second hit must not begin while the first one is still reported.
TEST_F(Skills, PhaseCanRestartItselfWhenItHits) {
  const SkillData row{.Value01 = 100, .Value02 = 1};
  MonsterController &first = SpawnTarget({0, 1}), &second = SpawnTarget({0, 3});
  world.PlayFor(0.05);
  // The phase strikes 0.2 seconds after it is shown, and its second rule shows it again with each
  // hit. It strikes at 0.2 and at 0.4 seconds, so after 0.5 both monsters have lost 200. As it
  // restarts each time, the test has to return the skill itself.
  SkillController* skill = Cast(AddTemplate(R"("SkillController": {}, "SkillFunction_CopyExecute": {})", R"(
      "SkillFunction_Copy": {"firstPhase": "Strike", "rules": [
        {"event": "EnemyEnters", "sourcePhase": "Strike", "action": "Hit", "actionObject": "Strike"},
        {"event": "EnemyEnters", "sourcePhase": "Strike", "action": "Show", "actionObject": "Strike"}]},
      "children": [{"name": "Strike", "active": false, "SkillFunction_OnHit": {},
        "SkillFunction_CastCollider": {"hitsAllMonsters": true, "delayTime": 0.2}}])"),
                                &row, &first);
  world.PlayFor(0.5);
  EXPECT_FLOAT_EQ(GetDamage(first), 200);
  EXPECT_FLOAT_EQ(GetDamage(second), 200);
  skill->Return();
}

TEST_F(Skills, FlowerHitsTheFirstMonsterThatTouchesIt) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value04 = 0.1f};
  // Both monsters walk towards the same flower. The sum of their damage must be a single hit,
  // whoever comes first.
  MonsterController &first = SpawnTarget({0, 1}, false, 0.5f), &second = SpawnTarget({0, 1.4f}, false, 0.5f);
  world.PlayFor(0.05);
  SkillController* skill = Cast("Rose_Active", &row, &first);
  world.PlayFor(5);
  EXPECT_EQ(skill->State, SkillState::None);
  EXPECT_FLOAT_EQ(GetDamage(first) + GetDamage(second), 100);
}

// The dolls only jump straight up the field.
TEST_F(Skills, EveryDollHitsASingleMonster) {
  // Six dolls with 100 damage each must all hit, 600 in total, whether the monster stands or walks
  // slowly.
  const SkillData row{.Value01 = 100, .Value02 = 6, .Value03 = 3, .Value04 = 0.15f};
  for (const float speed : {0.f, 0.3f}) {
    StartWithoutWaves();
    MonsterController& monster = SpawnTarget({0, 1}, false, speed);
    world.PlayFor(0.05);
    Cast("GothLoli_3", &row, &monster);
    world.PlayFor(6);
    EXPECT_FLOAT_EQ(GetDamage(monster), 600) << speed;
  }
}

TEST_F(Skills, TrapsAlsoHitMonstersThatStand) {
  const SkillData row{.Value01 = 100, .Value02 = 20, .Value04 = 0.05f};
  // Repeats the cast in new battles, because the flowers don't land in the same places each time.
  for (int cast = 0; cast < 5; ++cast) {
    StartWithoutWaves();
    MonsterController &attacker = SpawnTarget({1.5f, -2}, true, 1), &standing = SpawnTarget({-1, 3.4f});
    standing.State->SetState(UnitState::Idle);
    for (int i = 0; i < 10; ++i) SpawnTarget({float(i % 5 - 2) * 1.2f, float(i / 5) * 1.2f}, false, 0.1f);
    world.PlayFor(4);
    // The attacker has to stand at the wall by now. If it were still walking, the test would miss
    // the case that it is about.
    ASSERT_TRUE(attacker.Attack->ActiveAttack);
    Cast("Rose_Active", &row, &standing);
    world.PlayFor(4);
    EXPECT_GT(GetDamage(attacker), 0);
    EXPECT_GT(GetDamage(standing), 0);
  }
}

// Projectiles keep their numbers when a cast has fewer of them than the one before.
TEST_F(Skills, TrapsHitStandingMonstersAfterALargerCast) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value04 = 0.1f};
  MonsterController& monster = SpawnTarget({0, 1});
  world.PlayFor(0.05);
  // Casts three flowers first and then a single one. In both casts, exactly one may hit the only
  // monster, and the 15 seconds let the others end before the next cast.
  for (const float bonus : {2.f, 0.f}) {
    monster.HP->CurHP = monster.HP->MaxHP;
    Cast("Rose_Active", &row, &monster, {{Skill_ProjectileCount, bonus}});
    world.PlayFor(15);
    EXPECT_FLOAT_EQ(GetDamage(monster), 100) << bonus;
  }
}

TEST_F(Skills, MineWaitsForAMonsterOrForTheMaximumOfCasts) {
  const SkillData& row = *Table_Skill::Instance()->GetSkillData(CharacterType::Jones, 3);
  const SkillController* skill = Cast("Jones_3", &row, nullptr);
  world.PlayFor(60);
  const Object* mine = nullptr;
  // Keeps the last collider found. The mine still has to lie there after a minute without
  // monsters, and the new monster is put right on it.
  for (const Collider* collider : skill->Owner().GetAllInTree<Collider>()) mine = &collider->Owner();
  ASSERT_TRUE(mine);
  MonsterController& monster = SpawnTarget(mine->WorldPosition());
  world.PlayFor(1);
  EXPECT_GT(GetDamage(monster), 0);
  // The cast keeps playing until as many others have followed as the maximum allows. With a
  // maximum of 3, it still plays after two further casts and is ended by the third.
  for (int i = 0; i < skill->maxSimultaneousCasts; ++i) {
    EXPECT_EQ(skill->State, SkillState::Play);
    Cast("Jones_3", &row, nullptr);
  }
  EXPECT_EQ(skill->State, SkillState::None);
}

// Cooks don't walk in front of the counter.
TEST_F(Skills, TrapsInTheKitchenLandWhereCooksWalk) {
  stage = &StartBattle({.stageType = StageType::Dungeon_Ingredient, .stageNo = 1});
  world.PlayFor(0.1);
  // The cast to a reference throws if the battle is no dungeon, so the test can't go on with a
  // wrong floor.
  const Rect floor = dynamic_cast<InGameStage_Dungeon&>(*stage).gridGraph->area;
  const SkillController* skill = Cast("Rose_Active", Table_Skill::Instance()->GetActiveSkill(CharacterType::Rose),
                                      nullptr, {}, CharacterType::Rose);
  world.PlayFor(2);
  int flowerCount = 0;
  for (const Object* projectile : skill->Owner().Children()) {
    const Object* flower = projectile->Find("Lie");
    // Only flowers that already lie on the floor are checked. The count below keeps the test from
    // passing without any.
    if (!flower || !flower->IsShown()) continue;
    ++flowerCount;
    EXPECT_TRUE(floor.Contains(flower->WorldPosition())) << flower->WorldPosition().y;
  }
  EXPECT_GT(flowerCount, 0);
}

TEST_F(Skills, MeteorsFallOneByOneButHitTogether) {
  const SkillData row{.Value01 = 100, .Value02 = 5, .Value04 = 1};
  std::vector<MonsterController*> crowd;
  for (int i = 0; i < 25; ++i) crowd.push_back(&SpawnTarget({float(i % 5 - 2) * 0.7f, float(i / 5) * 0.7f}));
  const auto getTotalDamage = [&] {
    float sum = 0;
    for (const MonsterController* monster : crowd) sum += GetDamage(*monster);
    return sum;
  };
  world.PlayFor(0.05);
  Cast("FireMage_3", &row, crowd[12], {}, CharacterType::FireMage);
  world.PlayFor(0.4);
  const float firstDamage = getTotalDamage();
  // All five meteors have done their damage after 0.4 seconds, although Value04 puts a second
  // between them: 5 * 100 is the least if each hits one monster. During the next 6 seconds,
  // nothing may be added.
  EXPECT_GE(firstDamage, 500);
  world.PlayFor(6);
  EXPECT_FLOAT_EQ(getTotalDamage(), firstDamage);
}

TEST_F(Skills, CannonsHitLongAfterTheirMarkerAppears) {
  const SkillData row{.Value01 = 100, .Value02 = 1};
  MonsterController& monster = SpawnTarget({0, 1});
  world.PlayFor(0.05);
  Cast("Pirate_3", &row, &monster);
  // The marker alone does no damage. The hit has to come between 1.3 and 1.5 seconds after the
  // cast.
  world.PlayFor(1.3);
  EXPECT_EQ(GetDamage(monster), 0);
  world.PlayFor(0.2);
  EXPECT_FLOAT_EQ(GetDamage(monster), 100);
}

TEST_F(Skills, SomeJumpsNeverGoDownTheField) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value08 = 3, .Value09 = 5};
  // The monster below is closer to the first one, 1.7 away against 3, and both are within the
  // reach of 5. It is left out only because it lies further down the field.
  MonsterController &first = SpawnTarget({0, 1}), &below = SpawnTarget({1.4f, 0}), &above = SpawnTarget({0, 4});
  world.PlayFor(0.05);
  Cast("blocks/SkillFunction_Move_Electic", &row, &first);
  world.PlayFor(3);
  EXPECT_FLOAT_EQ(GetDamage(first), 100);
  EXPECT_FLOAT_EQ(GetDamage(above), 100);
  EXPECT_FLOAT_EQ(GetDamage(below), 0);
}

// The pool uses the object of the dead target for the next monster.
TEST_F(Skills, SyringeWithADeadTargetHitsNoOtherMonster) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 2};
  MonsterController& target = SpawnTarget({0, 1});
  SkillController* skill = Cast("PlagueDoctor_1", &row, &target);
  world.PlayFor(0.1);
  // The target dies while the syringe is still on its way to it.
  target.HP->TakeDamage({}, 1e7f);
  world.PlayFor(1.5);
  MonsterController& nextMonster = SpawnTarget({3, 4});
  // The test makes sense only if the pool really hands out the same object. A syringe that
  // recognised its target by the object alone would now hit the new monster.
  ASSERT_EQ(&nextMonster, &target);
  world.PlayFor(4);
  EXPECT_EQ(skill->State, SkillState::None);
  EXPECT_FLOAT_EQ(GetDamage(nextMonster), 0);
}

TEST_F(Skills, JumpsHitFurtherMonsters) {
  const SkillData bolt{.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value08 = 2, .Value09 = 2.5f};
  // The bolt reaches 2.5 and jumps twice. From the first monster it is 2.06 to the second, and
  // from there 2 to the third. The distant one is 3.5 away from the first, which is too far.
  MonsterController &first = SpawnTarget({0, 0}), &second = SpawnTarget({2, 0.5f}), &third = SpawnTarget({4, 0.5f}),
                    &distant = SpawnTarget({-3.5f, 0});
  // A monster that is stunned already must be hit like the others, and only once.
  second.Buff->RegistDebuff(DebuffType::Stun, {}, 1, 0, 1);
  Cast("Patriarch_2", &bolt, &first);
  world.PlayFor(2);
  EXPECT_FLOAT_EQ(GetDamage(first) + GetDamage(second) + GetDamage(third), 300);
  EXPECT_FLOAT_EQ(GetDamage(second), 100);
  EXPECT_FLOAT_EQ(GetDamage(distant), 0);

  // A bullet jumps only to monsters in its direction of flight.
  const SkillData bullet{.Value01 = 100, .Value02 = 1, .Value03 = 14, .Value09 = 60, .Value10 = 5};
  MonsterController& behind = SpawnTarget({0.3f, 3});
  // The second monster is closer to the first than the one behind, but stands off to the side of
  // the flight, so its damage must not change.
  const float damageBefore = GetDamage(second);
  Cast("Cowgirl_1", &bullet, &first);
  world.PlayFor(1);
  EXPECT_FLOAT_EQ(GetDamage(behind), 100);
  EXPECT_FLOAT_EQ(GetDamage(second), damageBefore);
}

TEST_F(Skills, BeamsHitOnlyWhereTheyHaveGrown) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10, .Value09 = 0.1f, .Value10 = 1};
  // The hero stands at y = -6.5, so the monsters are 4.5 and 9.5 up the field. With a speed of 10,
  // the beam grows by 6 in 0.6 seconds and has passed only the near one.
  MonsterController &nearMonster = SpawnTarget({0.2f, -2}), &distantMonster = SpawnTarget({0.2f, 3});
  Cast("Monk_2", &row, &distantMonster);
  world.PlayFor(0.6);
  EXPECT_GT(GetDamage(nearMonster), 0);
  EXPECT_EQ(GetDamage(distantMonster), 0);
}

// These templates are ready for future heroes.
TEST_F(Skills, TemplatesForFutureHeroesWork) {
  MonsterController &first = SpawnTarget({0, 0}), &second = SpawnTarget({0, 3});
  const auto castAndWait = [&](const char* name, const SkillData& row) {
    // Refills both monsters, so the checks after each call see only the damage of that template.
    first.HP->CurHP = second.HP->CurHP = 1e6f;
    SkillController* skill = Cast("blocks/" + std::string(name), &row, &second);
    world.PlayFor(4);
    EXPECT_EQ(skill->State, SkillState::None) << name;
  };
  castAndWait("SkillFunction_Copy_Boomerang", {.Value01 = 100, .Value02 = 1, .Value03 = 8});
  EXPECT_GE(GetDamage(second), 100);
  castAndWait("SkillFunction_Parabola_Boom", {.Value01 = 100, .Value02 = 1, .Value03 = 7});
  EXPECT_FLOAT_EQ(GetDamage(first), 0);  // the bomb flies over the first monster
  EXPECT_FLOAT_EQ(GetDamage(second), 100);
  castAndWait("SkillFunction_Parabola_Boom_BouncyBall", {.Value01 = 100, .Value02 = 1, .Value03 = 5});
  EXPECT_GE(GetDamage(second), 100);  // one bounce ends at the target
  castAndWait("SkillFunction_Copy_Hit_SetDirection_LookRotate_Boom",
              {.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value09 = 2});
  EXPECT_FLOAT_EQ(GetDamage(first), 100);
  EXPECT_FLOAT_EQ(GetDamage(second), 100);

  // The hero of Cast is gone at once, so the buff needs somebody on the board. He gets 50 percent
  // from the row and 10 from the upgrade, which makes 1.6, and falls back to 1 when the buff ends.
  stage->Board->GenerateCharacter(CharacterType::Archer, 1);
  const CharacterBuffController& buff = *stage->Board->GetCharacterController(CharacterType::Archer)->Buff;
  const SkillData buffData{.Value02 = 3, .Value05 = 1, .Value07 = 50};
  Cast("blocks/SkillFunction_Copy_Buff", &buffData, &first, {{Skill_Buff, 10}});
  EXPECT_FLOAT_EQ(buff.AttackPowerRatio(), 1.6f);
  world.PlayFor(1.1);
  EXPECT_FLOAT_EQ(buff.AttackPowerRatio(), 1);
}

// ---- errors ----

TEST_F(Skills, ErrorsEndTheCastAndAreLoggedOnce) {
  const std::string shot = R"("SkillController": {}, "SkillFunction_CopyExecute": )";
  struct Case {
    std::string skill;
    const SkillData* row;
    const char* report;
  };
  const SkillData empty{}, one{.Value02 = 1}, two{.Value02 = 2};
  // Each case lacks one thing that its skill needs: the template, the row, a number of
  // projectiles, a time between them, a speed, or an end. The last one has a limit of 0.5 seconds,
  // which is why the loop below plays 0.6 after each cast.
  const Case cases[] = {{"Nobody_1", &one, "Nobody_1"},
                        {"Archer_1", nullptr, "has no row"},
                        {"Archer_2", &empty, "launches no projectiles"},
                        {"Gunslinger_2", &two, "no time between its projectiles"},
                        {"Monk_2", &one, "its speed is 0"},
                        {"Thief_3", &one, "no time between two hits"},
                        {AddTemplate(R"("SkillController": {})"), &one, "has no SkillFunction_CopyExecute"},
                        {AddTemplate(R"("SkillController": {"maxCastSeconds": 0.5}, "SkillFunction_CopyExecute": {})"),
                         &one, "doesn't end in time"}};
  MonsterController& monster = SpawnTarget({0, 1});
  for (const Case& c : cases) {
    SCOPED_TRACE(c.skill);
    reports.clear();
    for (int i = 0; i < 3; ++i) {
      SkillController* skill = Cast(c.skill, c.row, &monster);
      world.PlayFor(0.6);
      // A skill without a template gives no object. All others must have ended by themselves.
      if (skill) {
        EXPECT_EQ(skill->State, SkillState::None);
      }
    }
    // ElementsAre with one matcher wants exactly one report, although the faulty skill was cast
    // three times.
    EXPECT_THAT(reports, testing::ElementsAre(testing::HasSubstr(c.report)));
  }
}

TEST_F(Skills, EachSkillEndsWithoutItsTarget) {
  for (const SkillData& row : Table_Skill::Instance()->SkillData) {
    const std::string name = Name(row.CharacterType) + (row.Step == 4 ? "_Active" : "_" + std::to_string(row.Step));
    SCOPED_TRACE(name);
    MonsterController& monster = SpawnTarget({0.5f, 1});
    world.PlayFor(0.05);
    // The first cast loses its target right after the start, and the second one never has any.
    // Both must end without an error.
    std::vector<SkillController*> casts{Cast(name, &row, &monster)};
    monster.HP->TakeDamage({}, 1e7f);
    casts.push_back(Cast(name, &row, nullptr));
    world.PlayFor(16);
    for (SkillController* skill : casts) {
      // Skills with a maximum of casts lie in wait without a time limit of their own here, so they
      // are returned by hand.
      if (skill->maxSimultaneousCasts > 0) skill->Return();
      EXPECT_EQ(skill->State, SkillState::None);
    }
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}
}  // namespace
