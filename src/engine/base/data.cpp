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

EnumNames::EnumNames(std::vector<Entry> entries) : entries_(std::move(entries)), byValue_(entries_), byName_(entries_) {
  std::ranges::stable_sort(byValue_, {}, &Entry::value);
  std::ranges::stable_sort(byName_, {}, &Entry::name);
}

std::string_view EnumNames::NameOf(int64_t value) const {
  const auto found = std::ranges::lower_bound(byValue_, value, {}, &Entry::value);
  return found != byValue_.end() && found->value == value ? found->name : std::string_view();
}

const int64_t* EnumNames::ValueOf(std::string_view name) const {
  const auto found = std::ranges::lower_bound(byName_, name, {}, &Entry::name);
  return found != byName_.end() && found->name == name ? &found->value : nullptr;
}

// ---- nodes ----

size_t DataNode::Count() const {
  size_t count = 0;
  for (const DataNode* child = first_; child; child = child->next_) ++count;
  return count;
}

const DataNode* DataNode::Find(std::string_view wanted) const {
  for (const DataNode& member : *this)
    if (member.key == wanted) return &member;
  return nullptr;
}

namespace {
thread_local int errorCount = 0;
}  // namespace

void DataNode::ReportError(std::string_view message) const {
  ++errorCount;
  LogError("{}:{}: {}", file_ ? *file_ : "?", line, message);
}

// Takes the reader's events and links the nodes.
struct DataBuilder : rapidjson::BaseReaderHandler<rapidjson::UTF8<>, DataBuilder> {
  DataBuilder(DataFile& file, const char* start, rapidjson::InsituStringStream& stream,
              const std::vector<size_t>& lines)
      : file(file), start(start), stream(stream), lines(lines) {}

  DataNode& Add(DataNode::Kind kind, size_t offset) {
    DataNode& node = file.nodes_.emplace_back();
    node.kind = kind;
    node.file_ = &file.name_;
    while (line < lines.size() && lines[line] <= offset) ++line;
    node.line = int(line);
    node.key = std::exchange(key, {});
    if (open.empty()) {
      file.root_ = &node;
    } else {
      auto& [parent, last] = open.back();
      (last ? last->next_ : parent->first_) = &node;
      last = &node;
    }
    return node;
  }
  bool Null() { return Add(DataNode::Kind::Null, stream.Tell()), true; }
  bool Bool(bool value) { return Add(value ? DataNode::Kind::True : DataNode::Kind::False, stream.Tell()), true; }
  bool RawNumber(const char* text, rapidjson::SizeType length, bool) {
    return Add(DataNode::Kind::Number, text - start).text = {text, length}, true;
  }
  bool String(const char* text, rapidjson::SizeType length, bool) {
    return Add(DataNode::Kind::Text, text - start).text = {text, length}, true;
  }
  bool Key(const char* text, rapidjson::SizeType length, bool) { return key = {text, length}, true; }
  bool Begin(DataNode::Kind kind) {
    if (open.size() >= DataFile::maxDepth) return false;
    DataNode& node = Add(kind, stream.Tell());
    return open.push_back({&node, nullptr}), true;
  }
  bool End() { return open.pop_back(), true; }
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
  const std::vector<size_t>& lines;
  size_t line = 0;
  std::string_view key;
  std::vector<Level> open;
};

