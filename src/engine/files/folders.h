// The folders for this player's files, and functions that read and write whole files.
//
// Both folders follow the platform's rules (XDG_DATA_HOME, XDG_CACHE_HOME) and are created when they are first used.
// Other users can't read them, nor the files that WriteFile creates. The system may delete files in the cache folder at
// any time.
//
// Functions that return an error return a text for the log, or "" if they succeeded.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string DataFolder(std::string_view file = "");  // returns the folder, or the path of a file in it
std::string CacheFolder(std::string_view file = "");

// While a TemporaryFolders exists, both folders are inside a new temporary folder. Its destructor deletes that folder.
// Tests and tools use it, so that they don't change the player's files.
class TemporaryFolders {
 public:
  TemporaryFolders();
  ~TemporaryFolders();
  TemporaryFolders(const TemporaryFolders&) = delete;

 private:
  std::string root_, previousRoot_;
};

std::string MakeFolder(const std::string& path);
bool IsDiskFull(std::string_view error);  // whether this error says that the disk or the user's quota is full

// Returns the content of a file. On error, returns nothing and sets `error` to the reason, or to "" if the file
// doesn't exist.
std::optional<std::string> ReadFile(const std::string& path, std::string* error = nullptr);

// Writes a file and waits until its bytes are on the disk. A crash may leave an incomplete file. ReplaceFile prevents
// that.
std::string WriteFile(const std::string& path, std::string_view bytes);

// Renames a file and waits until the new name is on the disk. Replaces an existing file `to`.
std::string MoveFile(const std::string& from, const std::string& to);

// Replaces a file in one step. Even after a crash, the file has either the complete old content or the complete new
// content. If several programs replace the same file at the same time, the last one wins.
std::string ReplaceFile(const std::string& path, std::string_view bytes);

// Returns the name of a temporary file in which to write the new content of `path`. No other thread or program uses the
// same name at the same time.
std::string TemporaryFileName(const std::string& path);

// Returns an unused name under which a damaged file can be kept: "<path>.kept", "<path>.kept-2", ...
std::string UnreadableFileName(const std::string& path);
