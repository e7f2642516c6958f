// What makes the player stronger, each against its number where it takes effect: one that is forgotten there looks as
// good as ever on its page. What only the wall has stands in wall_test.cpp.
#include "battle/actors/pickups.h"
#include "battle/board/offers.h"
#include "battle/own_waves.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/rules/dungeon_gains.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/character.h"
#include "tables/talent.h"

namespace {
using enum UpgradeAbilityType;
using CharacterType::Archer, CharacterType::Chef;

// Each level of whatever can be raised gives 100 percent here, and so doubles something.
struct Bonuses : OwnWaves {
  GameConfigManager& config = *GameConfigManager::Instance();

  Bonuses() {
    Table_Character& heroes = *Table_Character::Instance();
    for (CharacterData& row : heroes.CharacterData) row.Support = row.CharacterType == Chef ? 100 : 0;
    for (CharacterUpgradeDamageData& row : heroes.CharacterUpgradeDamageData) row.DamageUp = 100;
    for (CharacterInfusionData& row : heroes.CharacterInfusionData) row.DamageUp = 100;
    for (TableTalentData& row : Table_Talent::Instance()->TalentData) row.DamageValue = 100;
    Table_Talent::Instance()->Initialize();
    for (PassiveSkillData& row : Table_Skill::Instance()->PassiveSkillData) row.Lv01 = 100;
    config.Effect_InGameItem_Berserk_Damage = config.Effect_InGameItem_Berserk_AttackSpeed = 100;
    config.DefaultCriticalChance = 0;
    config.DefaultCriticalDamage = 200;
    BeginEmpty();  // from now on nobody comes by himself
  }

  // For an archer who has nothing of all that, unless a case says so.
  InGameStage& Enter(int level = 1, int talents = 0, std::vector<CharacterType> others = {}) {
    UserDataManager::UserHeroData.HeroCardInfusionDictionary.clear();
    return Begin({.stageNo = 3},
                 {.deck = {Archer}, .level = level, .talents = talents, .bot = BotSkill::None, .others = others});
  }
  static void TakeOff() {
    UserDataManager::UserRelicData.UserRelicInfoDictionary.clear();
    RelicManager::RefreshRelicAbility();
  }

  struct Strikes {
    float damage = 0;  // of the first one
    double pause = 0;  // until the next
  };
  // Of one skill of his; the others hurt nobody.
  Strikes Fight(int step, bool isBoss = false) {
    for (SkillData& row : Table_Skill::Instance()->SkillData)
      if (row.CharacterType == Archer) row.Value01 = row.Step == step ? 100 : 0, row.Value02 = 1, row.CoolTime = 3;
    MonsterController& target = SpawnMonster({0, 3});
    target.IsBoss = isBoss;
    target.Status->Data.MoveSpeed = target.Status->Data.Defense = 0;
    target.HP->Initialize(10000);
    InGameStage::Instance()->Board->GenerateCharacter(Archer, step);
    const auto strike = [&] {
      const float before = target.HP->CurHP;
      for (int i = 0; i < 600 && target.HP->CurHP == before; ++i) world.Frame(1 / 60.);
      return before - target.HP->CurHP;
    };
    const float damage = strike();
    const double first = world.time.game;
    strike();
    return {damage, world.time.game - first};
  }
};

TEST_F(Bonuses, MakeHeroesStrikeHarderAndMoreOften) {
  struct Gift {
    std::string name;
    std::function<void()> give;
  };
  const auto relic = [&](UpgradeAbilityType ability, const char* target = "", const char* step = "") {
    return Gift{Name(ability), [=, this] { Wear(ability, 100, target, step); }};
  };
  const auto relicIn = [&](StageType type, UpgradeAbilityType ability) {
    return Gift{Name(ability),
                [=, this] { InGameStage::Instance()->Setup.stageType = type, Wear(ability, 100, "Grass"); }};
  };
  const auto skill = [](PassiveSkillType type) {
    return Gift{Name(type), [=] { InGameStage::Instance()->Skill->SetPassiveSkillLevel(type, 1); }};
  };
  struct Case {
    Gift gift;
    float damage = 2, speed = 1;  // times as much
    float criticalChance = 0;
    int step = 1;
    bool isBoss = false;
  };
  const Case cases[] = {{{"a level", [&] { Enter(2); }}},
                        {{"an infusion", [] { UserDataManager::UserHeroData.HeroCardInfusionDictionary[Archer] = 1; }}},
                        {{"a talent", [&] { Enter(1, 1); }}},
                        {{"a hero at home", [&] { Enter(1, 0, {Chef}); }}},
                        {{"hot sauce", [] { InGameStage::Instance()->Time->BerserkTime = 60; }}, 2, 2},
                        {relic(IG_All_Dmg)},
                        {relic(IG_Type_Dmg, "Grass")},
                        {relic(IG_Type_Dmg, "Fire"), 1},
                        {relic(IG_Star_Dmg, "1")},
                        {relicIn(StageType::Dungeon_Rift, IG_Type_Dmg_Dungeon_Rift)},
                        {relicIn(StageType::Dungeon_InfinityTower, IG_Type_Dmg_Dungeon_InfinityTower)},
                        {relic(IG_All_AS), 1, 2},
                        {relic(IG_Type_AS, "Grass"), 1, 2},
                        {relic(IG_All_CDmgRatio)},
                        {relic(IG_Type_CDmgRatio, "Grass")},
                        {relic(IG_All_CDmg), 3, 1, 100},
                        {relic(IG_Type_CDmg, "Grass"), 3, 1, 100},
                        {relic(Skill_Damage, "Archer", "1")},
                        {relic(Skill_Upgrade_Damage, "Archer", "1")},
                        {{"Skill_CoolTime", [&] { Wear(Skill_CoolTime, 1.5f, "Archer", "2"); }}, 1, 2, 0, 2},
                        {skill(PassiveSkillType::Passive_DamageIncrease)},
                        {skill(PassiveSkillType::Passive_Assembly)},
                        {skill(PassiveSkillType::Passive_CriticalRatioUp)},
                        {skill(PassiveSkillType::Passive_CriticalDamageUp), 3, 1, 100},
                        {skill(PassiveSkillType::Passive_BossBonusDamageUp), 2, 1, 0, 1, true}};
  std::map<int, Strikes> usual;
  for (const int step : {1, 2}) Enter(), usual[step] = Fight(step);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.gift.name);
    TakeOff();
    Enter();
    config.DefaultCriticalChance = c.criticalChance;
    c.gift.give();
    const Strikes now = Fight(c.step, c.isBoss);
    EXPECT_NEAR(now.damage / usual[c.step].damage, c.damage, 0.01);
    EXPECT_NEAR(usual[c.step].pause / now.pause, c.speed, 0.1);
  }
}

