// One projectile of a cast: a shot, a strike or an area. It goes through phases, which are the objects right below its
// own. Each phase has parts (skill_part.h), which start when the phase is shown, and report events. The rules define
// what the projectile does after an event:
//
//   {"start": "Fly", "rules": [
//     {"on": "Enemy", "of": "Fly", "act": "BeginPhase", "to": "Burst"},  // replaces Fly by Burst, at the same position
//     {"on": "Enemy", "of": "Burst", "act": "Hit", "to": "Burst"},  // hits with the SkillFunction_OnHit of Burst
//     {"on": "Time", "of": "Burst", "act": "Return"}]}              // ends the projectile
//
// A projectile that has ended does no more damage, and its cast doesn't wait for it. If it is still visible, it flies
// off the screen or fades out; only a shot that ends with its first hit disappears at once. Then its object is hidden
// until the next cast. The object's name contains the hero: SkillFunction_Copy_Hades_02.
#pragma once

#include <string>
#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"

class Appearance;
class SkillFunction_CopyExecute;
class SkillFunction_OnHit;
class Visual;

#define COPY_ACTS(X) \
  X(Return, 0) X(BeginPhase, 1) X(Show, 2) X(Hide, 3) X(Hit, 4) X(Collide, 5) X(Join, 6) X(Leave, 7) X(HitTarget, 8)
ENUM(ProjectileAction, int, COPY_ACTS)

enum class ProjectileEnd : uint8_t { AtOnce, Fades, FliesOn };

struct ProjectileRule {
  SkillEvent on = SkillEvent::Enemy;
  Ref<Object> of;     // the phase whose parts report the event
  std::string event;  // the name of a clip's event; empty: any
  ProjectileAction act = ProjectileAction::Return;
  Ref<Object> to;
  int timesIndex = 0;  // the column with the number of events after which the rule applies; an awakening may add to it
  FIELDS(on, of, event, act, to, timesIndex)
  int eventCount = 0;
};

class SkillFunction_Copy : public SkillFunction {
 public:
  Ref<Object> start, idle;  // the first phase, and the phase that is shown during a delay
  std::vector<ProjectileRule> rules;
  int delayTimeIndex = 0;  // the column with the delay in seconds between a projectile and the next
  Vec2 randomTimeRange;    // an additional random delay in seconds

  // For the action Collide: what a shot does when it touches a monster. With `penetrationHit`, it hits all monsters on
  // its way. Without it, the shot ends with its last hit, which is the first one or the one given by the column of
  // `penetrationHitCountIndex`. Each hit may reduce the damage of the next. With `boom`, or with an upgrade that adds
  // it, the shot begins the phase `boomObject` instead of its last hit.
  bool penetrationHit = true;
  int penetrationHitCountIndex = 0, penetrationDamageReduceIndex = 0;
  Ref<Object> boomObject;
  bool boom = false;
  FIELDS(start, idle, rules, delayTimeIndex, randomTimeRange, penetrationHit, penetrationHitCountIndex,
         penetrationDamageReduceIndex, boomObject, boom)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void Clear() override;
  ColumnUse GetColumnUse(
      std::string_view indexField) const override {  // without a delay, all projectiles start at once
    return indexField == "delayTimeIndex" ? ColumnUse::MayBeEmpty : ColumnUse::Needed;
  }
  void SetDirection(Vec2 direction) override;  // passes the direction to the present phase
  void SetCopy(int no, SkillFunction_CopyExecute& spawner) { No = no, spawner_ = &spawner; }
  void CopyReturn(ProjectileEnd end = ProjectileEnd::Fades);
  bool HasEnded() const { return hasEnded_; }
  bool IsFadingOut() const { return isFadingOut_ && Owner().IsShown(); }
  int No = 0;           // its number in its spawner; a cast with fewer projectiles doesn't use all numbers
  int IndexInCast = 0;  // its number in this cast, without gaps

  void OnSkillEvent(const SkillFunction& part, SkillEvent event, Collider* other, std::string_view clipEvent);

 protected:
  void BeginPhase(Object* phase);  // null: the present phase goes on
  // Called when the projectile touches a monster, or arrives at its target. `monster` is null if the target has died on
  // the way.
  virtual void OnCollision(MonsterController* monster, SkillFunction_OnHit& hit);
  // The part of this type in the present phase, or null.
  template <class Part>
  Part* Find() const;
  // Ends the projectile after its last hit.
  void ReturnFromHit() { CopyReturn(hitCount_ > 1 ? ProjectileEnd::Fades : ProjectileEnd::AtOnce); }
  Object* currentPhase_ = nullptr;  // null before the first phase
  int hitCount_ = 0;                // monsters that this projectile has hit so far

 private:
  struct Phase {
    Object* object;
    Vec2 initialPosition;
    std::vector<SkillFunction*> parts;
  };
  static void CollectParts(Object& object, Phase& phase);
  void ShowPhase(Object& phase);
  const Phase* FindPhase(const Object* object) const;
  void ApplyRule(const ProjectileRule& rule, Collider* other);
  Routine StartAfter(float seconds);
  void StartAtMuzzle();  // lets the visuals slide in from the hero's tool
  bool IsVisible() const;
  bool IsOnScreen() const;  // whether a flying part of the projectile is still on the screen
  Routine FadeOut(ProjectileEnd end);
  void Deactivate();

  SkillFunction_CopyExecute* spawner_ = nullptr;
  std::vector<Phase> phases_;
  int penetrationHitCount_ = 0;
  bool isBoom_ = false, hasEnded_ = true, isFadingOut_ = false;
  std::vector<const Visual*> visuals_;  // without particles, which end by themselves
  Appearance* appearance_ = nullptr;    // null until the projectile has slid in or faded for the first time
};

template <class Part>
Part* SkillFunction_Copy::Find() const {
  if (const Phase* phase = FindPhase(currentPhase_))
    for (SkillFunction* part : phase->parts)
      if (Part* found = dynamic_cast<Part*>(part)) return found;
  return nullptr;
}
