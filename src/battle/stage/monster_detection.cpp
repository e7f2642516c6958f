/*
 * Keeps the monsters inside the detection collider in the order in which they became targets, and
 * picks targets from this list. The collider's events add and remove monsters. A boss that is
 * still too high waits in a second list until OnUpdate moves it to the first. The functions that
 * pick a target read only the first list, so a waiting boss can't be chosen.
 */
#include "battle/stage/monster_detection.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/world/overlap.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"

COMPONENT(InGameMonsterDetectController)

void InGameMonsterDetectController::Initialize() {
  Collider& detectionArea = *Owner().Get<Collider>();
  Listen(detectionArea.entered, [this](Collider& other) {
    MonsterController* monster = other.Owner().Get<MonsterController>();
    // A monster must be in the list once, or random picks would favour it and GetTargetCount would
    // be too high.
    const bool isKnown =
        std::find(targetsByEntryTime_.begin(), targetsByEntryTime_.end(), monster) != targetsByEntryTime_.end();
    if (!monster || isKnown) return;
    if (IsBossAboveDetectionArea(*monster))
      bossesAboveDetectionArea_.push_back(monster);
    else
      targetsByEntryTime_.push_back(monster);
  });
  Listen(detectionArea.exited, [this](Collider& other) {
    if (MonsterController* monster = other.Owner().Get<MonsterController>()) RemoveMonster(*monster);
  });
}

void InGameMonsterDetectController::Clear() {
  targetsByEntryTime_.clear();
  bossesAboveDetectionArea_.clear();
}

void InGameMonsterDetectController::RemoveMonster(MonsterController& monster) {
  std::erase(targetsByEntryTime_, &monster);
  std::erase(bossesAboveDetectionArea_, &monster);
}

bool InGameMonsterDetectController::IsBossAboveDetectionArea(const MonsterController& monster) const {
  const Shape& detectionArea = Owner().Get<Collider>()->GetShape();
  // With the object at y 0, an offset of 1 and a height of 10, the top is 0 + 1 + 5 = 6. A boss
  // with its center at 6.5 must wait, and at 6 it becomes a target. Bosses in resource dungeons
  // never wait.
  const float detectionAreaTop = Owner().WorldPosition().y + detectionArea.offset.y + detectionArea.size.y / 2;
  return monster.IsBoss && !Stage().IsResourceDungeon() && monster.GetCenter().y > detectionAreaTop;
}

void InGameMonsterDetectController::OnUpdate(float) {
  // The condition also moves the boss: it is appended to the targets, and the returned true
  // removes it from the waiting list. Its place in the order therefore depends on when it came low
  // enough, not on when it touched the collider.
  std::erase_if(bossesAboveDetectionArea_, [this](MonsterController* boss) {
    if (IsBossAboveDetectionArea(*boss)) return false;
    targetsByEntryTime_.push_back(boss);
    return true;
  });
}

MonsterController* InGameMonsterDetectController::GetNormalTargetMonster(MonsterController* previousTarget) {
  if (targetsByEntryTime_.empty()) return nullptr;
  // The previous target is only compared, never accessed, so it may be a monster that has already
  // left the list.
  for (size_t i = 0; i < std::min<size_t>(2, targetsByEntryTime_.size()); ++i)
    if (previousTarget && targetsByEntryTime_[i] == previousTarget) return previousTarget;
  // The first monster is chosen in 90% of the cases and the second in 10%. A single monster needs
  // no random number.
  const bool choosesSecondMonster = targetsByEntryTime_.size() > 1 && GetRandom().Float() < 0.1f;
  return targetsByEntryTime_[choosesSecondMonster ? 1 : 0];
}

MonsterController* InGameMonsterDetectController::GetRandomTargetMonster(float minRelativeEntryOrder,
                                                                         float maxRelativeEntryOrder) {
  if (targetsByEntryTime_.empty()) return nullptr;
  if (GetTargetCount() <= 5) return GetRandom().Pick(targetsByEntryTime_);
  // With 10 monsters and the limits 0.5 and 1, the indices are 5 and 10. Index 10 would be behind
  // the end, so the result is limited to 9.
  const int firstIndex = Function::RoundToInt(float(GetTargetCount()) * minRelativeEntryOrder),
            endIndex = Function::RoundToInt(float(GetTargetCount()) * maxRelativeEntryOrder);
  return targetsByEntryTime_[size_t(std::min(GetRandom().Int(firstIndex, endIndex), GetTargetCount() - 1))];
}
