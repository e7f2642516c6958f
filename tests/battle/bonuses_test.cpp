// Tests each bonus by its effect in the battle, because a bonus without an effect looks correct on its page. The
// bonuses of the wall are tested in wall_test.cpp.
#include "battle/actors/drop_objects.h"
#include "battle/board/level_up_offers.h"
#include "battle/custom_waves_fixture.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "playerdata/rules/stage_rewards.h"
#include "tables/character.h"
#include "tables/talent.h"

namespace {
using enum UpgradeAbilityType;
using CharacterType::Archer, CharacterType::Chef;

// In these tables, each level of each upgrade gives 100 percent, and so doubles a value.
struct Bonuses : CustomWavesTest {
  GameConfigManager& config = *GameConfigManager::Instance();

  Bonuses() {
    Table_Character& heroes = *Table_Character::Instance();
    // Only the chef supports others, so that a deck with him at home doubles the damage and no
    // other hero distorts a measurement.
    for (CharacterData& row : heroes.CharacterData) row.Support = row.CharacterType == Chef ? 100 : 0;
    for (CharacterUpgradeDamageData& row : heroes.CharacterUpgradeDamageData) row.DamageUp = 100;
    for (CharacterInfusionData& row : heroes.CharacterInfusionData) row.DamageUp = 100;
    for (TableTalentData& row : Table_Talent::Instance()->TalentData) row.DamageValue = 100;
    Table_Talent::Instance()->Initialize();
    for (PassiveSkillData& row : Table_Skill::Instance()->PassiveSkillData) row.Lv01 = 100;
    config.Effect_InGameItem_Berserk_Damage = config.Effect_InGameItem_Berserk_AttackSpeed = 100;
    // No hit is critical unless a case asks for it, and a critical hit does double damage. Both
    // values make the expected factors whole numbers.
    config.DefaultCriticalChance = 0;
    config.DefaultCriticalDamage = 200;
    StartWithoutWaves();  // replaces the waves, so that only the tests' monsters spawn
  }

  // Starts a battle with an archer who has no bonuses but those in the parameters.
  InGameStage& StartWithArcher(int level = 1, int talents = 0, std::vector<CharacterType> otherHeroes = {}) {
    // The player data outlives a battle, so an infusion from an earlier case would still count.
    // Level and talents need no reset, as they come from the parameters.
    UserDataManager::UserHeroData.HeroCardInfusionDictionary.clear();
    return StartBattle({.stageNo = 3}, {.deck = {Archer},
                                        .level = level,
                                        .talentLevel = talents,
                                        .bot = BotSkill::None,
                                        .supportingHeroes = otherHeroes});
  }
  static void RemoveRelics() {
    UserDataManager::UserRelicData.UserRelicInfoDictionary.clear();
    // Clearing the owned relics isn't enough by itself; the manager has to work out the abilities
    // again from what is left.
    RelicManager::RefreshRelicAbility();
  }

