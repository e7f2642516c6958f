// Whether the player can make a hero stronger right now: lists mark such heroes.
#pragma once

#include "foundation/character_type.h"

// An owned hero has the cards for its next awakening; else it can pay the next level; else, at its highest level and
// awakened four times, it can pay the next infusion.
bool CanUpgradeHero(CharacterType hero);
