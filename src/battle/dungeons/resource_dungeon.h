// The resource dungeons: the mine, the vault and the kitchen. Nothing attacks the wall there. The player first chooses
// his heroes; then he has one minute to destroy what protects the reward.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "engine/world/path.h"

class ClipPlayer;
class Sprite;

class InGameStage_Dungeon : public InGameStage {
 public:
  CurrencyType SelectedStoneType() const { return Setup.stone; }
  Vec2 GetRandomWalkablePosition() const;  // a random position on gridGraph; the center if there is none
  void OnMonsterDied() override;           // the death of the last monster wins the battle
  void SetGamePause() override;            // grants the present rewards first, because the pause page shows them
  std::pair<CurrencyType, BigInteger> GetRewardSoFar() const override;

  Ref<PathGrid> gridGraph;
  std::vector<Ref<Sprite>>
      stoneSprites;             // sprites with one picture for each stone: "battle/ore" becomes "battle/ore-Fire"
  float resultDelay = 2;        // real seconds between a victory and its result
  Ref<ClipPlayer> victoryClip;  // the clip that plays after a victory
  FIELDS(gridGraph, stoneSprites, resultDelay, victoryClip)

 protected:
  void Prepare() override;
  void OnEnd(bool isClear) override;
  void SaveResult(bool isClear) override;
  void SaveProgress() override;
  void Frame(float seconds) override;

 private:
  void GrantRewardsSoFar();
  // The last second of the battle in which the rewards were granted.
  int lastGrantSecond_ = 0;
  CurrencyType rewardType_ = CurrencyType::Gold;  // the dungeon's reward; several ingredients are counted together
};
