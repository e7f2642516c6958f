// Compares names without regard to upper and lower case, and suggests the correct name for a misspelt one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

bool IsEqualIgnoringCase(std::string_view a, std::string_view b);

// Returns a text such as ": did you mean \"Knight\"?", or "" if no name is similar to `word`.
std::string SuggestName(std::string_view word, const std::vector<std::string_view>& names);
