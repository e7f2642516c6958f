// The mine, the vault and the kitchen: nobody attacks the wall there. Heroes are chosen first; then there is a minute
// in which all have to fall who stand in the way of the gain.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "engine/world/path.h"

class ClipPlayer;
class Sprite;

class InGameStage_Dungeon : public InGameStage {
 public:
  CurrencyType SelectedStoneType() const { return Setup.stone; }
  Vec2 GetRandomWalkablePosition() const;  // the middle if nobody can walk here
  void OnMonsterDied() override;           // the last one wins the battle
  void SetGamePause() override;            // whose page shows what the counter does
  std::pair<CurrencyType, BigInteger> GetRewardSoFar() const override;

  Ref<PathGrid> gridGraph;
  std::vector<Ref<Sprite>> ofStone;  // pictures that there are for each stone: "battle/ore" is then "battle/ore-Fire"
  float resultDelay = 2;             // real seconds in which a victory is watched
  Ref<ClipPlayer> won;               // plays meanwhile
  FIELDS(gridGraph, ofStone, resultDelay, won)

 protected:
  void Prepare() override;
  void Ending(bool isClear) override;
  void SaveResult(bool isClear) override;
  void SaveProgress() override;
  void Frame(float seconds) override;

 private:
  void Advance();
  int advancedAt_ = 0;                            // a second of the battle
  CurrencyType rewardType_ = CurrencyType::Gold;  // what it pays; several ingredients are counted together
};
