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

// A descriptor that closes itself.
class File {
 public:
  File(const std::string& path, int flags) : file_(open(path.c_str(), flags | O_CLOEXEC, S_IRUSR | S_IWUSR)) {}
  ~File() { Close(); }
  File(const File&) = delete;
  operator int() const { return file_; }
  bool Close() { return file_ < 0 || close(std::exchange(file_, -1)) == 0; }

 private:
  int file_;
};

std::string Failure() { return std::strerror(errno); }

// Every picture asks for the cache folder, some on threads of their own. So each failure is reported only once.
void ReportOnce(const std::string& failure) {
  static std::mutex mutex;
  static std::set<std::string> reported;
  std::unique_lock lock(mutex);
  if (!reported.insert(failure).second) return;
  lock.unlock();
  LogError("{}", failure);
}

std::string Folder(const char* variable, const char* below, const char* temporary) {
  std::string path = TemporaryRoot();
  if (!path.empty()) {
    path += temporary;
  } else {
    const char* chosen = std::getenv(variable);
    if (chosen && *chosen == '/') {  // a relative path is to be ignored
      path = chosen;
    } else {
      const char* home = std::getenv("HOME");
      const passwd* user = home && *home ? nullptr : getpwuid(getuid());
      path = std::string(user ? user->pw_dir : home ? home : "") + below;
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
  const std::string folder = Folder("XDG_DATA_HOME", "/.local/share", "/data");
  MakeFolder(folder);  // if that fails, the store reports it
  return PathIn(folder, file);
}

std::string CacheFolder(std::string_view file) {
  const std::string folder = Folder("XDG_CACHE_HOME", "/.cache", "/cache");
  if (const std::string error = MakeFolder(folder); !error.empty()) ReportOnce(folder + ": " + error);
  return PathIn(folder, file);
}

TemporaryFolders::TemporaryFolders() : previousRoot_(TemporaryRoot()) {
  root_ = (files::temp_directory_path() / (std::string(appName) + "-XXXXXX")).string();
  if (!mkdtemp(root_.data())) LogError("{}: {}", root_, Failure());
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
    if (parent.empty() || parent == path) return Failure();
    if (const std::string error = MakeFolder(parent); !error.empty()) return error;
    if (mkdir(path.c_str(), S_IRWXU) == 0) return "";
  }
  const bool exists = errno == EEXIST;
  const std::string error = Failure();  // before the next call changes errno
  return exists && files::is_directory(path) ? "" : error;
}

bool IsDiskFull(std::string_view error) {
  return std::ranges::any_of(std::array{ENOSPC, EDQUOT, EFBIG},
                             [error](int code) { return error.ends_with(std::strerror(code)); });
}

std::optional<std::string> ReadFile(const std::string& path, std::string* error) {
  const auto fail = [&] {
    if (error) *error = errno == ENOENT ? "" : Failure();
    return std::nullopt;
  };
  const File file(path, O_RDONLY);
  struct stat about;
  if (file < 0 || fstat(file, &about) != 0) return fail();
  std::string bytes;
  for (size_t at = 0;;) {
    // One byte more than expected, so that the last read finds the end.
    if (at == bytes.size()) bytes.resize(at + std::max<size_t>(at ? at : size_t(about.st_size) + 1, 4096));
    const ssize_t got = read(file, bytes.data() + at, bytes.size() - at);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return fail();
    at += size_t(got);
    if (got == 0) return bytes.resize(at), bytes;
  }
}

std::string WriteFile(const std::string& path, std::string_view bytes) {
  File file(path, O_WRONLY | O_CREAT | O_TRUNC);
  if (file < 0) return Failure();
  bool good = fchmod(file, S_IRUSR | S_IWUSR) == 0;
  while (good && !bytes.empty()) {
    const ssize_t written = write(file, bytes.data(), bytes.size());
    good = written >= 0 || errno == EINTR;
    if (written > 0) bytes.remove_prefix(size_t(written));
  }
  if (good && fsync(file) == 0 && file.Close()) return "";
  const std::string error = Failure();
  unlink(path.c_str());  // a part is worth nothing, and the disk may be full
  return error;
}

std::string MoveFile(const std::string& from, const std::string& to) {
  if (rename(from.c_str(), to.c_str()) != 0) return Failure();
  const std::string folder = files::path(to).parent_path();
  const File file(folder.empty() ? "." : folder, O_RDONLY | O_DIRECTORY);
  return file >= 0 && fsync(file) == 0 ? "" : Failure();
}

std::string ReplaceFile(const std::string& path, std::string_view bytes) {
  const std::string fresh = UnfinishedName(path);
  const std::string error = WriteFile(fresh, bytes);
  return error.empty() ? MoveFile(fresh, path) : error;
}

std::string UnfinishedName(const std::string& path) {
  return path + ".new-" + std::to_string(gettid());  // no two threads on this computer share their number
}

std::string UnreadableFileName(const std::string& path) {
  std::string name = path + ".kept";
  std::error_code error;
  for (int i = 2; std::filesystem::exists(name, error); ++i) name = path + ".kept-" + std::to_string(i);
  return name;
}
