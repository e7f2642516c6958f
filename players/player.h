// Who plays, and how far he has come.
#pragma once

#include <vector>

#include "engine/world/world.h"
#include "foundation/ids/tutorial_type.h"

// All lessons lie behind the player, and all that they open is open.
void SetTutorialsDone();
// The same for the new player whom the next start of the game finds, but for those `left`. He begins in the restaurant.
void SetTutorialsOfNewPlayerDone(const std::vector<TutorialType>& left = {});

// One who has seen a few things, with the screens that popups need, and a room to stand behind them. No game runs: open
// what you want to see.
void BuildSamplePlayer(World& world);

// The whole game, in the restaurant, for one who has cleared every lesson and two chapters, and has some money.
void BuildSampleGame(World& world);

// A manager that the scene relies on, if nobody has brought it.
template <class Manager>
void Need(World& world) {
  if (!Manager::IsInstance()) world.Root().Add<Manager>().Load();
}
