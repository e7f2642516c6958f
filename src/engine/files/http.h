// Sends requests to web servers without blocking the frames. Any number of requests can run at the same time.
//
//   Future<HttpResponse> response;                    // in a routine
//   Http::Get().Post(server + "hello", {{"name", name}}, 15, response);
//   if ((co_await response).IsGood()) ...
//
// When a request ends, Update calls its callback once: after the response, after an error or after the timeout. If the
// program ends earlier, the callback isn't called.
//
// Servers on this computer need no valid certificate, and requests to them use no proxy. All other servers need a valid
// certificate. Redirects are followed, but never from https to http.
//
// A form field whose name ends with ":" is sent as a header.
//
// An open connection is used for several requests, but not after it was idle for some seconds, and not after the
// computer has slept. A router may have closed the connection in the meantime. The next request would then get no
// response.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

struct HttpResponse {
  std::string text;   // the response's body; "" after an error
  std::string error;  // the reason why the request failed, such as "HTTP status 404"; "" if the request succeeded
  int status = 0;     // the HTTP status, or 0 if no server responded
  bool IsGood() const { return error.empty(); }
};

struct HttpFile {  // a file that is sent with a form
  std::string field, name, bytes;
};

class Http {
 public:
  using Callback = std::function<void(HttpResponse)>;
  using Form = std::vector<std::pair<std::string, std::string>>;  // names and values

  static Http& Get();
  // Whether the address belongs to this computer, for example "http://localhost:8080/". Doesn't use the network.
  static bool IsAddressOfThisComputer(const std::string& address);
  Http();
  ~Http();
  Http(const Http&) = delete;

  // Fetch sends a GET request, and Post sends a form. `timeoutSeconds` is the time limit for the request and all its
  // redirects together. `onResponse` may be empty.
  void Fetch(const std::string& address, float timeoutSeconds, Callback onResponse);
  void Post(const std::string& address, const Form& headersAndFields, float timeoutSeconds, Callback onResponse);
  void Post(const std::string& address, const Form& headersAndFields, const HttpFile& file, float timeoutSeconds,
            Callback onResponse);

  void Update();  // must be called once in each frame

  size_t maxResponseBytes = 12 << 20;
  // The maximum number of bytes that Update reads in one frame, so that no frame takes too long.
  size_t maxBytesPerUpdate = 256 << 10;
  std::function<double()> getSleepSeconds;  // returns the total time in standby since the computer was started

 private:
  struct Request;
  void StartRequest(std::unique_ptr<Request> request);
  void Send(Request& request);
  bool TryFollowRedirect(Request& request);
  void* multi_;
  std::vector<std::unique_ptr<Request>> requests_;
  size_t bytesInThisUpdate_ = 0;  // the number of bytes that the current Update has read
  double previousTotalSleepSeconds_ = 0;
  std::chrono::steady_clock::time_point newConnectionsUntil_;  // until this time, each request opens a new connection
};
