// Which monsters the heroes can reach, in the order in which they came.
#pragma once

#include <functional>

#include "battle/stage/in_game_stage.h"

class MonsterController;

class InGameMonsterDetectController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;

  bool IsDetectMonster() const { return !entered_.empty(); }
  int Count() const { return int(entered_.size()); }
  const std::vector<MonsterController*>& GetAllMonsters() const { return entered_; }
  void RemoveMonster(MonsterController& monster);

  // One of the two in front; the previous target, while it is one of them.
  virtual MonsterController* GetNormalTargetMonster(MonsterController* previous);
  // One by chance, from a part of the list: 0 is its beginning, the monster that came first, and 1 its end. Of five or
  // fewer it is any.
  MonsterController* GetRandomTargetMonster(float start, float end);

 protected:
  void Frame(float seconds) override;

 private:
  bool IsHidden(const MonsterController& monster) const;  // a boss, which is still half behind the clock at the top
  std::vector<MonsterController*> entered_;               // each leaves it when it dies or is cleared
  std::vector<MonsterController*> coming_;                // bosses that are still hidden; they leave it in the same way
};
