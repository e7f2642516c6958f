// What awakenings and relics can do for a skill.
#pragma once

#include <string>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"

bool IsOfSkills(UpgradeAbilityType ability);  // else it is for the battle or the diner as a whole
// Why it would change nothing at this step of a hero, or "".
std::string WhyUseless(UpgradeAbilityType ability, CharacterType hero, int step);
