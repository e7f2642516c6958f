// The resource dungeons: the mine, the vault and the kitchen. The heroes have one minute to destroy the stone or the
// vault, or to defeat the cooks.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "engine/world/path.h"

class ClipPlayer;
class Sprite;

class InGameStage_Dungeon : public InGameStage {
 public:
  CurrencyType SelectedStoneType() const { return Setup.stone; }
  Vec2 GetRandomWalkablePosition() const;  // returns a random free position of gridGraph
  void OnMonsterDied() override;           // ends the battle with a victory if this was the last monster
  void SetGamePause() override;            // grants the rewards so far, because the pause page shows them
  std::pair<CurrencyType, BigInteger> GetRewardSoFar() const override;

  Ref<PathGrid> gridGraph;
  // Sprites whose picture depends on the kind of hero stone. For example, "battle/ore" becomes "battle/ore-Fire".
  std::vector<Ref<Sprite>> stoneSprites;
  float resultDelay = 2;        // real seconds from a victory until the result page opens
  Ref<ClipPlayer> victoryClip;  // the clip that plays after a victory
  FIELDS(gridGraph, stoneSprites, resultDelay, victoryClip)

 protected:
  void PrepareStage() override;
  void OnEnd(bool isClear) override;
  void SaveResult(bool isClear) override;
  void SaveProgress() override;
  void OnUpdate(float seconds) override;

 private:
  void GrantRewardsSoFar();
  int lastGrantSecond_ = 0;                       // the second of the battle in which the rewards were last granted
  CurrencyType rewardType_ = CurrencyType::Gold;  // the reward that the display shows; Ingredient: several ingredients
};
