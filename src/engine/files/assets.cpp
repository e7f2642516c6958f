#include "engine/files/assets.h"

#include <algorithm>
#include <filesystem>

namespace files = std::filesystem;

namespace {
std::string FindAssetFolder() {
  std::error_code error;
  const files::path program = files::read_symlink("/proc/self/exe", error).parent_path();
  for (const files::path& folder : {program / "assets", program.parent_path() / "assets"})
    if (files::is_directory(folder, error) && !files::equivalent(folder, "assets", error)) return folder.string() + '/';
  return "assets/";  // if this is the current folder's assets folder, a relative path keeps error messages short
}
}  // namespace

std::string AssetPath(std::string_view relative) {
  static const std::string folder = FindAssetFolder();
  return folder + std::string(relative);
}

std::vector<std::string> FindAssetNames(std::string_view folder, std::string_view extension) {
  std::vector<std::string> names;
  std::error_code error;
  const files::path root = AssetPath(folder);
  for (files::recursive_directory_iterator it(root, error), end; !error && it != end; it.increment(error))
    if (it->is_regular_file() && it->path().extension() == extension)
      names.push_back(it->path().lexically_relative(root).replace_extension().generic_string());
  std::sort(names.begin(), names.end());
  return names;
}
