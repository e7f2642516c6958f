// What a server answers: fields between "&", of which the first is a code. 1 is good; 0 is nobody's answer. They are
// read one after the other. What is missing, is no number or is too long to be honest reads as 0 or nothing, and from
// then on the reply isn't whole.
//
//   Reply reply("1&37&8100");
//   if (reply.Code() == 1) rank = reply.Int(), score = reply.Big();
#pragma once

#include <string>

#include "foundation/values/big_integer.h"

class Reply {
 public:
  Reply() = default;  // nobody has answered
  explicit Reply(std::string text);

  int Code() const { return code_; }
  bool IsWhole() const { return isWhole_; }

  std::string Text();
  int Int() { return Big().ToInt(); }
  BigInteger Big();

 private:
  std::string text_;
  size_t next_ = std::string::npos;  // where the next field begins
  int code_ = 0;
  bool isWhole_ = false;
};
