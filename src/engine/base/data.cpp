/*
 * Reads JSON text into a tree of DataNodes, copies the nodes into C++ values described by a
 * DataType, and writes such values back as JSON. DataFile::Parse repeats Read and repairs the text
 * after a syntax error, so one mistake needn't lose the whole file. ReadData chooses a function by
 * the kind of type, and lists, maps and records call it again for their parts; WriteData does the
 * same in the other direction. The DataSource decides about errors: in an asset they are reported
 * and the rest is still read, while a save isn't repaired, and its unknown fields and keys are
 * ignored.
 */
#include "engine/base/data.h"

#include <rapidjson/reader.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <fstream>
#include <sstream>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/base/ranges.h"
#include "engine/base/spelling.h"

// Keeps the entries in their given order and in two sorted copies for binary search. The copies
// are made from entries_, so entries_ must be declared before them in the class. The stable sort
// makes the first given name win if several names share a value.
EnumNames::EnumNames(std::vector<Entry> entries) : entries_(std::move(entries)), byValue_(entries_), byName_(entries_) {
  std::ranges::stable_sort(byValue_, {}, &Entry::value);
  std::ranges::stable_sort(byName_, {}, &Entry::name);
}

std::string_view EnumNames::FindName(int64_t value) const {
  const auto found = std::ranges::lower_bound(byValue_, value, {}, &Entry::value);
  return found != byValue_.end() && found->value == value ? found->name : std::string_view();
}

// The result points into byName_, so it is valid as long as this object. A pointer can express
// "not found", which a plain number can't, because 0 may be a real value.
const int64_t* EnumNames::FindValue(std::string_view name) const {
  const auto found = std::ranges::lower_bound(byName_, name, {}, &Entry::name);
  return found != byName_.end() && found->name == name ? &found->value : nullptr;
}

// ---- nodes ----

size_t DataNode::CountChildren() const {
  size_t count = 0;
  for (const DataNode* child = firstChild_; child; child = child->nextSibling_) ++count;
  return count;
}

const DataNode* DataNode::Find(std::string_view memberKey) const {
  for (const DataNode& member : *this)
    if (member.key == memberKey) return &member;
  return nullptr;
}

namespace {
// ReadData compares it before and after a custom codec runs, to see whether the codec has already
// explained the error.
thread_local int reportedErrorCount = 0;  // the number of calls of ReportError on this thread
}  // namespace

void DataNode::ReportError(std::string_view message) const {
  ++reportedErrorCount;
  LogError("{}:{}: {}", file_ ? *file_ : "?", line, message);
}

// Receives all values from the JSON reader, and creates a DataNode for each value.
struct DataBuilder : rapidjson::BaseReaderHandler<rapidjson::UTF8<>, DataBuilder> {
  DataBuilder(DataFile& file, const char* start, rapidjson::InsituStringStream& stream,
              const std::vector<size_t>& lineStarts)
      : file(file), start(start), stream(stream), lineStarts(lineStarts) {}

  // Nodes point to each other by address, so nodes_ must not move its elements when it grows. A
  // node in a list gets an empty key, because `key` is emptied with each use.
  DataNode& Add(DataNode::Kind kind, size_t offset) {
    DataNode& node = file.nodes_.emplace_back();
    node.kind = kind;
    node.file_ = &file.name_;
    while (line < lineStarts.size() && lineStarts[line] <= offset) ++line;
    node.line = int(line);
    node.key = std::exchange(key, {});
    if (openLevels.empty()) {
      file.root_ = &node;
    } else {
      auto& [parent, last] = openLevels.back();
      (last ? last->nextSibling_ : parent->firstChild_) = &node;
      last = &node;
    }
    return node;
  }
  bool Null() { return Add(DataNode::Kind::Null, stream.Tell()), true; }
  bool Bool(bool value) { return Add(value ? DataNode::Kind::True : DataNode::Kind::False, stream.Tell()), true; }
  // Numbers stay text until the target type is known, so large integers keep all their digits.
  bool RawNumber(const char* text, rapidjson::SizeType length, bool) {
    return Add(DataNode::Kind::Number, text - start).text = {text, length}, true;
  }
  bool String(const char* text, rapidjson::SizeType length, bool) {
    return Add(DataNode::Kind::Text, text - start).text = {text, length}, true;
  }
  bool Key(const char* text, rapidjson::SizeType length, bool) { return key = {text, length}, true; }
  bool Begin(DataNode::Kind kind) {
    // Returning false makes the reader stop with kParseErrorTermination, which ExplainSyntaxError
    // describes as nesting that is too deep.
    if (openLevels.size() >= DataFile::maxDepth) return false;
    DataNode& node = Add(kind, stream.Tell());
    return openLevels.push_back({&node, nullptr}), true;
  }
  bool End() { return openLevels.pop_back(), true; }
  bool StartObject() { return Begin(DataNode::Kind::Map); }
  bool StartArray() { return Begin(DataNode::Kind::List); }
  bool EndObject(rapidjson::SizeType) { return End(); }
  bool EndArray(rapidjson::SizeType) { return End(); }

