/*
 * Reads a server's text field by field, with one position that only moves forward. The constructor
 * uses up the first field as the code, so callers begin with the second. The other Read functions
 * get their field from ReadText(). An error lasts: later fields can still be read, but the
 * response stays invalid, while a code that was read before is kept.
 */
#include "net/server_response.h"

#include <charconv>
#include <utility>

#include "engine/base/log.h"

namespace {
constexpr size_t maxResponseBytes = 10 << 20, maxDigits = 60;
}

ServerResponse::ServerResponse(std::string text, std::string_view errorPrefix)
    : text_(std::move(text)), errorPrefix_(errorPrefix), nextFieldPosition_(0), isValid_(!text_.empty()) {
  if (text_.size() > maxResponseBytes) {
    text_.clear();
    ReportError("The response is too long");
  }
  const int code = text_.empty() ? 0 : ReadInt();
  code_ = isValid_ ? code : 0;
}

void ServerResponse::ReportError(std::string_view error) {
  // exchange() returns true for the first error only, so a bad response logs one line at most.
  if (std::exchange(isValid_, false) && !errorPrefix_.empty()) LogError("{}{}", errorPrefix_, error);
}

std::string ServerResponse::ReadText() {
  if (nextFieldPosition_ > text_.size()) {
    ReportError("The response is cut off");
    return "";
  }
  const size_t separator = text_.find('&', nextFieldPosition_);
  const bool isLastField = separator == std::string::npos;
  std::string field =
      text_.substr(nextFieldPosition_, isLastField ? std::string::npos : separator - nextFieldPosition_);
  nextFieldPosition_ = isLastField ? std::string::npos : separator + 1;
  return field;
}

BigInteger ServerResponse::ReadBigInteger() {
  const std::string field = ReadText();
  const std::optional<BigInteger> number = field.size() <= maxDigits ? BigInteger::Parse(field) : std::nullopt;
  if (!number) ReportError("A field of the response is not a number");
  return number.value_or(0);
}

DateTime ServerResponse::ReadTime() {
  const std::string field = ReadText();
  constexpr double maxMilliseconds = 253402300799999;  // the end of the year 9999, in milliseconds
  double milliseconds = -1;
  const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), milliseconds);
  const bool isNumber = error == std::errc() && end == field.data() + field.size();
  // An impossible time gives DateTime(), but doesn't make the response invalid; only a missing
  // field does, through ReadText().
  const bool isPossibleTime = isNumber && milliseconds >= 0 && milliseconds <= maxMilliseconds;
  return isPossibleTime ? DateTime{int64_t(milliseconds), true} : DateTime();
}
