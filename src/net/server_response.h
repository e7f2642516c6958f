// The response of a server: fields separated by "&". The first field is a code; 1 means success. Read the fields in
// their order. If a field is missing or isn't a number, the Read functions return "" or 0, and the response becomes
// invalid. So read all fields first. Then call IsValid(), and use the values only if IsValid() returns true.
//
//   ServerResponse response("1&37&8100");
//   if (response.GetCode() == 1) rank = response.ReadInt(), score = response.ReadBigInteger();
//   if (response.IsValid()) Show(rank, score);
#pragma once

#include <string>
#include <string_view>

#include "foundation/values/big_integer.h"
#include "foundation/values/date_time.h"

// The result of a request. After NoResponse, the game has to send the request again, because the server may not have
// received it.
enum class Outcome { Done, Refused, NoResponse };

class ServerResponse {
 public:
  ServerResponse() = default;  // means that no response came
  // If a field can't be read, an error is logged, which begins with `errorPrefix`. If `errorPrefix` is empty, nothing
  // is logged.
  explicit ServerResponse(std::string text, std::string_view errorPrefix = "");

  int GetCode() const { return code_; }      // 0 if no response came
  bool IsValid() const { return isValid_; }  // false if no response came, or if a field could not be read
  bool IsSuccess() const { return isValid_ && code_ == 1; }
  Outcome GetOutcome() const { return !isValid_ ? Outcome::NoResponse : code_ == 1 ? Outcome::Done : Outcome::Refused; }

  bool HasMoreFields() const { return nextFieldPosition_ <= text_.size(); }
  std::string ReadText();
  int ReadInt() { return ReadBigInteger().ToInt(); }
  BigInteger ReadBigInteger();
  // Reads a UTC time in milliseconds since 1970. Returns DateTime() if the time is impossible.
  DateTime ReadTime();

 private:
  void ReportError(std::string_view error);
  std::string text_;
  std::string_view errorPrefix_;
  size_t nextFieldPosition_ = std::string::npos;  // the position in text_
  int code_ = 0;
  bool isValid_ = false;
};
