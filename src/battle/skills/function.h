// The base of all parts of a skill. A part does one thing: it moves, touches, hits or shows something. It tells its
// copy what has happened, and the rules of the copy say what follows (copy.h). The code stands in copy.cpp.
//
// Numbers come from the hero's row in Table_Skill. A field such as `damageIndex` is the number of a column: 1 is
// Value01. Its default is the column that all skills use for it. 0 is no column, and reads as 0.
#pragma once

#include <string_view>

#include "battle/skills/skill.h"

class Collider;
class SkillFunction_Copy;

// What a setting makes of the column that it names: `build/check` compares rows and templates by it.
enum class ColumnUse : uint8_t { Unread, MayBeEmpty, Needed };

#define SKILL_NEWS(X) X(Enemy, 0) X(EnemyLeaves, 1) X(OutOfCamera, 2) X(Time, 3) X(Arrived, 4) X(End, 5) X(Event, 6)
ENUM(SkillNews, int, SKILL_NEWS)

class SkillFunction : public Component {
 public:
  virtual void Initialize(SkillController& skillController) { Skill = &skillController; }  // once
  virtual void Execute() {}                         // at each launch; the cast's numbers stand
  virtual void OnEnded() {}                         // its copy has ended, but is still seen for a moment
  virtual void Clear() {}                           // all copies of the skill have ended
  virtual void SetDirection(Vec2 /*direction*/) {}  // where its copy is sent, of any length
  virtual ColumnUse UseOf(std::string_view /*indexField*/) const { return ColumnUse::Needed; }

  SkillController* Skill = nullptr;
  SkillFunction_Copy* projectile = nullptr;  // whose part it is; the spawner of a skill belongs to none

 protected:
  bool IsPlaying() const;    // false once its copy has ended
  bool IsFadingOut() const;  // that is still seen
  // To the copy. `other` is the other side of an overlap, `event` the name of a clip's event.
  void Notify(SkillNews news, Collider* other = nullptr, std::string_view event = {});
};
