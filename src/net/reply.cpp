#include "net/reply.h"

#include <utility>

namespace {
constexpr size_t longestReply = 1 << 20, longestNumber = 60;
}

Reply::Reply(std::string text) : text_(std::move(text)), next_(0), isWhole_(!text_.empty()) {
  if (text_.size() > longestReply) text_.clear(), isWhole_ = false;
  const int code = Int();
  code_ = isWhole_ ? code : 0;
}

std::string Reply::Text() {
  if (next_ > text_.size()) {
    isWhole_ = false;
    return "";
  }
  const size_t end = text_.find('&', next_);
  std::string field = text_.substr(next_, end == std::string::npos ? end : end - next_);
  next_ = end == std::string::npos ? end : end + 1;
  return field;
}

BigInteger Reply::Big() {
  const std::string field = Text();
  const std::optional<BigInteger> number = field.size() <= longestNumber ? BigInteger::Parse(field) : std::nullopt;
  isWhole_ &= number.has_value();
  return number.value_or(0);
}
