/*
 * Finds names, texts and ids in the source code with plain searches and regular expressions,
 * without parsing C++. Each search goes through Sources(), which reads the folder on the first
 * call and keeps the texts until the program ends, so later changes to the files aren't seen.
 * ReportErrorAtName builds on FindNamesInSource, and the functions that return texts and ids build
 * on FindMatches.
 */
#include "tools/check/source_code.h"

#include <algorithm>
#include <filesystem>
#include <regex>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "tools/check/asset_nodes.h"

namespace {
namespace files = std::filesystem;

struct Source {
  std::string path, text;
};

const std::vector<Source>& Sources() {
  static const std::vector<Source> all = [] {
    std::vector<Source> read;
    std::error_code missing;
    // With the error code, a missing folder gives an empty loop instead of an exception, so
    // HasSource() returns false.
    for (const auto& entry : files::recursive_directory_iterator(AssetPath("../src"), missing))
      if (entry.is_regular_file())
        read.push_back({entry.path().lexically_normal().string(), ReadFile(entry.path().string()).value_or("")});
    std::ranges::sort(read, {}, &Source::path);
    return read;
  }();
  return all;
}

// Returns what the groups of the expression match in all files.
std::vector<std::string> FindMatches(const std::regex& expression) {
  std::vector<std::string> all;
  for (const auto& [path, text] : Sources())
    for (std::sregex_iterator found(text.begin(), text.end(), expression), end; found != end; ++found)
      for (size_t i = 1; i < found->size(); ++i)
        if ((*found)[i].length()) all.push_back((*found)[i]);
  return all;
}
bool IsNameCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }
}  // namespace

bool HasSource() { return !Sources().empty(); }

std::vector<SourceName> FindNamesInSource(std::string_view prefix, std::string_view earlierText) {
  std::vector<SourceName> names;
  for (const auto& [path, text] : Sources())
    for (size_t at = text.find(prefix); at != std::string::npos; at = text.find(prefix, at + 1)) {
      const std::string_view earlier = std::string_view(text).substr(0, at);
      const std::string_view line = earlier.substr(earlier.rfind('\n') + 1);
      // A statement begins behind the last semicolon or brace, so it can span several lines.
      const std::string_view statement = earlier.substr(earlier.find_last_of(";{}") + 1);
      if (line.find("//") != std::string::npos || statement.find(earlierText) == std::string::npos) continue;
      const auto begin = text.begin() + long(at + prefix.size());
      names.push_back({std::string(begin, std::find_if_not(begin, text.end(), IsNameCharacter)), path,
                       1 + int(std::ranges::count(earlier, '\n'))});
    }
  return names;
}

void ReportErrorAtName(std::string_view name, std::string_view table, std::string_view message) {
  static const std::vector<SourceName> names = FindNamesInSource("X(");
  const auto source = std::ranges::find(names, name, &SourceName::name);
  const bool isFound = source != names.end();
  LogError("{}:{}: {}", isFound ? source->path : GetAssetPath("tables/" + std::string(table)),
           isFound ? source->line : 1, message);
}

std::vector<std::string> FindTextsInSource() {
  // The first three alternatives have no group. They step over comments, includes and the
  // quotation mark as a character, which would otherwise open a text. Escapes stay as they are
  // written.
  static const std::regex texts(R"rx(//.*|#include.*|'"'|"((?:[^"\\\n]|\\.)*)")rx");
  return FindMatches(texts);
}

std::vector<std::string> FindIdsInSource() {
  static const std::regex defined(R"rx(\bX\((\w+),)rx"), opened(R"rx(//.*|(\w+)::Open\(|<(UI\w+)>\()rx"),
      used(R"rx(//.*|::(\w+))rx");
  // Only `all` needs sorting, for the binary search below. A name after :: counts only if an X(
  // entry defines it, which drops most functions and types.
  std::vector<std::string> ids = FindMatches(opened), all = FindMatches(defined);
  std::ranges::sort(all);
  for (std::string& id : FindMatches(used))
    if (std::ranges::binary_search(all, id)) ids.push_back(std::move(id));
  return ids;
}
