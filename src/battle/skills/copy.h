// One shot, blow or area of a cast. It goes through stages: objects below it with the parts that begin with them. Rules
// say what news leads to what:
//
//   {"start": "Fly", "rules": [
//     {"on": "Enemy", "of": "Fly", "act": "Stage", "to": "Burst"},      // shows Burst where Fly was
//     {"on": "Enemy", "of": "Burst", "act": "Hit", "to": "Burst"},      // by the OnHit of that object
//     {"on": "Time", "of": "Burst", "act": "Return"}]}
//
// What needs more than that derives from it.
#pragma once

#include "battle/skills/parts.h"

#define COPY_ACTS(X) X(Return, 0) X(Stage, 1) X(Hit, 2) X(HitAndReturn, 3) X(Hide, 4) X(Join, 5) X(Leave, 6) X(Show, 7) X(HitTarget, 8)
ENUM(CopyAct, int, COPY_ACTS)

struct CopyRule {
  SkillNews on = SkillNews::Enemy;
  Ref<Object> of;
  std::string event;
  CopyAct act = CopyAct::Return;
  Ref<Object> to;
  int timesIndex = 0;  // so often the news has to come first
  FIELDS(on, of, event, act, to, timesIndex)
  int came = 0;
};

class SkillFunction_Copy : public SkillFunction {
 public:
  Ref<Object> start;
  std::vector<CopyRule> rules;
  int delayIndex = 0;        // waits this long for each copy before it
  int penetrationIndex = 0;  // how many monsters it goes through; 0: one
  bool penetrateAll = false;
  FIELDS(start, rules, delayIndex, penetrationIndex, penetrateAll)

  void Initialize(SkillController& owner) override;
  void Execute() override;
  void Clear() override;
  void CopyReturn();
  virtual void SetDirection(Vec2 direction);
  int No = 0;
  SkillSpawner* spawner = nullptr;

 protected:
  void BeginStage(Object& stage);
  void ShowStage(Object& stage);
  virtual void Act(const CopyRule& rule, Collider* other);

 private:
  Routine Wait(float seconds);
  struct Stage {
    Object* object;
    std::vector<SkillFunction*> parts;
  };
  std::vector<Stage> stages_;
  Object* now_ = nullptr;
  int through_ = 0;
  bool isOut_ = false, wasHit_ = false;
};

#define SPAWN_KINDS(X) X(Fan, 0) X(Area, 1) X(Continuous, 2) X(Field, 3)
ENUM(SpawnKind, int, SPAWN_KINDS)

class SkillSpawner : public Component {
 public:
  SpawnKind kind = SpawnKind::Fan;
  Ref<SkillFunction_Copy> copy;
  int countIndex = 2, intervalIndex = 0;
  Vec2 angle{0, 360};
  bool connected = true, toTarget = false;
  float spread = 1;   // of a fan
  Vec2 range{1.5f, 1};  // of an area
  Rect field;
  FIELDS(kind, copy, countIndex, intervalIndex, angle, connected, toTarget, spread, range, field)

  void Initialize(SkillController& owner);
  void Execute();
  void Clear();
  void Back(SkillFunction_Copy& copy);

 protected:
  void Frame(float seconds) override;

 private:
  void Launch(int index);
  SkillController* skill_ = nullptr;
  std::vector<SkillFunction_Copy*> copies_;
  std::vector<Vec2> offsets_;
  int launched_ = 0, back_ = 0, count_ = 0;
  float wait_ = 0, interval_ = 0;
  bool active_ = false;
};
