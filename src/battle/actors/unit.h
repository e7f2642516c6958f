// Heroes and monsters: pooled objects made of parts, one for each job. All parts stand on the unit's own object, in the
// order in which they are set up.
#pragma once

#include <vector>

#include "battle/stage/in_game_stage.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "foundation/runtime/pool.h"
#include "media/effect_texts.h"

#define UNIT_STATES(X) X(Idle, 0) X(Move, 1) X(Dead, 2) X(Attack, 3)
ENUM(UnitState, int, UNIT_STATES)

// Who has done a hit, or a tick of poison. It holds no pointer to the hero: he may have merged into another one while
// his shot still flies or his poison lasts.
struct DamageSource {
  CharacterType hero = CharacterType::None;  // none: a monster's
  int step = 0;
  DamageType type = DamageType::Normal;  // None shows no number
};

// A component that a unit can't do without. Where a template forgot it, a plain one takes its place, with a report.
template <class T>
T* GetOrAdd(Object& object) {
  if (T* found = object.Get<T>()) return found;
  LogError("{} lacks its {}", object.Name(), TypeName<T>());
  return &object.Add<T>();
}

class UnitController;

class UnitSubController : public Component {
 public:
  virtual void Initialize(UnitController& unit) { unit_ = &unit; }  // once
  virtual void Generate() {}                                        // each time the unit comes onto the field
  virtual void Clear() {}
  virtual void SetGameState(InGameState /*command*/) {}

 protected:
  UnitController* unit_ = nullptr;
};

class UnitStatusController : public UnitSubController {
 public:
  float AttackDamage = 0;
  float AttackDelay = 0;  // seconds from one normal attack to the next; 0: it never attacks
};

class UnitAttackController : public UnitSubController {
 public:
  void Generate() override { SetEnableAttack(true); }
  void Clear() override { attackDelay_ = 0; }
  void SetGameState(InGameState command) override;
  void SetEnableAttack(bool enable);
  bool EnableAttack = false;

 protected:
  float attackDelay_ = 0;  // seconds to the next
};

class UnitController : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command);

 protected:
  void Generate();  // a kind of unit reads its parameters first, then calls this

 private:
  std::vector<UnitSubController*> parts_;
};

// The state, and the clips that go with it: the number "State", the trigger "Attack", the state "Dead".
class UnitStateController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Clear() override;
  virtual void SetState(UnitState state, bool forced = false);
  void SetAttackMotion() { animator_->SetTrigger("Attack"); }
  void SetAnimated(bool active) { animator_->SetEnabled(active); }  // false: its pose is held
  UnitState State = UnitState::Idle;

 protected:
  virtual void SendNormalAttack() = 0;  // the blow lands: the clip's event "Hit"
  Animator* animator_ = nullptr;
};
