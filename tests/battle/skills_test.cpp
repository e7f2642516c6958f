// Skills: every one hurts somebody and comes back to its pool, whatever happens meanwhile.
#include "battle/actors/debuffs.h"
#include "battle/dungeons/resource_dungeon.h"
#include "battle/field.h"
#include "battle/skills/movers.h"
#include "battle/skills/spawner.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "media/effect.h"

namespace {
using enum UpgradeAbilityType;
using Upgrades = std::map<UpgradeAbilityType, float>;

struct Skills : Field {
  Skills() { BeginEmpty(); }

  void BeginEmpty() {
    stage = &Begin();
    while (!stage->Spawner->GetMonsters().empty())  // who is there from the start would be hit, too
      stage->Spawner->ReturnMonster(*stage->Spawner->GetMonsters().front());
    stage->Spawner->SetEnabled(false);
    stage->Time->SetEnabled(false);
    GameConfigManager::Instance()->DefaultCriticalChance = 0;
  }

  // Somebody who can take a lot; he walks slowly, if at all.
  MonsterController& Put(Vec2 place, bool isBoss = false, float speed = 0) {
    MonsterController& monster =
        *stage->Spawner->GenerateMonster({stage->Spawner->GetGenerateMonsterType(101), 101, place, isBoss});
    monster.Status->Data.MoveSpeed = speed;
    monster.Status->Data.Defense = 0;
    monster.HP->CurHP = monster.HP->MaxHP = 1e6f;
    return monster;
  }
  static float Lost(const MonsterController& monster) { return monster.HP->MaxHP - monster.HP->CurHP; }

  // By a hero who is gone as soon as his skill flies.
  SkillController* Cast(const std::string& skill, const SkillData* row, MonsterController* target,
                        const Upgrades& upgrades = {}, CharacterType type = CharacterType::Knight,
                        Vec2 home = {0, -6.5f}) {
    CharacterController& hero = *InGameCharacterManager::Instance()->Generate(type, 1, home);
    const SkillDataInfo info{100, 50, row, std::make_shared<Upgrades>(upgrades)};
    SkillController* cast = InGameSkillManager::Instance()->Generate(skill, {&hero, target, info, {}});
    InGameCharacterManager::Instance()->Return(hero);
    return cast;
  }

  // What a template's root says, with "Copy" below it.
  std::string Make(const std::string& root, const std::string& copy = R"("SkillFunction_Copy": {})") {
    const std::string name = "Own" + std::to_string(++made);
    InGameSkillManager::Instance()->Add(
        name, Template::Parse("{" + root + R"(, "children": [{"name": "Copy", )" + copy + "}]}", name));
    return name;
  }

