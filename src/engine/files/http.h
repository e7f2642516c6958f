// Sends requests to web servers without blocking the frames. Any number of requests can run at the same time.
//
//   Future<HttpResponse> response;                    // in a routine
//   Http::Get().Post(server + "hello", {{"name", name}}, 15, response);
//   if ((co_await response).IsGood()) ...
//
// Update calls the callback of each request exactly once, after the response, an error or the timeout. Requests that
// are still running when the program ends get no callback.
//
// Certificates are checked, except for servers on this computer. These servers are also never reached through a proxy.
// Redirects are followed, but from https only to https.
//
// A form field whose name ends with ":" is sent as a header. Servers ignore headers that they don't know.
//
// A connection isn't used again if it was idle for some timeout, or if the computer slept in the meantime. A router may
// have closed it without notice, and the next request would then fail with a timeout.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

struct HttpResponse {
  std::string text;  // the response's body; empty after an error
  // The reason of a failure, such as no connection, a timeout, a response that is too long, or "HTTP status 404".
  std::string error;
  int status = 0;  // the HTTP status, or 0 if no server responded
  bool IsGood() const { return error.empty(); }
};

struct HttpFile {
  std::string field, name, bytes;
};

class Http {
 public:
  using Callback = std::function<void(HttpResponse)>;
  using Form = std::vector<std::pair<std::string, std::string>>;  // names and values

  static Http& Get();
  // Whether the address names this computer; doesn't use the network.
  static bool IsThisComputer(const std::string& address);
  Http();
  ~Http();
  Http(const Http&) = delete;

  // `timeout` is in timeout and includes all redirects. The callback may be empty.
  void Fetch(const std::string& address, float timeout, Callback onResponse);
  void Post(const std::string& address, const Form& form, float timeout, Callback onResponse);
  void Post(const std::string& address, const Form& form, const HttpFile& file, float timeout, Callback onResponse);

  void Update();  // must be called once in each frame

  size_t maxResponseBytes = 12 << 20;
  size_t maxBytesPerUpdate = 256 << 10;  // of all responses; the rest is read by the next updates, to keep frames short
  std::function<double()> getSleepSeconds;  // returns how long the computer has slept since it was started

 private:
  struct Request;
  void Start(std::unique_ptr<Request> request);
  void Send(Request& request);
  bool FollowRedirect(Request& request);
  void* multi_;
  std::vector<std::unique_ptr<Request>> requests_;
  size_t readBytes_ = 0;  // the number of bytes that this update has read
  double lastSleepSeconds_ = 0;
  std::chrono::steady_clock::time_point newConnectionsUntil_;  // all requests before this time open new connections
};
