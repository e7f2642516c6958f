#include "engine/files/key_value_store.h"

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
constexpr const char* backupSuffix = ".previous";
constexpr size_t checksumLength = 9;  // 8 digits and a space

// Adds the text to the line. Writes backslashes, line breaks and tabs as \\ \n \t.
void AppendEscaped(std::string& line, std::string_view text) {
  // A tab ends the name and a line break ends the entry, so neither may appear unescaped. Spaces
  // can stay, because only the first space of a line is a separator.
  for (const char character : text) {
    switch (character) {
      case '\\': line += "\\\\"; break;
      case '\n': line += "\\n"; break;
      case '\t': line += "\\t"; break;
      default: line += character;
    }
  }
}

// Reverses AppendEscaped. A backslash and the next character are read as a pair, so two
// backslashes and an "n" become one backslash and an "n", not a line break. A single backslash at
// the end is kept.
std::string Unescape(std::string_view text) {
  std::string unescapedText;
  for (size_t i = 0; i < text.size(); ++i) {
    char character = text[i];
    if (character == '\\' && i + 1 < text.size()) {
      character = text[++i];
      character = character == 'n' ? '\n' : character == 't' ? '\t' : character;
    }
    unescapedText += character;
  }
  return unescapedText;
}

bool Exists(const std::string& path) {
  std::error_code error;
  return std::filesystem::exists(path, error);
}

// Makes the path absolute first, because a plain file name would otherwise have an empty parent
// folder.
std::string FolderOf(const std::string& path) { return std::filesystem::absolute(path).parent_path(); }

// Checks the store's files and their folder. Returns the first of these paths that the current user has no permission
// to read, or "".
std::string FindInaccessiblePath(const std::string& storePath) {
  const auto isAccessDenied = [](const std::string& file) {
    // Checks the permissions of the effective user. A missing file gives a different error and
    // doesn't count as inaccessible.
    return eaccess(file.c_str(), R_OK) != 0 && errno == EACCES;
  };
  const std::string folder = FolderOf(storePath), storeName = std::filesystem::path(storePath).filename();
  if (isAccessDenied(folder)) return folder;
  std::error_code error;
  for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
    const std::string fileName = file.path().filename();
    // The prefix also matches the ".new" and ".previous" files. Damaged files that were kept are
    // skipped, because the store doesn't read them again.
    const bool isFileOfStore = fileName.starts_with(storeName),
               isKeptDamagedFile = fileName.find(".kept") != std::string::npos;
    if (isFileOfStore && !isKeptDamagedFile && isAccessDenied(file.path())) return file.path();
  }
  return "";
}
}  // namespace

// ---- file format ----

std::string KeyValueStore::Encode(const Entries& entries) {
  // The first line holds the number of entries, so that ReadContent notices missing lines, which
  // the checksums of the other lines can't show. With one entry, the lines after their checksums
  // are "store 1" and, for example, "int lives", a tab and "3".
  std::string text;
  size_t lineStart = 0;
  const auto beginLine = [&] {
    lineStart = text.size();
    text += "00000000 ";  // endLine writes the checksum here
  };
  const auto endLine = [&] {
    const uint32_t checksum = Crc32(std::string_view(text).substr(lineStart + checksumLength));
    // The checksum has the same length as the placeholder, so the text after it doesn't move. It
    // covers neither itself nor the line break.
    text.replace(lineStart, checksumLength, fmt::format("{:08x} ", checksum));
    text += '\n';
  };
  beginLine();
  text += fmt::format("store {}", entries.size());
  endLine();
  for (const auto& [name, value] : entries) {
    beginLine();
    text += value.text ? "text " : "int ";
    AppendEscaped(text, name);
    text += '\t';
    AppendEscaped(text, value.text ? *value.text : std::to_string(value.number));
    endLine();
  }
  return text;
}

