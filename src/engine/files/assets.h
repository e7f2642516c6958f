// Finds the game's data files, the assets.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Returns the path of assets/<relative>. The assets folder is next to the program or next to the build folder, so that
// it can be moved together with the program. If neither exists, the path is relative to the current folder.
std::string AssetPath(std::string_view relative);

// Returns the sorted names of all files in assets/<folder> and its subfolders, without `extension`: for
// assets/templates/units/slime.json, the folder "templates" gives "units/slime".
std::vector<std::string> FindAssetNames(std::string_view folder, std::string_view extension = ".json");
