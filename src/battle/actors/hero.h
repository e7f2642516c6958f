// A hero on the board. As soon as a monster is in range, he uses the skills of all steps up to his own. The skill of
// step 1 is his normal attack: it is cast when the attack's clip reaches the event "Hit". The skills of steps 2 and 3
// have cooldowns.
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

  Vec2 GetSkillStart() const;      // the point from which his skills start
  Vec2 GetMuzzlePosition() const;  // the end of his tool, where the animation of his skills starts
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
  void Cheer(float speed);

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
  // A skill's bonus in percent of the attack power. A second call with the same type and instanceID replaces the first
  // bonus.
  void AddBuff(BuffType type, int instanceID, float value);
  void RemoveBuff(BuffType type, int instanceID);

  float ItemBuffAttackSpeedRatio = 0;  // percent
  float ItemBuffAttackPowerBuffRatio = 0, AssemblePowerBuffRatio = 0, AttackPowerBuffRatio = 0;
  float BossBunusPowerRatio = 0;
  float AttackPowerRatio() const {
    float ratio = 1 + AttackPowerBuffRatio + AssemblePowerBuffRatio + ItemBuffAttackPowerBuffRatio;
    for (const SkillBuff& buff : skillBuffs_) ratio += buff.value / 100;
    return ratio;
  }

 private:
  struct SkillBuff {
    BuffType type;
    int instanceID;
    float value;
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
  void SetGameState(InGameState command) override;
  void RefreshAttackSpeed();
  void SendAttack();           // casts all pending normal attacks
  void GenerateActiveSkill();  // casts a legendary hero's finisher, which is possible once in a battle
  float GetUpgrade(int step, UpgradeAbilityType type)
      const;  // the sum of what awakenings and relics add to this step's skill; 0 if there is none

 protected:
  void Frame(float seconds) override;

 private:
  using Upgrades = std::map<UpgradeAbilityType, float>;
  void SumUpgrades();
  SkillDataInfo MakeSkillData(int step) const;  // the values with which a skill is cast
  void CastIfReady(int step, float elapsed);
  int GetCastCount(int step) const;
  bool Cast(int step);  // casts the skill at targets_; returns false if they are all null
  CharacterController& Hero() const;

  bool enableAttack_ = false;
  float attackSpeed_ = 1, attackDelay_ = 0;
  int pendingShots_ = 0;
  std::array<float, 4> skillCooldowns_{};                                           // seconds, by step
  std::array<std::shared_ptr<const Upgrades>, finisherStep + 1> upgradesByStep_{};  // by step
  Handle<MonsterController> previousTarget_;
  std::vector<MonsterController*> targets_;  // of the present cast
};
