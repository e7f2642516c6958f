// Finds the monsters that the heroes can reach, and picks targets. Sorts the monsters by when they came into range.
#pragma once

#include <functional>

#include "battle/stage/in_game_stage.h"

class MonsterController;

class InGameMonsterDetectController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;

  bool IsDetectMonster() const { return !targetsByEntryTime_.empty(); }
  int GetTargetCount() const { return int(targetsByEntryTime_.size()); }
  const std::vector<MonsterController*>& GetAllMonsters() const { return targetsByEntryTime_; }
  void RemoveMonster(MonsterController& monster);

  // Returns the target for a normal attack: one of the first two monsters in range. Keeps `previousTarget` if possible.
  // Returns null if no monster is in range.
  virtual MonsterController* GetNormalTargetMonster(MonsterController* previousTarget);
  // Returns a random monster in range whose relative entry order is between these limits. This order is 0 for the
  // monster that came into range first, and 1 for the last one. Ignores the limits if there are at most 5 monsters.
  // Returns null if no monster is in range.
  MonsterController* GetRandomTargetMonster(float minRelativeEntryOrder, float maxRelativeEntryOrder);

 protected:
  void OnUpdate(float seconds) override;

 private:
  bool IsBossAboveDetectionArea(const MonsterController& monster) const;
  std::vector<MonsterController*> targetsByEntryTime_;
  std::vector<MonsterController*> bossesAboveDetectionArea_;  // bosses that the clock on the screen still hides
};
