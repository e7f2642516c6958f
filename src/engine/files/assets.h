// Finds the assets: the game's data files.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Returns the path of assets/<relativePath>. Searches for the assets folder next to the program, then next to the build
// folder, and then in the current folder.
std::string AssetPath(std::string_view relativePath);

// Returns the sorted names of all files in assets/<folder> and its subfolders. The names have no extension. For
// example, FindAssetNames("templates") returns "units/slime" for the file assets/templates/units/slime.json.
std::vector<std::string> FindAssetNames(std::string_view folder, std::string_view extension = ".json");
