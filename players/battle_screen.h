#pragma once

#include "battle/stage/in_game_stage.h"
#include "players/battle.h"

// Starts a battle with its screen and without a bot: choices are shown to the player. Returns the stage.
InGameStage& BuildBattleWithScreen(World& world, BattlePlayer player = {}, const BattleSetup& setup = {});
