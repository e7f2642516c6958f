// Players for samples.
#pragma once

#include "engine/world/world.h"

// One who has seen a few things, with the screens that popups need, and a room to stand behind them. No game runs: open
// what you want to see.
void BuildSamplePlayer(World& world);

// The whole game, in the restaurant, for one who has cleared every lesson and two chapters, and has some money.
void BuildSampleGame(World& world);
