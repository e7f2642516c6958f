#include "engine/base/ranges.h"

#include <algorithm>
#include <unordered_map>

namespace {
auto& Ranges() {
  static std::unordered_map<const DataType*, std::vector<DataRange>> ranges;
  return ranges;
}
}  // namespace

bool AddRanges(const DataType& type, std::vector<DataRange> ranges) {
  return Ranges().emplace(&type, std::move(ranges)).second;
}

const DataRange* FindRange(const DataType& type, std::string_view field) {
  if (const auto of = Ranges().find(&type); of != Ranges().end())
    if (const auto range = std::ranges::find(of->second, field, &DataRange::field); range != of->second.end())
      return &*range;
  return type.base ? FindRange(type.base(), field) : nullptr;
}