namespace {
constexpr std::string_view commaMissing = "a comma is missing at the end, or a bracket",
                           quoteMissing = "a text has no quotation mark at its end",
                           byteOrderMark = "\xef\xbb\xbf";  // some editors begin with it

// Where the last word before a place ends: blanks and comments are none.
size_t EndOfWords(std::string_view text, size_t before) {
  size_t end = 0;
  for (size_t at = 0; at < before;) {
    if (text.substr(at, 2) == "//") {
      at = text.find('\n', at);
    } else if (text.substr(at, 2) == "/*") {
      at = std::min(text.find("*/", at + 2), before) + 2;
    } else if (text[at] == '"') {
      for (++at; at < before && text[at] != '"'; ++at) at += text[at] == '\\';
      end = ++at;
    } else {
      end = std::isspace(static_cast<unsigned char>(text[at++])) ? end : at;
    }
  }
  return std::min(end, before);
}

// Whether a text is still open at the end of its line: then whatever follows it is read wrongly.
bool HasOpenText(std::string_view line) {
  bool isOpen = false;
  for (size_t at = 0; at < line.size() && (isOpen || line.substr(at, 2) != "//"); ++at)
    if (line[at] == '"')
      isOpen = !isOpen;
    else if (isOpen && line[at] == '\\')
      ++at;
  return isOpen;
}

std::string_view Explain(rapidjson::ParseErrorCode fault, std::string_view there) {
  const bool isOpen = there.substr(0, 2).find('\n') != std::string_view::npos;  // a text ends with its line
  const char sign = there.empty() ? '\0' : there[0];
  if (sign == '\'' || there.starts_with("\u201c") || there.starts_with("\u201d"))
    return "only straight double quotation marks count, as in \"name\"";
  switch (fault) {
    case rapidjson::kParseErrorDocumentEmpty: return "the file is empty";
    case rapidjson::kParseErrorDocumentRootNotSingular:
      return "the file should end before this: is there a bracket too many above?";
    case rapidjson::kParseErrorObjectMissName:
      if (std::isdigit(static_cast<unsigned char>(sign))) return "a number has a point, and no comma: 0.5";
      return "a name in quotation marks should stand here, as in \"name\": is there a comma or a bracket too many?";
    case rapidjson::kParseErrorObjectMissColon: return "a colon is missing between a name and its value";
    case rapidjson::kParseErrorObjectMissCommaOrCurlyBracket:
    case rapidjson::kParseErrorArrayMissCommaOrSquareBracket: return commaMissing;
    case rapidjson::kParseErrorStringMissQuotationMark: return quoteMissing;
    case rapidjson::kParseErrorStringUnicodeEscapeInvalidHex:
    case rapidjson::kParseErrorStringUnicodeSurrogateInvalid:
    case rapidjson::kParseErrorStringEscapeInvalid:
      if (isOpen) return quoteMissing;
      if (sign == '\t') return "a text has a tab in it: take a blank, or write \\t";
      return "a \\ in a text begins something special, as \\n for a new line: for the sign itself write \\\\";
    case rapidjson::kParseErrorTermination: return "too many brackets stand in each other";
    default: return "this is neither a number nor a text in quotation marks";
  }
}

// The reader stumbles behind a quotation mark that is missing, or one too many.
std::string_view LookBack(std::string_view text, size_t at, std::string_view message) {
  const size_t begin = at == 0 ? 0 : text.rfind('\n', at - 1) + 1;
  if (HasOpenText(text.substr(begin, text.find('\n', at) - begin))) return quoteMissing;
  const bool isInText = message == commaMissing && at > 0 && at < text.size() && text[at - 1] == '"' &&
                        !std::isspace(static_cast<unsigned char>(text[at]));
  return isInText ? "a text ends too early: a quotation mark in it is written \\\"" : message;
}
}  // namespace

bool DataFile::Read(std::string text, ParseError& fault) {
  text_ = std::move(text);
  nodes_.clear();
  root_ = nullptr;
  std::vector<size_t> lines{0};
  for (size_t at = 0; (at = text_.find('\n', at)) != std::string::npos;) lines.push_back(++at);
  rapidjson::InsituStringStream stream(text_.data());
  DataBuilder builder(*this, text_.data(), stream, lines);
  rapidjson::Reader reader;
  constexpr unsigned flags = rapidjson::kParseInsituFlag | rapidjson::kParseNumbersAsStringsFlag |
                             rapidjson::kParseCommentsFlag | rapidjson::kParseTrailingCommasFlag |
                             rapidjson::kParseIterativeFlag;
  const rapidjson::ParseResult result = reader.Parse<flags>(stream, builder);
  if (result) return true;
  fault = {result.Offset(),
           std::string(Explain(result.Code(), std::string_view(text_).substr(std::min(result.Offset(), text_.size())))),
           {}};
  for (const auto& level : builder.open) {
    fault.closing.insert(0, level.parent->IsMap() ? "}" : "]");
    fault.openLine = level.parent->line;
  }
  root_ = nullptr;
  return false;
}

