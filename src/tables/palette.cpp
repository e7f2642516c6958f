#include "tables/palette.h"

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
    if (const auto file = DataFile::Load(AssetPath("palette.json")); file && file->Root()) Read(read, *file->Root());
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
