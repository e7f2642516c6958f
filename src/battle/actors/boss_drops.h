// The additional drops of goblins and bosses: gold, gems and stones.
#pragma once

#include "battle/stage/in_game_stage.h"

class MonsterController;

// Creates the additional drops of a goblin or a boss. Does nothing for an ordinary monster.
void DropTreasure(const MonsterController& monster);

// Splits `value` into about eight drops beside and above `center`. Their distance from `center` is between `gap` and
// `gap + radius`.
void DropInPieces(CurrencyType type, BigInteger value, Vec2 center, float radius, float gap = 0);
