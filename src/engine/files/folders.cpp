/*
 * Chooses the folders for the game's data and caches, and reads and writes files in such a way
 * that errors come back as texts. An empty ErrorText means success. ReplaceFile combines the steps
 * for a durable change: WriteFile fills a temporary file and forces it to the disk, then MoveFile
 * puts it in place of the old one. While a TemporaryFolders object exists, its root replaces the
 * user's folders for the whole process.
 */
#include "engine/files/folders.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <set>
#include <utility>

#include "engine/base/log.h"

namespace files = std::filesystem;

namespace {
constexpr const char* appName = "hearth-and-horde";

std::string& TestDataRoot() {  // the path is "" if no TemporaryFolders exists
  static std::string root;
  return root;
}

// Opens a file and closes it in the destructor.
class FileDescriptor {
 public:
  // The access rights apply only if open() creates the file. O_CLOEXEC keeps the descriptor from
  // being inherited by programs that this one starts.
  FileDescriptor(const std::string& path, int flags)
      : descriptor_(open(path.c_str(), flags | O_CLOEXEC, S_IRUSR | S_IWUSR)) {}
  ~FileDescriptor() { Close(); }
  FileDescriptor(const FileDescriptor&) = delete;
  operator int() const { return descriptor_; }
  // Returns true if there is nothing to close. The exchange keeps the destructor from closing the
  // same number again, which could by then belong to another file.
  bool Close() { return descriptor_ < 0 || close(std::exchange(descriptor_, -1)) == 0; }

 private:
  int descriptor_;
};

ErrorText GetLastErrorText() { return std::strerror(errno); }

// Logs each error only once. Can be called on any thread.
void LogErrorOnce(const std::string& error) {
  static std::mutex mutex;
  static std::set<std::string> loggedErrors;
  std::unique_lock lock(mutex);
  const bool isNew = loggedErrors.insert(error).second;
  if (!isNew) return;
  // Logging can be slow, so other threads needn't wait for it.
  lock.unlock();
  LogError("{}", error);
}

// The root of TemporaryFolders comes first, then the environment variable, then the home folder. A
// relative path in the variable is ignored. If XDG_DATA_HOME is "/games", the result is
// "/games/hearth-and-horde". Without HOME, the user database supplies the home folder.
std::string GetAppFolder(const char* environmentVariable, const char* folderInHome, const char* folderInTestRoot) {
  if (!TestDataRoot().empty()) return TestDataRoot() + folderInTestRoot;
  std::string parentFolder;
  const char* customFolder = std::getenv(environmentVariable);
  const bool isAbsolutePath = customFolder && *customFolder == '/';
  if (isAbsolutePath) {
    parentFolder = customFolder;
  } else {
    const char* home = std::getenv("HOME");
    const passwd* user = home && *home ? nullptr : getpwuid(getuid());
    parentFolder = std::string(user ? user->pw_dir : home ? home : "") + folderInHome;
  }
  return parentFolder + '/' + appName;
}

std::string JoinPath(const std::string& folder, std::string_view fileName) {
  return fileName.empty() ? folder : folder + '/' + std::string(fileName);
}
}  // namespace

std::string GetDataFolder() { return GetAppFolder("XDG_DATA_HOME", "/.local/share", "/data"); }

std::string GetDataPath(std::string_view fileName) {
  const std::string folder = GetDataFolder();
  MakeFolder(folder);  // logs no error, because KeyValueStore::Open logs it
  return JoinPath(folder, fileName);
}

std::string GetCachePath(std::string_view fileName) {
  const std::string folder = GetAppFolder("XDG_CACHE_HOME", "/.cache", "/cache");
  if (const std::string error = MakeFolder(folder); !error.empty()) LogErrorOnce(folder + ": " + error);
  return JoinPath(folder, fileName);
}

TemporaryFolders::TemporaryFolders() : previousRoot_(TestDataRoot()) {
  root_ = (files::temp_directory_path() / (std::string(appName) + "-XXXXXX")).string();
  // mkdtemp replaces the six X in root_ itself, so root_ must be passed on only after this call.
  if (!mkdtemp(root_.data())) LogError("{}: {}", root_, GetLastErrorText());
  TestDataRoot() = root_;
}

TemporaryFolders::~TemporaryFolders() {
  // Nested objects must be destroyed in reverse order, or an outer root would be replaced by the
  // wrong one.
  TestDataRoot() = previousRoot_;
  std::error_code error;
  files::remove_all(root_, error);
}

// Creates missing parents first, by recursion. If only /a exists, MakeFolder("/a/b/c") fails with
// ENOENT, creates /a/b and then tries /a/b/c again.
ErrorText MakeFolder(const std::string& path) {
  if (mkdir(path.c_str(), S_IRWXU) == 0) return "";
  if (errno == ENOENT) {
    const std::string parentFolder = files::path(path).parent_path();
    // Ends the recursion at the root folder, or at the first part of a relative path.
    if (parentFolder.empty() || parentFolder == path) return GetLastErrorText();
    if (const std::string error = MakeFolder(parentFolder); !error.empty()) return error;
    if (mkdir(path.c_str(), S_IRWXU) == 0) return "";
  }
  const bool exists = errno == EEXIST;
  const std::string error = GetLastErrorText();  // must come before is_directory, which changes errno
  // The folder may have existed before or been created by another thread meanwhile; both count as
  // success. A file with this name is an error.
  return exists && files::is_directory(path) ? "" : error;
}

