// What a server answers: fields between "&", of which the first is a code. 1 is good; 0 is nobody's answer. They are
// read one after the other. What is missing, is no number or is too long to be honest reads as 0 or nothing, and from
// then on the reply isn't whole: read to the end, then ask IsWhole(), and only then use what it brought.
//
//   Reply reply("1&37&8100");
//   if (reply.Code() == 1) rank = reply.Int(), score = reply.Big();
#pragma once

#include <string>
#include <string_view>

#include "foundation/values/big_integer.h"
#include "foundation/values/date_time.h"

// How a question ended. Who was silent has answered nothing: what hangs on it stays open, and is asked again.
enum class Outcome { Done, Refused, NoResponse };

class ServerResponse {
 public:
  ServerResponse() = default;  // nobody has answered
  // The complaint begins the line that is logged if something in it can't be read; "" for none.
  explicit ServerResponse(std::string text, std::string_view complaint = "");

  int Code() const { return code_; }
  bool IsWhole() const { return isWhole_; }  // false also if nobody has answered
  bool IsGood() const { return isWhole_ && code_ == 1; }
  Outcome How() const { return !isWhole_ ? Outcome::NoResponse : code_ == 1 ? Outcome::Done : Outcome::Refused; }

  bool HasMore() const { return next_ <= text_.size(); }
  std::string Text();
  int Int() { return Big().ToInt(); }
  BigInteger Big();
  DateTime Time();  // in UTC, sent as milliseconds; what is no time reads as DateTime(), and the reply stays whole

 private:
  void ReportError(std::string_view what);
  std::string text_;
  std::string_view complaint_;
  size_t next_ = std::string::npos;  // where the next field begins
  int code_ = 0;
  bool isWhole_ = false;
};
