// The words for tiers, elements, debuffs and abilities in the chosen language.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/types.h"

namespace Function {

const std::string& GetTierLanguage(Tier tier);           // plain: Table_Language has one in colour
const std::string& GetTypeLanguage(AttributeType type);  // None counts as Normal
const std::string& GetDebuffTypeLanguage(DebuffType type);

// The value of an ability, as fine as the tables have it: a product such as 9.099999 reads "9.1".
std::string GetAbilityValueText(float value);

// What an ability of an awakening or a relic does. Its targets stand as in the tables: the hero and the step of a
// skill, the tier of dishes, the step of heroes, or one or two elements. "" for a type that is no ability.
std::string GetCharacterAwakeLanguage(UpgradeAbilityType type, float value, std::string_view target01 = "",
                                      std::string_view target02 = "");

}  // namespace Function