  InGameStage* stage;
  int made = 0;
};

TEST_F(Skills, EachHurtsACrowdAndABossAndComesBack) {
  for (const bool isBoss : {false, true}) {
    BeginEmpty();
    std::vector<MonsterController*> crowd;
    for (int i = 0; i < (isBoss ? 1 : 25); ++i) crowd.push_back(&Put({}, isBoss, 0.3f));
    for (const SkillData& row : Table_Skill::Instance()->SkillData) {
      if (row.Value01 == 0) continue;  // a mere battle cry
      const std::string name = Name(row.CharacterType) + (row.Step == 4 ? "_Active" : "_" + std::to_string(row.Step));
      SCOPED_TRACE(name + (isBoss ? ", boss" : ", crowd"));
      for (int i = 0; i < int(crowd.size()); ++i) {
        MonsterController& monster = *crowd[size_t(i)];
        monster.Buff->ClearAllDebuff();
        monster.State->SetState(UnitState::Move);
        monster.HP->CurHP = monster.HP->MaxHP;
        monster.Owner().SetWorldPosition(isBoss ? Vec2{0.5f, 1} : Vec2{float(i % 5 - 2) * 1.1f, float(i / 5) * 1.1f});
      }
      world.Step(0.05);
      SkillController* skill = Cast(name, &row, crowd[crowd.size() / 2], {}, row.CharacterType);
      ASSERT_TRUE(skill);
      for (int i = 0; i < 1200 && skill->State == SkillState::Play; ++i) world.Frame(1 / 60.);
      if (skill->maxCasts > 0) skill->Return();  // some of what lies there still waits for others
      EXPECT_EQ(skill->State, SkillState::None);
      EXPECT_TRUE(std::any_of(crowd.begin(), crowd.end(), [](auto* monster) { return Lost(*monster) > 0; }));
    }
  }
  EXPECT_TRUE(stage->Time->TimeFlow_Skill);
  EXPECT_THAT(reports, testing::IsEmpty());
}

// In the vault and the mine nobody comes by: what lies in wait there has to lie under somebody.
TEST_F(Skills, EachHurtsWhoNeverWalks) {
  for (const StageType dungeon : {StageType::Dungeon_Gold, StageType::Dungeon_Stone}) {
    stage = &Begin({.stageType = dungeon, .stageNo = 1});
    stage->Time->SetEnabled(false);
    world.Step(0.1);
    const auto& all = stage->Spawner->GetMonsters();
    for (const SkillData& row : Table_Skill::Instance()->SkillData) {
      if (row.Value01 == 0) continue;  // a mere battle cry
      const std::string name = Name(row.CharacterType) + (row.Step == 4 ? "_Active" : "_" + std::to_string(row.Step));
      SCOPED_TRACE(name + ", " + Name(dungeon));
      for (int cast = 0; cast < 3; ++cast) {
        for (const auto& monster : all) monster->HP->CurHP = monster->HP->MaxHP = 1e6f;
        Cast(name, &row, stage->Detect->GetNormalTargetMonster(nullptr), {}, row.CharacterType);
        world.Step(4);
        EXPECT_TRUE(std::any_of(all.begin(), all.end(), [](const auto& monster) { return Lost(*monster) > 0; }));
      }
    }
  }
}

TEST_F(Skills, AChoiceWaitsForAShowAndNotForWhoLeaves) {
  for (const bool leaves : {false, true}) {
    BeginEmpty();
    Put({});
    int asked = 0;
    const Subscription heard = stage->Events.levelUp.Listen([&] { ++asked; });
    Cast("Yukionna_Active", Table_Skill::Instance()->GetFinisher(CharacterType::Yukionna), nullptr, {},
         CharacterType::Yukionna);
    for (int i = 0; i < 300 && stage->Time->TimeFlow_Skill; ++i) world.Frame(1 / 60.);
    stage->Exp->CurrentExp = stage->Exp->MaxExp;
    world.Step(0.5);
    EXPECT_EQ(asked, 0);
    leaves ? InGameManager::Instance()->Clear() : world.Step(10);
    EXPECT_EQ(asked, !leaves);
  }
}

// A shot ends where the player no longer sees it, and frost grows in from there: also after the window has grown.
TEST_F(Skills, ReachTheEdgesOfAWindowThatGrew) {
  const Vec2 before = std::exchange(Screen::Get().size, {1920, 1016});
  world.Step(0.1);
  const Rect seen = stage->Camera->stageCamera->VisibleArea();
  MonsterController& far = Put({seen.max.x - 2, 2});
  const auto& rows = Table_Skill::Instance()->SkillData;
  const auto arrow = std::ranges::find_if(
      rows, [](const SkillData& row) { return row.CharacterType == CharacterType::Archer && row.Step == 1; });
  ASSERT_NE(arrow, rows.end());
  Cast("Archer_1", &*arrow, &far, {}, CharacterType::Archer);
  world.Step(5);
  EXPECT_GT(Lost(far), 0);

  Cast("Yukionna_Active", Table_Skill::Instance()->GetFinisher(CharacterType::Yukionna), nullptr, {},
       CharacterType::Yukionna);
  world.Step(0.5);
  const std::function<const Object*(const Object&)> find = [&](const Object& below) -> const Object* {
    if (below.Name() == "Frost1") return &below;
    for (const Object* child : below.Children())
      if (const Object* found = child->IsShown() ? find(*child) : nullptr) return found;
    return nullptr;
  };
  const Object* frost = find(world.Root());
  ASSERT_TRUE(frost);
  EXPECT_NEAR(frost->WorldPosition().x, seen.min.x, 0.01f);
  Screen::Get().size = before;
}

// ---- hits ----

TEST_F(Skills, DamageFollowsTheRowTheBossAndTheUpgrades) {
  const std::string strike =
      Make(R"("SkillController": {"origin": "Target"}, "SkillFunction_CopyExecute": {"kind": "AreaShoot"})",
           R"("SkillFunction_Copy": {"start": "Hit", "rules": [
      {"on": "Time", "of": "Hit", "act": "HitTarget", "to": "Hit"}, {"on": "Time", "of": "Hit", "act": "Return"}]},
      "children": [{"name": "Hit", "SkillFunction_OnHit": {"instantDeathHPRatioIndex": 10}, "SkillFunction_CopyReturn": {"returnTime": 0.1}}])");
  struct Case {
    bool isBoss;
    float health, left;
    SkillData row;
    Upgrades upgrades;
  };
  const Case cases[] = {{false, 1000, 850, {.Value01 = 150}, {}},
                        {true, 1000, 775, {.Value01 = 150}, {}},
                        {false, 1000, 1000, {}, {}},
                        {false, 1000, 550, {.Value01 = 150}, {{Skill_CriticalRatio, 100}, {Skill_CriticalDamage, 100}}},
                        {false, 1000, 900, {.Value01 = 100, .Value10 = 10}, {}},
                        {false, 110, 0, {.Value01 = 100, .Value10 = 10}, {}},  // 10 of 110 are left
                        {true, 160, 10, {.Value01 = 100, .Value10 = 10}, {}},  // bosses never fall at once
                        {false, 116, 0, {.Value01 = 100, .Value10 = 10}, {{Skill_Upgrade_InstantDeath, 5}}},
                        {false, 120, 20, {.Value01 = 100, .Value10 = 10}, {{Skill_Upgrade_InstantDeath, 5}}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    MonsterController& monster = Put({0, 1}, c.isBoss);
    monster.HP->CurHP = monster.HP->MaxHP = c.health;
    Cast(strike, &c.row, &monster, c.upgrades);
    world.Step(0.3);
    EXPECT_FLOAT_EQ(monster.HP->CurHP, c.left);
  }
}

