// The base classes of heroes and monsters. A unit has a UnitController, and sub-controllers for its status, its state
// and its attacks.
#pragma once

#include <vector>

#include "battle/stage/in_game_stage.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "foundation/runtime/pool.h"
#include "media/effect_texts.h"

#define UNIT_STATES(X) X(Idle, 0) X(Move, 1) X(Dead, 2) X(Attack, 3)
ENUM(UnitState, int, UNIT_STATES)

// Describes who causes damage. There is no pointer to the hero, because he may disappear before his projectile hits.
struct DamageSource {
  CharacterType hero = CharacterType::None;  // None: a monster causes the damage
  int heroStep = 0;
  DamageType damageType = DamageType::Normal;  // None: the damage isn't shown as a number
};

// Returns the component of type T. If the object has none, logs an error and adds the component.
template <class T>
T* GetOrAdd(Object& object) {
  if (T* found = object.Get<T>()) return found;
  LogError("{} lacks its {}", object.Name(), TypeName<T>());
  return &object.Add<T>();
}

class UnitController;

class UnitSubController : public Component {
 public:
  virtual void Initialize(UnitController& unit) { unit_ = &unit; }  // called once, when the object is created
  virtual void Generate() {}                                        // called each time the unit appears on the field
  virtual void Clear() {}
  virtual void SetGameState(InGameState /*newState*/) {}

 protected:
  UnitController* unit_ = nullptr;
};

class UnitStatusController : public UnitSubController {
 public:
  float AttackDamage = 0;
  float AttackDelay = 0;  // seconds between two normal attacks; 0: the unit never attacks
};

class UnitAttackController : public UnitSubController {
 public:
  void Generate() override { SetEnableAttack(true); }
  void Clear() override { attackCooldown_ = 0; }
  void SetGameState(InGameState newState) override;
  void SetEnableAttack(bool enable);
  bool EnableAttack = false;

 protected:
  float attackCooldown_ = 0;  // seconds until the next attack
};

class UnitController : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState newState);

 protected:
  // Calls Generate of all sub-controllers. Derived classes must first set the members that the sub-controllers read.
  void Generate();

 private:
  std::vector<UnitSubController*> subControllers_;
};

// Keeps a unit's state and plays the animation for it. The unit's Animator must have a number parameter "State", a
// trigger "Attack" and an animation "Dead".
class UnitStateController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Clear() override;
  virtual void SetState(UnitState state, bool forced = false);
  void SetAttackMotion() { animator_->SetTrigger("Attack"); }
  void SetAnimated(bool isAnimated) { animator_->SetEnabled(isAnimated); }  // false: the unit keeps its present pose
  UnitState State = UnitState::Idle;

 protected:
  virtual void SendNormalAttack() = 0;  // called when the attack's clip reaches the event "Hit"
  Animator* animator_ = nullptr;
};
