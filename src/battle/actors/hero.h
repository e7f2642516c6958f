// A hero on the board. From the first monster on he uses the skills of all steps up to his own. That of step 1 is his
// ordinary attack: it is cast when his clip comes to its event "Hit". Those of steps 2 and 3 have timers (cooldowns).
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
  void Generate(::CharacterType type, int step, Vec2 place);

  Vec2 Center() const;             // where skills start
  Vec2 GetMuzzlePosition() const;  // where they are seen to start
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
  DamageType GetDamageType() const;  // of its element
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
  // Of a skill, in percent of attack power; each giver's counts once.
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
  Subscription skills_;
  Handle<Effect> berserk_;
};

class CharacterAttackController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  void RefreshAttackSpeed();
  void SendAttack();                                       // all normal shots that are due
  void GenerateActiveSkill();                              // a legend's, once a battle
  float Upgrade(int step, UpgradeAbilityType type) const;  // of awakenings and relics; 0 if there is none

 protected:
  void Frame(float seconds) override;

 private:
  using Upgrades = std::map<UpgradeAbilityType, float>;
  void SumUpgrades();
  SkillDataInfo Resolve(int step) const;  // the numbers of a cast
  void CastInTime(int step, float elapsed);
  int CastCount(int step) const;
  bool Cast(int step);  // at targets_; false: there was none
  CharacterController& Hero() const;

  bool enableAttack_ = false;
  float attackSpeed_ = 1, attackDelay_ = 0;
  int pendingShots_ = 0;
  std::array<float, 4> timers_{};                                              // by step
  std::array<std::shared_ptr<const Upgrades>, finisherStep + 1> abilities_{};  // by step
  Handle<MonsterController> previousTarget_;
  std::vector<MonsterController*> targets_;  // of the cast that is being made
};