TEST_F(Skills, SparksTellAScratchFromAFallAndBitesFitTheBody) {
  const auto hit = [&](const char* skill, bool isBoss, float health, auto& seen) {
    MonsterController& monster = Put({0, 1}, isBoss);
    monster.HP->CurHP = monster.HP->MaxHP = health;
    const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 20};
    Cast(skill, &row, &monster);
    float size = 0;
    for (int i = 0; i < 60; ++i) {
      world.Frame(1 / 60.);
      size = std::max(size, seen());
    }
    if (monster.IsLive()) monster.HP->TakeDamage({}, 1e7f);
    world.Step(2);
    return size;
  };
  const auto spark = [&] {
    for (const Effect* effect : world.Root().All<Effect>())
      if (effect->EffectType() == EffectType::HitEffect_NormalHit) return effect->Owner().Scale().x;
    return 0.f;
  };
  const auto jaws = [&] {
    for (const SkillFunction_Pick* bite : world.Root().All<SkillFunction_Pick>()) return bite->Owner().Scale().x;
    return 0.f;
  };
  EXPECT_NEAR(hit("Archer_1", false, 1e6f, spark), 0.5f, 0.01f);
  EXPECT_GT(hit("Archer_1", false, 100, spark), 0.8f);
  EXPECT_GT(hit("Werewolf_1", true, 1e6f, jaws), hit("Werewolf_1", false, 1e6f, jaws) * 1.3f);
}

TEST_F(Skills, DebuffsGrowWithTheirUpgrades) {
  struct Case {
    DebuffType type;
    SkillData row;
    Upgrades upgrades;
    float value;
    double lasts;
  };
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
    SCOPED_TRACE(Name(c.type));
    const std::string strike =
        Make(R"("SkillController": {"origin": "Target"}, "SkillFunction_CopyExecute": {"kind": "AreaShoot"})",
             R"("SkillFunction_Copy": {"start": "Hit", "rules": [
        {"on": "Time", "of": "Hit", "act": "HitTarget", "to": "Hit"}, {"on": "Time", "of": "Hit", "act": "Return"}]},
        "children": [{"name": "Hit", "SkillFunction_OnHit": {"hitDebuffType": ")" +
                 Name(c.type) + R"("}, "SkillFunction_CopyReturn": {"returnTime": 0}}])");
    MonsterController& monster = Put({0, 1});
    Cast(strike, &c.row, &monster, c.upgrades);
    world.Step(0.1);
    EXPECT_FLOAT_EQ(monster.Buff->GetDebuffValue(c.type), c.value);
    world.Step(c.lasts - 0.2);
    EXPECT_TRUE(monster.Buff->IsDebuff(c.type));
    world.Step(0.2);
    EXPECT_FALSE(monster.Buff->IsDebuff(c.type));
  }
}

// One more of what the skill has.
TEST_F(Skills, AwakeningsAddShotsLeapsAndTime) {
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
    const auto lost = [&](float more) {
      BeginEmpty();
      MonsterController &first = Put({0, 1}), &second = Put({0.2f, 3});
      world.Step(0.05);
      Cast(c.skill, &row, &first, {{c.upgrade, more}});
      world.Step(6);
      return Lost(first) + Lost(second);
    };
    EXPECT_GT(lost(1), lost(0));
  }
}

TEST_F(Skills, AShotGoesThroughSomeAndIsWeakerEachTime) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10, .Value09 = 2, .Value10 = 20};
  std::vector<MonsterController*> column;
  for (int i = 0; i < 4; ++i) column.push_back(&Put({0, float(i) * 1.3f - 1}));
  SkillController* skill = Cast("Archer_2", &row, column[3], {{Skill_PenetrateCount, 1}});
  world.Step(1);
  EXPECT_EQ(skill->State, SkillState::None);
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(Lost(*column[size_t(i)]), i < 3 ? 100 * std::pow(0.8f, i) : 0, 0.01f);
}

// A wide wave touches the edge long before it is out of sight. From then on it is only a picture.
TEST_F(Skills, AtTheEdgeOnlyTheColliderEnds) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 8, .Value09 = 9};
  SkillController* skill = Cast("Aquaman_3", &row, &Put({4, -2}), {}, CharacterType::Aquaman);
  const Object& wave = *skill->Owner().All<SkillFunction_Move>().at(0)->Owner().Parent();
  const Object& flying = skill->Owner().All<SkillFunction_Move>()[0]->Owner();
  while (skill->State == SkillState::Play) world.Frame(1 / 60.);
  const Rect seen = stage->Camera->stageCamera->VisibleArea();
  ASSERT_TRUE(flying.IsShown());
  ASSERT_TRUE(seen.Contains(flying.WorldPosition()));
  MonsterController& ahead = Put(flying.WorldPosition() + flying.WorldMatrix().Vector({1, 0}).Normalized());
  Vec2 last = flying.WorldPosition();
  for (; wave.IsShown(); world.Frame(1 / 60.)) last = flying.WorldPosition();
  EXPECT_FALSE(seen.Contains(last));
  EXPECT_EQ(Lost(ahead), 0);
  EXPECT_EQ(Cast("Aquaman_3", &row, &ahead), skill);  // it has come back to its pool, and hits as ever
  world.Step(1.5);
  EXPECT_GT(Lost(ahead), 0);
}

// What ends with the last of several hits fades, and hurts nobody meanwhile; a single hit takes its shot along.
TEST_F(Skills, WavesFadeAndShotsEndWithTheirHit) {
  struct Case {
    const char* skill;
    float hits;
    bool fades;
  };
  for (const Case& c : {Case{"Archer_2", 2, true}, {"Archer_2", 1, false}, {"Archer_1", 0, false}}) {
    SCOPED_TRACE(fmt::format("{} {}", c.skill, c.hits));
    BeginEmpty();
    const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10, .Value09 = c.hits};
    for (int i = 0; i < 3; ++i) Put({0, float(i) * 1.3f - 1});
    const SkillController* skill = Cast(c.skill, &row, stage->Spawner->GetMonsters().back().Get());
    while (skill->State == SkillState::Play) world.Frame(1 / 60.);
    const double end = world.time.game;
    while (skill->Owner().IsShown()) world.Frame(1 / 60.);
    EXPECT_NEAR(world.time.game - end, c.fades ? 0.2 : 0, 0.04);
    int hurt = 0;
    for (const auto& monster : stage->Spawner->GetMonsters()) hurt += Lost(*monster) > 0;
    EXPECT_EQ(hurt, std::max(1.f, c.hits));
  }
}

