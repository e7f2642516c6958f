// The data folder and the cache folder of this player, and functions that read and write whole files.
//
// The environment variables XDG_DATA_HOME and XDG_CACHE_HOME can change where both folders are. The operating system
// may delete files in the cache folder at any time. Other users can't read the folders and the files that WriteFile
// creates.
//
// Functions that return an ErrorText return "" if they succeed.
#pragma once

#include <optional>
#include <string>
#include <string_view>

using ErrorText = std::string;  // an error message for the log; "" if there was no error

// Returns the path of a file in the data folder or the cache folder. Creates the folder if it is missing.
std::string GetDataPath(std::string_view fileName = "");
std::string GetCachePath(std::string_view fileName = "");
std::string GetDataFolder();  // doesn't create the folder

// While a TemporaryFolders exists, GetDataPath and GetCachePath return paths in temporary folders. The destructor
// deletes these folders. Tests and tools use this class, so that they don't change the player's files.
class TemporaryFolders {
 public:
  TemporaryFolders();
  ~TemporaryFolders();
  TemporaryFolders(const TemporaryFolders&) = delete;

 private:
  std::string root_, previousRoot_;
};

ErrorText MakeFolder(const std::string& path);
bool IsDiskFull(std::string_view error);  // whether WriteFile returned this error because the disk is full

// Returns the content of a file. If the file can't be read, returns nothing and sets `error` to the reason. If the file
// doesn't exist, `error` is "".
std::optional<std::string> ReadFile(const std::string& path, std::string* error = nullptr);

// Writes a file. If the computer crashes during WriteFile, the file may be incomplete. ReplaceFile is safer.
ErrorText WriteFile(const std::string& path, std::string_view bytes);

// Renames the file `oldPath` to `newPath`, and waits until the new name is on the disk. Replaces an existing file.
ErrorText MoveFile(const std::string& oldPath, const std::string& newPath);

// Replaces the content of a file. After a crash, the file has either the old content or the new content.
ErrorText ReplaceFile(const std::string& path, std::string_view bytes);

// Returns the path of a temporary file. To replace the file `path` safely, write the new content to the temporary file
// first, and then rename it to `path`.
std::string GetTemporaryPathFor(const std::string& path);

// Returns an unused path for a damaged file: "<path>.kept", "<path>.kept-2" and so on.
std::string GetUnusedPathForDamagedFile(const std::string& path);