bool DataFile::FindInvalidCodePoint(ParseError& fault) const {
  for (const DataNode& node : nodes_)
    for (const std::string_view text : {node.key, node.text})
      for (size_t begin = 0, end = 0; begin < text.size(); begin = end)
        if (NextCodePoint(text, end) == invalidCodePoint && !text.substr(begin).starts_with("\ufffd")) {
          fault = {size_t(text.data() - text_.data()) + begin, "a text has a letter that isn't UTF-8", {}};
          return true;
        }
  return false;
}

std::unique_ptr<DataFile> DataFile::Parse(std::string text, std::string name, DataStyle style) {
  auto file = std::make_unique<DataFile>();
  file->name_ = std::move(name);
  if (text.starts_with(byteOrderMark)) text.replace(0, byteOrderMark.size(), byteOrderMark.size(), ' ');
  constexpr int mostErrors = 20;
  for (int errors = 0; errors < mostErrors; ++errors) {
    ParseError fault;
    const bool isRead = file->Read(text, fault);
    if (style == DataStyle::Save || (isRead && !file->FindInvalidCodePoint(fault))) break;
    const size_t at = std::min(fault.at, text.size());
    const auto lineOf = [&](size_t place) { return 1 + std::count(text.begin(), text.begin() + long(place), '\n'); };
    fault.message = std::string(LookBack(text, at, fault.message));
    const bool lacksComma = fault.message == commaMissing;
    const size_t end = text.find_last_not_of(" \n\r\t") + 1, last = lacksComma ? EndOfWords(text, at) : at;
    if (errors == 0) {  // the others may only follow from it
      const bool isCut = at >= end && fault.openLine > 0;
      LogError("{}:{}: {}", file->name_, isCut ? fault.openLine : lineOf(last),
               isCut ? "the bracket that opens here is never closed" : fault.message);
    }
    // Where only the end is missing, the last row is whole.
    if (at >= end && fault.openLine < lineOf(end) && file->Read(text + fault.closing, fault)) break;
    if (lacksComma && at < end) {
      text.insert(last, fault.closing[0] == '}' && text[at] == '{' ? "}," : ",");
      continue;
    }
    // Blank the line and try again: with a row a line, only that row is lost.
    const size_t there = std::min(at, end);
    size_t from = there == 0 ? 0 : text.rfind('\n', there - 1);
    from = from == std::string::npos ? 0 : from;
    const size_t to = std::min(text.find('\n', there), text.size());
    bool blanked = false;
    for (size_t i = from; i < to; ++i)
      if (text[i] != '\n' && text[i] != ' ') text[i] = ' ', blanked = true;
    if (!blanked) break;
  }
  return file;
}

std::unique_ptr<DataFile> DataFile::Load(const std::string& path) {
  std::ifstream stream(path, std::ios::binary);
  if (!stream) {
    LogError("{}:1: the file can't be opened", path);
    return nullptr;
  }
  std::ostringstream text;
  text << stream.rdbuf();  // which counts an empty file as a failure: Parse says what is wrong with it
  return Parse(text.str(), path);
}

// ---- reading ----

