#include "tools/balance/rows.h"

#include <fmt/format.h>

#include "engine/base/data.h"

namespace {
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
    if (value == Value(static_cast<const char*>(defaults) + field.offset, field.type())) continue;
    text += fmt::format("{}\"{}\": {}", text.empty() ? "" : ", ", field.name, value);
  }
  return "{" + text + "}";
}

bool ReplaceList(std::string& file, std::string_view list, const std::string& rows) {
  const std::string opening = fmt::format("\n  \"{}\": [\n", list);
  size_t from = file.find(opening);
  if (from == std::string::npos) return false;
  from += opening.size();
  const size_t to = file.compare(from, 3, "  ]") == 0 ? from : file.find("\n  ]", from) + 1;
  if (to == 0) return false;
  file.replace(from, to - from, rows);
  return true;
}
