// Creates players for samples, tests and tools, and tells how far they have come in the game.
#pragma once

#include <vector>

#include "engine/world/world.h"
#include "foundation/ids/tutorial_type.h"

// Marks all tutorials except `remaining` as done for the present player, which also unlocks what they unlock.
void SetTutorialsDone(const std::vector<TutorialType>& remaining = {});
// Marks all tutorials except `remaining` as done in the save of a new player. Call it before the game starts. The
// player then begins in the restaurant.
void SetTutorialsOfNewPlayerDone(const std::vector<TutorialType>& remaining = {});

// Creates a player with some items, the screens that popups need, and a room as background. The game itself doesn't
// run. Tests then open the popup that they need.
void BuildSamplePlayer(World& world);

// Starts the whole game in the restaurant. The player has done all tutorials, cleared two chapters, and has some money.
void BuildSampleGame(World& world);

// Adds a manager to the world and loads it, if there is none yet.
template <class Manager>
void AddManagerIfMissing(World& world) {
  if (!Manager::IsInstance()) world.Root().Add<Manager>().Load();
}
