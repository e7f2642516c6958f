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
  const auto of = Ranges().find(&type);
  if (of == Ranges().end()) return nullptr;
  const auto range = std::ranges::find(of->second, field, &DataRange::field);
  return range == of->second.end() ? nullptr : &*range;
}
