// What goblins and bosses leave beside the usual.
#pragma once

#include "battle/stage/in_game_stage.h"

class MonsterController;

void DropTreasure(const MonsterController& monster);

// In some eight pieces around a place, or above it.
void Scatter(CurrencyType type, BigInteger value, Vec2 place, float reach, float gap = 0);
