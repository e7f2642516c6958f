/*
 * Finds names in the source code by the text that stands directly before them. The files below
 * src/ are read on the first call and then kept, so each search sees the same texts in the same
 * order.
 */
#include "tools/check/sources.h"

#include <algorithm>
#include <filesystem>

#include "engine/files/assets.h"
#include "engine/files/folders.h"

namespace {
namespace files = std::filesystem;

struct Source {
  std::string path, text;
};

const std::vector<Source>& Sources() {
  static const std::vector<Source> all = [] {
    std::vector<Source> read;
    std::error_code missing;
    for (const auto& entry : files::recursive_directory_iterator(AssetPath("../src"), missing))
      if (entry.is_regular_file())
        read.push_back({entry.path().lexically_normal().string(), ReadFile(entry.path().string()).value_or("")});
    // Folders list their entries in no specified order, so this keeps the results in a fixed one.
    std::ranges::sort(read, {}, &Source::path);
    return read;
  }();
  return all;
}

bool IsInName(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }
}  // namespace

bool HasSource() { return !Sources().empty(); }

std::vector<SourceName> NamesInSource(std::string_view behind, std::string_view before) {
  std::vector<SourceName> names;
  for (const auto& [path, text] : Sources())
    for (size_t at = text.find(behind); at != std::string::npos; at = text.find(behind, at + 1)) {
      // The text before the match has three uses: its last line shows whether a comment began, its
      // last statement is searched for `before`, and its line breaks plus one give the line
      // number.
      const std::string_view earlier = std::string_view(text).substr(0, at);
      const std::string_view line = earlier.substr(earlier.rfind('\n') + 1);
      const std::string_view statement = earlier.substr(earlier.find_last_of(";{}") + 1);
      if (line.find("//") != std::string::npos || statement.find(before) == std::string::npos) continue;
      const auto begin = text.begin() + long(at + behind.size());
      names.push_back({std::string(begin, std::find_if_not(begin, text.end(), IsInName)), path,
                       1 + int(std::ranges::count(earlier, '\n'))});
    }
  return names;
}
