// The rewards of three dungeons: one gives stones, one gives gold, and one gives ingredients.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/rules/battle_entry.h"

struct DungeonRewards {
  using Amounts = OrderedMap<CurrencyType, BigInteger>;

  // Returns the highest level that the player can enter, or 0 if the dungeon is closed.
  static int GetHighestOpenLevel(StageType dungeon);

  // Returns the rewards of a level, including the bonus of relics. If the dungeon gives stones, they have the type
  // `stoneType`.
  static Amounts GetRewards(StageType dungeon, int level, CurrencyType stoneType);

  // Charges the player, and grants the rewards of a level at once, without a battle. Returns false if the player can't
  // pay or can't sweep this level.
  static bool Sweep(const BattleEntry& entry, std::function<void()> onConfirmed = {});

  // Charges the player, and switches to the next featured stone. Returns false if the player can't pay.
  static bool PayToChangeFeaturedStone();
};