namespace {
using Kind = DataType::Kind;

template <class T>
bool FromDigits(std::string_view digits, T& value) {
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  return error == std::errc() && end == digits.data() + digits.size();
}

bool StoreInt(void* value, const DataType& type, int64_t number) {
  const int bits = int(type.size) * 8;
  if (bits < 64) {
    const int64_t most = type.isSigned ? (int64_t(1) << (bits - 1)) - 1 : (int64_t(1) << bits) - 1;
    const int64_t least = type.isSigned ? -most - 1 : 0;
    if (number < least || number > most) return false;
  }
  std::memcpy(value, &number, type.size);  // little-endian, as everywhere this game runs
  return true;
}

int64_t LoadInt(const void* value, const DataType& type) {
  int64_t number = 0;
  std::memcpy(&number, value, type.size);
  const int unused = 64 - int(type.size) * 8;
  return type.isSigned ? (number << unused) >> unused : number;
}

bool ReadInt(void* value, const DataType& type, std::string_view digits) {
  int64_t number = 0;
  if (FromDigits(digits, number)) return StoreInt(value, type, number);
  // A number such as 3.0 or 1e3 still is a whole one.
  double real = 0;
  if (!FromDigits(digits, real) || real != std::floor(real) || std::abs(real) > 9e15) return false;
  return StoreInt(value, type, int64_t(real));
}

bool ReadEnum(void* value, const DataType& type, std::string_view text, DataStyle style) {
  if (const int64_t* number = type.names->ValueOf(text)) return StoreInt(value, type, *number);
  const int64_t before = LoadInt(value, type);
  if (!ReadInt(value, type, text)) return false;
  if (style == DataStyle::Save || !type.names->NameOf(LoadInt(value, type)).empty()) return true;
  StoreInt(value, type, before);
  return false;
}

std::string NoSuchName(std::string_view name, const DataType& type) {
  std::vector<std::string_view> names;
  if (type.names)
    for (const EnumNames::Entry& entry : type.names->Entries()) names.push_back(entry.name);
  return fmt::format("there is no \"{}\"{}", name, DidYouMean(name, names));
}

// Takes a map's key from the name of a member.
bool ReadKey(void* key, const DataType& type, const DataNode& node, DataStyle style) {
  switch (type.kind) {
    case Kind::Text: return *static_cast<std::string*>(key) = node.key, true;
    case Kind::Int: return ReadInt(key, type, node.key);
    case Kind::Enum: return ReadEnum(key, type, node.key, style);
    default: return false;
  }
}

std::string KeyText(const void* key, const DataType& type) {
  switch (type.kind) {
    case Kind::Text: return *static_cast<const std::string*>(key);
    case Kind::Enum:
      if (const auto name = type.names->NameOf(LoadInt(key, type)); !name.empty()) return std::string(name);
      [[fallthrough]];
    default: return std::to_string(LoadInt(key, type));
  }
}

bool ReadMap(void* map, const DataType& type, const DataNode& node, DataStyle style) {
  if (!node.IsMap()) return false;
  type.clear(map);
  bool good = true;
  for (const DataNode& member : node) {
    struct Entry {
      void* map;
      const DataType& type;
      const DataNode& member;
      DataStyle style;
      bool good;
    } entry{map, type, member, style, true};
    type.withNewKey(&entry, [](void* context, void* key) {
      Entry& e = *static_cast<Entry*>(context);
      e.good = ReadKey(key, e.type.key(), e.member, e.style);
      if (e.good) {
        e.good = ReadData(e.type.insert(e.map, key), e.type.element(), e.member, e.style);
      } else if (e.style == DataStyle::Asset) {
        e.member.ReportError(NoSuchName(e.member.key, e.type.key()));
      } else {
        e.good = true;  // a newer build knows more names
      }
    });
    good &= entry.good;
  }
  return good || style == DataStyle::Asset;
}

bool ReadList(void* list, const DataType& type, const DataNode& node, DataStyle style) {
  if (!node.IsList()) return false;
  if (type.clear) type.clear(list);
  size_t index = 0;
  for (const DataNode& element : node) {
    void* target = type.append ? type.append(list) : index < type.count(list) ? type.at(list, index) : nullptr;
    ++index;
    if (!target) return element.ReportError("more entries than fit"), false;
    if (ReadData(target, type.element(), element, style)) continue;
    if (style == DataStyle::Save) return false;
    if (type.removeLast) type.removeLast(list);
  }
  return true;
}

// Whether all numbers here lie in the range; reports the first that doesn't.
bool IsWithin(const DataRange& range, const DataNode& node) {
  double number = 0;
  if (node.kind == DataNode::Kind::Number && FromDigits(node.text, number) &&
      (number < range.min || number > range.max)) {
    node.ReportError(fmt::format("\"{}\" is {}: it goes from {} to {}", range.field, node.text, range.min, range.max));
    return false;
  }
  for (const DataNode& inner : node)
    if (!IsWithin(range, inner)) return false;
  return true;
}

bool ReadRecord(void* record, const DataType& type, const DataNode& node, DataStyle style) {
  if (!node.IsMap()) return false;
  const std::vector<DataType::Field>& fields = type.fields;
  bool good = true;
  size_t expected = 0;  // members mostly come in declared order
  for (const DataNode& member : node) {
    size_t at = expected < fields.size() && fields[expected].name == member.key ? expected : 0;
    while (at < fields.size() && fields[at].name != member.key) ++at;
    if (at == fields.size() && style == DataStyle::Save)
      for (at = 0; at < fields.size() && !SameIgnoringCase(fields[at].name, member.key);) ++at;
    if (at == fields.size()) {
      if (style == DataStyle::Asset) {
        std::vector<std::string_view> names;
        for (const DataType::Field& field : fields) names.push_back(field.name);
        member.ReportError(fmt::format("nothing here is called \"{}\"{}", member.key, DidYouMean(member.key, names)));
      }
      continue;
    }
    expected = at + 1;
    if (const DataRange* range = style == DataStyle::Asset ? FindRange(type, fields[at].name) : nullptr;
        range && !IsWithin(*range, member))
      continue;
    good &= ReadData(static_cast<char*>(record) + fields[at].offset, fields[at].type(), member, style);
  }
  return good;
}

// What is wrong with a value that can't be taken, in the words of whoever wrote it.
std::string Explain(const void* value, const DataType& type, const DataNode& node) {
  if (type.kind == Kind::Enum && !node.text.empty()) return NoSuchName(node.text, type);
  std::string wanted;
  switch (type.kind) {
    case Kind::Bool: wanted = "true or false"; break;
    case Kind::Int: {
      const double most = std::exp2(int(type.size) * 8 - type.isSigned) - 1;
      wanted = fmt::format("a whole number {} {:.0f}", type.isSigned ? "up to" : "from 0 to", most);
      break;
    }
    case Kind::Float: wanted = "a number"; break;
    case Kind::Text: wanted = "a text in quotation marks"; break;
    case Kind::Enum: wanted = "one of its names"; break;
    case Kind::List: wanted = "a list: [...]"; break;
    case Kind::Map:
    case Kind::Record: wanted = "something in braces: {...}"; break;
    case Kind::Custom: {
      DataWriter example;
      type.write(value, example);
      wanted = "something like " + example.Take();
    }
  }
  return "should be " + wanted + (node.text.empty() ? "" : fmt::format(", not \"{}\"", node.text));
}
}  // namespace

