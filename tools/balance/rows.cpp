/*
 * Turns structs into rows of a JSON list and puts them into a text in place of the old ones.
 * WriteRow goes through the fields that a DataType describes and lets Value write each, and
 * ReplaceList exchanges a list together with the comment above it.
 */
#include "tools/balance/rows.h"

#include <fmt/format.h>

#include "engine/base/data.h"

namespace {
// An unsigned number is converted back before it is widened: a byte of 200 is read as -56, but
// returned as 200.
template <class Signed>
int64_t Whole(const void* value, bool isSigned) {
  const Signed number = *static_cast<const Signed*>(value);
  return isSigned ? int64_t(number) : int64_t(std::make_unsigned_t<Signed>(number));
}

int64_t Whole(const void* value, const DataType& type) {
  switch (type.size) {
    case 1: return Whole<int8_t>(value, type.isSigned);
    case 2: return Whole<int16_t>(value, type.isSigned);
    case 4: return Whole<int32_t>(value, type.isSigned);
    default: return *static_cast<const int64_t*>(value);
  }
}

std::string Value(const void* value, const DataType& type) {
  switch (type.kind) {
    case DataType::Kind::Bool: return *static_cast<const bool*>(value) ? "true" : "false";
    case DataType::Kind::Int: return std::to_string(Whole(value, type));
    case DataType::Kind::Float: return fmt::format("{}", *static_cast<const float*>(value));
    case DataType::Kind::Enum: return fmt::format("\"{}\"", type.names->NameOf(Whole(value, type)));
    default: {
      DataWriter writer;
      WriteData(value, type, writer);
      return writer.Take();
    }
  }
}
}  // namespace

std::string WriteRow(const void* row, const void* defaults, const DataType& type) {
  std::string text;
  for (const DataType::Field& field : type.fields) {
    const std::string value = Value(static_cast<const char*>(row) + field.offset, field.type());
    // Values are compared as text. A row that has only defaults becomes {}.
    if (value == Value(static_cast<const char*>(defaults) + field.offset, field.type())) continue;
    text += fmt::format("{}\"{}\": {}", text.empty() ? "" : ", ", field.name, value);
  }
  return "{" + text + "}";
}

bool ReplaceList(std::string& file, std::string_view list, const std::string& head, const std::string& rows) {
  const std::string opening = fmt::format("\n  \"{}\": [\n", list);
  const size_t above = file.find(opening), from = above + opening.size();
  if (above == std::string::npos) return false;
  // In an empty list the bracket follows at once, and a search would run on to the end of a later
  // list. If nothing is found, npos + 1 is 0.
  const size_t to = file.compare(from, 3, "  ]") == 0 ? from : file.find("\n  ]", from) + 1;
  if (to == 0) return false;
  // The old rows go with their last line break, so `rows` must end with one unless it is empty.
  // The comment stands above, so its position stays valid.
  file.replace(from, to - from, rows);

  // Its own comment is the line that names the curves, with those below it that are indented further.
  const auto lineBefore = [&](size_t at) { return at < 2 ? 0 : file.rfind('\n', at - 2) + 1; };
  size_t begin = above + 1, end = begin;
  // If no comment line names curves.json, `head` is inserted above the highest one, or right above
  // the list if there are none.
  for (size_t line = lineBefore(begin); file.compare(line, 4, "  //") == 0; line = lineBefore(line)) {
    begin = end = line;
    const size_t next = file.find('\n', line) + 1;
    if (std::string_view(file).substr(line, next - line).find("curves.json") == std::string_view::npos) continue;
    for (end = next; file.compare(end, 7, "  //   ") == 0;) end = file.find('\n', end) + 1;
    break;
  }
  file.replace(begin, end - begin, head);
  return true;
}
