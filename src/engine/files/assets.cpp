/*
 * Turns names relative to the asset folder into paths, and lists the assets in a folder. Both
 * public functions depend on one folder, which is searched for on the first call of AssetPath and
 * then kept.
 */
#include "engine/files/assets.h"

#include <algorithm>
#include <filesystem>

namespace files = std::filesystem;

namespace {
std::string FindAssetFolder() {
  std::error_code error;
  const files::path programFolder = files::read_symlink("/proc/self/exe", error).parent_path();
  for (const files::path& folder : {programFolder / "assets", programFolder.parent_path() / "assets"}) {
    // Prefers the relative path "assets/", because error messages are then shorter.
    const bool isInCurrentFolder = files::equivalent(folder, "assets", error);
    if (files::is_directory(folder, error) && !isInCurrentFolder) return folder.string() + '/';
  }
  return "assets/";
}
}  // namespace

std::string AssetPath(std::string_view relativePath) {
  static const std::string folder = FindAssetFolder();
  return folder + std::string(relativePath);
}

std::vector<std::string> FindAssetNames(std::string_view folder, std::string_view extension) {
  std::vector<std::string> names;
  std::error_code error;
  const files::path folderPath = AssetPath(folder);
  // A folder that is missing or can't be read ends the loop without an exception, so the result
  // may be empty.
  for (files::recursive_directory_iterator it(folderPath, error), end; !error && it != end; it.increment(error))
    if (it->is_regular_file() && it->path().extension() == extension)
      names.push_back(it->path().lexically_relative(folderPath).replace_extension().generic_string());
  // The file system returns files in no particular order.
  std::sort(names.begin(), names.end());
  return names;
}
