// Searches the source code in src/, because some names are only used there, such as the events that the code handles.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct SourceName {
  std::string name, path;
  int line;
};

// Returns each name that directly follows `prefix` in src/. With `earlierText`, only in statements that contain this
// text before the prefix. Returns nothing if src/ doesn't exist.
std::vector<SourceName> FindNamesInSource(std::string_view prefix, std::string_view earlierText = "");
bool HasSource();

// Logs an error at the line in src/ that defines an enumeration's member, or at the table if there is no source code.
void ReportErrorAtName(std::string_view name, std::string_view table, std::string_view message);

std::vector<std::string> FindTextsInSource();  // all texts in quotation marks
// Returns all members of enumerations that the code uses, and all popups that it opens.
std::vector<std::string> FindIdsInSource();
