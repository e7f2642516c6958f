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

std::string& TemporaryRoot() {
  static std::string root;
  return root;
}

// A file descriptor that is closed by its destructor.
class FileDescriptor {
 public:
  FileDescriptor(const std::string& path, int flags)
      : descriptor_(open(path.c_str(), flags | O_CLOEXEC, S_IRUSR | S_IWUSR)) {}
  ~FileDescriptor() { Close(); }
  FileDescriptor(const FileDescriptor&) = delete;
  operator int() const { return descriptor_; }
  bool Close() { return descriptor_ < 0 || close(std::exchange(descriptor_, -1)) == 0; }

 private:
  int descriptor_;
};

std::string LastErrorText() { return std::strerror(errno); }

// Logs each error only once, because CacheFolder is called for every picture, on several threads.
void LogErrorOnce(const std::string& error) {
  static std::mutex mutex;
  static std::set<std::string> reported;
  std::unique_lock lock(mutex);
  if (!reported.insert(error).second) return;
  lock.unlock();
  LogError("{}", error);
}

std::string FindFolder(const char* variable, const char* defaultFolder, const char* temporaryFolder) {
  std::string path = TemporaryRoot();
  if (!path.empty()) {
    path += temporaryFolder;
  } else {
    const char* customFolder = std::getenv(variable);
    if (customFolder && *customFolder == '/') {  // the platform's rules say that relative paths are ignored
      path = customFolder;
    } else {
      const char* home = std::getenv("HOME");
      const passwd* user = home && *home ? nullptr : getpwuid(getuid());
      path = std::string(user ? user->pw_dir : home ? home : "") + defaultFolder;
    }
    path += '/';
    path += appName;
  }
  return path;
}

std::string PathIn(const std::string& folder, std::string_view file) {
  return file.empty() ? folder : folder + '/' + std::string(file);
}
}  // namespace

std::string DataFolder(std::string_view file) {
  const std::string folder = FindFolder("XDG_DATA_HOME", "/.local/share", "/data");
  MakeFolder(folder);  // if this fails, Store::Open logs the error
  return PathIn(folder, file);
}

std::string CacheFolder(std::string_view file) {
  const std::string folder = FindFolder("XDG_CACHE_HOME", "/.cache", "/cache");
  if (const std::string error = MakeFolder(folder); !error.empty()) LogErrorOnce(folder + ": " + error);
  return PathIn(folder, file);
}

TemporaryFolders::TemporaryFolders() : previousRoot_(TemporaryRoot()) {
  root_ = (files::temp_directory_path() / (std::string(appName) + "-XXXXXX")).string();
  if (!mkdtemp(root_.data())) LogError("{}: {}", root_, LastErrorText());
  TemporaryRoot() = root_;
}

TemporaryFolders::~TemporaryFolders() {
  TemporaryRoot() = previousRoot_;
  std::error_code error;
  files::remove_all(root_, error);
}

std::string MakeFolder(const std::string& path) {
  if (mkdir(path.c_str(), S_IRWXU) == 0) return "";
  if (errno == ENOENT) {
    const std::string parent = files::path(path).parent_path();
    if (parent.empty() || parent == path) return LastErrorText();
    if (const std::string error = MakeFolder(parent); !error.empty()) return error;
    if (mkdir(path.c_str(), S_IRWXU) == 0) return "";
  }
  const bool exists = errno == EEXIST;
  const std::string error = LastErrorText();  // read errno before the next call changes it
  return exists && files::is_directory(path) ? "" : error;
}

bool IsDiskFull(std::string_view error) {
  return std::ranges::any_of(std::array{ENOSPC, EDQUOT, EFBIG},
                             [error](int code) { return error.ends_with(std::strerror(code)); });
}

std::optional<std::string> ReadFile(const std::string& path, std::string* error) {
  const auto fail = [&] {
    if (error) *error = errno == ENOENT ? "" : LastErrorText();
    return std::nullopt;
  };
  const FileDescriptor file(path, O_RDONLY);
  struct stat info;
  if (file < 0 || fstat(file, &info) != 0) return fail();
  std::string bytes;
  for (size_t at = 0;;) {
    // The buffer has one byte more than the file, so that the last read() finds the end of the file.
    if (at == bytes.size()) bytes.resize(at + std::max<size_t>(at ? at : size_t(info.st_size) + 1, 4096));
    const ssize_t count = read(file, bytes.data() + at, bytes.size() - at);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return fail();
    at += size_t(count);
    if (count == 0) return bytes.resize(at), bytes;
  }
}

std::string WriteFile(const std::string& path, std::string_view bytes) {
  FileDescriptor file(path, O_WRONLY | O_CREAT | O_TRUNC);
  if (file < 0) return LastErrorText();
  bool isWritten = fchmod(file, S_IRUSR | S_IWUSR) == 0;
  while (isWritten && !bytes.empty()) {
    const ssize_t written = write(file, bytes.data(), bytes.size());
    isWritten = written >= 0 || errno == EINTR;
    if (written > 0) bytes.remove_prefix(size_t(written));
  }
  if (isWritten && fsync(file) == 0 && file.Close()) return "";
  const std::string error = LastErrorText();
  unlink(path.c_str());  // an incomplete file is useless, and its space may be needed
  return error;
}

std::string MoveFile(const std::string& from, const std::string& to) {
  if (rename(from.c_str(), to.c_str()) != 0) return LastErrorText();
  const std::string folder = files::path(to).parent_path();
  const FileDescriptor file(folder.empty() ? "." : folder, O_RDONLY | O_DIRECTORY);
  return file >= 0 && fsync(file) == 0 ? "" : LastErrorText();
}

std::string ReplaceFile(const std::string& path, std::string_view bytes) {
  const std::string temporaryPath = TemporaryFileName(path);
  const std::string error = WriteFile(temporaryPath, bytes);
  return error.empty() ? MoveFile(temporaryPath, path) : error;
}

std::string TemporaryFileName(const std::string& path) {
  return path + ".new-" + std::to_string(gettid());  // thread IDs are unique on this computer
}

std::string UnreadableFileName(const std::string& path) {
  std::string name = path + ".kept";
  std::error_code error;
  for (int i = 2; std::filesystem::exists(name, error); ++i) name = path + ".kept-" + std::to_string(i);
  return name;
}