  struct HitResult {
    float damage = 0;     // of the first hit
    double interval = 0;  // seconds until the next hit
  };
  // Measures the skill of this step; the hero's other skills do no damage.
  HitResult MeasureHits(int step, bool isBoss = false) {
    // All skills of the archer get a cooldown of 3 seconds, but only the measured one gets damage.
    // The rows are written anew in each call, so the step of an earlier case leaves nothing
    // behind.
    for (SkillData& row : Table_Skill::Instance()->SkillData)
      if (row.CharacterType == Archer) row.Value01 = row.Step == step ? 100 : 0, row.Value02 = 1, row.CoolTime = 3;
    MonsterController& target = SpawnMonster({0, 3});
    target.IsBoss = isBoss;
    // A target that walks would change the time between hits, and defense would change the ratio
    // between two damages.
    target.Status->Data.MoveSpeed = target.Status->Data.Defense = 0;
    // Enough health to survive both hits even with a tripled damage; a dead target would give no
    // second hit.
    target.HP->Initialize(10000);
    InGameStage::Instance()->Board->GenerateCharacter(Archer, step);
    // Plays until the health changes, for at most 600 frames of 1/60 second. If nothing hits in
    // that time it returns 0, and the comparison of the damage fails.
    const auto waitForHit = [&] {
      const float startHP = target.HP->CurHP;
      for (int i = 0; i < 600 && target.HP->CurHP == startHP; ++i) world.PlayFrame(1 / 60.);
      return startHP - target.HP->CurHP;
    };
    const float damage = waitForHit();
    const double firstHitTime = world.time.game;
    // Only the moment of the second hit matters; its damage is dropped.
    waitForHit();
    return {damage, world.time.game - firstHitTime};
  }
};

TEST_F(Bonuses, IncreaseTheDamageOrTheSpeedOfHeroes) {
  struct Bonus {
    std::string name;
    std::function<void()> apply;
  };
  // The inner lambda runs long after this call has returned, so it copies the parameters instead
  // of referring to them.
  const auto relic = [&](UpgradeAbilityType ability, const char* target = "", const char* step = "") {
    return Bonus{Name(ability), [=, this] { EquipRelic(ability, 100, target, step); }};
  };
  // These abilities count only in their own kind of dungeon, so the type of the running battle is
  // changed before the relic is equipped.
  const auto relicIn = [&](StageType type, UpgradeAbilityType ability) {
    return Bonus{Name(ability),
                 [=, this] { InGameStage::Instance()->Setup.stageType = type, EquipRelic(ability, 100, "Grass"); }};
  };
  const auto skill = [](PassiveSkillType type) {
    return Bonus{Name(type), [=] { InGameStage::Instance()->Skill->SetPassiveSkillLevel(type, 1); }};
  };
  struct Case {
    Bonus bonus;
    float damage = 2, speed = 1;  // expected factors
    // In percent. With a chance of 0, a bonus of 100 to the chance makes each hit critical and
    // gives factor 2. With a chance of 100, a bonus of 100 to the critical damage raises it from
    // 200 to 300 percent, which is 3 times a normal hit.
    float criticalChance = 0;
    int step = 1;
    bool isBoss = false;
  };
  // Level, talents and heroes at home are set when a battle starts, so those cases start another
  // one; the rest change the running battle. The relic for "Fire" expects factor 1, as the archer
  // is of another element. The cooldown relic has to bring 3 seconds down to 1.5, hence speed 2.
  const Case cases[] = {{{"a level", [&] { StartWithArcher(2); }}},
                        {{"an infusion", [] { UserDataManager::UserHeroData.HeroCardInfusionDictionary[Archer] = 1; }}},
                        {{"a talent", [&] { StartWithArcher(1, 1); }}},
                        {{"a hero at home", [&] { StartWithArcher(1, 0, {Chef}); }}},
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
                        {{"Skill_CoolTime", [&] { EquipRelic(Skill_CoolTime, 1.5f, "Archer", "2"); }}, 1, 2, 0, 2},
                        {skill(PassiveSkillType::Passive_DamageIncrease)},
                        {skill(PassiveSkillType::Passive_Assembly)},
                        {skill(PassiveSkillType::Passive_CriticalRatioUp)},
                        {skill(PassiveSkillType::Passive_CriticalDamageUp), 3, 1, 100},
                        {skill(PassiveSkillType::Passive_BossBonusDamageUp), 2, 1, 0, 1, true}};
  std::map<int, HitResult> normalHits;
  // The values to compare with, one for each step that occurs in the cases, measured before any
  // relic is equipped and without critical hits.
  for (const int step : {1, 2}) StartWithArcher(), normalHits[step] = MeasureHits(step);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.bonus.name);
    RemoveRelics();
    StartWithArcher();
    // Set for each case, because the config outlives the battle and a chance of 100 would carry
    // over to the next case.
    config.DefaultCriticalChance = c.criticalChance;
    c.bonus.apply();
    const HitResult hits = MeasureHits(c.step, c.isBoss);
    EXPECT_NEAR(hits.damage / normalHits[c.step].damage, c.damage, 0.01);
    // The quotient is the other way round than for the damage, since a shorter interval means a
    // higher speed: 3 / 1.5 = 2. The tolerance is wider because hits fall on whole frames.
    EXPECT_NEAR(normalHits[c.step].interval / hits.interval, c.speed, 0.1);
  }
}

