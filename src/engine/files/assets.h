// Where the game's data files are.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// assets/<relative>. The folder stands beside the program, or beside the folder where it was built, so that both can be
// moved together; only without any does the present folder count.
std::string AssetPath(std::string_view relative);

// The names below assets/<folder>, without the ending, sorted: "units/slime" for assets/templates/units/slime.json.
std::vector<std::string> AssetNames(std::string_view folder, std::string_view ending = ".json");
