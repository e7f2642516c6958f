#include "battle/stage/monster_detection.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/world/overlap.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"

COMPONENT(InGameMonsterDetectController)

void InGameMonsterDetectController::Initialize() {
  Collider& area = *Owner().Get<Collider>();
  Listen(area.entered, [this](Collider& other) {
    MonsterController* monster = other.Owner().Get<MonsterController>();
    const bool isKnown =
        std::find(reachableMonsters_.begin(), reachableMonsters_.end(), monster) != reachableMonsters_.end();
    if (!monster || isKnown) return;
    if (IsHiddenBehindClock(*monster))
      hiddenBosses_.push_back(monster);
    else
      reachableMonsters_.push_back(monster);
  });
  Listen(area.exited, [this](Collider& other) {
    if (MonsterController* monster = other.Owner().Get<MonsterController>()) RemoveMonster(*monster);
  });
}

void InGameMonsterDetectController::Clear() {
  reachableMonsters_.clear();
  hiddenBosses_.clear();
}

void InGameMonsterDetectController::RemoveMonster(MonsterController& monster) {
  std::erase(reachableMonsters_, &monster);
  std::erase(hiddenBosses_, &monster);
}

bool InGameMonsterDetectController::IsHiddenBehindClock(const MonsterController& monster) const {
  const Shape& area = Owner().Get<Collider>()->GetShape();
  const float areaTop = Owner().WorldPosition().y + area.offset.y + area.size.y / 2;
  return monster.IsBoss && !Stage().IsResourceDungeon() && monster.GetCenter().y > areaTop;
}

void InGameMonsterDetectController::OnUpdate(float) {
  std::erase_if(hiddenBosses_, [this](MonsterController* boss) {
    if (IsHiddenBehindClock(*boss)) return false;
    reachableMonsters_.push_back(boss);
    return true;
  });
}

MonsterController* InGameMonsterDetectController::GetNormalTargetMonster(MonsterController* previousTarget) {
  if (reachableMonsters_.empty()) return nullptr;
  for (size_t i = 0; i < std::min<size_t>(2, reachableMonsters_.size()); ++i)
    if (previousTarget && reachableMonsters_[i] == previousTarget) return previousTarget;
  const bool choosesSecondMonster = reachableMonsters_.size() > 1 && GetRandom().Float() < 0.1f;
  return reachableMonsters_[choosesSecondMonster ? 1 : 0];
}

MonsterController* InGameMonsterDetectController::GetRandomTargetMonster(float minArrivalRank, float maxArrivalRank) {
  if (reachableMonsters_.empty()) return nullptr;
  if (GetMonsterCount() <= 5) return GetRandom().Pick(reachableMonsters_);
  const int firstIndex = Function::RoundToInt(float(GetMonsterCount()) * minArrivalRank),
            endIndex = Function::RoundToInt(float(GetMonsterCount()) * maxArrivalRank);
  return reachableMonsters_[size_t(std::min(GetRandom().Int(firstIndex, endIndex), GetMonsterCount() - 1))];
}
