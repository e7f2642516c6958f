// A key-value store for everything that the game saves. Each entry has a name and a value: a text or a whole number.
//
// The functions that get and set entries are fast, because they only use the memory. FlushInBackground writes all
// entries to the file. A separate thread does this, the writing thread. The game waits for this thread only when the
// game is paused or ends. A store without a file keeps its entries only until the program ends, which is sufficient for
// tests.
//
// The file has one line for each entry:
//   <checksum> store 2                     the number of entries
//   <checksum> text <name><tab><value>
//   <checksum> int <name><tab><digits>
// The checksum is the CRC-32 of the rest of the line, in 8 hexadecimal digits. In names and values, backslashes, line
// breaks and tabs are written as \\ \n \t.
//
// A flush writes a new file "<file>.new". When the new file is complete, the flush renames the old file to
// "<file>.previous" and the new file to "<file>". So there is always a complete file, even if the program is killed.
//
// If the file is damaged, Open uses only the entries of "<file>.previous". If both files are damaged, Open uses the
// undamaged entries of both files. A damaged file is never overwritten, but renamed to "<file>.kept".
//
// If a flush fails, for example because the disk is full, the error is logged and the next flush tries again. But if
// this user has no permission to read one of the files, the store never writes, because the unreadable file may be a
// good save.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>

#include "engine/files/folders.h"

class KeyValueStore {
 public:
  static KeyValueStore& Get();  // the store of the game; it has no file until Open is called
  KeyValueStore() = default;
  ~KeyValueStore() { Close(); }
  KeyValueStore(const KeyValueStore&) = delete;

  // Loads the entries of the file. Returns false if another running program uses the folder, or if the current user has
  // no permission to read the store's files. In both cases, FlushInBackground can't write to the file.
  bool Open(const std::string& path);
  bool IsAccessDenied() const { return !inaccessiblePath_.empty(); }
  const std::string& Path() const { return path_; }  // "" if there is no file
  // Returns true if Open found only damaged files. Later calls return false, so that the data loss is reported only
  // once.
  bool TakeDataLossFlag() { return std::exchange(hasOnlyDamagedFiles_, false); }
  void Close();  // waits for the last flush, then removes all entries from memory

  bool Has(std::string_view name) const { return entries_.contains(name); }
  std::string GetText(std::string_view name, std::string_view defaultValue = "") const;
  int64_t GetInt(std::string_view name, int64_t defaultValue = 0) const;
  void SetText(std::string_view name, std::string_view text);
  void SetInt(std::string_view name, int64_t number);
  void Remove(std::string_view name);
  void Clear();

  void FlushInBackground();  // writes the entries to the file on the writing thread, if they have changed
  bool FlushAndWait();       // returns false if the entries could not be written
  bool IsFlushing() const;   // whether the writing thread hasn't finished the last flush yet
  bool HasFlushFailed() const { return !GetFlushError().empty(); }
  std::string GetFlushError() const;  // the reason why the last finished flush failed; "" if it succeeded

 private:
  struct Value {
    std::shared_ptr<const std::string> text;  // null for a number; a pointer makes copies of all entries fast
    int64_t number = 0;
  };
  using Entries = std::map<std::string, Value, std::less<>>;
  struct Content {    // the content of a file
    Entries entries;  // all undamaged entries
    bool exists = false, isValid = false;
    std::string error;
  };
  static std::string Encode(const Entries& entries);
  static bool TryAddEntryFromLine(std::string_view line, Entries& entries);
  static Content ReadContent(const std::string& path);

  const Value* Find(std::string_view name) const;
  void Set(std::string_view name, Value value);
  void RunWritingThread(std::stop_token stop);
  ErrorText WriteToDisk(const Entries& entries);
  ErrorText ReplaceFileAndKeepBackup();
  void LogFlushErrorIfChanged();

  Entries entries_;
  bool hasUnwrittenChanges_ = false;  // whether entries have changed since the last flush
  bool hasOnlyDamagedFiles_ = false;
  std::string lastLoggedFlushError_;  // the last value of flushError_ that was logged

  // These members change only while the writing thread isn't running. So they need no lock.
  std::string path_;
  int folderDescriptor_ = -1;          // the file descriptor of the folder, which is locked to keep out other programs
  bool isUsedByOtherProgram_ = false;  // whether another program has locked the folder
  std::string inaccessiblePath_;       // a file that the current user has no permission to read, or ""

  // While the writing thread is running, only this thread uses these members.
  bool isMainFileValid_ = false;   // whether the file at `path_` is undamaged
  bool isBackupFileValid_ = true;  // whether "<file>.previous" is undamaged

  // The game's thread and the writing thread use these members. `mutex_` protects them.
  mutable std::mutex mutex_;
  std::condition_variable_any writingStateChanged_;  // notified when pendingEntries_ or isWriting_ changes
  std::optional<Entries> pendingEntries_;            // the entries that must be written next
  bool isWriting_ = false;
  std::string flushError_;  // the error of the last finished flush, or ""
  std::jthread writingThread_;
};
