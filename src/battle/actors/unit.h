// The base classes of heroes and monsters. A unit is a pooled object with several components (parts): status, state,
// attack and others. All parts are on the unit's own object, and are initialized in the order in which they were added.
#pragma once

#include <vector>

#include "battle/stage/in_game_stage.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "foundation/runtime/pool.h"
#include "media/effect_texts.h"

#define UNIT_STATES(X) X(Idle, 0) X(Move, 1) X(Dead, 2) X(Attack, 3)
ENUM(UnitState, int, UNIT_STATES)

// The source of a hit or of a poison's damage. It has no pointer to the hero, because the hero may have merged into
// another one before the projectile hits or the poison ends.
struct DamageSource {
  CharacterType hero = CharacterType::None;  // None: a monster
  int step = 0;
  DamageType type = DamageType::Normal;  // None: the damage isn't shown as a number
};

// Returns a component that a unit needs. If the template lacks it, logs an error and adds one with default values.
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
  virtual void SetGameState(InGameState /*command*/) {}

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
  void Clear() override { attackDelay_ = 0; }
  void SetGameState(InGameState command) override;
  void SetEnableAttack(bool enable);
  bool EnableAttack = false;

 protected:
  float attackDelay_ = 0;  // seconds until the next attack
};

class UnitController : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command);

 protected:
  void Generate();  // generates all parts; derived classes store their parameters first

 private:
  std::vector<UnitSubController*> parts_;
};

// A unit's state and its animation. The unit's animator needs the number "State", the trigger "Attack" and the state
// "Dead".
class UnitStateController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Clear() override;
  virtual void SetState(UnitState state, bool forced = false);
  void SetAttackMotion() { animator_->SetTrigger("Attack"); }
  void SetAnimated(bool active) { animator_->SetEnabled(active); }  // false: the animation stops in its present pose
  UnitState State = UnitState::Idle;

 protected:
  virtual void SendNormalAttack() = 0;  // called when the attack's clip reaches the event "Hit"
  Animator* animator_ = nullptr;
};