  struct Level {
    DataNode* parent;
    DataNode* last;
  };
  DataFile& file;
  const char* start;
  rapidjson::InsituStringStream& stream;
  const std::vector<size_t>& lineStarts;  // the position of each line's first character
  size_t line = 0;                        // the line of the newest node, from 1
  std::string_view key;                   // the name of the next member
  std::vector<Level> openLevels;          // the lists and maps that contain the next value, the outermost first
};

namespace {
// Parse compares the error message with missingComma to choose the repair, so this text is also a
// marker.
constexpr std::string_view missingComma = "a comma is missing at the end, or a bracket",
                           missingQuote = "a text has no quotation mark at its end",
                           byteOrderMark = "\xef\xbb\xbf";  // some editors write it at the start of a file

// Returns the end of the last token before `searchEnd`. If a comma is missing after this token, the parser inserts the
// comma at the returned position.
size_t FindEndOfLastToken(std::string_view text, size_t searchEnd) {
  // Comments and spaces don't move endOfToken. If a number is followed by a comment, and the next
  // value is on the next line, the result is the end of the number, so an inserted comma doesn't
  // land in the comment.
  size_t endOfToken = 0;
  for (size_t position = 0; position < searchEnd;) {
    const bool isLineComment = text.substr(position, 2) == "//";
    const bool isBlockComment = text.substr(position, 2) == "/*";
    const bool isQuotedText = text[position] == '"';
    if (isLineComment) {
      position = text.find('\n', position);
    } else if (isBlockComment) {
      position = std::min(text.find("*/", position + 2), searchEnd) + 2;
    } else if (isQuotedText) {
      for (++position; position < searchEnd && text[position] != '"'; ++position)
        if (text[position] == '\\') ++position;
      endOfToken = ++position;
    } else {
      const bool isSpace = std::isspace(static_cast<unsigned char>(text[position]));
      ++position;
      if (!isSpace) endOfToken = position;
    }
  }
  return std::min(endOfToken, searchEnd);
}

// Whether a closing quotation mark is missing in the line.
bool IsClosingQuoteMissing(std::string_view line) {
  bool isInsideQuotes = false;
  for (size_t i = 0; i < line.size(); ++i) {
    const bool isCommentStart = !isInsideQuotes && line.substr(i, 2) == "//";
    if (isCommentStart) break;
    const bool isEscaped = isInsideQuotes && line[i] == '\\';
    if (line[i] == '"') isInsideQuotes = !isInsideQuotes;
    if (isEscaped) ++i;
  }
  return isInsideQuotes;
}

// Returns a message that explains a syntax error to the author of the file. `textFromError` begins at the position of
// the error.
std::string_view ExplainSyntaxError(rapidjson::ParseErrorCode error, std::string_view textFromError) {
  // Two characters are examined, so that a line end with a carriage return, or a backslash
  // directly before the line end, is recognized too.
  const bool isAtLineEnd = textFromError.substr(0, 2).find('\n') != std::string_view::npos;
  const char next = textFromError.empty() ? '\0' : textFromError[0];
  if (next == '\'' || textFromError.starts_with("\u201c") || textFromError.starts_with("\u201d"))
    return "only straight double quotation marks are allowed, as in \"name\"";
  switch (error) {
    case rapidjson::kParseErrorDocumentEmpty: return "the file is empty";
    case rapidjson::kParseErrorDocumentRootNotSingular:
      return "the file should end before this: is there a bracket too many above?";
    case rapidjson::kParseErrorObjectMissName:
      // In {"x": 0,5} the comma ends the value 0, and the parser then finds a digit where it
      // expects the next name.
      if (std::isdigit(static_cast<unsigned char>(next))) return "a number is written with a point, not a comma: 0.5";
      return "a name in quotation marks is expected here, as in \"name\": is there a comma or a bracket too many?";
    case rapidjson::kParseErrorObjectMissColon: return "a colon is missing between a name and its value";
    case rapidjson::kParseErrorObjectMissCommaOrCurlyBracket:
    case rapidjson::kParseErrorArrayMissCommaOrSquareBracket: return missingComma;
    case rapidjson::kParseErrorStringMissQuotationMark: return missingQuote;
    case rapidjson::kParseErrorStringUnicodeEscapeInvalidHex:
    case rapidjson::kParseErrorStringUnicodeSurrogateInvalid:
    case rapidjson::kParseErrorStringEscapeInvalid:
      if (isAtLineEnd) return missingQuote;  // a text can't continue on the next line
      if (next == '\t') return "a text contains a tab: use a space, or write \\t";
      return "a \\ in a text begins a code, such as \\n for a new line: for a backslash write \\\\";
    case rapidjson::kParseErrorTermination: return "lists and maps are nested too deeply";
    default: return "this is neither a number nor a text in quotation marks";
  }
}

// Returns a hint for the author if a quotation mark caused the syntax error, otherwise "".
std::string_view GetQuoteErrorHint(std::string_view text, size_t errorPosition, bool isCommaExpected) {
  // If no line break precedes the error, rfind returns npos, and npos + 1 wraps around to 0, the
  // start of the text.
  const size_t lineStart = errorPosition == 0 ? 0 : text.rfind('\n', errorPosition - 1) + 1;
  const size_t lineEnd = text.find('\n', errorPosition);
  if (IsClosingQuoteMissing(text.substr(lineStart, lineEnd - lineStart))) return missingQuote;
  // In "say "hi"" the text ends after the word say, and the parser misses a comma at the h,
  // directly after a quotation mark.
  const bool isDirectlyAfterQuote = errorPosition > 0 && errorPosition < text.size() &&
                                    text[errorPosition - 1] == '"' &&
                                    !std::isspace(static_cast<unsigned char>(text[errorPosition]));
  return isCommaExpected && isDirectlyAfterQuote ? "a text ends too early: a quotation mark in it is written \\\"" : "";
}
}  // namespace