TEST_F(Bonuses, BringMoreOfWhatIsWon) {
  const auto lying = [&] {
    double sum = 0;
    for (const ExprienceObject* orb : world.Root().All<ExprienceObject>()) sum += orb->Exp;
    return sum;
  };
  const auto gold = [](StageType type) {
    return [=] {
      InGameStage& stage = *InGameStage::Instance();
      stage.Setup.stageType = type;
      return LevelUpOffers::GoldBase(stage).ToDouble();
    };
  };
  struct Case {
    UpgradeAbilityType relic;
    std::function<double()> won;
    double times = 2, bonus = 0;
  };
  const Case cases[] = {
      {IG_Exp_Start, lying, 1, 100},
      {IG_Exp_Extra,
       [&] {
         const double before = lying();
         SpawnMonster({0, 3}).HP->TakeDamage({}, 1e9f);
         return lying() - before;
       }},
      {IG_Exp_Reroll, [] { return InGameStage::Instance()->Skill->RetryCount(); }, 1, 100},
      {IG_Gold_Extra_Normal, gold(StageType::Normal)},
      {IG_Gold_Extra_Dungeon_Rift, gold(StageType::Dungeon_Rift)},
      {IG_Gold_Extra_Dungeon_InfinityTower, gold(StageType::Dungeon_InfinityTower)},
      {IG_Gold_Extra_Dungeon_Gold,
       [] {
         return DungeonRewards::Of(StageType::Dungeon_Gold, 1, CurrencyType::None)[CurrencyType::Gold].ToDouble();
       }},
      {IG_Monster_Ingd, [] {
         double sum = 0;
         for (const auto& [type, amounts] : StageRewards::RollSweep(1, 3))
           if (Function::IsIngredient(type)) sum += amounts.front().ToDouble();
         return sum;
       }}};
  for (const Case& c : cases) {
    SCOPED_TRACE(Name(c.relic));
    TakeOff();
    Enter();
    const double usual = c.won();
    Wear(c.relic, 100);
    Enter();
    const double now = c.won();
    EXPECT_GT(now, usual);
    EXPECT_NEAR(now, usual * c.times + c.bonus, 0.5);
  }
  InGameExpController& exp = *InGameStage::Instance()->Exp;
  InGameStage::Instance()->Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_ExpGainUp, 1);
  const float before = exp.CurrentExp;
  exp.MaxExp = 1e6f;
  exp.ArriveExp(*InGameExpManager::Instance()->Generate(Vec2(), 7.f));
  EXPECT_FLOAT_EQ(exp.CurrentExp - before, 14) << "Passive_ExpGainUp";
}
}  // namespace
