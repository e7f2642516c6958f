#include "engine/base/spelling.h"

#include <algorithm>
#include <cctype>
#include <numeric>
#include <utility>

namespace {
bool IsSameLetter(unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); }

// The number of letters that must be changed, added or removed to turn `a` into `b`.
size_t CountDifferences(std::string_view a, std::string_view b) {
  std::vector<size_t> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (size_t i = 0; i < a.size(); ++i) {
    size_t diagonal = std::exchange(row[0], i + 1);
    for (size_t k = 0; k < b.size(); ++k)
      diagonal =
          std::exchange(row[k + 1], std::min({diagonal + !IsSameLetter(a[i], b[k]), row[k + 1] + 1, row[k] + 1}));
  }
  return row.back();
}
}  // namespace

bool IsEqualIgnoringCase(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, IsSameLetter); }

std::string SuggestName(std::string_view word, const std::vector<std::string_view>& names) {
  size_t minDifference = 1 + word.size() / 3;
  std::string_view nearest;
  for (const std::string_view name : names)
    if (const size_t difference = CountDifferences(word, name); difference <= minDifference && !name.empty())
      if (nearest.empty() || difference < minDifference) minDifference = difference, nearest = name;
  return nearest.empty() ? "" : ": did you mean \"" + std::string(nearest) + "\"?";
}