bool DataFile::Read(std::string text, ParseError& error) {
  // The parser decodes texts in place, and the nodes refer to parts of text_. The text must
  // therefore stay here as long as the nodes are used.
  text_ = std::move(text);
  nodes_.clear();
  root_ = nullptr;
  // The line starts are collected before parsing, because decoding in place changes text_: an
  // escaped \n becomes a real line break.
  std::vector<size_t> lineStarts{0};
  for (size_t at = 0; (at = text_.find('\n', at)) != std::string::npos;) lineStarts.push_back(++at);
  rapidjson::InsituStringStream stream(text_.data());
  DataBuilder builder(*this, text_.data(), stream, lineStarts);
  rapidjson::Reader reader;
  constexpr unsigned flags = rapidjson::kParseInsituFlag | rapidjson::kParseNumbersAsStringsFlag |
                             rapidjson::kParseCommentsFlag | rapidjson::kParseTrailingCommasFlag |
                             rapidjson::kParseIterativeFlag;
  const rapidjson::ParseResult result = reader.Parse<flags>(stream, builder);
  if (result) return true;
  const std::string_view textFromError = std::string_view(text_).substr(std::min(result.Offset(), text_.size()));
  error = {result.Offset(), std::string(ExplainSyntaxError(result.Code(), textFromError)), {}};
  // The levels run from the outermost to the innermost, and each bracket is put in front. For a
  // list in a map the result is "]}", the order in which the brackets must close. openBracketLine
  // ends as the line of the innermost open bracket.
  for (const auto& level : builder.openLevels) {
    error.missingBrackets.insert(0, level.parent->IsMap() ? "}" : "]");
    error.openBracketLine = level.parent->line;
  }
  root_ = nullptr;
  return false;
}

