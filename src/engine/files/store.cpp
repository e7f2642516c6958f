#include "engine/files/store.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace {
constexpr const char* temporarySuffix = ".new";
constexpr const char* previousSuffix = ".previous";

// Adds the text to the line, with backslashes, line breaks and tabs written as two characters.
void AppendEscaped(std::string& line, std::string_view text) {
  for (size_t at; (at = text.find_first_of("\\\n\t")) != std::string_view::npos; text.remove_prefix(at + 1)) {
    line += text.substr(0, at);
    line += text[at] == '\n' ? "\\n" : text[at] == '\t' ? "\\t" : "\\\\";
  }
  line += text;
}

std::string Unescape(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    char character = text[i];
    if (character == '\\' && i + 1 < text.size()) {
      character = text[++i];
      character = character == 'n' ? '\n' : character == 't' ? '\t' : character;
    }
    result += character;
  }
  return result;
}

bool Exists(const std::string& path) {
  std::error_code error;
  return std::filesystem::exists(path, error);
}

std::string FolderOf(const std::string& path) { return std::filesystem::absolute(path).parent_path(); }

// Finds a file that this user has no permission to read, such as a save that an administrator has copied back. Checks
// the folder and all files whose names begin with the name of the store, except damaged files that were renamed
// (".kept"). Returns "" if there is none.
std::string FindDeniedFile(const std::string& path) {
  const auto isAccessDenied = [](const std::string& file) {
    return eaccess(file.c_str(), R_OK) != 0 && errno == EACCES;
  };
  const std::string folder = FolderOf(path), name = std::filesystem::path(path).filename();
  if (isAccessDenied(folder)) return folder;
  std::error_code error;
  for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
    const std::string other = file.path().filename();
    if (other.starts_with(name) && other.find(".kept") == other.npos && isAccessDenied(file.path())) return file.path();
  }
  return "";
}
}  // namespace

// ---- file format ----

std::string Store::Encode(const Entries& entries) {
  std::string text;
  auto endLine = [&text, start = size_t(0)]() mutable {
    fmt::format_to_n(text.data() + start, 8, "{:08x}", Crc32(std::string_view(text).substr(start + 9)));
    text += '\n';
    start = text.size();
  };
  text += fmt::format("######## store {}", entries.size());
  endLine();
  for (const auto& [name, value] : entries) {
    text += value.text ? "######## text " : "######## int ";
    AppendEscaped(text, name);
    text += '\t';
    AppendEscaped(text, value.text ? *value.text : std::to_string(value.number));
    endLine();
  }
  return text;
}

// Reads an entry from its line, without the checksum. Returns false if the line is damaged.
bool Store::DecodeEntry(std::string_view line, Entries& entries) {
  const size_t space = line.find(' '), tab = line.find('\t');
  if (tab == std::string_view::npos || space > tab) return false;
  const std::string_view kind = line.substr(0, space), value = line.substr(tab + 1);
  std::string name = Unescape(line.substr(space + 1, tab - space - 1));
  int64_t number = 0;
  if (kind == "text")
    entries[std::move(name)] = {std::make_shared<const std::string>(Unescape(value))};
  else if (kind == "int" && std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc())
    entries[std::move(name)] = {nullptr, number};
  else
    return false;
  return true;
}

Store::Content Store::Load(const std::string& path) {
  Content content;
  const std::optional<std::string> file = ReadFile(path, &content.error);
  content.exists = file || !content.error.empty();
  if (!file) return content;
  std::string_view text = *file, firstLine;
  bool areAllValid = true;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    const std::string_view rest = line.substr(std::min<size_t>(9, line.size()));
    const bool isFirst = text.data() == file->data();
    if (line.substr(0, line.size() - rest.size()) != fmt::format("{:08x} ", Crc32(rest)))
      areAllValid = false;
    else if (isFirst)
      firstLine = rest;
    else
      areAllValid &= DecodeEntry(rest, content.entries);
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  content.isValid = areAllValid && firstLine == fmt::format("store {}", content.entries.size());
  if (!content.isValid) content.error = fmt::format("damaged, only {} entries can be read", content.entries.size());
  return content;
}

// ---- opening and closing ----

Store& Store::Get() {
  static Store store;
  return store;
}

