#include "engine/base/spelling.h"

#include <algorithm>
#include <cctype>
#include <numeric>
#include <utility>

namespace {
bool IsSameLetter(unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); }

// Returns how many letters must be changed, added or removed to turn `a` into `b` (the Levenshtein distance).
size_t CountDifferences(std::string_view a, std::string_view b) {
  std::vector<size_t> differencesByLengthOfB(b.size() + 1);
  std::iota(differencesByLengthOfB.begin(), differencesByLengthOfB.end(), 0);
  for (size_t i = 0; i < a.size(); ++i) {
    size_t differencesBeforeBothLetters = std::exchange(differencesByLengthOfB[0], i + 1);
    for (size_t k = 0; k < b.size(); ++k) {
      const size_t differencesWithChange = differencesBeforeBothLetters + !IsSameLetter(a[i], b[k]);
      const size_t differencesWithRemoval = differencesByLengthOfB[k + 1] + 1,
                   differencesWithAddition = differencesByLengthOfB[k] + 1;
      differencesBeforeBothLetters =
          std::exchange(differencesByLengthOfB[k + 1],
                        std::min({differencesWithChange, differencesWithRemoval, differencesWithAddition}));
    }
  }
  return differencesByLengthOfB.back();
}
}  // namespace

bool IsEqualIgnoringCase(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, IsSameLetter); }

std::string GetSuggestionText(std::string_view word, const std::vector<std::string_view>& names) {
  const size_t maxDifferences = 1 + word.size() / 3;
  size_t minDifferences = maxDifferences + 1;
  std::string_view mostSimilar;
  for (const std::string_view name : names) {
    const size_t differences = CountDifferences(word, name);
    if (!name.empty() && differences < minDifferences) minDifferences = differences, mostSimilar = name;
  }
  return mostSimilar.empty() ? "" : ": did you mean \"" + std::string(mostSimilar) + "\"?";
}
