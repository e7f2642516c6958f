// What all building blocks of skills have in common. A part does one thing and tells what came of it; the copy that it
// belongs to turns such news into deeds (copy.h).
//
// Numbers come from the hero's row in Table_Skill: an index field names the column, and its default is the one that all
// skills use for it. Column 0 is none and reads 0.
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
  virtual void Leave() {}                           // its copy has ended, but is still seen for a moment
  virtual void Clear() {}                           // all copies of the skill have ended
  virtual void SetDirection(Vec2 /*direction*/) {}  // where its copy is sent, of any length
  virtual ColumnUse UseOf(std::string_view /*indexField*/) const { return ColumnUse::Needed; }

  SkillController* Skill = nullptr;
  SkillFunction_Copy* copy = nullptr;  // whose part it is; the spawner of a skill belongs to none

 protected:
  bool IsPlaying() const;  // false once its copy has ended
  bool IsLeaving() const;  // that is still seen
  // To the copy. `other` is the other side of an overlap, `event` the name of a clip's event.
  void Tell(SkillNews news, Collider* other = nullptr, std::string_view event = {});
};
