#include "engine/base/spelling.h"

#include <algorithm>
#include <cctype>
#include <numeric>
#include <utility>

namespace {
bool IsSame(unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); }

// How many letters have to be changed, added or left out.
size_t Difference(std::string_view a, std::string_view b) {
  std::vector<size_t> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (size_t i = 0; i < a.size(); ++i) {
    size_t corner = std::exchange(row[0], i + 1);
    for (size_t k = 0; k < b.size(); ++k)
      corner = std::exchange(row[k + 1], std::min({corner + !IsSame(a[i], b[k]), row[k + 1] + 1, row[k] + 1}));
  }
  return row.back();
}
}  // namespace

bool SameIgnoringCase(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, IsSame); }

std::string DidYouMean(std::string_view word, const std::vector<std::string_view>& names) {
  size_t least = 1 + word.size() / 3;
  std::string_view nearest;
  for (const std::string_view name : names)
    if (const size_t difference = Difference(word, name); difference <= least && !name.empty())
      if (nearest.empty() || difference < least) least = difference, nearest = name;
  return nearest.empty() ? "" : ": did you mean \"" + std::string(nearest) + "\"?";
}
