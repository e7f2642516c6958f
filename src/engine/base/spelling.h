// Guesses what somebody meant who misspelt a name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// ": did you mean \"Knight\"?", or "" if no name looks like it.
std::string DidYouMean(std::string_view word, const std::vector<std::string_view>& names);
