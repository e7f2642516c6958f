// The building blocks of skills. A part does one thing; what it tells ("Enemy", "Time", ...) the copy's rules turn into
// deeds. Numbers come from the hero's skill row: an index field names the column, and its default is the usual one.
#pragma once

#include "battle/skills/skill.h"
#include "engine/base/curve.h"
#include "engine/world/overlap.h"
#include "engine/world/template.h"
#include "foundation/sound_type.h"

#define SKILL_NEWS(X) X(Enemy, 0) X(EnemyLeaves, 1) X(OutOfCamera, 2) X(Time, 3) X(Arrived, 4) X(End, 5) X(Event, 6)
ENUM(SkillNews, int, SKILL_NEWS)

class SkillFunction : public Component {
 public:
  virtual void Initialize(SkillController& owner) { Skill = &owner; }
  virtual void Execute() {}
  virtual void Clear() {}
  SkillController* Skill = nullptr;
  Signal<SkillNews, Collider*, std::string_view> news;  // the other side of an overlap; the name of a clip's event
};

class SkillFunction_OnHit : public SkillFunction {
 public:
  int damageIndex = 1, debuffTimeIndex = 5, debuffCountIndex = 6, debuffValueIndex = 7, instantDeathIndex = 0;
  int reduceIndex = 0;  // damage lost at each monster that was gone through
  EffectType hitEffectType = EffectType::HitEffect_NormalHit;
  DebuffType hitDebuffType = DebuffType::None;
  SoundType hitSoundType = SoundType::None;
  float knockback = 0;
  FIELDS(damageIndex, debuffTimeIndex, debuffCountIndex, debuffValueIndex, instantDeathIndex, reduceIndex, hitEffectType,
         hitDebuffType, hitSoundType, knockback)
  void Execute() override { reduced_ = 0; }
  bool OnHit(MonsterController* monster);

 protected:
  virtual void OnHitDebuff(MonsterController& monster, int count, float value, float time);

 private:
  float reduced_ = 0;
};

// Hits all who are inside, again and again.
class SkillFunction_OnHit_Repeat : public SkillFunction_OnHit {
 public:
  int startWaitIndex = 0, countIndex = 8, intervalIndex = 9;
  FIELDS_AFTER(SkillFunction_OnHit, startWaitIndex, countIndex, intervalIndex)
  void Execute() override;
  void Clear() override;
  void AddHitList(MonsterController& monster) { inside_.push_back(monster); }
  void RemoveHitList(MonsterController& monster) { std::erase(inside_, Handle<MonsterController>(monster)); }

 protected:
  void Frame(float seconds) override;
  void OnHitDebuff(MonsterController& monster, int count, float value, float time) override;

 private:
  std::vector<std::pair<Handle<MonsterController>, uint32_t>> laid_;
  std::vector<Handle<MonsterController>> inside_;
  float wait_ = 0;
  int left_ = -1;
};

// Tells what enters and leaves the collider beside it.
class SkillFunction_Collision : public SkillFunction {
 public:
  bool hitOnce = false;
  FIELDS(hitOnce)
  void Initialize(SkillController& owner) override;
};

// Looks once, after a delay, who is inside a shape.
class SkillFunction_CastCollider : public SkillFunction {
 public:
  std::vector<Shape> shapes;
  float delayTime = 0;
  FIELDS(shapes, delayTime)
  void Execute() override { Start(Cast()); }

 private:
  Routine Cast();
};

class SkillFunction_CopyReturn : public SkillFunction {  // a timer
 public:
  float returnTime = 1;
  int timeIndex = 0;
  FIELDS(returnTime, timeIndex)
  void Execute() override { Start(Count()); }

 private:
  Routine Count();
};

class SkillFunction_Move : public SkillFunction {  // straight, by velocity
 public:
  int speedIndex = 3;
  float speed = 0;  // if the row has none
  bool straight = false;
  FIELDS(speedIndex, speed, straight)
  void Execute() override;
  void SetDirection(Vec2 direction);

 protected:
  float Speed() const;
};

class SkillFunction_Move_Trace : public SkillFunction_Move {  // follows its target
 public:
  void Execute() override;
  void SetTarget(MonsterController* monster) { target_ = monster; }

 protected:
  void Frame(float seconds) override;

 private:
  Handle<MonsterController> target_;
  Vec2 goal_;
};

class SkillFunction_Animator : public SkillFunction {  // tells the events of the clip player beside it
 public:
  void Initialize(SkillController& owner) override;
};

class SkillFunction_ActiveSound : public SkillFunction {
 public:
  SoundType soundType = SoundType::None;
  FIELDS(soundType)
  void Execute() override;
};

// Puts the copy where a monster is, and may stay with it.
class SkillFunction_Pick : public SkillFunction {
 public:
  Vec2 window{0, 0.8f};  // of those in reach, from the first to the last; follow: the skill's own target
  bool follow = false;
  float scatter = 0.2f;
  FIELDS(window, follow, scatter)
  void Execute() override;

 protected:
  void Frame(float seconds) override;

 private:
  Handle<MonsterController> target_;
};

// Goes to a place in a given way and tells that it has arrived: falls onto its own place, or is lobbed onto the field.
#define WAYS(X) X(Fall, 0) X(Lob, 1) X(Walk, 2)
ENUM(SkillWay, int, WAYS)
class SkillFunction_Move_GoToTarget : public SkillFunction {
 public:
  SkillWay way = SkillWay::Fall;
  float speed = 14, height = 7;
  FIELDS(way, speed, height)
  void Execute() override;

 protected:
  void Frame(float seconds) override;

 private:
  Vec2 from_, to_;
  float time_ = 0, length_ = 0;
};

// The copies of a cast may look different: each shows the picture of its number.
class SkillFunction_Look : public SkillFunction {
 public:
  std::vector<std::string> pictures;
  FIELDS(pictures)
  void Execute() override;
};

// For a moment the ground takes another colour, below everybody who stands on it.
class SkillFunction_Dim : public SkillFunction {
 public:
  Color color;
  float time = 1.2f;
  FIELDS(color, time)
  void Execute() override;
  void Clear() override;

 protected:
  void Frame(float seconds) override;

 private:
  float left_ = 0;
};
