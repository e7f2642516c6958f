// What the program remembers (key-value store): texts and whole numbers by name.
//
// Reading and writing happen in memory and are cheap. Flush hands a copy to a thread that writes it; only a pause, the
// end of the program and tests wait for it. A store without a file forgets all at the end, which is enough for tests.
//
// The file has one entry a line, and beside it is what the last flush replaced, "<file>.previous":
//   <checksum> store 2                     the number of entries
//   <checksum> text <name><tab><value>
//   <checksum> int <name><tab><digits>
// The checksum is the CRC-32 of the rest of the line in 8 hexadecimal digits. In names and values \, line breaks and
// tabs are written \\ \n \t. A file is written whole as "<file>.new" before it takes its place, so whenever the program
// dies, the newest whole file holds no less than the last flush that ended. A damaged file is answered by the previous
// one as a whole, since its entries belong together; only if both are damaged, by what is whole in either. What could
// not be read whole is never replaced, but kept as "<file>.kept".
//
// A full disk or a missing folder is reported; the game goes on in memory, and the next flush tries again. But while a
// file is there that this player may not read, nothing is written at all: it is whole, and nobody knows what it holds.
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

  // Takes up what the file holds in place of the present entries. False if another running program uses a store in that
  // folder: this one then reads, but every flush fails. False, too, if there are files that may not be read.
  bool Open(const std::string& path);
  bool IsForbidden() const { return !forbidden_.empty(); }    // the latter
  const std::string& Path() const { return path_; }           // "" without a file
  bool TakeLoss() { return std::exchange(hasLost_, false); }  // once: Open found files, and none was whole
  void Close();  // finishes the last flush, then forgets all entries and the file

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
  std::string FlushError() const;  // why the last flush that ended could not write

 private:
  struct Value {
    std::shared_ptr<const std::string> text;  // shared with what is being written; null for a number
    int64_t number = 0;
  };
  using Entries = std::map<std::string, Value, std::less<>>;
  struct Content {    // what a file holds
    Entries entries;  // those that are whole
    bool exists = false, isWhole = false;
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
  int folder_ = -1;        // holds the lock
  bool isInUse_ = false;   // by another program
  std::string forbidden_;  // the first file that may not be read

  // The writing thread's own while it runs.
  bool knowsNewest_ = false;  // the file's content was read whole, or written here
  bool knowsPrevious_ = true;

  // Shared with the writing thread.
  mutable std::mutex mutex_;
  std::condition_variable_any news_;
  std::optional<Entries> handed_;
  bool isWriting_ = false;
  std::string error_;  // of the last flush that ended
  std::jthread writer_;
};
