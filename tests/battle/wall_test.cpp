// Tests the wall: damage, healing, and the spare wall after its destruction.
#include "battle/custom_waves_fixture.h"
#include "engine/view/visual.h"
#include "tables/game_config_manager.h"
#include "tables/talent.h"

namespace {
using testing::ElementsAre;

// HP() looks the wall up again at each call, because a test may start several battles and a kept
// reference would belong to the previous one.
struct Wall : CustomWavesTest {
  static constexpr DamageSource hit{.damageType = DamageType::None};
  static HPController_Wall& HP() { return InGameStage::Instance()->Wall->HP(); }
};

TEST_F(Wall, IsStrongerWithTalentsAndRelics) {
  EquipRelic(UpgradeAbilityType::IG_Wall_HP, 10);
  EquipRelic(UpgradeAbilityType::IG_Wall_Shield, 20);
  StartWithoutWaves();
  const float maxHP = HP().MaxHP, shield = HP().ShieldHP;
  EXPECT_FLOAT_EQ(maxHP, 110);
  // The shield is 20 percent of the raised maximum of 110, not of 100.
  EXPECT_FLOAT_EQ(shield, 22);
  HP().TakeDamage(hit, 20);
  EXPECT_FLOAT_EQ(HP().ShieldHP, 2);
  EXPECT_EQ(HP().CurHP, maxHP);
  // The shield has 2 points left and absorbs them, so 8 of the 10 reach the wall.
  HP().TakeDamage(hit, 10);
  EXPECT_EQ(HP().ShieldHP, 0);
  EXPECT_FLOAT_EQ(HP().CurHP, maxHP - 8);
  HP().AddHP(1000);
  EXPECT_EQ(HP().CurHP, maxHP);
  // The earlier relics stay equipped, so the new battle has a full shield of 22 again, and a hit
  // that misses must not touch it.
  EquipRelic(UpgradeAbilityType::IG_Wall_Miss, 100);
  StartWithoutWaves();
  HP().TakeDamage(hit, 50);
  EXPECT_FLOAT_EQ(HP().ShieldHP, 22);
  StartBattle({}, {.talentLevel = 10, .bot = BotSkill::None});
  EXPECT_FLOAT_EQ(HP().MaxHP, 10 + float(Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::HP, 10)));
}

TEST_F(Wall, RegeneratesWhileTheBattleRuns) {
  EquipRelic(UpgradeAbilityType::IG_Wall_Regeneration, 2);
  InGameStage& stage = StartWithoutWaves();
  HP().TakeDamage(hit, 50);
  // Two points per second for 5 seconds lead from 50 to 60. After the pause, 60 seconds would give
  // 120 more, but the health stops at its maximum of 100.
  world.PlayFor(5);
  EXPECT_NEAR(HP().CurHP, 60, 0.1);
  stage.SetGamePause();
  world.PlayFor(5);
  EXPECT_NEAR(HP().CurHP, 60, 0.1);
  stage.SetGameContinue();
  world.PlayFor(60);
  EXPECT_EQ(HP().CurHP, 100);
  // Passive skills heal the wall at once, or add to the regeneration of relics.
  HP().CurHP = 10;
  const auto addSkill = [&](PassiveSkillType skill) {
    stage.Skill->SetPassiveSkillLevel(skill, 1);
    return stage.Skill->GetPassiveSkillValue(skill);
  };
  const float healedHP = 10 + addSkill(PassiveSkillType::Passive_HPRecovery);
  EXPECT_FLOAT_EQ(HP().CurHP, healedHP);
  const float skillRegeneration = addSkill(PassiveSkillType::Passive_HPRegenerationUp);
  world.PlayFor(10);
  EXPECT_NEAR(HP().CurHP, healedHP + 10 * (2 + skillRegeneration), 0.1);
}

TEST_F(Wall, IsAttackedUntilTheMonsterIsStopped) {
  StartWithoutWaves();
  MonsterController& monster = SpawnMonster({0, -2.8f});
  const float damage = monster.Data().Damage;
  world.PlayFor(1.5);
  EXPECT_EQ(monster.State->State, UnitState::Attack);
  const float attackHeight = monster.GetFeetPosition().y, startHP = HP().CurHP;
  // Four attacks take 4 delays and 4 times 0.5 seconds; the other 0.4 seconds are a margin. The
  // tolerance of one hit allows for the moment at which the measurement starts.
  world.PlayFor(monster.Data().AttackDelay * 4 + 2.4);  // an attack takes half a second
  EXPECT_NEAR((startHP - HP().CurHP) / damage, 4, 1);
  EXPECT_EQ(monster.GetFeetPosition().y, attackHeight);
  // The stun lasts 9 seconds. The check after 8.5 is still inside it, and the 3 seconds that
  // follow reach 2.5 past its end.
  monster.Buff->RegistDebuff(DebuffType::Stun, {}, 1, 0, 9);
  const float stoppedHP = HP().CurHP;
  world.PlayFor(8.5);
  EXPECT_EQ(HP().CurHP, stoppedHP);
  world.PlayFor(3);
  EXPECT_LT(HP().CurHP, stoppedHP);  // the monster attacks again from the same position
  EXPECT_EQ(monster.GetFeetPosition().y, attackHeight);
  monster.Buff->RegistDebuff(DebuffType::Miss, {}, 1, 100, 60);
  // An attack that has already begun may still hit, so the health is noted half a second later.
  world.PlayFor(0.5);
  const float missedHP = HP().CurHP;
  world.PlayFor(20);
  EXPECT_EQ(HP().CurHP, missedHP);
}

