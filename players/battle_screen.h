#pragma once

#include "battle/stage/in_game_stage.h"
#include "players/battle.h"

// A battle with its screen, which asks the player.
InGameStage& BuildScreen(World& world, BattlePlayer player = {}, const BattleSetup& call = {});
