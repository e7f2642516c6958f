// The stages of the chapters: how well the player has cleared them, their rewards, and sweeps.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "playerdata/saving/hooks.h"

struct InGameStageInfoData;

struct StageRewards {
  // How much of the wall was left at the best clear, in percent. Stages with 100 can be swept.
  static int GetClearProgress(int chapter, int stage);

  // An entry of a preview: the minimum that a clear gives. If the amount is random, `text` is shown instead of it.
  struct PreviewItem {
    CurrencyType type;
    BigInteger amount;
    std::string text;
  };
  static std::vector<PreviewItem> GetPreview(int chapter, int stage);
  static BigInteger GetMinTreasureGold(const BigInteger& battleGold);  // the minimum gold in a battle's treasure
  // Crystals for the crystal jar; 0 while no jar is being filled.
  static BigInteger GetJarCrystals(const InGameStageInfoData& row);

  // Rolls the rewards of a sweep, which is a clear without a battle. Doesn't grant them.
  static RewardLists RollSweep(int chapter, int stage);
  // Takes the price of a sweep, grants the rolled rewards, and shows them. Returns false if nothing was paid.
  static bool Sweep(int chapter, int stage);
};