// The dragon comes from below the edge, where he is put only after he is shown, and is another object from there on.
TEST_F(Skills, WhatRisesFromTheEdgeGrowsSteadily) {
  const SkillData* row = Table_Skill::Instance()->GetSkillData(CharacterType::DragonKnight, 3);
  const SkillController* skill = Cast("DragonKnight_3", row, &Put({0, 3}), {}, CharacterType::DragonKnight);
  std::vector<float> sizes;
  for (int i = 0; i < 240 && skill->State == SkillState::Play; ++i) {
    world.Frame(1 / 60.);
    for (const Sprite* part : skill->Owner().All<Sprite>())
      if (part->picture == "strike/dragon") sizes.push_back(part->Owner().WorldMatrix().Scale().x);
  }
  ASSERT_GT(sizes.size(), 60u);
  EXPECT_LT(sizes.front(), sizes.back() / 2);
  for (size_t i = 1; i < sizes.size(); ++i) EXPECT_NEAR(sizes[i], sizes[i - 1], 0.2f) << i;
}

// In slow motion several pictures come between two fixed steps: none stands still, none hops, and none lies flat first.
TEST_F(Skills, ShotsAreDrawnOnTheirWayBetweenTwoSteps) {
  for (const char* name : {"Archer_1", "GothLoli_2", "PlagueDoctor_1"}) {
    SCOPED_TRACE(name);
    BeginEmpty();
    world.time.scale = 0.25f;
    world.time.step = 0.02f / world.time.scale;
    const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 8, .Value09 = 1};
    const SkillController* skill = Cast(name, &row, &Put({-2, 4}));
    std::vector<SkillFunction_Move*> flying;
    for (int i = 0; flying.empty() && i < 120; ++i)
      world.Frame(1 / 60.), flying = skill->Owner().All<SkillFunction_Move>();
    const Object& shot = flying.at(0)->Owner();
    const auto drawn = [&] { return shot.WorldPosition() + shot.Get<Appearance>()->velocity * world.time.sinceStep; };
    for (int i = 0; i < 60; ++i) {
      const Vec2 before = drawn();
      const float turned = shot.Rotation();
      world.Frame(1 / 60.);
      EXPECT_NEAR((drawn() - before).Length(), 8 * 0.25f / 60, 0.012f) << i;
      EXPECT_LT(std::abs(std::remainder(shot.Rotation() - turned, 360.f)), 30) << i;
    }
  }
}

TEST_F(Skills, TheDragonSparesNobodyOnHisWay) {
  std::vector<MonsterController*> column;
  for (int i = 0; i < 40; ++i) column.push_back(&Put({0, float(i) * 0.15f - 1}));
  Cast("DragonKnight_3", Table_Skill::Instance()->GetSkillData(CharacterType::DragonKnight, 3), column.back());
  world.Step(4);
  for (const MonsterController* monster : column) EXPECT_GT(Lost(*monster), 0) << monster->Feet().y;
}

// So that one sees the heroes below it.
TEST_F(Skills, AShotLooksSmallOverTheBoardAndHitsAsEver) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10};
  const SkillController* skill = Cast("Archer_1", &row, &Put({0, 4}), {}, CharacterType::Archer, {0, -10});
  const Collider& shot = *skill->Owner().All<Collider>().at(0);
  const auto look = [&] { return shot.Owner().Find("Picture")->WorldMatrix().Vector({1, 0}).Length(); };
  const auto reach = [&] { return shot.Bounds().Size().x; };
  world.Step(0.1);
  const float small = look(), reachThere = reach();
  world.Step(0.8);
  EXPECT_LT(small, look() / 2);
  EXPECT_NEAR(reachThere, reach(), 1e-4f);
}

// Also where it begins in a frame without a fixed step, as a fast display has some.
TEST_F(Skills, TicksAreTheSameAtEachSpeedAndOnEachDisplay) {
  for (const auto& [speed, rate] : {std::pair(1.f, 60), {3.f, 60}, {1.f, 75}})
    for (int before = 0; before < 9; ++before) {
      BeginEmpty();
      world.time.scale = speed;
      MonsterController& monster = Put({0, 1});
      const auto play = [&](int frames) {
        for (int i = 0; i < frames; ++i) world.Frame(1.0 / rate);
      };
      play(before);
      const SkillData row{.Value01 = 100, .Value02 = 1, .Value08 = 12, .Value09 = 0.07f};
      Cast("Werewolf_3", &row, &monster);
      play(2 * rate);
      EXPECT_FLOAT_EQ(Lost(monster), 1200) << speed << " " << rate << " " << before;
    }
}

// The burst, who steps into the area, and all that the row promises: none falls due only when the area has gone.
TEST_F(Skills, AnAreaStaysForItsLastTick) {
  const SkillData& row = *Table_Skill::Instance()->GetSkillData(CharacterType::ArseneLupin, 2);
  for (const int rate : {30, 60, 144}) {
    BeginEmpty();
    MonsterController& monster = Put({0, 1});
    Cast("ArseneLupin_2", &row, &monster);
    for (int i = 0; i < 5 * rate; ++i) world.Frame(1.0 / rate);
    EXPECT_FLOAT_EQ(Lost(monster), row.Value01 * (2 + row.Value08)) << rate;
  }
}