TEST_F(Bonuses, IncreaseTheRewards) {
  // Adds up the orbs that lie on the field, which is experience that nobody has collected yet.
  const auto getExpOnField = [&] {
    double sum = 0;
    for (const ExprienceObject* orb : world.Root().GetAllInTree<ExprienceObject>()) sum += orb->Exp;
    return sum;
  };
  const auto getBaseGold = [](StageType type) {
    return [=] {
      InGameStage& stage = *InGameStage::Instance();
      stage.Setup.stageType = type;
      return LevelUpOffers::GetAverageGold(stage).ToDouble();
    };
  };
  struct Case {
    UpgradeAbilityType relic;
    std::function<double()> getReward;
    // The reward must be the normal one times `factor` plus `bonus`. Relics that give a fixed
    // amount, such as the experience at the start, use factor 1 and bonus 100.
    double factor = 2, bonus = 0;
  };
  const Case cases[] = {{IG_Exp_Start, getExpOnField, 1, 100},
                        {IG_Exp_Extra,
                         [&] {
                           // Orbs that were there before the kill are subtracted, so only those of
                           // this monster are compared.
                           const double startExp = getExpOnField();
                           SpawnMonster({0, 3}).HP->TakeDamage({}, 1e9f);
                           return getExpOnField() - startExp;
                         }},
                        {IG_Exp_Reroll, [] { return InGameStage::Instance()->Skill->RetryCount(); }, 1, 100},
                        {IG_Gold_Extra_Normal, getBaseGold(StageType::Normal)},
                        {IG_Gold_Extra_Dungeon_Rift, getBaseGold(StageType::Dungeon_Rift)},
                        {IG_Gold_Extra_Dungeon_InfinityTower, getBaseGold(StageType::Dungeon_InfinityTower)},
                        {IG_Gold_Extra_Dungeon_Gold,
                         [] {
                           return DungeonRewards::GetRewards(StageType::Dungeon_Gold, 1,
                                                             CurrencyType::None)[CurrencyType::Gold]
                               .ToDouble();
                         }},
                        {IG_Monster_Ingd, [] {
                           double sum = 0;
                           for (const auto& [type, amounts] : StageRewards::RollSweepRewards(1, 3))
                             if (Function::IsIngredient(type)) sum += amounts.front().ToDouble();
                           return sum;
                         }}};
  for (const Case& c : cases) {
    SCOPED_TRACE(Name(c.relic));
    RemoveRelics();
    StartWithArcher();
    const double normalReward = c.getReward();
    EquipRelic(c.relic, 100);
    // A new battle, because some rewards are given only when a battle starts. It also removes what
    // the first measurement changed.
    StartWithArcher();
    const double reward = c.getReward();
    // Needed beside the next check: if the normal reward were 0, twice that would be 0 too, and a
    // reward that is never given would pass.
    EXPECT_GT(reward, normalReward);
    EXPECT_NEAR(reward, normalReward * c.factor + c.bonus, 0.5);
  }
  InGameExpController& exp = *InGameStage::Instance()->Exp;
  InGameStage::Instance()->Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_ExpGainUp, 1);
  const float startExp = exp.CurrentExp;
  // Far above what is added, so that no level-up uses up the experience before it is compared. The
  // orb of 7 must count as 14.
  exp.MaxExp = 1e6f;
  exp.ArriveExp(*InGameExpManager::Instance()->Generate(Vec2(), 7.f));
  EXPECT_FLOAT_EQ(exp.CurrentExp - startExp, 14) << "Passive_ExpGainUp";
}
}  // namespace
