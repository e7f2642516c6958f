// One copy: a shot, a blow or an area of a cast. It goes through stages, which are the objects right below it. A stage
// has parts (function.h), which begin when it is shown and tell what happens. The rules say what the copy does then:
//
//   {"start": "Fly", "rules": [
//     {"on": "Enemy", "of": "Fly", "act": "Stage", "to": "Burst"},      // shows Burst where Fly was
//     {"on": "Enemy", "of": "Burst", "act": "Hit", "to": "Burst"},      // by the OnHit of that object
//     {"on": "Time", "of": "Burst", "act": "Return"}]}
//
// A copy that has ended does no more damage, and the cast doesn't wait for it. What is still seen of it flies out of
// sight or fades; only a shot that has hit once disappears with its hit. Then the copy waits, hidden, for the next
// cast. The name of a copy says whose it is: SkillFunction_Copy_Hades_02.
#pragma once

#include <string>
#include <vector>

#include "battle/skills/function.h"
#include "engine/world/template.h"

class Appearance;
class SkillFunction_CopyExecute;
class SkillFunction_OnHit;
class Visual;

#define COPY_ACTS(X) \
  X(Return, 0) X(Stage, 1) X(Show, 2) X(Hide, 3) X(Hit, 4) X(Collide, 5) X(Join, 6) X(Leave, 7) X(HitTarget, 8)
ENUM(CopyAct, int, COPY_ACTS)

enum class ProjectileEnd : uint8_t { AtOnce, Fades, FliesOn };

struct ProjectileRule {
  SkillNews on = SkillNews::Enemy;
  Ref<Object> of;     // the stage
  std::string event;  // of a clip; "": any
  CopyAct act = CopyAct::Return;
  Ref<Object> to;
  int timesIndex = 0;  // column: how often the news has to come first; an awakening may add to it
  FIELDS(on, of, event, act, to, timesIndex)
  int came = 0;
};

class SkillFunction_Copy : public SkillFunction {
 public:
  Ref<Object> start, idle;  // what it begins with; what it shows while it waits
  std::vector<ProjectileRule> rules;
  int delayTimeIndex = 0;  // waits this long for each copy before it
  Vec2 randomTimeRange;    // and so many seconds by chance

  // For the act Collide: what a shot does when it touches a monster. With `penetrationHit` it hits all on its way.
  // Without it, it ends with its last hit: the first one, or as many as the column says. Each hit may make the next one
  // weaker. With `boom`, or an upgrade that brings it, it shows `boomObject` instead of its last hit.
  bool penetrationHit = true;
  int penetrationHitCountIndex = 0, penetrationDamageReduceIndex = 0;
  Ref<Object> boomObject;
  bool boom = false;
  FIELDS(start, idle, rules, delayTimeIndex, randomTimeRange, penetrationHit, penetrationHitCountIndex,
         penetrationDamageReduceIndex, boomObject, boom)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void Clear() override;
  ColumnUse UseOf(std::string_view indexField) const override {  // without a delay they come at once
    return indexField == "delayTimeIndex" ? ColumnUse::MayBeEmpty : ColumnUse::Needed;
  }
  void SetDirection(Vec2 direction) override;  // of the stage that it is in
  void SetCopy(int no, SkillFunction_CopyExecute& spawner) { No = no, spawner_ = &spawner; }
  void CopyReturn(ProjectileEnd end = ProjectileEnd::Fades);
  bool IsOut() const { return hasEnded_; }
  bool IsLeaving() const { return isLeaving_ && Owner().IsShown(); }
  int No = 0;           // within its spawner; casts of fewer leave gaps
  int IndexInCast = 0;  // within its cast

  void OnSkillEvent(const SkillFunction& part, SkillNews news, Collider* other, std::string_view event);

 protected:
  void BeginPhase(Object* stage);  // null: it stays where it is
  // Its flight met a monster, or arrived where one was: null if it has fallen meanwhile.
  virtual void OnCollision(MonsterController* monster, SkillFunction_OnHit& hit);
  template <class Part>
  Part* Find() const;  // in the stage that it is in, or null
  // After its last hit.
  void ReturnFromHit() { CopyReturn(hits_ > 1 ? ProjectileEnd::Fades : ProjectileEnd::AtOnce); }
  Object* now_ = nullptr;  // that stage
  int hits_ = 0;           // of its flight, so far

 private:
  struct Phase {
    Object* object;
    Vec2 initialPosition;
    std::vector<SkillFunction*> parts;
  };
  static void Collect(Object& object, Phase& stage);
  void ShowStage(Object& stage);
  const Phase* StageOf(const Object* object) const;
  void Act(const ProjectileRule& rule, Collider* other);
  Routine Wait(float seconds);
  void StartAtMuzzle();
  bool IsVisible() const;
  bool IsOnScreen() const;  // something that flies
  Routine FadeOut(ProjectileEnd end);
  void Deactivate();

  SkillFunction_CopyExecute* spawner_ = nullptr;
  std::vector<Phase> stages_;
  int penetrationHitCount_ = 0;
  bool isBoom_ = false, hasEnded_ = true, isLeaving_ = false;
  std::vector<const Visual*> visuals_;  // without particles, which come to their own end
  Appearance* look_ = nullptr;          // once it has flown or faded
};

template <class Part>
Part* SkillFunction_Copy::Find() const {
  if (const Phase* stage = StageOf(now_))
    for (SkillFunction* part : stage->parts)
      if (Part* found = dynamic_cast<Part*>(part)) return found;
  return nullptr;
}
