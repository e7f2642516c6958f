// The additional rewards that goblins and bosses drop when they die.
#pragma once

#include "battle/stage/in_game_stage.h"

class MonsterController;

void DropTreasure(const MonsterController& monster);  // does nothing for ordinary monsters

// Drops `value` in about eight pieces, at a distance of `gap` to `gap + radius` from `center`, beside it or above it.
void DropInPieces(CurrencyType type, BigInteger value, Vec2 center, float radius, float gap = 0);
