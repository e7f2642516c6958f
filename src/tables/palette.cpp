#include "tables/palette.h"

#include <fmt/format.h>

#include "engine/base/data.h"
#include "engine/files/assets.h"

namespace {
// Reads a color for each value of the enum `Kind`. In the file, the color for Tier::Rare has the name "tier-Rare".
template <NamedEnum Kind>
EnumArray<Kind, Color> LoadColorsByKind(std::string_view colorNamePrefix) {
  EnumArray<Kind, Color> colors;
  const auto file = DataFile::Load(AssetPath("art/colors.json"));
  if (!file || !file->Root()) return colors;
  for (const Kind kind : members<Kind>) {
    const std::string colorName = fmt::format("{}-{}", colorNamePrefix, Name(kind));
    if (const DataNode* colorNode = file->Root()->Find(colorName))
      Read(colors[kind], *colorNode);
    else if (Name(kind) != "None")
      file->Root()->ReportError(fmt::format("the color \"{}\" is missing", colorName));
  }
  return colors;
}
}  // namespace

Color TierColor(Tier tier) {
  static const EnumArray<Tier, Color> colors = LoadColorsByKind<Tier>("tier");
  return colors[tier];
}

Color ElementColor(AttributeType element) {
  static const EnumArray<AttributeType, Color> colors = LoadColorsByKind<AttributeType>("type");
  return colors[element];
}
