// A restaurant without the game around it, for samples, tests and tools: as far as its player has come.
#pragma once

class World;

struct DinerPlayer {
  int chapter = 1, stage = 1;  // cleared up to this one
  int pits = 1, tables = 1;
  int ingredients = 25;  // spread over the chapter's kinds
  int away = 0;          // seconds
};

void BuildDiner(World& world, const DinerPlayer& player);

// The same with the whole game around it: its menus lie over the room.
void BuildDinerGame(World& world, const DinerPlayer& player);
