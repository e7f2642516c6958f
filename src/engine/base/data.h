// Reads JSON, also with comments and trailing commas, into records, and writes records back (serialization).
//
// There are two styles of reading. Asset: enumerations are given by name. Anything unknown or wrong is reported with
// file and line, a bad row is left out, and the rest loads. Save: only the stored form is read. Unknown members and
// names are ignored, null counts as missing, and a value of the wrong kind makes the function return false.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/fields.h"

enum class DataStyle : uint8_t { Asset, Save };

// One value of a file that was read. It exists as long as its DataFile.
class DataNode {
 public:
  enum class Kind : uint8_t { Null, False, True, Number, Text, List, Map };

  Kind kind = Kind::Null;
  int line = 0;
  std::string_view key;   // the member's name inside a map
  std::string_view text;  // the characters of a text, or the digits of a number as written

  bool IsList() const { return kind == Kind::List; }
  bool IsMap() const { return kind == Kind::Map; }
  bool IsText() const { return kind == Kind::Text; }
  size_t Count() const;
  const DataNode* Find(std::string_view key) const;  // a member of a map, or null

  // Reports an error at this place: "file:line: message".
  void ReportError(std::string_view message) const;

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

// A whole file. The first syntax error is reported. Lines that can't be read are left out, so that all others still
// load. This also works if the end of the file is missing.
class DataFile {
 public:
  // In the save style nothing is reported or left out: a file with a syntax error has no Root. Invalid UTF-8 is the
  // exception, as older builds wrote some: it damages only the text in which it stands.
  static std::unique_ptr<DataFile> Parse(std::string text, std::string name, DataStyle style = DataStyle::Asset);
  static std::unique_ptr<DataFile> Load(const std::string& path);  // null, with a report, if it can't be opened

  static constexpr size_t maxDepth = 200;  // nesting of lists and maps; more is an error

  const DataNode* Root() const { return root_; }  // null if nothing could be read
  const std::string& Name() const { return name_; }

 private:
  friend struct DataBuilder;
  struct ParseError {
    size_t at = 0;
    std::string message;
    std::string closing;  // the brackets that are still open there
    int openLine = 0;     // and the line of the innermost
  };
  bool Read(std::string text, ParseError& fault);
  bool FindInvalidCodePoint(ParseError& fault) const;
  std::string name_, text_;
  std::deque<DataNode> nodes_;
  const DataNode* root_ = nullptr;
};

// False if the node does not hold such a value. `value` then stays as it was, or holds the part that could be read.
bool ReadData(void* value, const DataType& type, const DataNode& node, DataStyle style);

template <class T>
bool Read(T& value, const DataNode& node, DataStyle style = DataStyle::Asset) {
  return ReadData(&value, DataTypeOf<T>(), node, style);
}

// Builds compact JSON. Write the values one after another, and in a map a Key before each.
class DataWriter {
 public:
  void Key(std::string_view key);
  void Bool(bool value) { Raw(value ? "true" : "false"); }
  void Int(int64_t value) { Raw(std::to_string(value)); }
  void Float(float value);  // shortest digits that read back the same, with a fraction or an exponent
  void Double(double value);
  void Text(std::string_view text);
  void Raw(std::string_view json);  // already in JSON, such as the digits of a big amount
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

// An optional value is written as null when it is empty.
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
