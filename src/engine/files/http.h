// Requests to web servers, each with a timeout. Any number can run at once, without blocking the frames. Each request
// gets exactly one callback. It is called by Update, on its thread, and never inside the call that starts the request.
// Requests that are still open when the program ends get none.
//
//   Answer<HttpAnswer> answer;                        // in a routine
//   Http::Get().Post(server + "hello", {{"name", name}}, 15, answer);
//   if ((co_await answer).IsGood()) ...
//
// Certificates are checked, except for servers on this computer, which are also never reached through a proxy.
// Redirects are followed, but from https only to https.
//
// A form field whose name ends with ":" is sent as a header. Servers ignore headers that they don't know.
//
// A connection that was idle for some seconds, or while the computer slept, isn't used again. A router may have dropped
// it without a notice, and the next request would then wait for its timeout.
//
// Each Update reads only a limited part of an answer, so that a long answer doesn't delay a frame.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

struct HttpResponse {
  std::string text;   // what the server sent, if all went well
  std::string error;  // otherwise the reason: no connection, too slow, too long, or a status such as 404
  int status = 0;     // 0 if no server answered
  bool IsGood() const { return error.empty(); }
};

struct HttpFile {
  std::string field, name, bytes;
};

class Http {
 public:
  using Callback = std::function<void(HttpResponse)>;
  using Form = std::vector<std::pair<std::string, std::string>>;  // names and values, in order

  static Http& Get();
  static bool IsThisComputer(const std::string& address);  // without a look at the network
  Http();
  ~Http();
  Http(const Http&) = delete;

  // `seconds` is the timeout for the whole exchange. The callback may be empty.
  void Fetch(const std::string& address, float seconds, Callback answered);
  void Post(const std::string& address, const Form& form, float seconds, Callback answered);
  void Post(const std::string& address, const Form& form, const HttpFile& file, float seconds, Callback answered);

  void Update();  // once a frame

  size_t maxResponseBytes = 12 << 20, mostAnUpdate = 256 << 10;  // in bytes
  std::function<double()> slept;                                 // how many seconds the computer has slept in total

 private:
  struct Request;
  void Start(std::unique_ptr<Request> request);
  void Send(Request& request);
  bool Follow(Request& request);
  void* multi_;
  std::vector<std::unique_ptr<Request>> requests_;
  size_t taken_ = 0;  // bytes read in this update
  double slept_ = 0;
  std::chrono::steady_clock::time_point newUntil_;  // until this time, every request opens a new connection
};
