// What the stages of the chapters give: how well each was held, what is found there, and what a sweep brings.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "playerdata/saving/hooks.h"

struct InGameStageInfoData;

struct StageRewards {
  // How much of the wall was left after the best clear, in percent. With 100 the stage can be swept.
  static int ClearProgress(int chapter, int stage);

  // For a preview: the least that a clear gives. Where luck decides there is a text instead of the amount.
  struct Find {
    CurrencyType type;
    BigInteger amount;
    std::string text;
  };
  static std::vector<Find> Preview(int chapter, int stage);
  static BigInteger TreasureGold(const BigInteger& battleGold);   // the least that a battle's treasure holds
  static BigInteger JarCrystals(const InGameStageInfoData& row);  // for the crystal jar; 0 while none is filling

  // What a clear gives without a battle. Drawn anew each time; nothing is granted yet.
  static RewardLists RollSweep(int chapter, int stage);
  // Takes the price of an entry, grants what was drawn, and shows it. False: nothing was paid.
  static bool Sweep(int chapter, int stage);
};