bool DataFile::FindInvalidUtf8(ParseError& error) const {
  for (const DataNode& node : nodes_)
    for (const std::string_view text : {node.key, node.text})
      for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
        const bool isDecodedAsInvalid = NextCodePoint(text, end) == invalidCodePoint;
        // A replacement character that was really written in the file may decode to the same value
        // as broken bytes, so its own bytes are compared as well.
        const bool isValidReplacementCharacter = text.substr(begin).starts_with("\ufffd");
        if (!isDecodedAsInvalid || isValidReplacementCharacter) continue;
        const size_t positionInFile = size_t(text.data() - text_.data()) + begin;
        error = {positionInFile, "a text has a character that isn't UTF-8", {}};
        return true;
      }
  return false;
}

// Makes up to 20 attempts. After a failure, it inserts a comma, adds closing brackets or blanks
// out the faulty line in its own copy of the text, and reads again. The result isn't null, but the
// file has no root if the last attempt failed.
std::unique_ptr<DataFile> DataFile::Parse(std::string text, std::string name, DataSource source) {
  auto file = std::make_unique<DataFile>();
  file->name_ = std::move(name);
  if (text.starts_with(byteOrderMark)) text.replace(0, byteOrderMark.size(), byteOrderMark.size(), ' ');
  constexpr int maxErrors = 20;
  for (int previousErrors = 0; previousErrors < maxErrors; ++previousErrors) {
    ParseError error;
    const bool isRead = file->Read(text, error);
    // A save gets one attempt and no repair, and isn't checked for invalid UTF-8.
    if (source == DataSource::Save || (isRead && !file->FindInvalidUtf8(error))) break;
    const size_t at = std::min(error.position, text.size());
    const auto lineOf = [&](size_t position) {
      return 1 + std::count(text.begin(), text.begin() + long(position), '\n');
    };
    const std::string_view quoteError = GetQuoteErrorHint(text, at, error.message == missingComma);
    // A hint about quotation marks replaces the message, so isCommaMissing becomes false, and the
    // line is blanked out instead of getting a comma.
    if (!quoteError.empty()) error.message = quoteError;
    const bool isCommaMissing = error.message == missingComma;
    const size_t end = text.find_last_not_of(" \n\r\t") + 1;
    // A missing comma is noticed only at the next value, which may be lines later. The message
    // names the line where the comma belongs.
    const size_t errorPosition = isCommaMissing ? FindEndOfLastToken(text, at) : at;
    if (previousErrors == 0) {  // the first error may cause all later errors, so only the first error is reported
      const bool isEndMissing = at >= end && error.openBracketLine > 0;
      LogError("{}:{}: {}", file->name_, isEndMissing ? error.openBracketLine : lineOf(errorPosition),
               isEndMissing ? "the bracket that opens here is never closed" : error.message);
    }
    // Adds closing brackets if they are missing at the end of the file.
    if (at >= end && error.openBracketLine < lineOf(end) && file->Read(text + error.missingBrackets, error)) break;
    if (isCommaMissing && at < end) {
      // The first missing bracket belongs to the innermost level. If a map is open and another
      // brace opens where a comma is expected, the closing brace is added as well: [{"a": 1 {"b":
      // 2}] becomes [{"a": 1}, {"b": 2}].
      text.insert(errorPosition, error.missingBrackets[0] == '}' && text[at] == '{' ? "}," : ",");
      continue;
    }
    // Overwrites the faulty line with spaces, so that the rest of the file can be read.
    const size_t position = std::min(at, end);
    size_t lineStart = position == 0 ? 0 : text.rfind('\n', position - 1);
    lineStart = lineStart == std::string::npos ? 0 : lineStart;
    const size_t lineEnd = std::min(text.find('\n', position), text.size());
    bool hasChanged = false;
    // Line breaks are kept, so the nodes after this line still get the right line numbers.
    for (size_t i = lineStart; i < lineEnd; ++i)
      if (text[i] != '\n' && text[i] != ' ') text[i] = ' ', hasChanged = true;
    // If the line was already blank, another attempt would fail in the same way.
    if (!hasChanged) break;
  }
  return file;
}

// Null means that the file couldn't be opened. A syntax error gives a DataFile instead, perhaps
// without a root.
std::unique_ptr<DataFile> DataFile::Load(const std::string& path) {
  std::ifstream stream(path, std::ios::binary);
  if (!stream) {
    LogError("{}:1: the file can't be opened", path);
    return nullptr;
  }
  std::ostringstream text;
  text << stream.rdbuf();
  return Parse(text.str(), path);
}

