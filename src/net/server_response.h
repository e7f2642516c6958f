// The response of a server: fields separated by "&". The first field is a code; 1 means success. Read the fields in
// their order. A field that is missing, too long or not a number is read as 0 or "", and makes the response invalid. So
// read all fields, then check IsValid(), and use the values only if it returns true.
//
//   ServerResponse response("1&37&8100");
//   if (response.Code() == 1) rank = response.Int(), score = response.Big();
//   if (response.IsGood()) Show(rank, score);
#pragma once

#include <string>
#include <string_view>

#include "foundation/values/big_integer.h"
#include "foundation/values/date_time.h"

// How a request ended. After NoResponse, the game doesn't know whether the server has received the request, so the
// request has to be repeated later.
enum class Outcome { Done, Refused, NoResponse };

class ServerResponse {
 public:
  ServerResponse() = default;  // no response came
  // `errorPrefix` is the start of the line that is logged if a field can't be read. If it is empty, nothing is logged.
  explicit ServerResponse(std::string text, std::string_view errorPrefix = "");

  int GetCode() const { return code_; }      // 0 if no response came
  bool IsValid() const { return isValid_; }  // false if no response came, or if a field could not be read
  bool IsSuccess() const { return isValid_ && code_ == 1; }
  Outcome GetOutcome() const { return !isValid_ ? Outcome::NoResponse : code_ == 1 ? Outcome::Done : Outcome::Refused; }

  bool HasMoreFields() const { return nextField_ <= text_.size(); }
  std::string ReadText();
  int ReadInt() { return ReadBigInteger().ToInt(); }
  BigInteger ReadBigInteger();
  // In UTC, sent as milliseconds; returns DateTime() for an impossible time, but the response stays valid.
  DateTime ReadTime();

 private:
  void ReportError(std::string_view error);
  std::string text_;
  std::string_view errorPrefix_;
  size_t nextField_ = std::string::npos;  // the position in text_
  int code_ = 0;
  bool isValid_ = false;
};
