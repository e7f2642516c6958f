// Tests of the enumerations whose names and values are stored in saves and tables.
#include "foundation/ids/types.h"

#include <gtest/gtest.h>

#include <set>

#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/event_type.h"
#include "foundation/ids/monster_type.h"
#include "foundation/ids/sound_type.h"
#include "foundation/ids/tutorial_type.h"

namespace {

// Runs the check once for each type in the list. Two names with one value could not be told apart
// when a stored number is read.
template <class... E>
void ExpectUniqueValues() {
  (
      [] {
        // Each type has its own set, as the same number may appear in different enumerations.
        std::set<int64_t> values;
        // `E{}` only selects the overload of NamesOf. The insertion reports false if the value is
        // already in the set.
        for (const auto& entry : NamesOf(E{}).Entries()) EXPECT_TRUE(values.insert(entry.value).second) << entry.name;
      }(),
      ...);
}

TEST(Types, HaveUniqueValues) {
  ExpectUniqueValues<CurrencyType, CharacterType, MonsterType, UserEventType, SoundType, EffectType, TutorialType,
                     UpgradeAbilityType>();
}

#define SEASONS(X) X(Spring, 0) X(Summer, 1) X(Winter, 2)
ENUM(Season, uint8_t, SEASONS)

TEST(Types, CanBeUsedInLoopsAndAsKeys) {
  // Checked while compiling, so the list of values must be usable in constant expressions.
  static_assert(enumValues<Season>.size() == 3 && enumValues<Season>[2] == Season::Winter);
  static_assert(enumValues<StageType>[0] == StageType::All);  // also if the numbers have gaps
  constexpr EnumArray<Season, const char*> names({"blossom", "sun", "snow"});
  // One argument fills all the elements: 3 * 90 and the 3 added to summer make 273.
  EnumArray<Season, int> days(90);
  days[Season::Summer] += 3;
  int sum = 0;
  for (const Season season : enumValues<Season>) {
    sum += days[season];
    EXPECT_NE(std::string_view(names[season]), "");
  }
  EXPECT_EQ(sum, 273);
  // Elements are 0 without an argument. The extra parentheses keep the comma between the template
  // arguments from splitting the argument of the macro.
  EXPECT_EQ((EnumArray<Season, int>()[Season::Winter]), 0);
}

TEST(Types, DishesHaveTheNumberOfTheirIngredient) {
  // The kind is in the leading digits and the item in the last four: 10005008 is an ingredient,
  // 20002003 a dish and 30001001 a recipe.
  EXPECT_EQ(Name(CurrencyType(10005008)), "Ingd_5008");
  EXPECT_EQ(int(CurrencyType::Food_2003), 20002003);
  EXPECT_EQ(Parse<CurrencyType>("Recipe_1001"), CurrencyType(30001001));
  for (const auto& currency : NamesOf(CurrencyType{}).Entries()) {
    // The markers carry the prefix of their kind but are no items, so the rule about prefixes
    // below does not hold for them.
    if (currency.name.ends_with("_Start") || currency.name.ends_with("_End")) continue;
    const auto type = CurrencyType(currency.value);
    EXPECT_EQ(Function::IsIngredient(type), currency.name.starts_with("Ingd_")) << currency.name;
    EXPECT_EQ(Function::IsFood(type), currency.name.starts_with("Food_")) << currency.name;
    EXPECT_EQ(Function::IsRecipe(type), currency.name.starts_with("Recipe_")) << currency.name;
  }
}

TEST(Types, HeroSoundsHaveTheNumberOfTheirHero) {
  for (const auto& sound : NamesOf(SoundType{}).Entries()) {
    // Above this limit a sound is the number of its hero times 10 plus one digit, so the division
    // by 10 gives the hero.
    if (sound.value <= 100000) continue;
    const std::string hero = Name(CharacterType(sound.value / 10));
    // The 8 counts the seven characters of "InGame_" and the underscore after the hero's name.
    // That underscore keeps a name from matching a longer one that begins with it.
    EXPECT_EQ(sound.name.substr(0, 8 + hero.size()), "InGame_" + hero + "_");
  }
}

}  // namespace
