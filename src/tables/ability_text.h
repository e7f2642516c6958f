// The words for tiers, elements, debuffs and abilities in the chosen language.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/types.h"

namespace Function {

const std::string& GetTierLanguage(Tier tier);           // without colour; for a coloured one see Table_Language
const std::string& GetTypeLanguage(AttributeType type);  // None counts as Normal
const std::string& GetDebuffTypeLanguage(DebuffType type);

// The value of an ability, rounded to the precision of the tables: 9.099999 gives "9.1".
std::string GetAbilityValueText(float value);

// Describes an ability of an awakening or a relic. The targets are written as in the tables: the hero and step of a
// skill, the tier of dishes, the step of heroes, or one or two elements. "" if the type is no ability.
std::string GetCharacterAwakeLanguage(UpgradeAbilityType type, float value, std::string_view target01 = "",
                                      std::string_view target02 = "");

}  // namespace Function
