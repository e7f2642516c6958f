/*
 * Turns structs into rows of table text and puts such rows into the text of a table file, all by
 * string work. WriteRow walks the fields that the DataType describes, has their values written as
 * text and keeps those whose text differs from that of the defaults. ReplaceList finds a list by
 * its exact layout, with two spaces before the name and the closing bracket, and swaps its rows
 * and the comment above it in the caller's string.
 */
#include "tools/balance/table_rows.h"

#include <fmt/format.h>

#include "engine/base/data.h"

namespace {
template <class Signed>
int64_t ReadInteger(const void* value, bool isSigned) {
  const Signed number = *static_cast<const Signed*>(value);
  // Widening through the unsigned twin keeps the sign bit from spreading: the byte 0xFF reads as
  // -1 when signed and as 255 when not.
  return isSigned ? int64_t(number) : int64_t(std::make_unsigned_t<Signed>(number));
}

int64_t ReadInteger(const void* value, const DataType& type) {
  switch (type.size) {
    case 1: return ReadInteger<int8_t>(value, type.isSigned);
    case 2: return ReadInteger<int16_t>(value, type.isSigned);
    case 4: return ReadInteger<int32_t>(value, type.isSigned);
    default: return *static_cast<const int64_t*>(value);
  }
}

std::string WriteValue(const void* value, const DataType& type) {
  switch (type.kind) {
    case DataType::Kind::Bool: return *static_cast<const bool*>(value) ? "true" : "false";
    case DataType::Kind::Int: return std::to_string(ReadInteger(value, type));
    case DataType::Kind::Float: return fmt::format("{}", *static_cast<const float*>(value));
    case DataType::Kind::Enum: return fmt::format("\"{}\"", type.names->FindName(ReadInteger(value, type)));
    default: {
      DataWriter writer;
      WriteData(value, type, writer);
      return writer.TakeJson();
    }
  }
}
}  // namespace

std::string WriteRow(const void* row, const void* defaults, const DataType& type) {
  std::string text;
  for (const DataType::Field& field : type.fields) {
    const std::string value = WriteValue(static_cast<const char*>(row) + field.offset, field.type());
    if (value == WriteValue(static_cast<const char*>(defaults) + field.offset, field.type())) continue;
    text += fmt::format("{}\"{}\": {}", text.empty() ? "" : ", ", field.name, value);
  }
  return "{" + text + "}";
}

bool ReplaceList(std::string& file, std::string_view list, const std::string& comment, const std::string& rows) {
  const std::string listStart = fmt::format("\n  \"{}\": [\n", list), emptyList = fmt::format("\n  \"{}\": []", list);
  // An empty list is first opened over two lines, so that the search below meets a single layout.
  if (const size_t position = file.find(emptyList); position != std::string::npos)
    file.replace(position, emptyList.size(), listStart + "  ]");
  const size_t listPosition = file.find(listStart), rowsStart = listPosition + listStart.size();
  if (listPosition == std::string::npos) return false;
  // Both cases end at the start of the closing line. If there is none, npos + 1 wraps to 0, which
  // the next line takes as failure.
  const size_t rowsEnd = file.compare(rowsStart, 3, "  ]") == 0 ? rowsStart : file.find("\n  ]", rowsStart) + 1;
  if (rowsEnd == 0) return false;
  // The rows go in before the comment because they lie behind it: listPosition stays right for the
  // search upwards.
  file.replace(rowsStart, rowsEnd - rowsStart, rows);

  // The comment of the list begins with the line that names curves.json, and continues with the lines below that are
  // indented further.
  const auto findPreviousLine = [&](size_t position) { return position < 2 ? 0 : file.rfind('\n', position - 2) + 1; };
  size_t commentStart = listPosition + 1, commentEnd = commentStart;
  for (size_t lineStart = findPreviousLine(commentStart); file.compare(lineStart, 4, "  //") == 0;
       lineStart = findPreviousLine(lineStart)) {
    // Both ends move up with the comment lines, so without a line that names curves.json the new
    // comment goes in above the block and replaces nothing.
    commentStart = commentEnd = lineStart;
    const size_t nextLine = file.find('\n', lineStart) + 1;
    if (std::string_view(file).substr(lineStart, nextLine - lineStart).find("curves.json") == std::string_view::npos)
      continue;
    for (commentEnd = nextLine; file.compare(commentEnd, 7, "  //   ") == 0;)
      commentEnd = file.find('\n', commentEnd) + 1;
    break;
  }
  file.replace(commentStart, commentEnd - commentStart, comment);
  return true;
}
