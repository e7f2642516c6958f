// Where this player's files are, and how a file is read and written as a whole.
//
// Both folders follow the platform's habits (XDG_DATA_HOME, XDG_CACHE_HOME), are made when first asked for, and are for
// their owner alone, as is every file that is written here. What is in the cache may vanish at any time.
//
// Functions that answer an error give a text for people, or "" when all went well.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string DataFolder(std::string_view file = "");  // the folder, or the path of a file in it
std::string CacheFolder(std::string_view file = "");

// While it lives, both folders are in a temporary place that vanishes with it: for tests and tools.
class TemporaryFolders {
 public:
  TemporaryFolders();
  ~TemporaryFolders();
  TemporaryFolders(const TemporaryFolders&) = delete;

 private:
  std::string root_, before_;
};

std::string MakeFolder(const std::string& path);
bool IsDiskFull(std::string_view error);  // or this player's share of it

// The whole file, or nothing and the reason in `error`; no error says that there is no such file.
std::optional<std::string> ReadFile(const std::string& path, std::string* error = nullptr);

// Comes back when the bytes are on the disk. A crash can leave a part of them: see ReplaceFile.
std::string WriteFile(const std::string& path, std::string_view bytes);

// Gives a file another name, in place of what has that name, and comes back when that is on the disk.
std::string MoveFile(const std::string& from, const std::string& to);

// Whoever reads the path, also after a crash, finds the old file or the new one, never a part. Several programs may
// replace the same file at once: the last one counts.
std::string ReplaceFile(const std::string& path, std::string_view bytes);

// Where to write what is to become this file: nobody else writes there at the same time.
std::string UnfinishedName(const std::string& path);

// A name for a file that is put aside, which no other has yet: "<path>.kept", "<path>.kept-2", ...
std::string KeptName(const std::string& path);
