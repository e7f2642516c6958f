// Texts in JSON with comments and trailing commas, and the way from there into records and back (serialization).
//
// Two styles of reading. Asset: enumerations by name, what is unknown or wrong is reported with file and line, a bad
// row is left out and the rest loads. Save: exactly the stored form; unknown members and names are ignored, null counts
// as missing, a wrong shape answers false.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/fields.h"

enum class DataStyle : uint8_t { Asset, Save };

// One value of a text that was read. Lives as long as its DataFile.
class DataNode {
 public:
  enum class Kind : uint8_t { Null, False, True, Number, Text, List, Map };

  Kind kind = Kind::Null;
  int line = 0;
  std::string_view key;   // the member's name inside a map
  std::string_view text;  // a text's characters; a number's digits as they stand

  bool IsList() const { return kind == Kind::List; }
  bool IsMap() const { return kind == Kind::Map; }
  bool IsText() const { return kind == Kind::Text; }
  size_t Count() const;
  const DataNode* Find(std::string_view key) const;  // a member of a map, or null

  // Reports something wrong here: "file:line: message".
  void Complain(std::string_view message) const;

  // Walks the elements of a list or the members of a map.
  class Iterator {
   public:
    explicit Iterator(const DataNode* node) : node_(node) {}
    const DataNode& operator*() const { return *node_; }
    const DataNode* operator->() const { return node_; }
    Iterator& operator++() { return node_ = node_->next_, *this; }
    bool operator==(const Iterator&) const = default;

   private:
    const DataNode* node_;
  };
  Iterator begin() const { return Iterator(first_); }
  Iterator end() const { return Iterator(nullptr); }

 private:
  friend class DataFile;
  friend struct DataBuilder;
  const DataNode* first_ = nullptr;
  const DataNode* next_ = nullptr;
  const std::string* file_ = nullptr;
};

// A whole text. The first fault that breaks it is reported, and lines that can't be mended are left out, so that all
// others still load, also those of a text whose end is missing.
class DataFile {
 public:
  // In the save style nothing is reported or left out: a broken text has no Root. But a broken letter breaks only the
  // word in which it stands, and older builds wrote some.
  static std::unique_ptr<DataFile> Parse(std::string text, std::string name, DataStyle style = DataStyle::Asset);
  static std::unique_ptr<DataFile> Load(const std::string& path);  // null, with a report, if it can't be opened

  static constexpr size_t deepest = 200;  // lists and maps in each other; more are an error

  const DataNode* Root() const { return root_; }  // null if nothing could be read
  const std::string& Name() const { return name_; }

 private:
  friend struct DataBuilder;
  struct Fault {
    size_t at = 0;
    std::string message;
    std::string closing;  // the brackets that are still open there
    int openLine = 0;     // and the line of the innermost
  };
  bool Read(std::string text, Fault& fault);
  bool FindBrokenLetter(Fault& fault) const;
  std::string name_, text_;
  std::deque<DataNode> nodes_;
  const DataNode* root_ = nullptr;
};

// False if the value could not be taken from the node; it then keeps what it held, or what could be read of it.
bool ReadData(void* value, const DataType& type, const DataNode& node, DataStyle style);

template <class T>
bool Read(T& value, const DataNode& node, DataStyle style = DataStyle::Asset) {
  return ReadData(&value, DataTypeOf<T>(), node, style);
}

// Builds compact JSON. Values go in one after another, each member of a map behind its key.
class DataWriter {
 public:
  void Key(std::string_view key);
  void Bool(bool value) { Raw(value ? "true" : "false"); }
  void Int(int64_t value) { Raw(std::to_string(value)); }
  void Float(float value);  // shortest digits that read back the same, with a fraction or an exponent
  void Double(double value);
  void Text(std::string_view text);
  void Raw(std::string_view json);  // a value that is JSON already, such as the digits of a big amount
  void BeginList() { Open('['); }
  void EndList() { Close(']'); }
  void BeginMap() { Open('{'); }
  void EndMap() { Close('}'); }
  std::string Take() { return std::move(text_); }

 private:
  void Open(char bracket);
  void Close(char bracket);
  std::string text_;
  bool needsComma_ = false;
};

void WriteData(const void* value, const DataType& type, DataWriter& writer);

template <class T>
void Write(const T& value, DataWriter& writer) {
  WriteData(&value, DataTypeOf<T>(), writer);
}
// The stored form: compact, all fields in declared order, enumerations as numbers but by name as keys of maps.
template <class T>
std::string WriteText(const T& value) {
  DataWriter writer;
  Write(value, writer);
  return writer.Take();
}

namespace fields {
template <class T>
void WriteValue(std::string_view name, const T& value, DataWriter& writer) {
  writer.Key(name);
  Write(value, writer);
}
}  // namespace fields

// A value that may be absent is null where it is.
template <class T>
struct Codec<std::optional<T>> {
  static bool Read(std::optional<T>& value, const DataNode& node, DataStyle style) {
    if (node.kind == DataNode::Kind::Null) return value.reset(), true;
    return ReadData(&value.emplace(), DataTypeOf<T>(), node, style);
  }
  static void Write(const std::optional<T>& value, DataWriter& writer) {
    if (value) return ::Write(*value, writer);
    writer.Raw("null");
  }
};
