// Compares names regardless of case, and suggests the right one for a misspelt name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

bool SameIgnoringCase(std::string_view a, std::string_view b);

// ": did you mean \"Knight\"?", or "" if no name looks like it.
std::string DidYouMean(std::string_view word, const std::vector<std::string_view>& names);
