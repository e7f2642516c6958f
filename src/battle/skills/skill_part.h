// The base class of a skill's parts. Each part does one thing: it moves a projectile, finds monsters, hits monsters or
// shows something. A part reports events to its projectile with ReportEvent. The projectile has rules that say what
// happens after an event (projectile.h). The functions of this class are defined in projectile.cpp.
//
// The numbers of a skill are in the columns Value01, Value02 and so on of its row in Table_Skill. Fields such as
// `damageColumn` say which column a part reads: 1 means Value01, and 0 means that the part reads no column and uses 0
// as the value. The default is the column that nearly all skills use.
#pragma once

#include <string_view>

#include "battle/skills/skill.h"

class Collider;
class SkillFunction_Copy;

constexpr int noColumn = 0;  // the value of a column field if the part reads no column

// Whether a part of a skill reads a column of Table_Skill, and whether this column can be empty. The tool `build/check`
// needs this.
enum class TableColumnUse : uint8_t { Unread, MayBeEmpty, Needed };

#define SKILL_NEWS(X) \
  X(EnemyEnters, 0) X(EnemyLeaves, 1) X(OutOfCamera, 2) X(Time, 3) X(Arrived, 4) X(End, 5) X(ClipEvent, 6)
ENUM(SkillEvent, int, SKILL_NEWS)

class SkillFunction : public Component {
 public:
  // Called only once, when the object of the skill is created.
  virtual void Initialize(SkillController& skillController) { Skill = &skillController; }
  virtual void Execute() {}  // called each time that the part starts
  // If this part still waits for its hit, hits now. Called before an event ends the projectile or restarts this part,
  // because a long frame can contain this event and also the time of the hit.
  virtual void FinishPendingHit() {}
  virtual void OnEnded() {}  // called when the projectile has ended, but is still visible
  virtual void Clear() {}    // called when all projectiles of the cast have ended
  // Sets the projectile's direction of flight. The vector can have any length.
  virtual void SetDirection(Vec2 /*direction*/) {}
  virtual TableColumnUse GetUseOfTableColumn(std::string_view /*columnMemberName*/) const {
    return TableColumnUse::Needed;
  }

  SkillController* Skill = nullptr;
  // The projectile to which this part belongs. Null if the part belongs to the whole skill.
  SkillFunction_Copy* parentProjectile = nullptr;

 protected:
  bool IsPlaying() const;       // returns false when the projectile has ended
  bool IsDisappearing() const;  // returns true when the projectile has ended, but is still visible
  // Reports an event to the projectile. `other` is the collider of the touched monster. `clipEvent` is the name of the
  // event in an animation clip.
  void ReportEvent(SkillEvent event, Collider* other = nullptr, std::string_view clipEvent = {});
};
