// The extra loot of goblins and bosses: gold, gems and rift stones.
#pragma once

#include "battle/stage/in_game_stage.h"

class MonsterController;

// Drops the extra loot of a goblin or a boss. Does nothing for an ordinary monster.
void DropTreasure(const MonsterController& monster);

// Divides `value` into about eight items, and drops them around `center`, but never below it. Their distance from
// `center` is between `minDistance` and `minDistance + maxExtraDistance`.
void SplitAndDropCurrency(CurrencyType type, BigInteger value, Vec2 center, float maxExtraDistance,
                          float minDistance = 0);