bool ReadData(void* value, const DataType& type, const DataNode& node, DataStyle style) {
  const bool isNumber = node.kind == DataNode::Kind::Number;
  bool good = false;
  switch (type.kind) {
    case Kind::Bool:
      good = node.kind == DataNode::Kind::True || node.kind == DataNode::Kind::False;
      if (good) *static_cast<bool*>(value) = node.kind == DataNode::Kind::True;
      break;
    case Kind::Int: good = isNumber && ReadInt(value, type, node.text); break;
    case Kind::Float: {
      double number = 0;
      good = isNumber && FromDigits(node.text, number);
      if (!good) break;
      if (type.size == sizeof(float)) {
        // Read again as a float: rounding twice can miss the nearest one.
        float& target = *static_cast<float*>(value);
        if (!FromDigits(node.text, target)) target = float(number);
      } else {
        *static_cast<double*>(value) = number;
      }
      break;
    }
    case Kind::Text:
      good = node.IsText();
      if (good) *static_cast<std::string*>(value) = node.text;
      break;
    case Kind::Enum: good = (isNumber || node.IsText()) && ReadEnum(value, type, node.text, style); break;
    case Kind::List: good = ReadList(value, type, node, style); break;
    case Kind::Map: good = ReadMap(value, type, node, style); break;
    case Kind::Record:
      good = ReadRecord(value, type, node, style);
      if (node.IsMap()) return good;  // the member that is wrong has been reported
      break;
    case Kind::Custom: {
      const int before = errorCount;
      good = type.read(value, node, style);
      if (!good && style == DataStyle::Asset && errorCount != before) return false;  // it said so itself
      break;
    }
  }
  if (!good && style == DataStyle::Save) return node.kind == DataNode::Kind::Null;  // as if it were missing
  if (!good) node.ReportError((node.key.empty() ? "" : fmt::format("\"{}\": ", node.key)) + Explain(value, type, node));
  return good;
}

