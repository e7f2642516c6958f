// The rewards for clearing a stage. In a sweep, the player pays and gets these rewards at once, without a battle.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "playerdata/saving/game_callbacks.h"

struct InGameStageInfoData;

struct StageRewards {
  // Returns the wall's health at the end of the player's best battle, in percent.
  static int GetBestWallHealthPercent(int chapter, int stage);

  // A reward in the preview of a stage.
  struct PreviewItem {
    CurrencyType type;
    BigInteger amount;  // the minimum amount that the player gets
    std::string text;   // if this text isn't empty, the preview shows it instead of the amount
  };
  static std::vector<PreviewItem> GetPreview(int chapter, int stage);
  // Returns the minimum gold in a treasure: `battleGold`, multiplied by the lowest ratio in GoldRatioRange.
  static BigInteger GetMinTreasureGold(const BigInteger& battleGold);
  // Returns how many crystals a stage adds to the crystal jar.
  static BigInteger GetCrystalsForJar(const InGameStageInfoData& stageRow);

  // Returns random rewards for a sweep, but doesn't grant them.
  static RewardLists RollSweepRewards(int chapter, int stage);
  // Charges the player, and grants the rewards of a stage at once, without a battle. Returns false if the player can't
  // pay or can't sweep this stage.
  static bool Sweep(int chapter, int stage);
};
