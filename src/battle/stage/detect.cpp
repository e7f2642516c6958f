/*
 * Lists the monsters inside the area's collider in the order of arrival and picks targets from
 * that list. A boss above the top edge waits in coming_ until Frame finds it low enough. Both
 * lists hold plain pointers, so RemoveMonster must be called before a monster is destroyed or used
 * again.
 */
#include "battle/stage/detect.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/world/overlap.h"
#include "foundation/values/chance.h"
#include "foundation/values/numbers.h"

COMPONENT(InGameMonsterDetectController)

void InGameMonsterDetectController::Initialize() {
  Collider& area = *Owner().Get<Collider>();
  Listen(area.entered, [this](Collider& other) {
    MonsterController* monster = other.Owner().Get<MonsterController>();
    if (!monster || std::find(entered_.begin(), entered_.end(), monster) != entered_.end()) return;
    (IsHidden(*monster) ? coming_ : entered_).push_back(monster);
  });
  Listen(area.exited, [this](Collider& other) {
    if (MonsterController* monster = other.Owner().Get<MonsterController>()) RemoveMonster(*monster);
  });
}

void InGameMonsterDetectController::Clear() {
  entered_.clear();
  coming_.clear();
}

void InGameMonsterDetectController::RemoveMonster(MonsterController& monster) {
  std::erase(entered_, &monster);
  std::erase(coming_, &monster);
}

bool InGameMonsterDetectController::IsHidden(const MonsterController& monster) const {
  const Shape& area = Owner().Get<Collider>()->GetShape();
  // The top edge of the area: with a position of 1, an offset of 0.5 and a height of 6 it is 4.5.
  const float top = Owner().WorldPosition().y + area.offset.y + area.size.y / 2;
  return monster.IsBoss && !Stage().IsResourceDungeon() && monster.GetCenter().y > top;
}

void InGameMonsterDetectController::Frame(float) {
  std::erase_if(coming_, [this](MonsterController* boss) {
    if (IsHidden(*boss)) return false;
    entered_.push_back(boss);
    return true;
  });
}

MonsterController* InGameMonsterDetectController::GetNormalTargetMonster(MonsterController* previous) {
  if (entered_.empty()) return nullptr;
  for (size_t i = 0; i < std::min<size_t>(2, entered_.size()); ++i)
    if (previous && entered_[i] == previous) return previous;
  // The first monster is taken in nine of ten cases, the second in the others.
  return entered_[entered_.size() > 1 && GetRandom().Float() < 0.1f ? 1 : 0];
}

MonsterController* InGameMonsterDetectController::GetRandomTargetMonster(float start, float end) {
  if (entered_.empty()) return nullptr;
  if (Count() <= 5) return GetRandom().Pick(entered_);
  // For 20 monsters, 0.5 and 1 give the bounds 10 and 20; the cap at Count() - 1 keeps the index
  // inside the list.
  const int first = Function::RoundToInt(float(Count()) * start), last = Function::RoundToInt(float(Count()) * end);
  return entered_[size_t(std::min(GetRandom().Int(first, last), Count() - 1))];
}