TEST_F(Wall, SpareWallPushesTheMonstersBack) {
  InGameStage& stage = StartWithoutWaves();
  // The listener runs inside TakeDamage, so the battle is back at Play without a frame. It expects
  // the spare wall to be accepted, so a second offer would fail the test.
  const Subscription reviveSubscription = stage.Events.reviveOffered.Listen([&] {
    EXPECT_FALSE(stage.Skill->UseItem(CurrencyType::InGameItem_Heal));  // a destroyed wall can't be healed
    EXPECT_TRUE(stage.Skill->UseItem(CurrencyType::InGameItem_Revive));
    EXPECT_FALSE(stage.Skill->UseItem(CurrencyType::InGameItem_Revive));  // the first response is used
    stage.Wall->DeclineRevive();
  });
  for (const CurrencyType item : {CurrencyType::InGameItem_Heal, CurrencyType::InGameItem_Revive})
    UserDataManager::UserResourceData.AddCurrency(item, 3);
  stage.Skill->RemainReviveCount = 1;
  std::vector<MonsterController*> crowd;
  for (int i = 0; i < 6; ++i) crowd.push_back(&SpawnMonster({-3 + float(i), -2.9f}));
  world.PlayFor(2);
  crowd[0]->Buff->RegistDebuff(DebuffType::Freeze, {}, 1, 0, 2);  // a frozen monster is pushed back, too
  HP().TakeDamage(hit, 1000);
  EXPECT_EQ(stage.State, InGameState::Play);
  const float revivedHP = HP().MaxHP * GameConfigManager::Instance()->Effect_InGameItem_Revive / 100;
  EXPECT_FLOAT_EQ(HP().CurHP, revivedHP);
  // The crowd has to be thrown back above -1.5 before it can hit the new wall; later it must
  // return, attack again and still not pass through the wall.
  world.PlayFor(0.5);
  for (const MonsterController* monster : crowd) EXPECT_GT(monster->GetFeetPosition().y, -1.5f);
  EXPECT_FLOAT_EQ(HP().CurHP, revivedHP);
  world.PlayFor(9);
  for (const MonsterController* monster : crowd) {
    EXPECT_TRUE(monster->Attack->ActiveAttack);
    EXPECT_GT(monster->GetFeetPosition().y, -3.6f);
  }
  EXPECT_LT(HP().CurHP, revivedHP);
  HP().TakeDamage(hit, 1000);  // no spare wall is left
  EXPECT_TRUE(stage.IsOver);
  // The fallen wall gets 30 points so that a late attack would be visible as a loss.
  HP().AddHP(30);
  world.PlayFor(5);
  EXPECT_FLOAT_EQ(HP().CurHP, 30);  // monsters don't attack after the end
}

TEST_F(Wall, ShowsItsDamage) {
  InGameStage& stage = StartWithoutWaves();
  // The health is reached by a hit of 1, so that the wall updates its look. The names of all
  // visible parts are joined, so two at once, such as "WholeHurt", fail as well.
  const auto getVisibleVisual = [&](float health) {
    HP().CurHP = health + 1;
    HP().TakeDamage(hit, 1);
    std::string visibleNames;
    for (const char* name : {"Whole", "Hurt", "Broken"})
      if (stage.Owner().Find(std::string("Rampart/") + name)->IsActive()) visibleNames += name;
    return visibleNames;
  };
  EXPECT_EQ(getVisibleVisual(66), "Whole");
  EXPECT_EQ(getVisibleVisual(65), "Hurt");
  EXPECT_EQ(getVisibleVisual(32), "Broken");
  const Visual& brokenWall = *stage.Owner().Find<Visual>("Rampart/Broken");
  EXPECT_GT(brokenWall.flash, 0);
  HP().AddHP(40);
  EXPECT_EQ(getVisibleVisual(70), "Whole");
  world.PlayFor(1);
  EXPECT_EQ(brokenWall.flash, 0);
}
}  // namespace
