#include "tables/palette.h"

#include <fmt/format.h>

#include "engine/base/data.h"
#include "engine/files/assets.h"

namespace {
// Reads a color for each value of the enum `EnumType` from art/colors.json. The names of these colors begin with the
// prefix: with the prefix "tier", the color for Tier::Rare is "tier-Rare".
template <NamedEnum EnumType>
EnumArray<EnumType, Color> LoadColorOfEachEnumValue(std::string_view colorNamePrefix) {
  EnumArray<EnumType, Color> colors;
  const auto file = DataFile::Load(AssetPath("art/colors.json"));
  if (!file || !file->Root()) return colors;
  for (const EnumType enumValue : enumValues<EnumType>) {
    const std::string colorName = fmt::format("{}-{}", colorNamePrefix, Name(enumValue));
    if (const DataNode* colorNode = file->Root()->Find(colorName))
      Read(colors[enumValue], *colorNode);
    else if (Name(enumValue) != "None")
      file->Root()->ReportError(fmt::format("the color \"{}\" is missing", colorName));
  }
  return colors;
}
}  // namespace

Color TierColor(Tier tier) {
  static const EnumArray<Tier, Color> colors = LoadColorOfEachEnumValue<Tier>("tier");
  return colors[tier];
}

Color ElementColor(AttributeType element) {
  static const EnumArray<AttributeType, Color> colors = LoadColorOfEachEnumValue<AttributeType>("type");
  return colors[element];
}