// ---- copies ----

TEST_F(Skills, ACastStandsWhereItsTemplateSays) {
  MonsterController& monster = Put({1.5f, 2});
  CharacterController& hero = *InGameCharacterManager::Instance()->Generate(CharacterType::Knight, 1, {0, -6.5f});
  const Vec2 offset{0.5f, 0.7f}, middle = monster.GetCenter();
  const std::pair<const char*, Vec2> cases[] = {{"Caster", hero.Center() + Vec2{0.5f, 0}},
                                                {"Target", middle + offset},
                                                {"TargetHeight", Vec2{0, middle.y} + offset},
                                                {"MapCenter", {}},
                                                {"WallFront", {1.5f, -3.33f}}};
  const SkillData row{.Value02 = 1};
  const SkillDataInfo info{100, 50, &row, std::make_shared<Upgrades>(Upgrades{{Skill_Range, 1.2f}})};
  for (const auto& [place, expected] : cases) {
    SCOPED_TRACE(place);
    const std::string name = Make(R"("scale": 2, "SkillController": {"origin": ")" + std::string(place) +
                                  R"("}, "SkillFunction_CopyExecute": {})");
    for (int i = 0; i < 2; ++i) {  // the range never adds up
      SkillController* skill = InGameSkillManager::Instance()->Generate(name, {&hero, &monster, info, offset});
      EXPECT_NEAR((skill->Owner().WorldPosition() - expected).Length(), 0, 1e-3f);
      EXPECT_FLOAT_EQ(skill->Owner().Scale().x, 2.4f);
      skill->Return();
    }
  }
}

TEST_F(Skills, CopiesStandWhereTheirKindPutsThem) {
  struct Case {
    const char* spawner;
    SkillData row;
    std::vector<Vec2> places;  // from the hero's hand
  };
  const float third = std::sqrt(3.f) / 2;
  const Case cases[] = {
      {R"({})", {.Value02 = 1}, {{0, 1}}},
      {R"({})", {.Value02 = 3}, {{1, 0}, {-0.5f, third}, {-0.5f, -third}}},
      {R"({"angle": [0, 180], "connected": false})", {.Value02 = 2.5f}, {{1, 0}, {-1, 0}}},
      {R"({"angle": [60, 120], "connected": false, "generateToTarget": true})",
       {.Value02 = 3},
       {{0.5f, third}, {0, 1}, {-0.5f, third}}},
      {R"({"angle": [75, 105], "connected": false, "generateToTarget": true})",
       {.Value02 = 2},
       {{0.5f, third}, {0, 1}}},
      {R"({"kind": "AreaShoot"})", {}, {{0, 0}}},
      {R"({"kind": "ContinuosShoot"})", {.Value02 = 2}, {{0, 0}, {0, 0}}},
      {R"({"kind": "SequentialCopy"})", {}, {{0, 0}}},
      {R"({"kind": "AllAreaShoot", "areaRect": [1, 2, 1, 2]})", {.Value02 = 1}, {{0.8f, 7.7f}}},
      {R"({"kind": "SideShoot", "cameraHeightRatio": [0.5, 0.75]})",
       {.Value02 = 3},
       {{-5.6f, 3.7f}, {-5.6f, 8.5f}, {5.2f, 3.7f}}},
      {R"({"count": 2, "countIndex": 0, "burstCountIndex": 8, "intervalIndex": 4, "angle": [0, 180], "connected": false})",
       {.Value04 = 0.5f, .Value08 = 2},
       {{1, 0}, {-1, 0}, {1, 0}, {-1, 0}}}};
  MonsterController& above = Put({0.2f, 3});
  for (const Case& c : cases) {
    SCOPED_TRACE(c.spawner);
    const std::string name = Make(R"("SkillController": {}, "SkillFunction_CopyExecute": )" + std::string(c.spawner));
    SkillController* skill = Cast(name, &c.row, &above);
    world.Step(1);
    std::vector<Vec2> places;
    for (Object* copy : skill->Owner().Children())
      if (copy->IsActive()) places.push_back(copy->WorldPosition() - skill->Owner().WorldPosition());
    ASSERT_EQ(places.size(), c.places.size());
    for (size_t i = 0; i < places.size(); ++i) EXPECT_NEAR((places[i] - c.places[i]).Length(), 0, 0.01f) << i;
    skill->Return();
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}

TEST_F(Skills, ACastUsesItsCopiesAgainAndEndsWithTheLast) {
  const std::string name =
      Make(R"("SkillController": {}, "SkillFunction_CopyExecute": {"kind": "ContinuosShoot", "intervalIndex": 4})",
           R"("SkillFunction_Copy": {"start": "Wait", "rules": [{"on": "Time", "of": "Wait", "act": "Return"}]},
      "children": [{"name": "Wait", "SkillFunction_CopyReturn": {"returnTime": 0.3}}])");
  const SkillData five{.Value02 = 5, .Value04 = 0.1f}, three{.Value02 = 3, .Value04 = 0.1f};
  SkillController* skill = Cast(name, &five, nullptr);
  EXPECT_NE(Cast(name, &five, nullptr), skill);  // they don't share copies
  world.Step(0.6);
  EXPECT_EQ(skill->State, SkillState::Play);
  world.Step(0.2);
  EXPECT_EQ(skill->State, SkillState::None);
  EXPECT_EQ(skill->Owner().Children().size(), 6);
  while (Cast(name, &three, nullptr) != skill) {
  }
  EXPECT_EQ(skill->Owner().Children().size(), 4);
}

// From the last row of the board to somebody who has just come into reach, also with an awakening's second shot.
TEST_F(Skills, NothingFliesPastALoneMonster) {
  for (const SkillData& row : Table_Skill::Instance()->SkillData) {
    if (row.Value01 == 0) continue;  // a mere battle cry
    const std::string name = SkillName(row.CharacterType, row.Step);
    for (const float more : {0.f, 1.f}) {
      BeginEmpty();
      MonsterController& monster = Put({1, 3.7f});
      world.Step(0.05);
      Cast(name, &row, &monster, {{Skill_ProjectileCount, more}}, row.CharacterType, {3.5f, -9});
      world.Step(6);
      EXPECT_GT(Lost(monster), 0) << name << ", " << more << " more";
    }
  }
}

// Somebody who throws on his way does it from where he has got to.
TEST_F(Skills, LaterVolleysGoUpTheFieldToo) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 3, .Value04 = 0.5f, .Value08 = 3};
  MonsterController& above = Put({0, 3});
  Cast("Yukionna_3", &row, &above);
  world.Step(2.5);
  EXPECT_FLOAT_EQ(Lost(above), 300);  // by one ball of each volley
}

