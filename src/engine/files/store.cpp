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
constexpr const char* freshEnding = ".new";
constexpr const char* previousEnding = ".previous";

// Adds the text with what would break a line written in two characters.
void AppendEscaped(std::string& line, std::string_view text) {
  for (size_t at; (at = text.find_first_of("\\\n\t")) != std::string_view::npos; text.remove_prefix(at + 1)) {
    line += text.substr(0, at);
    line += text[at] == '\n' ? "\\n" : text[at] == '\t' ? "\\t" : "\\\\";
  }
  line += text;
}

std::string Unescaped(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    char letter = text[i];
    if (letter == '\\' && i + 1 < text.size()) {
      letter = text[++i];
      letter = letter == 'n' ? '\n' : letter == 't' ? '\t' : letter;
    }
    result += letter;
  }
  return result;
}

bool Exists(const std::string& path) {
  std::error_code error;
  return std::filesystem::exists(path, error);
}

std::string FolderOf(const std::string& path) { return std::filesystem::absolute(path).parent_path(); }

// A file of the store, or of those that others keep beside it under its name, that is there but may not be read, such
// as one that an administrator has copied back. Those that were put aside don't count.
std::string FindDeniedFile(const std::string& path) {
  const auto isForbidden = [](const std::string& file) { return eaccess(file.c_str(), R_OK) != 0 && errno == EACCES; };
  const std::string folder = FolderOf(path), name = std::filesystem::path(path).filename();
  if (isForbidden(folder)) return folder;
  std::error_code error;
  for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
    const std::string other = file.path().filename();
    if (other.starts_with(name) && other.find(".kept") == other.npos && isForbidden(file.path())) return file.path();
  }
  return "";
}
}  // namespace

// ---- the written form ----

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

