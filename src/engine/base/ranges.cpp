#include "engine/base/ranges.h"

#include <algorithm>
#include <unordered_map>

namespace {
auto& RangesOfAllTypes() {
  static std::unordered_map<const DataType*, std::vector<DataRange>> ranges;
  return ranges;
}
}  // namespace

bool AddRanges(const DataType& type, std::vector<DataRange> ranges) {
  return RangesOfAllTypes().emplace(&type, std::move(ranges)).second;
}

const DataRange* FindAllowedRange(const DataType& type, std::string_view field) {
  if (const auto found = RangesOfAllTypes().find(&type); found != RangesOfAllTypes().end())
    for (const DataRange& range : found->second)
      if (range.field == field) return &range;
  return type.base ? FindAllowedRange(type.base(), field) : nullptr;
}
