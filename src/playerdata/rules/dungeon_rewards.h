// The levels of the dungeons: which of them the player can enter, and the rewards of the dungeons for stones, gold and
// ingredients. Battle, sweep and preview all use these functions.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/rules/battle_entry.h"

struct DungeonRewards {
  using Amounts = OrderedMap<CurrencyType, BigInteger>;

  static int GetHighestOpenLevel(StageType dungeon);  // 0 while the dungeon is closed

  // The rewards of a level, in the order of its table row. Empty if the level doesn't exist. The dungeon for stones
  // gives stones of the type `stone`. A relic can raise the gold of the dungeon for gold.
  static Amounts GetRewards(StageType dungeon, int level, CurrencyType stone);

  // Takes the price of a sweep, grants the rewards of the level, and shows them. Returns false if nothing was paid.
  static bool Sweep(const BattleEntry& entry, std::function<void()> onConfirmed = {});

  // Changes the featured stone at once, for a price. Returns false if nothing was paid.
  static bool BuyNextStone();
};
