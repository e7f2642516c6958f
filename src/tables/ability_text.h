// The names of tiers, elements and debuffs, and the descriptions of abilities, in the player's language.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/types.h"

namespace Function {

const std::string& GetTierLanguage(Tier tier);  // without a color tag; Table_Language::GetTierLanguage adds one
const std::string& GetTypeLanguage(AttributeType type);  // None has the name of Normal
const std::string& GetDebuffTypeLanguage(DebuffType type);

// The value of an ability, rounded to three decimals: 9.099999 gives "9.1".
std::string GetAbilityValueText(float value);

// Describes an ability of an awakening or a relic. The targets are texts as in the tables. Depending on the type, they
// are the hero and the step of a skill, the tier of dishes, the step of heroes, or one or two elements. Returns "" for
// a type that isn't an ability.
std::string GetCharacterAwakeLanguage(UpgradeAbilityType type, float value, std::string_view target01 = "",
                                      std::string_view target02 = "");

}  // namespace Function
