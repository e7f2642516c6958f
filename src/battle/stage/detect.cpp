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
    entered_.push_back(monster);
    detected();
  });
  Listen(area.exited, [this](Collider& other) {
    if (MonsterController* monster = other.Owner().Get<MonsterController>()) RemoveMonster(*monster);
  });
}

void InGameMonsterDetectController::Clear() { entered_.clear(); }

void InGameMonsterDetectController::RemoveMonster(MonsterController& monster) { std::erase(entered_, &monster); }

MonsterController* InGameMonsterDetectController::GetNormalTargetMonster(MonsterController* previous) {
  if (entered_.empty()) return nullptr;
  for (size_t i = 0; i < std::min<size_t>(2, entered_.size()); ++i)
    if (previous && entered_[i] == previous) return previous;
  return entered_[entered_.size() > 1 && Chance().Float() < 0.1f ? 1 : 0];
}

MonsterController* InGameMonsterDetectController::GetRandomTargetMonster(float start, float end) {
  if (entered_.empty()) return nullptr;
  if (Count() <= 5) return Chance().Pick(entered_);
  const int first = Function::RoundToInt(float(Count()) * start), last = Function::RoundToInt(float(Count()) * end);
  return entered_[size_t(std::min(Chance().Int(first, last), Count() - 1))];
}