// ---- reading ----

namespace {
using Kind = DataType::Kind;

template <class T>
bool ParseNumber(std::string_view digits, T& value) {
  // from_chars stops at the first character that doesn't fit, so comparing `end` rejects partial
  // matches: as an integer, 3.0 would otherwise be read as 3.
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  return error == std::errc() && end == digits.data() + digits.size();
}

// Checks the range of the real type before anything is written. One byte holds -128 to 127 if it
// is signed, otherwise 0 to 255. With 64 bits the check is skipped, because the shifts would
// overflow and the number already is an int64_t.
bool StoreIntIfInRange(void* target, const DataType& type, int64_t number) {
  const int bits = int(type.size) * 8;
  if (bits < 64) {
    const int64_t max = type.isSigned ? (int64_t(1) << (bits - 1)) - 1 : (int64_t(1) << bits) - 1;
    const int64_t min = type.isSigned ? -max - 1 : 0;
    if (number < min || number > max) return false;
  }
  std::memcpy(target, &number, type.size);  // correct only for little-endian processors; all supported devices have one
  return true;
}

int64_t LoadInt(const void* value, const DataType& type) {
  int64_t number = 0;
  std::memcpy(&number, value, type.size);
  // Shifting up and back extends the sign: the byte 0xFF is loaded as 255, and becomes -1 for a
  // signed type.
  const int unusedBits = 64 - int(type.size) * 8;
  return type.isSigned ? (number << unusedBits) >> unusedBits : number;
}

bool ReadInt(void* target, const DataType& type, std::string_view numberText) {
  int64_t number = 0;
  if (ParseNumber(numberText, number)) return StoreIntIfInRange(target, type, number);
  // Also accepts 3.0 and 1e3, because their values are whole numbers.
  constexpr double maxExactInteger = 9e15;  // a double can store all whole numbers up to 9e15
  double realNumber = 0;
  // Rejects 3.5, because it isn't whole, and numbers beyond the limit, because the conversion to
  // double may have rounded them.
  if (!ParseNumber(numberText, realNumber) || realNumber != std::floor(realNumber) ||
      std::abs(realNumber) > maxExactInteger)
    return false;
  return StoreIntIfInRange(target, type, int64_t(realNumber));
}

bool ReadEnum(void* target, const DataType& type, std::string_view nameOrNumber, DataSource source) {
  if (const int64_t* number = type.names->FindValue(nameOrNumber)) return StoreIntIfInRange(target, type, *number);
  // ReadInt overwrites the target before the number can be looked up, so the old value is kept,
  // and restored if an asset uses a number without a name.
  const int64_t previousNumber = LoadInt(target, type);
  if (!ReadInt(target, type, nameOrNumber)) return false;
  const bool hasName = !type.names->FindName(LoadInt(target, type)).empty();
  const bool allowsUnknownNumbers = source == DataSource::Save;
  if (hasName || allowsUnknownNumbers) return true;
  StoreIntIfInRange(target, type, previousNumber);
  return false;
}

std::string ExplainUnknownName(std::string_view name, const DataType& type) {
  std::vector<std::string_view> names;
  if (type.names)
    for (const EnumNames::Entry& entry : type.names->Entries()) names.push_back(entry.name);
  return fmt::format("there is no \"{}\"{}", name, GetSuggestionText(name, names));
}

bool ReadKey(void* key, const DataType& type, const DataNode& node, DataSource source) {
  switch (type.kind) {
    case Kind::Text: return *static_cast<std::string*>(key) = node.key, true;
    case Kind::Int: return ReadInt(key, type, node.key);
    case Kind::Enum: return ReadEnum(key, type, node.key, source);
    default: return false;
  }
}

std::string KeyToText(const void* key, const DataType& type) {
  switch (type.kind) {
    case Kind::Text: return *static_cast<const std::string*>(key);
    case Kind::Enum:
      // A value without a name falls through and is written as its number, which ReadEnum accepts
      // again in a save.
      if (const auto name = type.names->FindName(LoadInt(key, type)); !name.empty()) return std::string(name);
      [[fallthrough]];
    default: return std::to_string(LoadInt(key, type));
  }
}

bool ReadMap(void* map, const DataType& type, const DataNode& node, DataSource source) {
  if (!node.IsMap()) return false;
  type.clear(map);
  bool isValid = true;
  for (const DataNode& member : node) {
    struct Entry {
      void* map;
      const DataType& type;
      const DataNode& member;
      DataSource source;
      bool isValid;
    } entry{map, type, member, source, true};
    // The map's real type is unknown here, so withNewKey supplies the memory for a key. The
    // function captures nothing and gets what it needs through `entry`.
    type.withNewKey(&entry, [](void* context, void* key) {
      Entry& e = *static_cast<Entry*>(context);
      e.isValid = ReadKey(key, e.type.key(), e.member, e.source);
      if (e.isValid) {
        e.isValid = ReadData(e.type.insert(e.map, key), e.type.element(), e.member, e.source);
      } else if (e.source == DataSource::Asset) {
        e.member.ReportError(ExplainUnknownName(e.member.key, e.type.key()));
      } else {
        e.isValid = true;  // ignores the entry, because a newer version of the game may have written the save
      }
    });
    isValid &= entry.isValid;
  }
  // In an asset, the wrong entries have been reported one by one. Returning false would make
  // ReadData report the whole map once more.
  return isValid || source == DataSource::Asset;
}

bool ReadList(void* list, const DataType& type, const DataNode& node, DataSource source) {
  if (!node.IsList()) return false;
  // A list without `clear` and `append` has a fixed size: its elements are overwritten by index,
  // and those without an entry in the file keep their values.
  if (type.clear) type.clear(list);
  size_t elementIndex = 0;
  for (const DataNode& elementNode : node) {
    void* element = nullptr;
    if (type.append)
      element = type.append(list);
    else if (elementIndex < type.count(list))
      element = type.at(list, elementIndex);
    ++elementIndex;
    if (!element) return elementNode.ReportError("there are more entries than this list can have"), false;
    const bool isValid = ReadData(element, type.element(), elementNode, source);
    if (isValid) continue;
    const bool mustAllElementsBeValid = source == DataSource::Save;
    if (mustAllElementsBeValid) return false;
    // A wrong element in an asset is taken out again if the list can shrink, and the following
    // ones are still read.
    if (type.removeLast) type.removeLast(list);
  }
  return true;
}

// Returns whether all numbers in the node are within `range`. If not, reports the first wrong number.
bool ValidateNumbersInRange(const DataRange& range, const DataNode& node) {
  double number = 0;
  // A number that can't be parsed passes here and is left to ReadData. Lists are checked element
  // by element through the recursion below.
  const bool isNumber = node.kind == DataNode::Kind::Number && ParseNumber(node.text, number);
  const bool isOutOfRange = isNumber && (number < range.min || number > range.max);
  if (isOutOfRange) {
    node.ReportError(
        fmt::format("\"{}\" is {}: it must be from {} to {}", range.field, node.text, range.min, range.max));
    return false;
  }
  for (const DataNode& childNode : node)
    if (!ValidateNumbersInRange(range, childNode)) return false;
  return true;
}

bool ReadRecord(void* record, const DataType& type, const DataNode& node, DataSource source) {
  if (!node.IsMap()) return false;
  const std::vector<DataType::Field>& fields = type.fields;
  bool isValid = true;
  size_t expectedIndex = 0;  // the index after the previous member's field: most files have the same order as `fields`
  for (const DataNode& member : node) {
    // Tries the field after the previous one first, then searches from the beginning. Fields that
    // the file doesn't mention keep their values.
    size_t at = expectedIndex < fields.size() && fields[expectedIndex].name == member.key ? expectedIndex : 0;
    while (at < fields.size() && fields[at].name != member.key) ++at;
    // Field names in saves may differ in case, but an exact match is preferred. A name that still
    // isn't found is skipped without making the record invalid.
    if (at == fields.size() && source == DataSource::Save)
      for (at = 0; at < fields.size() && !IsEqualIgnoringCase(fields[at].name, member.key);) ++at;
    if (at == fields.size()) {
      if (source == DataSource::Asset) {
        std::vector<std::string_view> names;
        for (const DataType::Field& field : fields) names.push_back(field.name);
        member.ReportError(fmt::format("there is no field \"{}\"{}", member.key, GetSuggestionText(member.key, names)));
      }
      continue;
    }
    expectedIndex = at + 1;
    if (const DataRange* range = source == DataSource::Asset ? FindAllowedRange(type, fields[at].name) : nullptr;
        range && !ValidateNumbersInRange(*range, member))
      continue;
    isValid &= ReadData(static_cast<char*>(record) + fields[at].offset, fields[at].type(), member, source);
  }
  return isValid;
}

// Returns a message for a node with a wrong value. The message tells the author of the file which value is expected.
std::string ExplainWrongValue(const void* value, const DataType& type, const DataNode& node) {
  if (type.kind == Kind::Enum && !node.text.empty()) return ExplainUnknownName(node.text, type);
  std::string expected;
  switch (type.kind) {
    case Kind::Bool: expected = "true or false"; break;
    case Kind::Int: {
      // A signed byte gives 2^7 - 1 = 127, an unsigned one 2^8 - 1 = 255.
      const double max = std::exp2(int(type.size) * 8 - type.isSigned) - 1;
      expected = fmt::format("a whole number {} {:.0f}", type.isSigned ? "up to" : "from 0 to", max);
      break;
    }
    case Kind::Float: expected = "a number"; break;
    case Kind::Text: expected = "a text in quotation marks"; break;
    case Kind::Enum: expected = "one of its names"; break;
    case Kind::List: expected = "a list: [...]"; break;
    case Kind::Map:
    case Kind::Record: expected = "something in braces: {...}"; break;
    case Kind::Custom: {
      DataWriter example;
      type.write(value, example);
      expected = "something like " + example.TakeJson();
    }
  }
  return "should be " + expected + (node.text.empty() ? "" : fmt::format(", not \"{}\"", node.text));
}
}  // namespace

