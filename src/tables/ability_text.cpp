/*
 * Turns enum values into translation keys, such as a prefix plus the value's name, and looks up
 * the text for them. For abilities, the type first selects a translated pattern, and then decides
 * how the target texts are read and which arguments fill the pattern. Targets that can't be parsed
 * fall back to a default value, so a bad target still gives a description.
 */
#include "tables/ability_text.h"

#include <charconv>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/skill.h"

namespace Function {
namespace {
const std::string& TranslateName(std::string_view keyPrefix, const std::string& name) {
  return Translate(std::string(keyPrefix) + name);
}

// Reads the number of a skill step from a text such as "2" or "2.0". Returns 0 if the text isn't a number.
int ParseRoundedNumber(std::string_view text) {
  // The start value matters: from_chars leaves it unchanged if the text doesn't start with a
  // number. Text after the number is ignored.
  float number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return RoundToInt(number);
}

std::string GetHeroSkillName(std::string_view heroName, std::string_view skillStepText) {
  // An unknown hero name becomes None. If the table has no skill for the hero and step, the
  // description shows "-" in place of the name.
  const CharacterType characterType = Parse<CharacterType>(heroName).value_or(CharacterType::None);
  const SkillData* skill = Table_Skill::Instance()->GetSkillData(characterType, ParseRoundedNumber(skillStepText));
  return skill ? skill->Name() : "-";
}

std::string GetElementName(std::string_view name) {
  // An empty target must stay empty, because None would be shown with the name of Normal.
  return name.empty() ? "" : GetTypeLanguage(Parse<AttributeType>(name).value_or(AttributeType::None));
}

bool IsAbilityBetween(UpgradeAbilityType type, UpgradeAbilityType start, UpgradeAbilityType end) {
  // Both limits are excluded, because the Start and End values only mark a group and aren't
  // abilities themselves.
  return type > start && type < end;
}
}  // namespace

const std::string& GetTierLanguage(Tier tier) {
  // A value outside the range from Normal to Legend uses the key of Normal.
  return TranslateName("Tier_", Name(tier > Tier::Normal && tier <= Tier::Legend ? tier : Tier::Normal));
}

const std::string& GetTypeLanguage(AttributeType type) {
  return TranslateName(
      "Type_", Name(type > AttributeType::Normal && type <= AttributeType::Grass ? type : AttributeType::Normal));
}

const std::string& GetDebuffTypeLanguage(DebuffType type) { return TranslateName("Debuff_Name_", Name(type)); }

std::string GetAbilityValueText(float value) { return RemoveTrailingZeros(FormatWithDecimals(value, 3)); }

std::string GetCharacterAwakeLanguage(UpgradeAbilityType type, float value, std::string_view target01,
                                      std::string_view target02) {
  using enum UpgradeAbilityType;
  const bool isSkillAbility = IsAbilityBetween(type, Skill_Start, Skill_End);
  const bool isRestaurantAbility = IsAbilityBetween(type, OG_Start, OG_End);
  const bool isBattleAbility = IsAbilityBetween(type, IG_Start, IG_End);
  // This check comes before the lookup, so no translation is requested for a marker or a type
  // outside the three groups.
  if (!isSkillAbility && !isRestaurantAbility && !isBattleAbility) return "";
  const std::string textPattern = TranslateName("Awake_", Name(type));
  const std::string valueText = GetAbilityValueText(value);
  if (isSkillAbility) return FormatText(textPattern, GetHeroSkillName(target01, target02), valueText);
  if (type == OG_FoodPrice_Grade)
    return FormatText(textPattern, GetTierLanguage(Parse<Tier>(target01).value_or(Tier::Normal)), valueText);
  if (type == IG_Star_Dmg) return FormatText(textPattern, ParseRoundedNumber(target01), valueText);
  if (!ImprovesOnlyCertainElements(type)) return FormatText(textPattern, valueText);
  // The slash is added only with a second element, so a single element is shown by its name alone.
  const std::string elementNames = GetElementName(target01) + (target02.empty() ? "" : "/" + GetElementName(target02));
  return FormatText(textPattern, elementNames, valueText);
}

}  // namespace Function
