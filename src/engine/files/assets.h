// Where the game's data files are.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The path of assets/<relative>. The assets folder is beside the program, or beside the build folder, so that both can
// be moved together. Only if neither exists, the current folder is used.
std::string AssetPath(std::string_view relative);

// The names of the files below assets/<folder>, without their ending, sorted: "units/slime" for
// assets/templates/units/slime.json.
std::vector<std::string> AssetNames(std::string_view folder, std::string_view ending = ".json");
