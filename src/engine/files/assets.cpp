#include "engine/files/assets.h"

#include <algorithm>
#include <filesystem>

namespace files = std::filesystem;

std::string AssetPath(std::string_view relative) {
  static const std::string folder = files::is_directory("assets") ? "assets/" : SOURCE_FOLDER "/assets/";
  return folder + std::string(relative);
}

std::vector<std::string> AssetNames(std::string_view folder, std::string_view ending) {
  std::vector<std::string> names;
  std::error_code error;
  const files::path root = AssetPath(folder);
  for (files::recursive_directory_iterator it(root, error), end; !error && it != end; it.increment(error))
    if (it->is_regular_file() && it->path().extension() == ending)
      names.push_back(it->path().lexically_relative(root).replace_extension().generic_string());
  std::sort(names.begin(), names.end());
  return names;
}