TEST_F(Skills, WhatIsThrownOnTheWayFliesByItself) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 3, .Value04 = 5, .Value08 = 1};
  const SkillController* skill = Cast("Yukionna_3", &row, &Put({0, 9}));
  world.Step(0.1);
  std::vector<std::pair<const Object*, Vec2>> balls;
  for (const Collider* shot : skill->Owner().All<Collider>())
    if (shot->Owner().Name() == "Ball") balls.push_back({&shot->Owner(), shot->Owner().WorldPosition()});
  ASSERT_EQ(balls.size(), 5);
  world.Step(0.3);
  for (size_t i = 0; i < 5; ++i) {
    const Vec2 flown = balls[i].first->WorldPosition() - balls[i].second;
    EXPECT_NEAR(flown.Length(), 9 * 0.3f, 0.01f);
    EXPECT_NEAR(AngleOf(flown), 36 + 27 * float(i), 0.1f);
  }
}

// The picture of who runs up the field looks to the right.
TEST_F(Skills, SheepRunForwardsOnBothSides) {
  const SkillController* skill =
      Cast("Shepherd_2", Table_Skill::Instance()->GetSkillData(CharacterType::Shepherd, 2), &Put({0, 9}));
  world.Step(0.3);
  int aside = 0;
  for (const Collider* shot : skill->Owner().All<Collider>()) {
    const Matrix& sheep = shot->Owner().WorldMatrix();
    const Vec2 way = sheep.Vector({1, 0}), face = sheep.Vector({0, -1});
    if (std::abs(way.x) < 0.1f) continue;
    ++aside;
    EXPECT_GT(face.x * way.x, 0);
  }
  EXPECT_EQ(aside, 2);
}

// Shots that hover leave for somebody of their own, wherever the cast was aimed.
TEST_F(Skills, EachShardPicksSomebody) {
  const SkillData row{.Value01 = 100, .Value02 = 4, .Value03 = 9, .Value04 = 0.1f, .Value09 = 1};
  for (const char* skill : {"IceMage_2", "ArseneLupin_3"}) {
    MonsterController& aside = Put({-4, 2});
    MonsterController& there = Put({4, 2});
    world.Step(0.05);
    there.HP->TakeDamage({}, 1e7f);
    Cast(skill, &row, &there);
    world.Step(2);
    EXPECT_FLOAT_EQ(Lost(aside), 400) << skill;
    aside.HP->TakeDamage({}, 1e7f);
    world.Step(2);
  }
}

TEST_F(Skills, AFlowerIsForWhoeverStepsOnIt) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value04 = 0.1f};
  MonsterController &first = Put({0, 1}, false, 0.5f), &behind = Put({0, 1.4f}, false, 0.5f);
  world.Step(0.05);
  SkillController* skill = Cast("Rose_Active", &row, &first);
  world.Step(5);
  EXPECT_EQ(skill->State, SkillState::None);
  EXPECT_FLOAT_EQ(Lost(first) + Lost(behind), 100);
}

// They only hop straight up the field.
TEST_F(Skills, EveryDollFindsWhoIsAlone) {
  const SkillData row{.Value01 = 100, .Value02 = 6, .Value03 = 3, .Value04 = 0.15f};
  for (const float speed : {0.f, 0.3f}) {
    BeginEmpty();
    MonsterController& alone = Put({0, 1}, false, speed);
    world.Step(0.05);
    Cast("GothLoli_3", &row, &alone);
    world.Step(6);
    EXPECT_FLOAT_EQ(Lost(alone), 600) << speed;
  }
}

TEST_F(Skills, WhatLiesInWaitIsAlsoForWhoStandsInACrowd) {
  const SkillData row{.Value01 = 100, .Value02 = 20, .Value04 = 0.05f};
  for (int cast = 0; cast < 5; ++cast) {
    BeginEmpty();
    MonsterController &striker = Put({1.5f, -2}, true, 1), &stands = Put({-1, 3.4f});
    stands.State->SetState(UnitState::Idle);
    for (int i = 0; i < 10; ++i) Put({float(i % 5 - 2) * 1.2f, float(i / 5) * 1.2f}, false, 0.1f);
    world.Step(4);
    ASSERT_TRUE(striker.Attack->ActiveAttack);
    Cast("Rose_Active", &row, &stands);
    world.Step(4);
    EXPECT_GT(Lost(striker), 0);
    EXPECT_GT(Lost(stands), 0);
  }
}

