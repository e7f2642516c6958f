// Some things only the source knows: who hears an event, what a button opens.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct SourceName {
  std::string name, path;
  int line;
};

// Each name that stands right behind this text in src/; with `before`, only where that comes earlier in the same
// statement. None at all where the assets stand alone.
std::vector<SourceName> NamesInSource(std::string_view behind, std::string_view before = "");
bool HasSource();

// At the name of something that has a number, or at a table if there is no source.
void ReportErrorAtName(std::string_view name, std::string_view table, std::string_view message);

std::vector<std::string> TextsInSource();  // "..."
std::vector<std::string> IdsInSource();  // members of enumerations that somebody names, and popups that somebody opens