bool ReadData(void* value, const DataType& type, const DataNode& node, DataSource source) {
  const bool isNumber = node.kind == DataNode::Kind::Number;
  bool isValid = false;
  switch (type.kind) {
    case Kind::Bool:
      isValid = node.kind == DataNode::Kind::True || node.kind == DataNode::Kind::False;
      if (isValid) *static_cast<bool*>(value) = node.kind == DataNode::Kind::True;
      break;
    case Kind::Int: isValid = isNumber && ReadInt(value, type, node.text); break;
    case Kind::Float: {
      double number = 0;
      isValid = isNumber && ParseNumber(node.text, number);
      if (!isValid) break;
      if (type.size == sizeof(float)) {
        // Parses the digits as a float, because `float(number)` would be rounded twice.
        float& target = *static_cast<float*>(value);
        // The float parse fails for a number that only a double can hold, such as 1e-50, which
        // then becomes 0.
        if (!ParseNumber(node.text, target)) target = float(number);
      } else {
        *static_cast<double*>(value) = number;
      }
      break;
    }
    case Kind::Text:
      isValid = node.IsText();
      if (isValid) *static_cast<std::string*>(value) = node.text;
      break;
    case Kind::Enum: isValid = (isNumber || node.IsText()) && ReadEnum(value, type, node.text, source); break;
    case Kind::List: isValid = ReadList(value, type, node, source); break;
    case Kind::Map: isValid = ReadMap(value, type, node, source); break;
    case Kind::Record:
      isValid = ReadRecord(value, type, node, source);
      if (node.IsMap()) return isValid;  // ReadRecord has already reported all errors in the map
      break;
    case Kind::Custom: {
      // If the codec has reported a more exact error itself, the general message below is left
      // out.
      const int previousErrorCount = reportedErrorCount;
      isValid = type.read(value, node, source);
      const bool hasCodecReportedError = reportedErrorCount != previousErrorCount;
      if (!isValid && source == DataSource::Asset && hasCodecReportedError) return false;
      break;
    }
  }
  // No message is written here for a save; the result alone tells the caller. With null, the value
  // stays as it was.
  if (!isValid && source == DataSource::Save)
    return node.kind == DataNode::Kind::Null;  // null is ignored, not an error
  if (!isValid)
    node.ReportError((node.key.empty() ? "" : fmt::format("\"{}\": ", node.key)) +
                     ExplainWrongValue(value, type, node));
  return isValid;
}