// Copies keep their numbers when a cast needs fewer than the one before.
TEST_F(Skills, ASmallerGardenHasAFlowerForWhoStandsToo) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value04 = 0.1f};
  MonsterController& stands = Put({0, 1});
  world.Step(0.05);
  for (const float more : {2.f, 0.f}) {
    stands.HP->CurHP = stands.HP->MaxHP;
    Cast("Rose_Active", &row, &stands, {{Skill_ProjectileCount, more}});
    world.Step(15);
    EXPECT_FLOAT_EQ(Lost(stands), 100) << more;
  }
}

TEST_F(Skills, AMineWaitsUntilSomebodyComesOrItsPlaceIsNeeded) {
  const SkillData& row = *Table_Skill::Instance()->GetSkillData(CharacterType::Jones, 3);
  const SkillController* skill = Cast("Jones_3", &row, nullptr);
  world.Step(60);
  const Object* mine = nullptr;
  for (const Collider* lying : skill->Owner().All<Collider>()) mine = &lying->Owner();
  ASSERT_TRUE(mine);
  MonsterController& late = Put(mine->WorldPosition());
  world.Step(1);
  EXPECT_GT(Lost(late), 0);
  for (int i = 0; i < skill->maxCasts; ++i) {
    EXPECT_EQ(skill->State, SkillState::Play);
    Cast("Jones_3", &row, nullptr);
  }
  EXPECT_EQ(skill->State, SkillState::None);
}

// Cooks never walk down to the counter.
TEST_F(Skills, WhatLiesInWaitInTheKitchenLiesWhereCooksWalk) {
  stage = &Begin({.stageType = StageType::Dungeon_Ingredient, .stageNo = 1});
  world.Step(0.1);
  const Rect floor = dynamic_cast<InGameStage_Dungeon&>(*stage).gridGraph->area;
  const SkillController* skill =
      Cast("Rose_Active", Table_Skill::Instance()->GetFinisher(CharacterType::Rose), nullptr, {}, CharacterType::Rose);
  world.Step(2);
  int lying = 0;
  for (const Object* copy : skill->Owner().Children()) {
    const Object* flower = copy->Find("Lie");
    if (!flower || !flower->IsShown()) continue;
    ++lying;
    EXPECT_TRUE(floor.Contains(flower->WorldPosition())) << flower->WorldPosition().y;
  }
  EXPECT_GT(lying, 0);
}

TEST_F(Skills, MeteorsFallOneByOneAndHurtTogether) {
  const SkillData row{.Value01 = 100, .Value02 = 5, .Value04 = 1};
  std::vector<MonsterController*> crowd;
  for (int i = 0; i < 25; ++i) crowd.push_back(&Put({float(i % 5 - 2) * 0.7f, float(i / 5) * 0.7f}));
  const auto lost = [&] {
    float sum = 0;
    for (const MonsterController* monster : crowd) sum += Lost(*monster);
    return sum;
  };
  world.Step(0.05);
  Cast("FireMage_3", &row, crowd[12], {}, CharacterType::FireMage);
  world.Step(0.4);
  const float atOnce = lost();
  EXPECT_GE(atOnce, 500);
  world.Step(6);
  EXPECT_FLOAT_EQ(lost(), atOnce);
}

TEST_F(Skills, TheBroadsideComesLongAfterItsMark) {
  const SkillData row{.Value01 = 100, .Value02 = 1};
  MonsterController& monster = Put({0, 1});
  world.Step(0.05);
  Cast("Pirate_3", &row, &monster);
  world.Step(1.3);
  EXPECT_EQ(Lost(monster), 0);
  world.Step(0.2);
  EXPECT_FLOAT_EQ(Lost(monster), 100);
}

TEST_F(Skills, SomeLeapsNeverTurnDown) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value08 = 3, .Value09 = 5};
  MonsterController &first = Put({0, 1}), &below = Put({1.4f, 0}), &above = Put({0, 4});
  world.Step(0.05);
  Cast("blocks/SkillFunction_Move_Electic", &row, &first);
  world.Step(3);
  EXPECT_FLOAT_EQ(Lost(first), 100);
  EXPECT_FLOAT_EQ(Lost(above), 100);
  EXPECT_FLOAT_EQ(Lost(below), 0);
}

// Monsters come again out of their pool.
TEST_F(Skills, ASyringeForTheFallenHurtsNobodyElse) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 2};
  MonsterController& fallen = Put({0, 1});
  SkillController* skill = Cast("PlagueDoctor_1", &row, &fallen);
  world.Step(0.1);
  fallen.HP->TakeDamage({}, 1e7f);
  world.Step(1.5);
  MonsterController& next = Put({3, 4});
  ASSERT_EQ(&next, &fallen);
  world.Step(4);
  EXPECT_EQ(skill->State, SkillState::None);
  EXPECT_FLOAT_EQ(Lost(next), 0);
}

