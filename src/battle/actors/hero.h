// A hero on the board. Three heroes of the same type and step merge into one hero of the next step, up to step 3. A
// hero uses the skills of his own step and of all lower steps. The skill of step 1 is the normal attack. The other
// skills have cooldowns.
#pragma once

#include <array>
#include <map>

#include "battle/actors/unit.h"
#include "tables/character.h"
#include "tables/skill.h"

class CharacterAttackController;
class CharacterBuffController;
class CharacterStateController;
class CharacterStatusController;
class MonsterController;

class CharacterController : public UnitController {
 public:
  void Initialize() override;
  void Generate(::CharacterType type, int step, Vec2 position);

  Vec2 GetSkillStartPosition() const;  // the point from which the hero's projectiles fly
  Vec2 GetMuzzlePosition() const;      // the end of the hero's tool, from which his projectiles seem to fly
  DamageSource GetDamageSource() const;

  ::CharacterType CharacterType = ::CharacterType::None;
  int Step = 1;

  CharacterStateController* State = nullptr;
  CharacterStatusController* Status = nullptr;
  CharacterBuffController* Buff = nullptr;
  CharacterAttackController* Attack = nullptr;
};

class CharacterStateController : public UnitStateController {
 public:
  void Generate() override;
  void Cheer(float animationSpeed);

 protected:
  void SendNormalAttack() override;
};

class CharacterStatusController : public UnitSubController {
 public:
  void Generate() override;
  DamageType GetDamageType() const;  // the damage type of the hero's element
  const ::CharacterData* CharacterData = nullptr;
  float AttackDamage = 0, AttackDelay = 0;
};

#define BUFF_TYPES(X) X(None, 0) X(OniBuff, 1)
ENUM(BuffType, int, BUFF_TYPES)

class CharacterBuffController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetActiveBerserk(bool active);
  // Increases the hero's attack power by `percent` until RemoveBuff is called. If the hero already has a buff with this
  // `type` and `instanceID`, the new buff replaces it.
  void AddBuff(BuffType type, int instanceID, float percent);
  void RemoveBuff(BuffType type, int instanceID);

  float ItemBuffAttackSpeedRatio = 0;  // percent
  // Bonuses to the attack power. 0.5 means 50 percent.
  float ItemBuffAttackPowerBuffRatio = 0, AssemblePowerBuffRatio = 0, AttackPowerBuffRatio = 0;
  float BossBunusPowerRatio = 0;
  float AttackPowerRatio() const {
    float ratio = 1 + AttackPowerBuffRatio + AssemblePowerBuffRatio + ItemBuffAttackPowerBuffRatio;
    for (const SkillBuff& buff : skillBuffs_) ratio += buff.percent / 100;
    return ratio;
  }

 private:
  struct SkillBuff {
    BuffType type;
    int instanceID;
    float percent;
  };
  std::vector<SkillBuff> skillBuffs_;
  void OnChangeSkill(PassiveSkillType skill, int level);
  void EndBerserkEffect();
  Subscription skillSubscription_;
  Handle<Effect> berserkEffect_;
};

class CharacterAttackController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;
  void RefreshAttackSpeed();
  void SendAttack();           // casts all pending normal attacks
  void GenerateActiveSkill();  // casts the active skill of a legendary hero, if it wasn't used in this battle before
  // Returns the bonus that awakenings and relics give to the skill that the hero has at step `skillStep`.
  float GetUpgradeValue(int skillStep, UpgradeAbilityType type) const;

 protected:
  void OnUpdate(float seconds) override;

 private:
  using Upgrades = std::map<UpgradeAbilityType, float>;
  void CalculateUpgrades();
  SkillDataInfo MakeSkillData(int skillStep) const;  // returns the hero's data for a cast of this skill
  void CastWhenCooledDown(int skillStep, float speedScaledSeconds);
  int GetCastCount(int skillStep) const;  // how many times the hero casts this skill at once
  bool CastAtTargets(int skillStep);      // returns false if all targets_ are null
  CharacterController& Hero() const;

  bool enableAttack_ = false;
  float attackSpeedFactor_ = 1;
  float attackCooldown_ = 0;               // seconds until the next normal attack
  int pendingAttacks_ = 0;                 // normal attacks to cast at the next event "Hit" of the hero's clip
  std::array<float, 4> skillCooldowns_{};  // seconds, by step
  std::array<std::shared_ptr<const Upgrades>, activeSkillStep + 1> upgradesByStep_{};
  Handle<MonsterController> previousTarget_;
  std::vector<MonsterController*> targets_;  // one for each cast of the current skill
};
