// The folders for this player's files, and functions that read and write a whole file.
//
// Both folders follow the platform's rules (XDG_DATA_HOME, XDG_CACHE_HOME) and are created at the first call. Only the
// user can read them and the files that are written here. The system may delete files in the cache folder at any time.
//
// Functions that return an error return a readable text, or "" if there was none.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string DataFolder(std::string_view file = "");  // the folder, or the path of a file in it
std::string CacheFolder(std::string_view file = "");

// As long as this object exists, both folders are in a temporary place, which is deleted with it. For tests and tools.
class TemporaryFolders {
 public:
  TemporaryFolders();
  ~TemporaryFolders();
  TemporaryFolders(const TemporaryFolders&) = delete;

 private:
  std::string root_, previousRoot_;
};

std::string MakeFolder(const std::string& path);
bool IsDiskFull(std::string_view error);  // or the user's quota is used up

// The whole file, or nothing and the reason in `error`. An empty `error` means that there is no such file.
std::optional<std::string> ReadFile(const std::string& path, std::string* error = nullptr);

// Returns when the bytes are on the disk. After a crash the file may be incomplete: see ReplaceFile.
std::string WriteFile(const std::string& path, std::string_view bytes);

// Renames a file, replacing any file with the new name. Returns when that is on the disk.
std::string MoveFile(const std::string& from, const std::string& to);

// Replaces a file in one step: at any time, also after a crash, the path has either the old content or the new one,
// never a part. If several programs replace the same file at once, the last one wins.
std::string ReplaceFile(const std::string& path, std::string_view bytes);

// A temporary name for writing this file. No other program uses the same one at the same time.
std::string UnfinishedName(const std::string& path);

// A free name for keeping an old file: "<path>.kept", "<path>.kept-2", ...
std::string UnreadableFileName(const std::string& path);
