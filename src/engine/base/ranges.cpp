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
  if (const auto typeRanges = Ranges().find(&type); typeRanges != Ranges().end())
    if (const auto range = std::ranges::find(typeRanges->second, field, &DataRange::field);
        range != typeRanges->second.end())
      return &*range;
  return type.base ? FindRange(type.base(), field) : nullptr;
}
