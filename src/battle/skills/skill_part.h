// The base class of a skill's parts. Each part does one thing: it moves a projectile, finds monsters, hits them or
// shows something. It reports events to its projectile with Notify, and the projectile's rules decide what happens then
// (projectile.h). The functions are defined in projectile.cpp.
//
// A skill's values are columns of the hero's row in Table_Skill. A field such as `damageIndex` is the number of a
// column: 1 is Value01. Its default is the column that nearly all skills use for this value. 0 means no column, and its
// value is 0.
#pragma once

#include <string_view>

#include "battle/skills/skill.h"

class Collider;
class SkillFunction_Copy;

// How a part uses the column that one of its index fields names. `build/check` compares the table's rows with the
// templates by this.
enum class ColumnUse : uint8_t { Unread, MayBeEmpty, Needed };

#define SKILL_NEWS(X) X(Enemy, 0) X(EnemyLeaves, 1) X(OutOfCamera, 2) X(Time, 3) X(Arrived, 4) X(End, 5) X(Event, 6)
ENUM(SkillEvent, int, SKILL_NEWS)

class SkillFunction : public Component {
 public:
  // Called once, when the skill's object is created.
  virtual void Initialize(SkillController& skillController) { Skill = &skillController; }
  virtual void Execute() {}  // called at each launch, when the cast's values are set
  // Called when the projectile has ended but is still visible for a moment.
  virtual void OnEnded() {}
  virtual void Clear() {}  // called when all projectiles of the cast have ended
  // Sets the direction of the projectile; the vector can have any length.
  virtual void SetDirection(Vec2 /*direction*/) {}
  virtual ColumnUse GetColumnUse(std::string_view /*indexField*/) const { return ColumnUse::Needed; }

  SkillController* Skill = nullptr;
  // The projectile to which this part belongs; null for the spawner on a skill's root.
  SkillFunction_Copy* projectile = nullptr;

 protected:
  bool IsPlaying() const;    // false when the projectile has ended
  bool IsFadingOut() const;  // true if the projectile has ended but is still visible
  // Reports an event to the projectile. `other` is the other collider of an overlap, `clipEvent` the name of a clip's
  // event.
  void Notify(SkillEvent event, Collider* other = nullptr, std::string_view clipEvent = {});
};
