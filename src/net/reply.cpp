/*
 * Takes apart a reply whose fields stand between "&". The constructor reads the code through
 * Int(), so the fields after it are next in line. Big() and Time() take theirs from Text(), which
 * alone moves next_ on. ReportError() makes the reply not whole for good, and logs the first fault
 * at most.
 */
#include "net/reply.h"

#include <charconv>
#include <utility>

#include "engine/base/log.h"

namespace {
constexpr size_t maxResponseBytes = 10 << 20, longestNumber = 60;
}

ServerResponse::ServerResponse(std::string text, std::string_view complaint)
    : text_(std::move(text)), complaint_(complaint), next_(0), isWhole_(!text_.empty()) {
  if (text_.size() > maxResponseBytes) {
    text_.clear();
    ReportError("The answer is too long");
  }
  const int code = text_.empty() ? 0 : Int();
  code_ = isWhole_ ? code : 0;
}

void ServerResponse::ReportError(std::string_view what) {
  if (std::exchange(isWhole_, false) && !complaint_.empty()) LogError("{}{}", complaint_, what);
}

std::string ServerResponse::Text() {
  if (next_ > text_.size()) {
    ReportError("The answer is cut off");
    return "";
  }
  const size_t end = text_.find('&', next_);
  std::string field = text_.substr(next_, end == std::string::npos ? end : end - next_);
  // After the last field next_ becomes npos, so that one read too many is noticed: "1&37" takes it
  // from 0 to 2 and then to npos. "1&" still has an empty second field.
  next_ = end == std::string::npos ? end : end + 1;
  return field;
}

BigInteger ServerResponse::Big() {
  const std::string field = Text();
  const std::optional<BigInteger> number = field.size() <= longestNumber ? BigInteger::Parse(field) : std::nullopt;
  if (!number) ReportError("There is no number where one should be");
  return number.value_or(0);
}

DateTime ServerResponse::Time() {
  const std::string field = Text();
  constexpr double last = 253402300799999;  // of the year 9999, in milliseconds
  double time = -1;
  const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), time);
  const bool isTime = error == std::errc() && end == field.data() + field.size() && time >= 0 && time <= last;
  return isTime ? DateTime{int64_t(time), true} : DateTime();
}