// Errors are passed on as texts, so this compares texts. Only the end must match, because callers
// may put a path before it.
bool IsDiskFull(std::string_view error) {
  return std::ranges::any_of(std::array{ENOSPC, EDQUOT, EFBIG},
                             [error](int code) { return error.ends_with(std::strerror(code)); });
}

// If the file is missing, the result is empty and so is `error`. Other failures also give no
// result, but set `error` to a text, so callers can tell a first start from a read error.
std::optional<std::string> ReadFile(const std::string& path, std::string* error) {
  const auto failWithLastError = [&] {
    const bool isFileMissing = errno == ENOENT;
    if (error) *error = isFileMissing ? "" : GetLastErrorText();
    return std::nullopt;
  };
  const FileDescriptor file(path, O_RDONLY);
  struct stat fileInfo;
  if (file < 0 || fstat(file, &fileInfo) != 0) return failWithLastError();
  // The buffer is one byte longer than the file. Otherwise, it would have to grow before read() can report the end of
  // the file.
  std::string buffer(std::max<size_t>(size_t(fileInfo.st_size) + 1, 4096), 0);
  for (size_t totalReadCount = 0;;) {
    // Happens if the file has grown since fstat, or if fstat reported too small a size.
    if (totalReadCount == buffer.size()) buffer.resize(2 * buffer.size());
    const ssize_t readCount = read(file, buffer.data() + totalReadCount, buffer.size() - totalReadCount);
    if (readCount < 0 && errno == EINTR) continue;
    if (readCount < 0) return failWithLastError();
    totalReadCount += size_t(readCount);
    const bool isEndOfFile = readCount == 0;
    if (isEndOfFile) return buffer.resize(totalReadCount), buffer;
  }
}

ErrorText WriteFile(const std::string& path, std::string_view bytes) {
  // O_TRUNC discards the old content at once, so a failure below loses it. ReplaceFile avoids this
  // by writing to another path.
  FileDescriptor file(path, O_WRONLY | O_CREAT | O_TRUNC);
  if (file < 0) return GetLastErrorText();
  // Also restricts a file that existed before, whose rights open() leaves unchanged.
  bool isSuccessful = fchmod(file, S_IRUSR | S_IWUSR) == 0;
  while (isSuccessful && !bytes.empty()) {
    const ssize_t writtenCount = write(file, bytes.data(), bytes.size());
    // A write may be interrupted or store only a part. The loop then goes on with the remaining
    // bytes.
    isSuccessful = writtenCount >= 0 || errno == EINTR;
    if (writtenCount > 0) bytes.remove_prefix(size_t(writtenCount));
  }
  // Some write errors are reported only by fsync or close, so both must succeed. The chain stops
  // at the first failure, so errno still belongs to it.
  if (isSuccessful && fsync(file) == 0 && file.Close()) return "";
  // Must come before unlink, which may change errno.
  const std::string error = GetLastErrorText();
  unlink(path.c_str());  // deletes the incomplete file, because the disk may be full
  return error;
}

ErrorText MoveFile(const std::string& oldPath, const std::string& newPath) {
  if (rename(oldPath.c_str(), newPath.c_str()) != 0) return GetLastErrorText();
  const std::string folderPath = files::path(newPath).parent_path();
  // The rename is an entry in the folder, so the folder must be synced too, or a power failure
  // could undo it. If this fails, an error is returned although the file has already moved.
  const FileDescriptor folder(folderPath.empty() ? "." : folderPath, O_RDONLY | O_DIRECTORY);
  const bool isNewNameOnDisk = folder >= 0 && fsync(folder) == 0;
  return isNewNameOnDisk ? "" : GetLastErrorText();
}

// If writing fails, the file at `path` is still unchanged. Readers see either the old or the new
// content, because rename replaces the file in one step.
ErrorText ReplaceFile(const std::string& path, std::string_view bytes) {
  const std::string temporaryPath = GetTemporaryPathFor(path);
  const std::string error = WriteFile(temporaryPath, bytes);
  return error.empty() ? MoveFile(temporaryPath, path) : error;
}

// The temporary file lies in the same folder as `path`, because rename can't move files between
// file systems.
std::string GetTemporaryPathFor(const std::string& path) {
  return path + ".new-" + std::to_string(gettid());  // no two threads on this computer have the same ID
}

// For "save", tries "save.kept", "save.kept-2", "save.kept-3" and so on. It creates no file, so
// the name isn't reserved.
std::string GetUnusedPathForDamagedFile(const std::string& path) {
  std::string unusedPath = path + ".kept";
  std::error_code error;
  for (int copyNumber = 2; std::filesystem::exists(unusedPath, error); ++copyNumber)
    unusedPath = path + ".kept-" + std::to_string(copyNumber);
  return unusedPath;
}
