// Reads records from JSON and writes them to it (serialization). The JSON may have comments and trailing commas.
//
// DataStyle decides how strictly a file is read: - Asset: enumerations are written by name. An unknown name or a wrong
// value is reported with file and line. That row is left out, and all others are loaded. - Save: nothing is reported.
// Unknown members and names are ignored, null counts as a missing value, and a value of the wrong type makes the
// function return false.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/fields.h"

enum class DataStyle : uint8_t { Asset, Save };

// A value in a parsed file. It exists as long as its DataFile.
class DataNode {
 public:
  enum class Kind : uint8_t { Null, False, True, Number, Text, List, Map };

  Kind kind = Kind::Null;
  int line = 0;
  std::string_view key;   // the name, if this is a member of a map
  std::string_view text;  // the characters of a text or the digits of a number, as in the file

  bool IsList() const { return kind == Kind::List; }
  bool IsMap() const { return kind == Kind::Map; }
  bool IsText() const { return kind == Kind::Text; }
  size_t CountChildren() const;
  const DataNode* Find(std::string_view key) const;  // the member of this map, or null

  // Logs an error as "file:line: message".
  void ReportError(std::string_view message) const;

  // Goes through the elements of a list or the members of a map.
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

// A parsed file. Parse reports only the first syntax error. It leaves out the lines that it can't read and keeps all
// others, also if the end of the file is missing.
class DataFile {
 public:
  // With DataStyle::Save nothing is reported or left out: after a syntax error, Root() is null. Only invalid UTF-8 is
  // accepted, because older versions of the game wrote some. It damages no more than its own text.
  static std::unique_ptr<DataFile> Parse(std::string text, std::string name, DataStyle style = DataStyle::Asset);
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
    std::string missingBrackets;  // would close all lists and maps that are open at `position`
    int openBracketLine = 0;      // the line of the innermost open bracket
  };
  bool Read(std::string text, ParseError& error);
  bool FindInvalidCodePoint(ParseError& error) const;
  std::string name_, text_;
  std::deque<DataNode> nodes_;
  const DataNode* root_ = nullptr;
};

// Reads a value of the given type. Returns false if the node doesn't contain one. Then `value` is unchanged, or has the
// part that could be read.
bool ReadData(void* value, const DataType& type, const DataNode& node, DataStyle style);

template <class T>
bool Read(T& value, const DataNode& node, DataStyle style = DataStyle::Asset) {
  return ReadData(&value, DataTypeOf<T>(), node, style);
}

// Writes compact JSON. Call one function for each value, in their order. In a map, call Key before each value.
class DataWriter {
 public:
  void Key(std::string_view key);
  void Bool(bool value) { RawJson(value ? "true" : "false"); }
  void Int(int64_t value) { RawJson(std::to_string(value)); }
  void Float(float value);  // the fewest digits that give the same value again, always with a fraction or an exponent
  void Double(double value);
  void Text(std::string_view text);
  void RawJson(std::string_view json);  // adds a value that is already JSON, such as the digits of a big number
  void BeginList() { Open('['); }
  void EndList() { Close(']'); }
  void BeginMap() { Open('{'); }
  void EndMap() { Close('}'); }
  std::string TakeJson() { return std::move(text_); }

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
// Returns the value as compact JSON, as in saves: all fields in the order of their definition, and enumerations as
// numbers. Only as keys of a map, enumerations are written by name.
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
  static bool Read(std::optional<T>& value, const DataNode& node, DataStyle style) {
    if (node.kind == DataNode::Kind::Null) return value.reset(), true;
    return ReadData(&value.emplace(), DataTypeOf<T>(), node, style);
  }
  static void Write(const std::optional<T>& value, DataWriter& writer) {
    if (value) return ::Write(*value, writer);
    writer.RawJson("null");
  }
};
