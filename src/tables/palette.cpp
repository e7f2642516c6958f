#include "tables/palette.h"

#include <fmt/format.h>

#include <map>

#include "engine/base/data.h"
#include "engine/files/assets.h"

namespace {
struct Palette {
  std::map<Tier, Color> tiers;
  std::map<AttributeType, Color> elements;
  FIELDS(tiers, elements)
};

const Palette& ThePalette() {
  static const Palette palette = [] {
    Palette read;
    const auto file = DataFile::Load(AssetPath("palette.json"));
    if (!file || !file->Root()) return read;
    Read(read, *file->Root());
    for (const Tier tier : members<Tier>)
      if (!read.tiers.contains(tier)) file->Root()->Complain(fmt::format("\"tiers\" has no colour for {}", Name(tier)));
    for (const AttributeType element : members<AttributeType>)
      if (element != AttributeType::None && !read.elements.contains(element))
        file->Root()->Complain(fmt::format("\"elements\" has no colour for {}", Name(element)));
    return read;
  }();
  return palette;
}

template <class Key>
Color Look(const std::map<Key, Color>& colors, Key key) {
  const auto found = colors.find(key);
  return found == colors.end() ? Color() : found->second;
}
}  // namespace

Color TierColor(Tier tier) { return Look(ThePalette().tiers, tier); }
Color ElementColor(AttributeType element) { return Look(ThePalette().elements, element); }
