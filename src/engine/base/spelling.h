// Compares names without regard to case, and suggests corrections for misspelt names.
#pragma once

#include <string>
#include <string_view>
#include <vector>

bool IsEqualIgnoringCase(std::string_view a, std::string_view b);

// Returns a text such as ": did you mean \"Knight\"?" with the most similar name. Returns "" if no name is similar to
// `word`.
std::string GetSuggestionText(std::string_view word, const std::vector<std::string_view>& names);