bool Store::Open(const std::string& path) {
  Close();
  path_ = path;
  const std::string folder = FolderOf(path);
  std::string error = MakeFolder(folder);
  if (error.empty() && eaccess(folder.c_str(), W_OK) != 0) error = std::strerror(errno);
  folderDescriptor_ = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  isInUse_ = folderDescriptor_ >= 0 && flock(folderDescriptor_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;

  deniedFile_ = FindDeniedFile(path);
  if (IsAccessDenied()) return LogError("{}: may not be read. Nothing will be written", deniedFile_), false;
  flushError_ = error;  // counts as a failed flush: the error is logged now, and the next flush tries again
  LogErrorChange();

  Content current = Load(path), unfinished = Load(path + temporarySuffix);
  isFileValid_ = current.isValid;
  if (current.exists && !current.isValid)
    LogError("{}: {}. It will be kept as {}", path, current.error, UnreadableFileName(path));
  if (unfinished.isValid) {  // the program was killed after it had written the file, but before it could rename it
    entries_ = std::move(unfinished.entries);
    hasChanged_ = isInUse_ || !ReplaceFiles().empty();
    return !isInUse_;
  }
  if (current.isValid) {
    entries_ = std::move(current.entries);
    return !isInUse_;
  }

  Content previous = Load(path + previousSuffix);
  isPreviousValid_ = previous.isValid;
  const std::string previousPath = path + previousSuffix;
  if (previous.isValid) {
    LogWarning("{}: is damaged or missing, so {} is used", path, previousPath);
  } else {
    if (previous.exists)
      LogError("{}: {}. It will be kept as {}", previousPath, previous.error, UnreadableFileName(previousPath));
    entries_ = std::move(current.entries);  // if an entry was removed since the previous version, it may come back
  }
  hasOnlyDamagedFiles_ = !previous.isValid && (current.exists || previous.exists);
  entries_.merge(previous.entries);
  hasChanged_ = !entries_.empty();
  return !isInUse_;
}

void Store::Close() {
  writer_ = {};  // waits until the thread has written the pending entries
  LogErrorChange();
  if (folderDescriptor_ >= 0) close(folderDescriptor_);
  folderDescriptor_ = -1;
  entries_.clear();
  path_.clear();
  flushError_.clear();
  loggedError_.clear();
  deniedFile_.clear();
  hasChanged_ = hasOnlyDamagedFiles_ = isInUse_ = isFileValid_ = false;
  isPreviousValid_ = true;
}

// ---- entries ----

const Store::Value* Store::Find(std::string_view name) const {
  const auto found = entries_.find(name);
  return found == entries_.end() ? nullptr : &found->second;
}

std::string Store::GetText(std::string_view name, std::string_view defaultValue) const {
  const Value* value = Find(name);
  return value && value->text ? *value->text : std::string(defaultValue);
}

int64_t Store::GetInt(std::string_view name, int64_t defaultValue) const {
  const Value* value = Find(name);
  return value && !value->text ? value->number : defaultValue;
}

void Store::SetText(std::string_view name, std::string_view text) {
  const Value* old = Find(name);
  if (!old || !old->text || *old->text != text) Set(name, {std::make_shared<const std::string>(text)});
}

void Store::SetInt(std::string_view name, int64_t number) {
  const Value* old = Find(name);
  if (!old || old->text || old->number != number) Set(name, {nullptr, number});
}

void Store::Set(std::string_view name, Value value) {
  const auto found = entries_.find(name);
  if (found == entries_.end())
    entries_.emplace(name, std::move(value));
  else
    found->second = std::move(value);
  hasChanged_ = true;
}

void Store::Remove(std::string_view name) {
  const auto found = entries_.find(name);
  if (found == entries_.end()) return;
  entries_.erase(found);
  hasChanged_ = true;
}

void Store::Clear() {
  hasChanged_ |= !entries_.empty();
  entries_.clear();
}

// ---- writing ----

void Store::Flush() {
  LogErrorChange();
  if (path_.empty() || (!hasChanged_ && !HasFlushFailed())) return;
  std::optional<Entries> copy = entries_;
  hasChanged_ = false;
  {
    const std::scoped_lock lock(mutex_);
    pendingEntries_.swap(copy);  // replaces an older copy that the thread hasn't written yet
  }
  stateChanged_.notify_all();
  if (!writer_.joinable()) writer_ = std::jthread([this](std::stop_token stop) { RunWriter(stop); });
}

bool Store::FlushAndWait() {
  Flush();
  {
    std::unique_lock lock(mutex_);
    stateChanged_.wait(lock, [this] { return !pendingEntries_ && !isWriting_; });
  }
  LogErrorChange();
  return !HasFlushFailed();
}

bool Store::IsFlushing() const {
  const std::scoped_lock lock(mutex_);
  return pendingEntries_ || isWriting_;
}

std::string Store::GetFlushError() const {
  const std::scoped_lock lock(mutex_);
  return flushError_;
}

// Logs each new error of a flush once, and also when flushes succeed again. Only the game's thread calls this, so the
// writing thread logs nothing.
void Store::LogErrorChange() {
  std::unique_lock lock(mutex_);
  if (flushError_ == loggedError_) return;
  loggedError_ = flushError_;
  lock.unlock();
  if (loggedError_.empty())
    Log("{}: can be written again", path_);
  else
    LogError("{}: can't be written: {}", path_, loggedError_);
}

void Store::RunWriter(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  while (stateChanged_.wait(lock, stop, [this] { return pendingEntries_.has_value(); })) {
    const Entries entries = *std::exchange(pendingEntries_, {});
    isWriting_ = true;
    lock.unlock();
    std::string error = Write(entries);
    lock.lock();
    flushError_ = std::move(error);
    isWriting_ = false;
    stateChanged_.notify_all();
  }
}

std::string Store::Write(const Entries& entries) {
  if (isInUse_) return "another running program uses it";
  if (IsAccessDenied()) return deniedFile_ + " may not be read";
  if (std::string error = MakeFolder(FolderOf(path_)); !error.empty()) return error;
  if (std::string error = WriteFile(path_ + temporarySuffix, Encode(entries)); !error.empty()) return error;
  return ReplaceFiles();
}

// Renames the current file to the previous version, and the file that was just written to the current one. Damaged
// files get a name for unreadable files instead.
std::string Store::ReplaceFiles() {
  const std::string previous = path_ + previousSuffix;
  std::string error;
  if (Exists(path_)) {
    if (!isPreviousValid_ && isFileValid_ && Exists(previous)) error = MoveFile(previous, UnreadableFileName(previous));
    if (error.empty()) error = MoveFile(path_, isFileValid_ ? previous : UnreadableFileName(path_));
  }
  if (error.empty()) error = MoveFile(path_ + temporarySuffix, path_);
  if (!error.empty()) return error;
  isPreviousValid_ |= isFileValid_;
  isFileValid_ = true;
  return "";
}
