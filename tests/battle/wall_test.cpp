// The wall: what strikes take from it, what gives it back, and what follows when it falls.
#include "battle/own_waves.h"
#include "engine/view/visual.h"
#include "tables/talent.h"

namespace {
using testing::ElementsAre;

struct Wall : OwnWaves {
  static constexpr DamageSource strike{.type = DamageType::None};
  static HPController_Wall& HP() { return InGameStage::Instance()->Wall->HP(); }
};

TEST_F(Wall, TalentsAndRelicsMakeItStronger) {
  Wear(UpgradeAbilityType::IG_Wall_HP, 10);
  Wear(UpgradeAbilityType::IG_Wall_Shield, 20);
  BeginEmpty();
  const float most = HP().MaxHP, shield = HP().ShieldHP;
  EXPECT_FLOAT_EQ(most, 110);
  EXPECT_FLOAT_EQ(shield, 22);
  HP().TakeDamage(strike, 20);
  EXPECT_FLOAT_EQ(HP().ShieldHP, 2);
  EXPECT_EQ(HP().CurHP, most);
  HP().TakeDamage(strike, 10);
  EXPECT_EQ(HP().ShieldHP, 0);
  EXPECT_FLOAT_EQ(HP().CurHP, most - 8);
  HP().AddHP(1000);
  EXPECT_EQ(HP().CurHP, most);
  Wear(UpgradeAbilityType::IG_Wall_Miss, 100);
  BeginEmpty();
  HP().TakeDamage(strike, 50);
  EXPECT_FLOAT_EQ(HP().ShieldHP, 22);
  Begin({}, {.talents = 10, .bot = BotSkill::None});
  EXPECT_FLOAT_EQ(HP().MaxHP, 10 + float(Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::HP, 10)));
}

TEST_F(Wall, IsMendedWhileTheBattleRuns) {
  Wear(UpgradeAbilityType::IG_Wall_Regeneration, 2);
  InGameStage& stage = BeginEmpty();
  HP().TakeDamage(strike, 50);
  world.Step(5);
  EXPECT_NEAR(HP().CurHP, 60, 0.1);
  stage.SetGamePause();
  world.Step(5);
  EXPECT_NEAR(HP().CurHP, 60, 0.1);
  stage.SetGameContinue();
  world.Step(60);
  EXPECT_EQ(HP().CurHP, 100);
  // Skills mend it at once, or add to what relics do.
  HP().CurHP = 10;
  const auto pick = [&](PassiveSkillType skill) {
    stage.Skill->SetPassiveSkillLevel(skill, 1);
    return stage.Skill->GetPassiveSkillValue(skill);
  };
  const float patched = 10 + pick(PassiveSkillType::Passive_HPRecovery);
  EXPECT_FLOAT_EQ(HP().CurHP, patched);
  const float more = pick(PassiveSkillType::Passive_HPRegenerationUp);
  world.Step(10);
  EXPECT_NEAR(HP().CurHP, patched + 10 * (2 + more), 0.1);
}

TEST_F(Wall, WhoReachesItStrikesItUntilHeIsStopped) {
  BeginEmpty();
  MonsterController& monster = SpawnMonster({0, -2.8f});
  const float damage = monster.Data().Damage;
  world.Step(1.5);
  EXPECT_EQ(monster.State->State, UnitState::Attack);
  const float stands = monster.Feet().y, before = HP().CurHP;
  world.Step(monster.Data().AttackDelay * 4 + 2.4);  // a strike takes half a second
  EXPECT_NEAR((before - HP().CurHP) / damage, 4, 1);
  EXPECT_EQ(monster.Feet().y, stands);
  monster.Buff->RegistDebuff(DebuffType::Stun, {}, 1, 0, 9);
  const float left = HP().CurHP;
  world.Step(8.5);
  EXPECT_EQ(HP().CurHP, left);
  world.Step(3);
  EXPECT_LT(HP().CurHP, left);  // from where it stood
  EXPECT_EQ(monster.Feet().y, stands);
  monster.Buff->RegistDebuff(DebuffType::Miss, {}, 1, 100, 60);
  world.Step(0.5);
  const float safe = HP().CurHP;
  world.Step(20);
  EXPECT_EQ(HP().CurHP, safe);
}

TEST_F(Wall, ARevivePushesEverybodyBackAndTheyComeAgain) {
  InGameStage& stage = BeginEmpty();
  const Subscription answer = stage.Events.revive.Listen([&] {
    EXPECT_FALSE(stage.Skill->UseItem(CurrencyType::InGameItem_Heal));  // too late for that
    EXPECT_TRUE(stage.Skill->UseItem(CurrencyType::InGameItem_Revive));
    EXPECT_FALSE(stage.Skill->UseItem(CurrencyType::InGameItem_Revive));  // the first answer counts
    stage.Wall->GiveUp();
  });
  for (const CurrencyType item : {CurrencyType::InGameItem_Heal, CurrencyType::InGameItem_Revive})
    UserDataManager::UserResourceData.AddCurrency(item, 3);
  stage.Skill->RemainReviveCount = 1;
  std::vector<MonsterController*> crowd;
  for (int i = 0; i < 6; ++i) crowd.push_back(&SpawnMonster({-3 + float(i), -2.9f}));
  world.Step(2);
  crowd[0]->Buff->RegistDebuff(DebuffType::Freeze, {}, 1, 0, 2);  // also who can't walk
  HP().TakeDamage(strike, 1000);
  EXPECT_EQ(stage.State, InGameState::Play);
  EXPECT_FLOAT_EQ(HP().CurHP, 50);
  world.Step(0.5);
  for (const MonsterController* monster : crowd) EXPECT_GT(monster->Feet().y, -1.5f);
  EXPECT_FLOAT_EQ(HP().CurHP, 50);
  world.Step(9);
  for (const MonsterController* monster : crowd) {
    EXPECT_TRUE(monster->Attack->ActiveAttack);
    EXPECT_GT(monster->Feet().y, -3.6f);
  }
  EXPECT_LT(HP().CurHP, 50);
  HP().TakeDamage(strike, 1000);  // that was the last one
  EXPECT_TRUE(stage.IsOver);
  HP().AddHP(30);
  world.Step(5);
  EXPECT_FLOAT_EQ(HP().CurHP, 30);  // nobody strikes after the end
}

TEST_F(Wall, LooksAsHurtAsItIs) {
  InGameStage& stage = BeginEmpty();
  const auto looks = [&](float health) {
    HP().CurHP = health + 1;
    HP().TakeDamage(strike, 1);
    std::string shown;
    for (const char* look : {"Whole", "Hurt", "Broken"})
      if (stage.Owner().Find(std::string("Rampart/") + look)->IsActive()) shown += look;
    return shown;
  };
  EXPECT_EQ(looks(66), "Whole");
  EXPECT_EQ(looks(65), "Hurt");
  EXPECT_EQ(looks(32), "Broken");
  const Visual& stones = *stage.Owner().Find<Visual>("Rampart/Broken");
  EXPECT_GT(stones.flash, 0);
  HP().AddHP(40);
  EXPECT_EQ(looks(70), "Whole");
  world.Step(1);
  EXPECT_EQ(stones.flash, 0);
}
}  // namespace