// Takes one entry from its line, without the checksum.
bool Store::DecodeEntry(std::string_view line, Entries& entries) {
  const size_t space = line.find(' '), tab = line.find('\t');
  if (tab == std::string_view::npos || space > tab) return false;
  const std::string_view kind = line.substr(0, space), value = line.substr(tab + 1);
  std::string name = Unescaped(line.substr(space + 1, tab - space - 1));
  int64_t number = 0;
  if (kind == "text")
    entries[std::move(name)] = {std::make_shared<const std::string>(Unescaped(value))};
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
  std::string_view text = *file, first;
  bool allWhole = true;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    const std::string_view rest = line.substr(std::min<size_t>(9, line.size()));
    const bool isFirst = text.data() == file->data();
    if (line.substr(0, line.size() - rest.size()) != fmt::format("{:08x} ", Crc32(rest)))
      allWhole = false;
    else if (isFirst)
      first = rest;
    else
      allWhole &= DecodeEntry(rest, content.entries);
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  content.isValid = allWhole && first == fmt::format("store {}", content.entries.size());
  if (!content.isValid) content.error = fmt::format("damaged, {} entries are whole", content.entries.size());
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
  folder_ = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  isInUse_ = folder_ >= 0 && flock(folder_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;

  deniedFile_ = FindDeniedFile(path);
  if (IsAccessDenied()) return LogError("{}: may not be read. Nothing will be written", deniedFile_), false;
  error_ = error;  // counts as a failed flush, so that it is reported at once and the next flush tries again
  Report();

  Content newest = Load(path), fresh = Load(path + freshEnding);
  knowsNewest_ = newest.isValid;
  if (newest.exists && !newest.isValid)
    LogError("{}: {}. It will be kept as {}", path, newest.error, UnreadableFileName(path));
  if (fresh.isValid) {  // the program died before this file could take its place
    entries_ = std::move(fresh.entries);
    hasChanged_ = isInUse_ || !Install().empty();
    return !isInUse_;
  }
  if (newest.isValid) {
    entries_ = std::move(newest.entries);
    return !isInUse_;
  }

  Content previous = Load(path + previousEnding);
  knowsPrevious_ = previous.isValid;
  const std::string name = path + previousEnding;
  if (previous.isValid) {
    LogWarning("{}: what {} holds counts", path, name);
  } else {
    if (previous.exists) LogError("{}: {}. It will be kept as {}", name, previous.error, UnreadableFileName(name));
    entries_ = std::move(newest.entries);  // one that was removed in between may return from the previous file
  }
  hasLost_ = !previous.isValid && (newest.exists || previous.exists);
  entries_.merge(previous.entries);
  hasChanged_ = !entries_.empty();
  return !isInUse_;
}

void Store::Close() {
  writer_ = {};  // ends when it has written what it was given
  Report();
  if (folder_ >= 0) close(folder_);
  folder_ = -1;
  entries_.clear();
  path_.clear();
  error_.clear();
  reported_.clear();
  deniedFile_.clear();
  hasChanged_ = hasLost_ = isInUse_ = knowsNewest_ = false;
  knowsPrevious_ = true;
}

// ---- entries ----

const Store::Value* Store::Find(std::string_view name) const {
  const auto found = entries_.find(name);
  return found == entries_.end() ? nullptr : &found->second;
}

std::string Store::GetText(std::string_view name, std::string_view otherwise) const {
  const Value* value = Find(name);
  return value && value->text ? *value->text : std::string(otherwise);
}

int64_t Store::GetInt(std::string_view name, int64_t otherwise) const {
  const Value* value = Find(name);
  return value && !value->text ? value->number : otherwise;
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
  Report();
  if (path_.empty() || (!hasChanged_ && !FlushFailed())) return;
  std::optional<Entries> copy = entries_;
  hasChanged_ = false;
  {
    const std::scoped_lock lock(mutex_);
    handed_.swap(copy);  // one that still waits is out of date
  }
  news_.notify_all();
  if (!writer_.joinable()) writer_ = std::jthread([this](std::stop_token stop) { Work(stop); });
}

bool Store::FlushAndWait() {
  Flush();
  {
    std::unique_lock lock(mutex_);
    news_.wait(lock, [this] { return !handed_ && !isWriting_; });
  }
  Report();
  return !FlushFailed();
}

bool Store::IsFlushing() const {
  const std::scoped_lock lock(mutex_);
  return handed_ || isWriting_;
}

std::string Store::FlushError() const {
  const std::scoped_lock lock(mutex_);
  return error_;
}

// Tells once about a failure, and once when it is over. The writing thread leaves that to the program's own.
void Store::Report() {
  std::unique_lock lock(mutex_);
  if (error_ == reported_) return;
  reported_ = error_;
  lock.unlock();
  if (reported_.empty())
    Log("{}: can be written again", path_);
  else
    LogError("{}: can't be written: {}", path_, reported_);
}

void Store::Work(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  while (news_.wait(lock, stop, [this] { return handed_.has_value(); })) {
    const Entries entries = *std::exchange(handed_, {});
    isWriting_ = true;
    lock.unlock();
    std::string error = Write(entries);
    lock.lock();
    error_ = std::move(error);
    isWriting_ = false;
    news_.notify_all();
  }
}

std::string Store::Write(const Entries& entries) {
  if (isInUse_) return "another running program uses it";
  if (IsAccessDenied()) return deniedFile_ + " may not be read";
  if (std::string error = MakeFolder(FolderOf(path_)); !error.empty()) return error;
  if (std::string error = WriteFile(path_ + freshEnding, Encode(entries)); !error.empty()) return error;
  return Install();
}

// Gives the fresh file its place and makes the one that had it the previous one.
std::string Store::Install() {
  const std::string previous = path_ + previousEnding;
  std::string error;
  if (Exists(path_)) {
    if (!knowsPrevious_ && knowsNewest_ && Exists(previous)) error = MoveFile(previous, UnreadableFileName(previous));
    if (error.empty()) error = MoveFile(path_, knowsNewest_ ? previous : UnreadableFileName(path_));
  }
  if (error.empty()) error = MoveFile(path_ + freshEnding, path_);
  if (!error.empty()) return error;
  knowsPrevious_ |= knowsNewest_;
  knowsNewest_ = true;
  return "";
}
