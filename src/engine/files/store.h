// A key-value store for everything that the game saves: texts and whole numbers by name.
//
// Get and Set functions only use the memory and are fast. Flush gives a copy of all entries to a thread, which writes
// it to the file. The game waits for this thread only when it is paused or ends. A store without a file loses its
// entries at the end of the program, which is sufficient for tests.
//
// The file has one line for each entry. The previous version of the file is kept as "<file>.previous":
//   <checksum> store 2                     the number of entries
//   <checksum> text <name><tab><value>
//   <checksum> int <name><tab><digits>
// The checksum is the CRC-32 of the rest of the line, in 8 hexadecimal digits. In names and values, backslashes, line
// breaks and tabs are written as \\ \n \t. A flush first writes "<file>.new" and renames it when it is complete. So if
// the program is killed at any time, there is always a complete file with the data of the last finished flush.
//
// If the file is damaged, Open uses all entries of the previous version instead. It doesn't mix two versions, because
// their entries belong together. Only if both are damaged, it uses the undamaged entries of both. A damaged file is
// never overwritten, but renamed to "<file>.kept".
//
// If the disk is full or the folder is missing, an error is logged. The game continues in memory, and the next flush
// tries again. But if this user has no permission to read one of the files, the store writes nothing at all, because
// that file may be a good save.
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

class Store {
 public:
  static Store& Get();  // the store of the game; it has no file until Open is called
  Store() = default;
  ~Store() { Close(); }
  Store(const Store&) = delete;

  // Replaces all entries by those of the file. Returns false if another running program uses a store in the same
  // folder: the entries can then be read, but every flush fails. Also returns false if this user has no permission to
  // read one of the files.
  bool Open(const std::string& path);
  bool IsAccessDenied() const { return !deniedFile_.empty(); }
  const std::string& Path() const { return path_; }  // "" if there is no file
  bool ConsumeDataLoss() {
    return std::exchange(hasOnlyDamagedFiles_, false);
  }              // returns true once if Open found only damaged files
  void Close();  // waits for the last flush, then removes all entries from memory

  bool Has(std::string_view name) const { return entries_.contains(name); }
  std::string GetText(std::string_view name, std::string_view defaultValue = "") const;
  int64_t GetInt(std::string_view name, int64_t defaultValue = 0) const;
  void SetText(std::string_view name, std::string_view text);
  void SetInt(std::string_view name, int64_t number);
  void Remove(std::string_view name);
  void Clear();

  void Flush();
  bool FlushAndWait();      // returns false if the entries could not be written
  bool IsFlushing() const;  // whether the thread is still writing
  bool HasFlushFailed() const { return !GetFlushError().empty(); }
  std::string GetFlushError() const;  // the reason why the last finished flush failed; "" if it succeeded

 private:
  struct Value {
    std::shared_ptr<const std::string> text;  // null for a number; shared with the copy that is being written
    int64_t number = 0;
  };
  using Entries = std::map<std::string, Value, std::less<>>;
  struct Content {    // the result of reading a file
    Entries entries;  // all undamaged entries
    bool exists = false, isValid = false;
    std::string error;
  };
  static std::string Encode(const Entries& entries);
  static bool DecodeEntry(std::string_view line, Entries& entries);
  static Content Load(const std::string& path);

  const Value* Find(std::string_view name) const;
  void Set(std::string_view name, Value value);
  void RunWriter(std::stop_token stop);
  std::string Write(const Entries& entries);
  std::string ReplaceFiles();
  void LogErrorChange();

  Entries entries_;
  bool hasChanged_ = false;  // whether entries have changed since the last flush
  bool hasOnlyDamagedFiles_ = false;
  std::string loggedError_;  // the last value of flushError_ that was logged

  // These members change only while the writing thread doesn't run.
  std::string path_;
  int folderDescriptor_ = -1;  // the file descriptor of the folder; it has a lock against other programs
  bool isInUse_ = false;       // whether another program has locked the folder
  std::string deniedFile_;     // a file that this user has no permission to read, or ""

  // While the writing thread runs, only this thread uses these members.
  bool isFileValid_ = false;  // whether the file was undamaged or was written by this program
  bool isPreviousValid_ = true;

  // The mutex protects these members, which both threads use.
  mutable std::mutex mutex_;
  std::condition_variable_any stateChanged_;
  std::optional<Entries> pendingEntries_;
  bool isWriting_ = false;
  std::string flushError_;  // the error of the last finished flush, or ""
  std::jthread writer_;
};
