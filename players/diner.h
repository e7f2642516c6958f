// A restaurant without the rest of the game, for samples, tests and tools.
#pragma once

class World;

struct DinerPlayer {
  int chapter = 1, stage = 1;    // the last cleared stage
  int firePits = 1, tables = 1;  // the number of fire pits and tables
  int ingredients = 25;          // in all, in equal parts of each ingredient of the chapter
  int offlineSeconds = 0;        // the time since the player was last in the restaurant, in seconds
};

void BuildDiner(World& world, const DinerPlayer& player);

// Starts the whole game in this restaurant, with its menus in front.
void BuildDinerGame(World& world, const DinerPlayer& player);