// Reads the entry in a line of the file, and adds it to `entries`. The caller must have checked and removed the line's
// checksum. Returns false if the line isn't valid.
bool KeyValueStore::TryAddEntryFromLine(std::string_view line, Entries& entries) {
  const size_t space = line.find(' '), tab = line.find('\t');
  // This also rejects a line without a space, because npos is greater than any tab position. In
  // "int high score", a tab and "12", the first space ends the kind, so the name is "high score".
  if (tab == std::string_view::npos || space > tab) return false;
  const std::string_view kind = line.substr(0, space), value = line.substr(tab + 1);
  std::string name = Unescape(line.substr(space + 1, tab - space - 1));
  // A number that doesn't fit into 64 bits makes from_chars fail, so the line is rejected.
  int64_t number = 0;
  if (kind == "text")
    entries[std::move(name)] = {.text = std::make_shared<const std::string>(Unescape(value))};
  else if (kind == "int" && std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc())
    entries[std::move(name)] = {.text = nullptr, .number = number};
  else
    return false;
  return true;
}

KeyValueStore::Content KeyValueStore::ReadContent(const std::string& path) {
  Content content;
  const std::optional<std::string> file = ReadFile(path, &content.error);
  // ReadFile leaves the error empty if the file is missing. A file that exists but can't be read
  // therefore counts as existing and not valid.
  content.exists = file || !content.error.empty();
  if (!file) return content;
  std::string_view remainingText = *file, firstLine;
  bool areAllLinesValid = true;
  while (!remainingText.empty()) {
    const std::string_view line = remainingText.substr(0, remainingText.find('\n'));
    // If the line is shorter than 9 characters, `entry` is empty and the comparison below fails,
    // so a line that was cut off counts as damaged.
    const std::string_view checksum = line.substr(0, checksumLength), entry = line.substr(checksum.size());
    const bool isFirstLine = remainingText.data() == file->data();
    if (checksum != fmt::format("{:08x} ", Crc32(entry)))
      areAllLinesValid = false;
    else if (isFirstLine)
      firstLine = entry;
    else
      areAllLinesValid &= TryAddEntryFromLine(entry, content.entries);
    // The last line may have no line break, so the length is limited to the rest of the text.
    remainingText.remove_prefix(std::min(line.size() + 1, remainingText.size()));
  }
  // An empty file isn't valid, because even a store without entries has the line "store 0". A
  // repeated name also fails here, as it gives fewer entries than the first line says.
  content.isValid = areAllLinesValid && firstLine == fmt::format("store {}", content.entries.size());
  if (!content.isValid) content.error = fmt::format("damaged, only {} entries can be read", content.entries.size());
  return content;
}

// ---- opening and closing ----

KeyValueStore& KeyValueStore::Get() {
  static KeyValueStore store;
  return store;
}