// ---- writing ----

void DataWriter::OpenBracket(char bracket) {
  // A comma is written before a value and not after it. In [1,2], the opening bracket clears
  // needsComma_, 1 sets it, and 2 therefore writes the comma first.
  if (needsComma_) text_ += ',';
  text_ += bracket;
  needsComma_ = false;
}

void DataWriter::CloseBracket(char bracket) {
  text_ += bracket;
  needsComma_ = true;
}

void DataWriter::RawJson(std::string_view json) {
  if (needsComma_) text_ += ',';
  text_ += json;
  needsComma_ = true;
}

void DataWriter::Key(std::string_view key) {
  Text(key);
  text_ += ':';
  // Text has set needsComma_, but the member's value must follow the colon directly.
  needsComma_ = false;
}

void DataWriter::Text(std::string_view text) {
  if (needsComma_) text_ += ',';
  text_ += '"';
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    switch (const char32_t codePoint = NextCodePoint(text, end)) {
      case '"': text_ += "\\\""; break;
      case '\\': text_ += "\\\\"; break;
      case '\n': text_ += "\\n"; break;
      case '\r': text_ += "\\r"; break;
      case '\t': text_ += "\\t"; break;
      case '\b': text_ += "\\b"; break;
      case '\f': text_ += "\\f"; break;
      case invalidCodePoint: text_ += "\ufffd"; break;  // invalid bytes would make the whole JSON text unreadable
      default:
        if (codePoint < 0x20)
          text_ += fmt::format("\\u{:04x}", int(codePoint));
        else
          text_ += text.substr(begin, end - begin);
    }
  }
  text_ += '"';
  needsComma_ = true;
}

