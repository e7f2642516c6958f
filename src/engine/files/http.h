// Requests to web servers, each with a timeout. They run beside the frames, any number at once, and Update hands out
// what has come: each request is answered exactly once, by the thread that calls Update, and never inside the call that
// starts it. What is still under way when the program ends stays unanswered.
//
//   Answer<HttpAnswer> answer;                        // in a routine
//   Http::Get().Post(server + "hello", {{"name", name}}, 15, answer);
//   if ((co_await answer).IsGood()) ...
//
// Certificates are checked, except on this computer itself, which is also never asked through a proxy. An answer may
// lead on to another address, but from https only to https.
//
// What a form holds under a name that ends with ":" goes as a header, which servers ignore if they don't know it.
//
// A connection that was idle for some seconds, or while the computer slept, isn't used again: a router that has
// forgotten it doesn't say so, and the next question would wait for its timeout.
//
// However fast an answer comes, an update reads only a part of it, so that no frame waits for a long one.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

struct HttpAnswer {
  std::string text;   // what the server sent, if all went well
  std::string error;  // else what went wrong: no connection, too slow, too long, or a status such as 404
  int status = 0;     // 0 if no server answered
  bool IsGood() const { return error.empty(); }
};

struct HttpFile {
  std::string field, name, bytes;
};

class Http {
 public:
  using Callback = std::function<void(HttpAnswer)>;
  using Form = std::vector<std::pair<std::string, std::string>>;  // names and values, in order

  static Http& Get();
  static bool IsThisComputer(const std::string& address);  // whatever the network says
  Http();
  ~Http();
  Http(const Http&) = delete;

  // The seconds are the longest that the whole exchange may take. Without a callback nobody hears of the answer.
  void Fetch(const std::string& address, float seconds, Callback answered);
  void Post(const std::string& address, const Form& form, float seconds, Callback answered);
  void Post(const std::string& address, const Form& form, const HttpFile& file, float seconds, Callback answered);

  void Update();  // once a frame

  size_t longestAnswer = 12 << 20, mostAnUpdate = 256 << 10;  // in bytes
  std::function<double()> slept;                              // how many seconds the computer has slept in all

 private:
  struct Request;
  void Start(std::unique_ptr<Request> request);
  void Send(Request& request);
  bool Follow(Request& request);
  void* multi_;
  std::vector<std::unique_ptr<Request>> requests_;
  size_t taken_ = 0;  // bytes in this update
  double slept_ = 0;
  std::chrono::steady_clock::time_point newUntil_;  // until then no connection is used again
};
