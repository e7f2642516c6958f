// What each hero is worth: alone against monsters that don't end, in a real team, and once a battle.
#pragma once

#include <string>

#include "tools/balance/curves.h"

// Damage a second by hero and star, against a boss, a row and a crowd, and what a merge gains. With lives, also how
// often teams with him win, and what legends' finishers take: there real players of so many lives lend their strength.
std::string CompareHeroes(int lives, const Habits& habits);
