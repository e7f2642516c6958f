// A key-value store for what the program remembers: texts and whole numbers by name.
//
// Get and Set work in memory and are cheap. Flush gives a copy to a thread that writes it to the file. Only a pause,
// the end of the program and tests wait for that. A store without a file forgets everything at the end, which is enough
// for tests.
//
// The file has one entry per line. The version before the last flush is kept beside it as "<file>.previous":
//   <checksum> store 2                     the number of entries
//   <checksum> text <name><tab><value>
//   <checksum> int <name><tab><digits>
// The checksum is the CRC-32 of the rest of the line, in 8 hexadecimal digits. In names and values, backslashes, line
// breaks and tabs are written as \\ \n \t. A flush writes "<file>.new" first and renames it when it is complete. So
// whenever the program is killed, the newest complete file has at least everything of the last finished flush.
//
// If the file is damaged, the previous one is used as a whole, because its entries belong together. Only if both are
// damaged, the undamaged entries of both are used. A damaged file is never overwritten, but kept as "<file>.kept".
//
// A full disk or a missing folder is reported. The game goes on in memory, and the next flush tries again. But if there
// is a file that this user has no permission to read, nothing is written at all: it may be a good save, so it must not
// be replaced.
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
  static Store& Get();  // the game's own; it has no file until the game opens one
  Store() = default;
  ~Store() { Close(); }
  Store(const Store&) = delete;

  // Replaces all entries by those of the file. False if another running program uses a store in this folder: the
  // entries can then be read, but every flush fails. Also false if there are files without permission to read them.
  bool Open(const std::string& path);
  bool IsAccessDenied() const { return !deniedFile_.empty(); }  // no permission to read the files
  const std::string& Path() const { return path_; }             // "" without a file
  bool TakeLoss() { return std::exchange(hasLost_, false); }    // once: Open found only damaged files
  void Close();  // finishes the last flush, then removes all entries from memory

  bool Has(std::string_view name) const { return entries_.contains(name); }
  std::string GetText(std::string_view name, std::string_view otherwise = "") const;
  int64_t GetInt(std::string_view name, int64_t otherwise = 0) const;
  void SetText(std::string_view name, std::string_view text);
  void SetInt(std::string_view name, int64_t number);
  void Remove(std::string_view name);
  void Clear();

  void Flush();
  bool FlushAndWait();      // false if something could not be written
  bool IsFlushing() const;  // the last flush is still under way
  bool FlushFailed() const { return !FlushError().empty(); }
  std::string FlushError() const;  // why the last flush that ended could not write, or why none can

 private:
  struct Value {
    std::shared_ptr<const std::string> text;  // shared with the copy that is being written; null for a number
    int64_t number = 0;
  };
  using Entries = std::map<std::string, Value, std::less<>>;
  struct Content {    // the content of a file
    Entries entries;  // the undamaged ones
    bool exists = false, isValid = false;
    std::string error;
  };
  static std::string Encode(const Entries& entries);
  static bool DecodeEntry(std::string_view line, Entries& entries);
  static Content Load(const std::string& path);

  const Value* Find(std::string_view name) const;
  void Set(std::string_view name, Value value);
  void Work(std::stop_token stop);
  std::string Write(const Entries& entries);
  std::string Install();
  void Report();

  Entries entries_;
  bool hasChanged_ = false;  // since the last flush
  bool hasLost_ = false;
  std::string reported_;  // the last failure that was logged

  // Only change while no thread runs.
  std::string path_;
  int folder_ = -1;         // file descriptor of the folder, which holds the lock
  bool isInUse_ = false;    // by another program
  std::string deniedFile_;  // the first file without permission to read it

  // Only the writing thread uses these while it runs.
  bool knowsNewest_ = false;  // the file was read without damage, or written by this program
  bool knowsPrevious_ = true;

  // Shared with the writing thread.
  mutable std::mutex mutex_;
  std::condition_variable_any news_;
  std::optional<Entries> handed_;
  bool isWriting_ = false;
  std::string error_;  // of the last flush that ended
  std::jthread writer_;
};
