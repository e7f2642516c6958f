// Returns the names of tiers, elements and debuffs, and describes abilities, in the player's language.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/types.h"

namespace Function {

const std::string& GetTierLanguage(Tier tier);  // without a color tag; Table_Language::GetTierLanguage adds one
const std::string& GetTypeLanguage(AttributeType type);  // None has the name of Normal
const std::string& GetDebuffTypeLanguage(DebuffType type);

// Converts the value of an ability to a text with at most three decimals: 9.099999 gives "9.1".
std::string GetAbilityValueText(float value);

// Describes an ability of an awakening or a relic. Returns "" for a type that isn't an ability. The targets tell what
// the ability improves. Their meaning depends on the type:
//   skills: `target01` is the hero, `target02` the step of the skill
//   OG_FoodPrice_Grade: `target01` is the tier of the dishes
//   IG_Star_Dmg: `target01` is the step of the heroes
//   bonuses for elements: each target is an element; `target02` may be empty
std::string GetCharacterAwakeLanguage(UpgradeAbilityType type, float value, std::string_view target01 = "",
                                      std::string_view target02 = "");

}  // namespace Function
