// Where the game's data files are.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// assets/<relative>; the folder is looked for where the program runs, then beside its source.
std::string AssetPath(std::string_view relative);

// The names below assets/<folder>, without the ending, sorted: "units/slime" for assets/templates/units/slime.json.
std::vector<std::string> AssetNames(std::string_view folder, std::string_view ending = ".json");
