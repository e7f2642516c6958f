/*
 * Writes files in two passes: the first creates folders, checks the targets and writes each text
 * to a temporary path, and the second moves the results into place once the whole first pass has
 * succeeded.
 */
#include "tools/shared/write_files.h"

#include <unistd.h>

#include <filesystem>

#include "engine/files/folders.h"
#include "tools/shared/arguments.h"

namespace fs = std::filesystem;

void WriteAllFiles(const std::map<std::string, std::string>& files) {
  const auto fail = [&](const std::string& path, const std::string& reason) {
    std::error_code error;
    // Some of these may not exist yet, which remove doesn't treat as an error.
    for (const auto& [other, text] : files) fs::remove(GetTemporaryPathFor(other), error);
    Fail(fmt::format("{} can't be written: {}. Nothing was changed.", path, reason));
  };
  for (const auto& [path, text] : files) {
    std::error_code error;
    const fs::path folder = fs::path(path).parent_path();  // "" if the path is only a name
    if (!folder.empty()) fs::create_directories(folder, error);
    if (error) fail(path, error.message());
    // Writing the temporary file doesn't touch the target, so a write-protected file or a folder
    // at this path must be noticed here. A missing target is fine.
    if (fs::exists(path, error) && (!fs::is_regular_file(path, error) || access(path.c_str(), W_OK) != 0))
      fail(path, "it is protected, or no file");
    const std::string temporaryPath = GetTemporaryPathFor(path);
    if (const std::string reason = WriteFile(temporaryPath, text); !reason.empty()) fail(path, reason);
    using enum fs::perms;
    fs::permissions(temporaryPath, owner_read | owner_write | group_read | others_read, error);
  }
  for (const auto& [path, text] : files)
    if (const std::string reason = MoveFile(GetTemporaryPathFor(path), path); !reason.empty())
      Fail(fmt::format("{} can't be written: {}", path, reason));
}