bool KeyValueStore::Open(const std::string& path) {
  // Ends the writing thread, which reads `path_` and other members without the lock. They can then
  // be changed here.
  Close();
  path_ = path;
  const std::string folder = FolderOf(path);
  std::string error = MakeFolder(folder);
  if (error.empty() && eaccess(folder.c_str(), W_OK) != 0) error = std::strerror(errno);
  // The folder is locked instead of the file, because each flush replaces the file, and a lock
  // would stay with the old one. Stores in the same folder therefore exclude each other across
  // programs. The lock lasts until Close.
  folderDescriptor_ = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  isUsedByOtherProgram_ =
      folderDescriptor_ >= 0 && flock(folderDescriptor_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;

  // Must come before the files are read. A file without read permission would otherwise look
  // damaged, and a flush could move it away.
  inaccessiblePath_ = FindInaccessiblePath(path);
  if (IsAccessDenied()) return LogError("{}: may not be read. Nothing will be written", inaccessiblePath_), false;
  // Logs the error. The next FlushInBackground tries to write again, because flushError_ is set.
  flushError_ = error;
  LogFlushErrorIfChanged();

  Content mainFile = ReadContent(path), newestFile = ReadContent(path + temporarySuffix);
  isMainFileValid_ = mainFile.isValid;
  if (mainFile.exists && !mainFile.isValid)
    LogError("{}: {}. It will be kept as {}", path, mainFile.error, GetUnusedPathForDamagedFile(path));
  // If the program was killed during a flush, "<file>.new" may have the newest entries.
  if (newestFile.isValid) {
    entries_ = std::move(newestFile.entries);
    // Completes the interrupted flush, unless another program uses the store. If that isn't
    // possible, the entries stay marked as unwritten. Calling this function here is possible
    // because the writing thread isn't running.
    hasUnwrittenChanges_ = isUsedByOtherProgram_ || !ReplaceFileAndKeepBackup().empty();
    return !isUsedByOtherProgram_;
  }
  if (mainFile.isValid) {
    entries_ = std::move(mainFile.entries);
    return !isUsedByOtherProgram_;
  }

  Content backupFile = ReadContent(path + backupSuffix);
  isBackupFileValid_ = backupFile.isValid;
  const std::string backupPath = path + backupSuffix;
  if (backupFile.isValid) {
    LogWarning("{}: is damaged or missing, so {} is used", path, backupPath);
  } else {
    if (backupFile.exists)
      LogError("{}: {}. It will be kept as {}", backupPath, backupFile.error, GetUnusedPathForDamagedFile(backupPath));
    entries_ = std::move(mainFile.entries);
  }
  // Stays false at the first start, when no file exists yet.
  hasOnlyDamagedFiles_ = !backupFile.isValid && (mainFile.exists || backupFile.exists);
  // With a valid backup, `entries_` is still empty, so the result is exactly the backup. If both
  // files are damaged, the main file has priority: a=2 there, and a=1 and b=3 in the backup, give
  // a=2 and b=3.
  entries_.merge(backupFile.entries);  // adds only the entries that `entries_` doesn't have yet
  hasUnwrittenChanges_ = !entries_.empty();
  return !isUsedByOtherProgram_;
}

void KeyValueStore::Close() {
  writingThread_ = {};  // waits until the writing thread has written the pending entries
  LogFlushErrorIfChanged();
  if (folderDescriptor_ >= 0) close(folderDescriptor_);
  folderDescriptor_ = -1;
  entries_.clear();
  path_.clear();
  flushError_.clear();
  lastLoggedFlushError_.clear();
  inaccessiblePath_.clear();
  hasUnwrittenChanges_ = hasOnlyDamagedFiles_ = isUsedByOtherProgram_ = isMainFileValid_ = false;
  // Open checks the backup only if it needs it. Until then it counts as valid, so a flush may
  // overwrite it.
  isBackupFileValid_ = true;
}

// ---- entries ----

const KeyValueStore::Value* KeyValueStore::Find(std::string_view name) const {
  const auto found = entries_.find(name);
  return found == entries_.end() ? nullptr : &found->second;
}

// An entry of the other kind counts as missing: GetText returns the default value for an integer
// and doesn't convert it.
std::string KeyValueStore::GetText(std::string_view name, std::string_view defaultValue) const {
  const Value* value = Find(name);
  return value && value->text ? *value->text : std::string(defaultValue);
}

int64_t KeyValueStore::GetInt(std::string_view name, int64_t defaultValue) const {
  const Value* value = Find(name);
  return value && !value->text ? value->number : defaultValue;
}

void KeyValueStore::SetText(std::string_view name, std::string_view text) {
  const Value* previous = Find(name);
  // Setting the same value again doesn't mark the store as changed, so it causes no write.
  const bool isUnchanged = previous && previous->text && *previous->text == text;
  if (!isUnchanged) Set(name, {.text = std::make_shared<const std::string>(text)});
}

void KeyValueStore::SetInt(std::string_view name, int64_t number) {
  const Value* previous = Find(name);
  const bool isUnchanged = previous && !previous->text && previous->number == number;
  if (!isUnchanged) Set(name, {.text = nullptr, .number = number});
}

void KeyValueStore::Set(std::string_view name, Value value) {
  const auto found = entries_.find(name);
  if (found == entries_.end())
    entries_.emplace(name, std::move(value));
  else
    found->second = std::move(value);
  hasUnwrittenChanges_ = true;
}

void KeyValueStore::Remove(std::string_view name) {
  const auto found = entries_.find(name);
  if (found == entries_.end()) return;
  entries_.erase(found);
  hasUnwrittenChanges_ = true;
}

void KeyValueStore::Clear() {
  hasUnwrittenChanges_ |= !entries_.empty();
  entries_.clear();
}

// ---- writing ----

void KeyValueStore::FlushInBackground() {
  LogFlushErrorIfChanged();
  const bool mustWrite = hasUnwrittenChanges_ || HasFlushFailed();
  if (path_.empty() || !mustWrite) return;
  // The snapshot shares the texts with `entries_`. The writing thread can read them without a
  // lock, because SetText creates a new string instead of changing the old one.
  std::optional<Entries> entriesToWrite = entries_;
  // Cleared before the result is known. If writing fails, `flushError_` makes the next call try
  // again.
  hasUnwrittenChanges_ = false;
  {
    const std::scoped_lock lock(mutex_);
    // A snapshot that the thread hasn't taken yet is replaced. Nothing is lost, because each
    // snapshot has all entries.
    pendingEntries_.swap(entriesToWrite);  // the older copy is freed after the lock, because this takes longer
  }
  writingStateChanged_.notify_all();
  if (!writingThread_.joinable())
    writingThread_ = std::jthread([this](std::stop_token stop) { RunWritingThread(stop); });
}

bool KeyValueStore::FlushAndWait() {
  FlushInBackground();
  {
    std::unique_lock lock(mutex_);
    // Both conditions are needed, because the thread empties `pendingEntries_` before it starts to
    // write.
    writingStateChanged_.wait(lock, [this] { return !pendingEntries_ && !isWriting_; });
  }
  LogFlushErrorIfChanged();
  return !HasFlushFailed();
}

bool KeyValueStore::IsFlushing() const {
  const std::scoped_lock lock(mutex_);
  return pendingEntries_ || isWriting_;
}

std::string KeyValueStore::GetFlushError() const {
  const std::scoped_lock lock(mutex_);
  return flushError_;
}

// Logs a new flush error, or that a flush has succeeded again. Must be called on the game's thread.
void KeyValueStore::LogFlushErrorIfChanged() {
  std::unique_lock lock(mutex_);
  if (flushError_ == lastLoggedFlushError_) return;
  lastLoggedFlushError_ = flushError_;
  // Logging happens without the lock, so that it doesn't hold up the writing thread.
  lock.unlock();
  if (lastLoggedFlushError_.empty())
    Log("{}: can be written again", path_);
  else
    LogError("{}: can't be written: {}", path_, lastLoggedFlushError_);
}

void KeyValueStore::RunWritingThread(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  // When Close requests a stop, the wait still returns true if a snapshot is pending. The loop
  // ends only after that one is written.
  while (writingStateChanged_.wait(lock, stop, [this] { return pendingEntries_.has_value(); })) {
    const Entries entries = *std::exchange(pendingEntries_, {});
    // Set under the same lock that took the snapshot, so that FlushAndWait can't see a moment in
    // which the store seems idle.
    isWriting_ = true;
    lock.unlock();
    std::string error = WriteToDisk(entries);
    lock.lock();
    flushError_ = std::move(error);
    isWriting_ = false;
    writingStateChanged_.notify_all();
  }
}

ErrorText KeyValueStore::WriteToDisk(const Entries& entries) {
  if (isUsedByOtherProgram_) return "another running program uses it";
  if (IsAccessDenied()) return inaccessiblePath_ + " may not be read";
  if (std::string error = MakeFolder(FolderOf(path_)); !error.empty()) return error;
  if (std::string error = WriteFile(path_ + temporarySuffix, Encode(entries)); !error.empty()) return error;
  return ReplaceFileAndKeepBackup();
}

// Replaces the store's file with "<file>.new". The old file becomes the backup "<file>.previous". Damaged files are
// kept: a damaged old file as "<file>.kept", and a damaged backup as "<file>.previous.kept". Returns the error, or "".
ErrorText KeyValueStore::ReplaceFileAndKeepBackup() {
  const std::string backupPath = path_ + backupSuffix;
  std::string error;
  if (Exists(path_)) {
    // A damaged backup must be moved away only if a valid main file is about to take its name. A
    // damaged main file gets a ".kept" name instead and leaves the backup alone.
    const bool wouldOverwriteDamagedFile = isMainFileValid_ && !isBackupFileValid_ && Exists(backupPath);
    if (wouldOverwriteDamagedFile) error = MoveFile(backupPath, GetUnusedPathForDamagedFile(backupPath));
    if (error.empty()) error = MoveFile(path_, isMainFileValid_ ? backupPath : GetUnusedPathForDamagedFile(path_));
  }
  if (error.empty()) error = MoveFile(path_ + temporarySuffix, path_);
  if (!error.empty()) return error;
  // A valid main file has just become the backup. After a damaged one, the backup is still the old
  // file, so its state doesn't change. Both flags change only after all moves have succeeded.
  isBackupFileValid_ |= isMainFileValid_;
  isMainFileValid_ = true;
  return "";
}