// ---- writing ----

void DataWriter::Open(char bracket) {
  if (needsComma_) text_ += ',';
  text_ += bracket;
  needsComma_ = false;
}

void DataWriter::Close(char bracket) {
  text_ += bracket;
  needsComma_ = true;
}

void DataWriter::Raw(std::string_view json) {
  if (needsComma_) text_ += ',';
  text_ += json;
  needsComma_ = true;
}

void DataWriter::Key(std::string_view key) {
  Text(key);
  text_ += ':';
  needsComma_ = false;
}

void DataWriter::Text(std::string_view text) {
  if (needsComma_) text_ += ',';
  text_ += '"';
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    switch (const char32_t letter = NextCodePoint(text, end)) {
      case '"': text_ += "\\\""; break;
      case '\\': text_ += "\\\\"; break;
      case '\n': text_ += "\\n"; break;
      case '\r': text_ += "\\r"; break;
      case '\t': text_ += "\\t"; break;
      case '\b': text_ += "\\b"; break;
      case '\f': text_ += "\\f"; break;
      case invalidCodePoint: text_ += "\ufffd"; break;  // or nobody could read the whole
      default:
        if (letter < 0x20)
          text_ += fmt::format("\\u{:04x}", int(letter));
        else
          text_ += text.substr(begin, end - begin);
    }
  }
  text_ += '"';
  needsComma_ = true;
}

namespace {
template <class T>
std::string Digits(T value) {
  // JSON has no other numbers than these; a value that is none would make the whole text unreadable.
  if (!std::isfinite(value)) value = std::isnan(value) ? T(0) : std::copysign(std::numeric_limits<T>::max(), value);
  char buffer[64];
  std::string text(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
  if (text.find_first_of(".e") == std::string::npos) text += ".0";
  return text;
}
}  // namespace

void DataWriter::Float(float value) { Raw(Digits(value)); }
void DataWriter::Double(double value) { Raw(Digits(value)); }

void WriteData(const void* value, const DataType& type, DataWriter& writer) {
  switch (type.kind) {
    case Kind::Bool: writer.Bool(*static_cast<const bool*>(value)); break;
    case Kind::Int:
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
      type.eachEntry(value, &context, [](void* c, const void* key, const void* element) {
        auto& [type, writer] = *static_cast<Context*>(c);
        writer.Key(KeyText(key, type.key()));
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
      if (type.writeProperties) type.writeProperties(value, writer);
      writer.EndMap();
      break;
    case Kind::Custom: type.write(value, writer); break;
  }
}