namespace {
template <class T>
std::string FloatToJson(T value) {
  // JSON can't contain NaN or infinity. Writes NaN as 0, and infinity as the largest possible number.
  if (!std::isfinite(value)) value = std::isnan(value) ? T(0) : std::copysign(std::numeric_limits<T>::max(), value);
  char buffer[64];
  std::string text(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
  // to_chars gives the shortest digits that read back to the same value. The added point marks the
  // number as a real one: 3 becomes 3.0, while 1e+20 stays as it is.
  if (text.find_first_of(".e") == std::string::npos) text += ".0";
  return text;
}
}  // namespace

// Float and Double are separate because the shortest digits depend on the type: 0.1f gives 0.1,
// but converted to double it would give 0.10000000149011612.
void DataWriter::Float(float value) { RawJson(FloatToJson(value)); }
void DataWriter::Double(double value) { RawJson(FloatToJson(value)); }

void WriteData(const void* value, const DataType& type, DataWriter& writer) {
  switch (type.kind) {
    case Kind::Bool: writer.Bool(*static_cast<const bool*>(value)); break;
    case Kind::Int:
    // Enums are written as numbers, but KeyToText writes enum keys as names if it can. ReadEnum
    // accepts both.
    case Kind::Enum: writer.Int(LoadInt(value, type)); break;
    case Kind::Float:
      if (type.size == sizeof(float))
        writer.Float(*static_cast<const float*>(value));
      else
        writer.Double(*static_cast<const double*>(value));
      break;
    case Kind::Text: writer.Text(*static_cast<const std::string*>(value)); break;
    case Kind::List:
      writer.BeginList();
      for (size_t i = 0, count = type.count(value); i < count; ++i)
        WriteData(type.at(const_cast<void*>(value), i), type.element(), writer);
      writer.EndList();
      break;
    case Kind::Map: {
      writer.BeginMap();
      struct Context {
        const DataType& type;
        DataWriter& writer;
      } context{type, writer};
      type.forEachEntry(value, &context, [](void* c, const void* key, const void* element) {
        auto& [type, writer] = *static_cast<Context*>(c);
        writer.Key(KeyToText(key, type.key()));
        WriteData(element, type.element(), writer);
      });
      writer.EndMap();
      break;
    }
    case Kind::Record:
      writer.BeginMap();
      for (const DataType::Field& field : type.fields) {
        writer.Key(field.name);
        WriteData(static_cast<const char*>(value) + field.offset, field.type(), writer);
      }
      // Properties become further members of the same map, so they must be written before EndMap.
      if (type.writeProperties) type.writeProperties(value, writer);
      writer.EndMap();
      break;
    case Kind::Custom: type.write(value, writer); break;
  }
}
