// Reads structs from JSON and writes structs as JSON (serialization). The JSON may have comments and trailing commas.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/fields.h"

enum class DataSource : uint8_t {
  // For files in assets/. Errors are logged with file and line. Enumerations are written by name.
  Asset,
  // For saves. Unknown members are ignored. If a value has the wrong type, Read returns false.
  Save
};

// A value in a parsed file. Deleting a DataFile also deletes all its DataNodes.
class DataNode {
 public:
  enum class Kind : uint8_t { Null, False, True, Number, Text, List, Map };

  Kind kind = Kind::Null;
  int line = 0;
  std::string_view key;   // the member's name if this node is in a map, otherwise ""
  std::string_view text;  // the characters of a text or the digits of a number, as in the file

  bool IsList() const { return kind == Kind::List; }
  bool IsMap() const { return kind == Kind::Map; }
  bool IsText() const { return kind == Kind::Text; }
  size_t CountChildren() const;
  const DataNode* Find(std::string_view memberKey) const;  // the member of this map, or null

  // Logs an error as "file:line: message".
  void ReportError(std::string_view message) const;

  // Used by `for` loops over a list or a map.
  class Iterator {
   public:
    explicit Iterator(const DataNode* node) : node_(node) {}
    const DataNode& operator*() const { return *node_; }
    const DataNode* operator->() const { return node_; }
    Iterator& operator++() { return node_ = node_->nextSibling_, *this; }
    bool operator==(const Iterator&) const = default;

   private:
    const DataNode* node_;
  };
  Iterator begin() const { return Iterator(firstChild_); }
  Iterator end() const { return Iterator(nullptr); }

 private:
  friend class DataFile;
  friend struct DataBuilder;
  const DataNode* firstChild_ = nullptr;
  const DataNode* nextSibling_ = nullptr;
  const std::string* file_ = nullptr;
};

// A parsed JSON file.
class DataFile {
 public:
  // Parses a JSON text. `name` is the file name in error messages. If the text has a syntax error, DataSource::Asset
  // logs the error and skips the line that contains it. With DataSource::Save, a syntax error makes Root() null.
  static std::unique_ptr<DataFile> Parse(std::string text, std::string name, DataSource source = DataSource::Asset);
  // Logs an error and returns null if the file can't be opened.
  static std::unique_ptr<DataFile> Load(const std::string& path);

  static constexpr size_t maxDepth = 200;  // how deeply lists and maps may be nested

  const DataNode* Root() const { return root_; }  // null if nothing could be read
  const std::string& Name() const { return name_; }

 private:
  friend struct DataBuilder;
  struct ParseError {
    size_t position = 0;  // in bytes from the start of the text
    std::string message;
    std::string missingBrackets;  // the brackets that would close all lists and maps that are open at `position`
    int openBracketLine = 0;      // the line of the innermost open bracket
  };
  bool Read(std::string text, ParseError& error);
  bool FindInvalidUtf8(ParseError& error) const;
  std::string name_, text_;
  std::deque<DataNode> nodes_;
  const DataNode* root_ = nullptr;
};

// Reads the node into `value`. Returns false if the node has a wrong value. In this case, parts of `value` may have
// changed.
bool ReadData(void* value, const DataType& type, const DataNode& node, DataSource source);

template <class T>
bool Read(T& value, const DataNode& node, DataSource source = DataSource::Asset) {
  return ReadData(&value, DataTypeOf<T>(), node, source);
}

// Writes compact JSON. In a map, call Key before each value.
class DataWriter {
 public:
  void Key(std::string_view key);
  void Bool(bool value) { RawJson(value ? "true" : "false"); }
  void Int(int64_t value) { RawJson(std::to_string(value)); }
  void Float(float value);  // writes just enough digits to read exactly the same value again, for example 0.1 or 2.0
  void Double(double value);
  void Text(std::string_view text);
  void RawJson(std::string_view json);  // writes a value that is already JSON, such as the digits of a big number
  void BeginList() { OpenBracket('['); }
  void EndList() { CloseBracket(']'); }
  void BeginMap() { OpenBracket('{'); }
  void EndMap() { CloseBracket('}'); }
  std::string TakeJson() { return std::move(text_); }

 private:
  void OpenBracket(char bracket);
  void CloseBracket(char bracket);
  std::string text_;
  bool needsComma_ = false;
};

void WriteData(const void* value, const DataType& type, DataWriter& writer);

template <class T>
void Write(const T& value, DataWriter& writer) {
  WriteData(&value, DataTypeOf<T>(), writer);
}
// Returns the value as compact JSON. Saves use this format.
template <class T>
std::string ToJson(const T& value) {
  DataWriter writer;
  Write(value, writer);
  return writer.TakeJson();
}

namespace fields {
template <class T>
void WriteValue(std::string_view name, const T& value, DataWriter& writer) {
  writer.Key(name);
  Write(value, writer);
}
}  // namespace fields

// An empty optional value is written as null.
template <class T>
struct Codec<std::optional<T>> {
  static bool Read(std::optional<T>& value, const DataNode& node, DataSource source) {
    if (node.kind == DataNode::Kind::Null) return value.reset(), true;
    return ReadData(&value.emplace(), DataTypeOf<T>(), node, source);
  }
  static void Write(const std::optional<T>& value, DataWriter& writer) {
    if (value) return ::Write(*value, writer);
    writer.RawJson("null");
  }
};
