/*
 * Learns the usual size of each value in a tree of design data and then finds the first value that
 * goes far beyond it. Learn and FindFault walk the same DataType in the same way, so that each
 * part of the tree meets the limits learned for it. Learning must come first, since a part that
 * has learned nothing allows only the fixed minimum ranges.
 */
#include "tables/limits.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "engine/base/data.h"
#include "foundation/values/money.h"

namespace {
using Kind = DataType::Kind;
constexpr double infinite = std::numeric_limits<double>::infinity();
constexpr double growth = 10;           // so many times what is usual is still possible
constexpr double always = 100;          // also in a column that nobody has used yet
constexpr double alwaysAsAmount = 1e6;  // such as "250k"; nothing is counted up to it

// The number at the beginning of a text, which loses it; none if there is no number.
double TakeNumber(std::string_view& text) {
  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The text stays as it was here, so the caller must skip something itself to get on.
  if (error == std::errc::invalid_argument) return std::nan("");
  const bool isNegative = text.front() == '-';
  text.remove_prefix(size_t(end - text.data()));
  if (error == std::errc()) return number;
  // The number didn't fit into a double, so infinity stands for it and exceeds each finite limit.
  return isNegative ? -infinite : infinite;
}

// What a text says if it is a number or an amount, else none.
double NumberIn(std::string_view text) {
  // std::from_chars accepts neither leading spaces nor a plus sign. For a blank text, the position
  // is npos, which min turns into the whole length.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n+"), text.size()));
  const double number = TakeNumber(text);
  if (text.empty()) return number;
  if (text.size() > 1 || text[0] < 'a' || text[0] > 'z') return std::nan("");
  BigInteger unit;
  // The unit is the value of "1" with the letter, so "250k" gives 250 times the value of "1k".
  Function::MoneyFormatter::TryParse("1" + std::string(text), unit);
  return number * unit.ToDouble();
}

// Of what writes itself in its own way, such as the two numbers of a Vec2.
std::vector<double> NumbersOf(const DataType& type, const void* value) {
  DataWriter writer;
  WriteData(value, type, writer);
  const std::string written = writer.Take();
  std::vector<double> numbers;
  // Drops one character wherever no number starts: "[20,30]" would give 20 and 30.
  for (std::string_view text = written; !text.empty();)
    if (const double number = TakeNumber(text); std::isnan(number))
      text.remove_prefix(std::min<size_t>(1, text.size()));
    else
      numbers.push_back(number);
  return numbers;
}

const void* At(const DataType& list, const void* value, size_t index) {
  return list.at(const_cast<void*>(value), index);
}
}  // namespace

void Limits::LearnNumber(double number) {
  least_ = std::min(least_, number);
  most_ = std::max(most_, number);
}

std::string Limits::CheckNumber(double number, double atLeast) const {
  // If the largest number learned is 30, up to 300 passes; if it is 5, up to 100 does when atLeast
  // is 100. There is no such minimum below zero: a column without negative numbers allows none.
  if (number <= std::max(most_ * growth, atLeast) && number >= least_ * growth) return "";
  return fmt::format(": {} is out of all proportion", number);
}

const Limits& Limits::Part(size_t index) const {
  static const Limits unused;
  return index < parts_.size() ? parts_[index] : unused;
}

void Limits::Learn(const DataType& type, const void* value) {
  const auto part = [this](size_t index) -> Limits& {
    // Growing can move the parts, so a reference from here must be used before the next call.
    if (parts_.size() <= index) parts_.resize(index + 1);
    return parts_[index];
  };
  switch (type.kind) {
    case Kind::Bool:
    case Kind::Enum: break;
    case Kind::Text: {
      const std::string& text = *static_cast<const std::string*>(value);
      // A text's own range is for its length; part 0 has the range of its number.
      LearnNumber(double(text.size()));
      const double number = NumberIn(text);
      if (!text.empty()) part(0).LearnNumber(std::isnan(number) ? infinite : number);  // words may be anything
      break;
    }
    case Kind::List: {
      const size_t count = type.count(value);
      LearnNumber(double(count));
      // All elements share part 0, so a field has one range across all rows.
      for (size_t i = 0; i < count; ++i) part(0).Learn(type.element(), At(type, value, i));
      break;
    }
    case Kind::Record:
      for (size_t i = 0; i < type.fields.size(); ++i)
        part(i).Learn(type.fields[i].type(), static_cast<const char*>(value) + type.fields[i].offset);
      break;
    default:
      for (const double number : NumbersOf(type, value)) LearnNumber(number);
  }
}

std::string Limits::FindFault(const DataType& type, const void* value) const {
  std::string fault;
  switch (type.kind) {
    case Kind::Bool: break;
    case Kind::Enum: {
      const double number = NumbersOf(type, value)[0];
      // Zero passes even if it has no name.
      if (number != 0 && type.names->NameOf(int64_t(number)).empty()) fault = fmt::format(": there is no {}", number);
      break;
    }
    case Kind::Text: {
      const std::string& text = *static_cast<const std::string*>(value);
      fault = CheckNumber(double(text.size()), always);
      // A text that is already too long isn't parsed.
      const double number = fault.empty() ? NumberIn(text) : 0;
      if (!std::isnan(number) && fault.empty()) fault = Part(0).CheckNumber(number, alwaysAsAmount);
      break;
    }
    case Kind::List: {
      const size_t count = type.count(value);
      fault = CheckNumber(double(count), always);
      for (size_t i = 0; i < count && fault.empty(); ++i)
        if (fault = Part(0).FindFault(type.element(), At(type, value, i)); !fault.empty())
          fault = fmt::format(" {}{}", i + 1, fault);
      break;
    }
    case Kind::Record:
      for (size_t i = 0; i < type.fields.size() && fault.empty(); ++i) {
        const DataType::Field& field = type.fields[i];
        fault = Part(i).FindFault(field.type(), static_cast<const char*>(value) + field.offset);
        if (!fault.empty()) fault = fmt::format(" {}{}", field.name, fault);
      }
      break;
    default:
      for (const double number : NumbersOf(type, value))
        if (fault.empty()) fault = CheckNumber(number, always);
  }
  return fault;
}
