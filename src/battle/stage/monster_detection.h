// Lists the monsters that the heroes can reach, in the order in which they have entered the heroes' range, and picks
// targets from them.
#pragma once

#include <functional>

#include "battle/stage/in_game_stage.h"

class MonsterController;

class InGameMonsterDetectController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;

  bool IsDetectMonster() const { return !reachableMonsters_.empty(); }
  int GetMonsterCount() const { return int(reachableMonsters_.size()); }
  const std::vector<MonsterController*>& GetAllMonsters() const { return reachableMonsters_; }
  void RemoveMonster(MonsterController& monster);

  // Returns `previous` if it is still one of the first two monsters; otherwise the first monster, or sometimes the
  // second. Returns null if no monster can be reached.
  virtual MonsterController* GetNormalTargetMonster(MonsterController* previous);
  // Returns a random monster from a part of the list: 0 is its beginning, with the monster that arrived first, and 1
  // its end. If there are at most five monsters, it can return any of them, and null if there are none.
  MonsterController* GetRandomTargetMonster(float start, float end);

 protected:
  void Frame(float seconds) override;

 private:
  bool IsHidden(const MonsterController& monster)
      const;  // whether the monster is a boss that the clock at the top of the screen still covers
  std::vector<MonsterController*> reachableMonsters_;  // dead and cleared monsters are removed by RemoveMonster
  std::vector<MonsterController*> hiddenBosses_;       // bosses in range that IsHidden excludes for now
};
