// Checks whether an ability of an awakening or relic changes a skill.
#pragma once

#include <string>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"

bool IsSkillAbility(UpgradeAbilityType ability);  // whether it changes a skill, and not the battle or the restaurant
// Returns the reason why the ability would change nothing at this step of a hero, or "".
std::string WhyUseless(UpgradeAbilityType ability, CharacterType hero, int step);
