// The dungeons' levels: which of them the player may play, and what those of the mine, the vault and the kitchen give.
// Battle, sweep and preview ask here.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/rules/entry.h"

struct DungeonRewards {
  using Amounts = OrderedMap<CurrencyType, BigInteger>;

  static int HighestOpenLevel(StageType dungeon);  // 0 while the dungeon is closed

  // In the row's order; empty for a level that doesn't exist. The mine gives the stone that it was entered for, the
  // vault's gold grows with a relic.
  static Amounts Of(StageType dungeon, int level, CurrencyType stone);

  // Takes the price of a sweep's entry, grants what the level gives now, and shows it. False: nothing was paid.
  static bool Sweep(const Entry& entry, std::function<void()> confirmed = {});

  // The hour of the mine's next stone begins at once, for a price. False: nothing was paid.
  static bool ChangeStone();
};
