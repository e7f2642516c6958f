#include "engine/base/spelling.h"

#include <algorithm>
#include <cctype>
#include <numeric>
#include <utility>

namespace {
bool IsSameLetter(unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); }

// Returns how many letters must be changed, added or removed to turn `a` into `b` (the Levenshtein distance).
size_t GetEditDistance(std::string_view a, std::string_view b) {
  std::vector<size_t> distancesToPrefixesOfB(b.size() + 1);
  std::iota(distancesToPrefixesOfB.begin(), distancesToPrefixesOfB.end(), 0);
  for (size_t indexInA = 0; indexInA < a.size(); ++indexInA) {
    size_t distanceOfPreviousPrefixes = std::exchange(distancesToPrefixesOfB[0], indexInA + 1);
    for (size_t indexInB = 0; indexInB < b.size(); ++indexInB) {
      const size_t distanceWithChange = distanceOfPreviousPrefixes + !IsSameLetter(a[indexInA], b[indexInB]);
      const size_t distanceWithRemoval = distancesToPrefixesOfB[indexInB + 1] + 1,
                   distanceWithAddition = distancesToPrefixesOfB[indexInB] + 1;
      distanceOfPreviousPrefixes =
          std::exchange(distancesToPrefixesOfB[indexInB + 1],
                        std::min({distanceWithChange, distanceWithRemoval, distanceWithAddition}));
    }
  }
  return distancesToPrefixesOfB.back();
}
}  // namespace

bool IsEqualIgnoringCase(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, IsSameLetter); }

std::string GetSuggestionText(std::string_view word, const std::vector<std::string_view>& knownNames) {
  const size_t maxDistance = 1 + word.size() / 3;
  size_t minDistance = maxDistance + 1;
  std::string_view mostSimilarName;
  for (const std::string_view name : knownNames) {
    const size_t distance = GetEditDistance(word, name);
    if (!name.empty() && distance < minDistance) minDistance = distance, mostSimilarName = name;
  }
  return mostSimilarName.empty() ? "" : ": did you mean \"" + std::string(mostSimilarName) + "\"?";
}