TEST_F(Skills, LeapsGoOnToOthers) {
  const SkillData bolt{.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value08 = 2, .Value09 = 2.5f};
  MonsterController &first = Put({0, 0}), &second = Put({2, 0.5f}), &third = Put({4, 0.5f}), &far = Put({-3.5f, 0});
  second.Buff->RegistDebuff(DebuffType::Stun, {}, 1, 0, 1);
  Cast("Patriarch_2", &bolt, &first);
  world.Step(2);
  EXPECT_FLOAT_EQ(Lost(first) + Lost(second) + Lost(third), 300);
  EXPECT_FLOAT_EQ(Lost(second), 100);
  EXPECT_FLOAT_EQ(Lost(far), 0);

  // A ricochet needs somebody ahead.
  const SkillData bullet{.Value01 = 100, .Value02 = 1, .Value03 = 14, .Value09 = 60, .Value10 = 5};
  MonsterController& behind = Put({0.3f, 3});
  const float before = Lost(second);
  Cast("Cowgirl_1", &bullet, &first);
  world.Step(1);
  EXPECT_FLOAT_EQ(Lost(behind), 100);
  EXPECT_FLOAT_EQ(Lost(second), before);
}

TEST_F(Skills, BeamsHitWhereTheyHaveGotTo) {
  const SkillData row{.Value01 = 100, .Value02 = 1, .Value03 = 10, .Value09 = 0.1f, .Value10 = 1};
  MonsterController &near = Put({0.2f, -2}), &far = Put({0.2f, 3});
  Cast("Monk_2", &row, &far);
  world.Step(0.6);
  EXPECT_GT(Lost(near), 0);
  EXPECT_EQ(Lost(far), 0);
}

// What no hero can do yet.
TEST_F(Skills, BlocksForLaterHeroesWork) {
  MonsterController &first = Put({0, 0}), &second = Put({0, 3});
  const auto play = [&](const char* name, const SkillData& row) {
    first.HP->CurHP = second.HP->CurHP = 1e6f;
    SkillController* skill = Cast("blocks/" + std::string(name), &row, &second);
    world.Step(4);
    EXPECT_EQ(skill->State, SkillState::None) << name;
  };
  play("SkillFunction_Copy_Boomerang", {.Value01 = 100, .Value02 = 1, .Value03 = 8});
  EXPECT_GE(Lost(second), 100);
  play("SkillFunction_Parabola_Boom", {.Value01 = 100, .Value02 = 1, .Value03 = 7});
  EXPECT_FLOAT_EQ(Lost(first), 0);  // it flies over him
  EXPECT_FLOAT_EQ(Lost(second), 100);
  play("SkillFunction_Parabola_Boom_BouncyBall", {.Value01 = 100, .Value02 = 1, .Value03 = 5});
  EXPECT_GE(Lost(second), 100);  // one bounce ends at the aim
  play("SkillFunction_Copy_Hit_SetDirection_LookRotate_Boom",
       {.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value09 = 2});
  EXPECT_FLOAT_EQ(Lost(first), 100);
  EXPECT_FLOAT_EQ(Lost(second), 100);

  stage->Board->GenerateCharacter(CharacterType::Archer, 1);
  const CharacterBuffController& buff = *stage->Board->GetCharacterController(CharacterType::Archer)->Buff;
  const SkillData cry{.Value02 = 3, .Value05 = 1, .Value07 = 50};
  Cast("blocks/SkillFunction_Copy_Buff", &cry, &first, {{Skill_Buff, 10}});
  EXPECT_FLOAT_EQ(buff.AttackPowerRatio(), 1.6f);
  world.Step(1.1);
  EXPECT_FLOAT_EQ(buff.AttackPowerRatio(), 1);
}

// ---- what goes wrong ----

TEST_F(Skills, WhatIsOddEndsItsCastAndIsToldOnce) {
  const std::string shot = R"("SkillController": {}, "SkillFunction_CopyExecute": )";
  struct Case {
    std::string skill;
    const SkillData* row;
    const char* report;
  };
  const SkillData empty{}, one{.Value02 = 1}, two{.Value02 = 2};
  const Case cases[] = {{"Nobody_1", &one, "Nobody_1"},
                        {"Archer_1", nullptr, "has no row"},
                        {"Archer_2", &empty, "launches nothing"},
                        {"Gunslinger_2", &two, "no time between its copies"},
                        {"Monk_2", &one, "its speed is 0"},
                        {"Thief_3", &one, "no time between two hits"},
                        {Make(R"("SkillController": {})"), &one, "nothing that launches"},
                        {Make(R"("SkillController": {"longest": 0.5}, "SkillFunction_CopyExecute": {})"), &one,
                         "doesn't come to an end"}};
  MonsterController& monster = Put({0, 1});
  for (const Case& c : cases) {
    SCOPED_TRACE(c.skill);
    reports.clear();
    for (int i = 0; i < 3; ++i) {
      SkillController* skill = Cast(c.skill, c.row, &monster);
      world.Step(0.6);
      if (skill) {
        EXPECT_EQ(skill->State, SkillState::None);
      }
    }
    EXPECT_THAT(reports, testing::ElementsAre(testing::HasSubstr(c.report)));
  }
}

TEST_F(Skills, ATargetMayBeMissingOrFallMeanwhile) {
  for (const SkillData& row : Table_Skill::Instance()->SkillData) {
    const std::string name = Name(row.CharacterType) + (row.Step == 4 ? "_Active" : "_" + std::to_string(row.Step));
    SCOPED_TRACE(name);
    MonsterController& monster = Put({0.5f, 1});
    world.Step(0.05);
    std::vector<SkillController*> casts{Cast(name, &row, &monster)};
    monster.HP->TakeDamage({}, 1e7f);
    casts.push_back(Cast(name, &row, nullptr));
    world.Step(16);
    for (SkillController* skill : casts) {
      if (skill->maxCasts > 0) skill->Return();
      EXPECT_EQ(skill->State, SkillState::None);
    }
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}
}  // namespace
