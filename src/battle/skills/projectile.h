// One projectile of a cast: a shot, a strike or an area. A projectile has several phases, for example a flight and an
// explosion. Each phase is a child object of the projectile's object. The parts of a phase (skill_part.h) start when
// the phase begins, and report events. The projectile's rules say what happens after an event:
//
//   {"firstPhase": "Fly", "rules": [
//     {"event": "EnemyEnters", "sourcePhase": "Fly", "action": "BeginPhase", "actionObject": "Burst"},
//     {"event": "EnemyEnters", "sourcePhase": "Burst", "action": "Hit", "actionObject": "Burst"},
//     {"event": "Time", "sourcePhase": "Burst", "action": "Return"}]}
//
// The first rule replaces Fly by Burst, at the same position. The second rule hits with the SkillFunction_OnHit of
// Burst. The third rule ends the projectile.
//
// When a projectile ends, it stops doing damage. It may still be visible for a moment, while it flies off the screen or
// fades out. The cast doesn't wait for that. Only a shot that ends with its first hit disappears at once. When a
// projectile has disappeared, its object is hidden until the next cast.
#pragma once

#include <string>
#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"

class Appearance;
class SkillFunction_CopyExecute;
class SkillFunction_OnHit;
class Visual;

#define COPY_ACTS(X)      \
  X(Return, 0)            \
  X(BeginPhase, 1)        \
  X(Show, 2)              \
  X(Hide, 3)              \
  X(Hit, 4)               \
  X(Collide, 5)           \
  X(AddToHitList, 6)      \
  X(RemoveFromHitList, 7) \
  X(HitTarget, 8)
ENUM(ProjectileAction, int, COPY_ACTS)

enum class ProjectileEnd : uint8_t { AtOnce, Fades, FliesOn };

struct ProjectileRule {
  SkillEvent event = SkillEvent::EnemyEnters;
  Ref<Object> sourcePhase;    // the phase whose parts report the event
  std::string clipEventName;  // the name of an event in a clip; empty: all events
  ProjectileAction action = ProjectileAction::Return;
  Ref<Object> actionObject;    // the phase or the SkillFunction_OnHit that the action uses
  int neededEventsColumn = 0;  // the column that says how many events are needed before the rule applies; 0: one event
  FIELDS(event, sourcePhase, clipEventName, action, actionObject, neededEventsColumn)
  int matchingEventCount = 0;
};

class SkillFunction_Copy : public SkillFunction {
 public:
  // A projectile can wait before its launch. `beforeLaunchPhase` is its phase during this delay, and `firstPhase`
  // begins after the delay.
  Ref<Object> firstPhase, beforeLaunchPhase;
  std::vector<ProjectileRule> rules;
  int delayPerProjectileColumn = 0;  // the column with the seconds between the starts of two projectiles
  Vec2 randomDelayRange;             // the smallest and the largest additional delay, in seconds

  // These fields are for the action Collide, which is used when a shot touches a monster. With `penetratesEndlessly`,
  // the shot flies through all monsters and hits them. Without it, the shot ends after one hit, or after the number of
  // hits in the column `penetrationHitCountColumn`. The column `penetrationDamageLossColumn` says by how many percent
  // each hit reduces the damage of the next hit. With `alwaysExplodes` or the upgrade Skill_Boom, the last hit is
  // replaced by an explosion: the phase `explosionPhase` begins.
  bool penetratesEndlessly = true;
  int penetrationHitCountColumn = 0, penetrationDamageLossColumn = 0;
  Ref<Object> explosionPhase;
  bool alwaysExplodes = false;
  FIELDS(firstPhase, beforeLaunchPhase, rules, delayPerProjectileColumn, randomDelayRange, penetratesEndlessly,
         penetrationHitCountColumn, penetrationDamageLossColumn, explosionPhase, alwaysExplodes)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void Clear() override;
  TableColumnUse GetUseOfTableColumn(std::string_view columnMemberName) const override {
    return columnMemberName == "delayPerProjectileColumn" ? TableColumnUse::MayBeEmpty : TableColumnUse::Needed;
  }
  void SetDirection(Vec2 direction) override;  // calls SetDirection of all parts of the present phase
  void SetCopy(int no, SkillFunction_CopyExecute& spawner) { No = no, spawner_ = &spawner; }
  // Ends the projectile. `endMode` says how it disappears.
  void CopyReturn(ProjectileEnd endMode = ProjectileEnd::Fades);
  bool HasEnded() const { return hasEnded_; }
  bool IsDisappearing() const { return isDisappearing_ && Owner().IsShown(); }
  int No = 0;           // the fixed number of this object in its spawner; some casts don't use all numbers
  int IndexInCast = 0;  // 0 for the first projectile of the present cast, 1 for the second, and so on

  void OnSkillEvent(const SkillFunction& skillFunction, SkillEvent event, Collider* other, std::string_view clipEvent);

 protected:
  void BeginPhase(Object* phase);  // ends the present phase and begins another one; does nothing if `phase` is null
  // Called when the projectile touches a monster or arrives at its target. `monster` is null if the target is dead.
  virtual void OnCollision(MonsterController* monster, SkillFunction_OnHit& hitFunction);
  // Returns the first SkillFunction of type T in the present phase, or null.
  template <class T>
  T* FindSkillFunctionInCurrentPhase() const;
  // Ends the projectile after its last hit. If it has hit several monsters, it fades out instead of vanishing at once.
  void ReturnAfterLastHit() { CopyReturn(hitCount_ > 1 ? ProjectileEnd::Fades : ProjectileEnd::AtOnce); }
  Object* currentPhaseObject_ = nullptr;  // null before the first phase
  int hitCount_ = 0;                      // how many monsters this projectile has hit so far

 private:
  struct Phase {
    Object* object;
    Vec2 initialPosition;
    std::vector<SkillFunction*> skillFunctions;
  };
  static void CollectSkillFunctions(Object& object, Phase& phase);
  void ShowAndExecutePhase(Object& phaseObject);
  const Phase* FindPhase(const Object* object) const;
  void RunRuleAction(const ProjectileRule& rule, Collider* other);
  static void FinishPendingHits(const Phase& phase);
  Routine BeginFirstPhaseAfter(float seconds);
  void AnimateSlideInFromMuzzle();  // draws the projectile as if it came from the hero's tool
  bool IsVisible() const;
  // Returns false when the projectile has left the screen, or if it doesn't fly.
  bool HasMovingObjectNearScreen() const;
  Routine Disappear(ProjectileEnd endMode);
  void Deactivate();

  SkillFunction_CopyExecute* spawner_ = nullptr;
  std::vector<Phase> phases_;
  int remainingHits_ = 0;  // the hits until the projectile ends or explodes
  bool canExplode_ = false, hasEnded_ = true, isDisappearing_ = false;
  std::vector<const Visual*> visuals_;  // all visuals except particles
  Appearance* appearance_ = nullptr;    // null until the projectile slides in or fades out for the first time
};

template <class T>
T* SkillFunction_Copy::FindSkillFunctionInCurrentPhase() const {
  if (const Phase* phase = FindPhase(currentPhaseObject_))
    for (SkillFunction* skillFunction : phase->skillFunctions)
      if (T* found = dynamic_cast<T*>(skillFunction)) return found;
  return nullptr;
}
