#include "engine/files/http.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <strings.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/base/log.h"

using Clock = std::chrono::steady_clock;

struct Http::Request {
  Request(Http& http, const std::string& address, float seconds, Callback answered)
      : http(http),
        address(address),
        until(Clock::now() + std::chrono::microseconds(int64_t(seconds * 1e6))),
        answered(std::move(answered)) {}
  ~Request() {
    curl_easy_cleanup(curl);
    curl_mime_free(parts);
    curl_slist_free_all(headers);
  }
  Request(const Request&) = delete;

  static size_t Take(char* bytes, size_t, size_t count, void* context) {
    Request& request = *static_cast<Request*>(context);
    request.isPaused = request.http.taken_ >= request.http.mostAnUpdate;
    if (request.isPaused) return CURL_WRITEFUNC_PAUSE;  // the same bytes come again
    request.http.taken_ += count;
    request.isTooLong = request.answer.text.size() + count > request.longest;
    if (request.isTooLong) return 0;  // ends the transfer
    constexpr size_t isLong = 64 << 10;
    std::string& text = request.answer.text;
    if (text.size() > isLong) text.reserve(request.longest);  // so that it is never copied to grow
    text.append(bytes, count);
    return count;
  }

  static size_t TakeHeader(char* bytes, size_t, size_t count, void* context) {
    const std::string_view line(bytes, count);
    bool& hasHead = static_cast<Request*>(context)->hasHead;
    hasHead = line == "\r\n" || line == "\n" || (hasHead && !line.starts_with("HTTP/"));
    return count;
  }

  bool AddHeader(const std::string& name, const std::string& value) {
    if (!name.ends_with(':')) return false;
    headers = curl_slist_append(headers, (name + " " + value).c_str());
    return true;
  }

  Http& http;
  CURL* curl = curl_easy_init();
  curl_mime* parts = nullptr;
  curl_slist* headers = nullptr;
  std::string address;
  Clock::time_point until;
  Callback answered;
  HttpResponse answer;
  size_t longest = 0;
  int hops = 0;
  bool hasHead = false;  // the empty line that ends the headers has come; the library doesn't mind if it never does
  bool isTooLong = false, isPaused = false, isOver = false;
};

bool Http::IsThisComputer(const std::string& address) {
  CURLU* parsed = curl_url();
  char* host = nullptr;
  bool is = false;
  if (!curl_url_set(parsed, CURLUPART_URL, address.c_str(), CURLU_GUESS_SCHEME) &&
      !curl_url_get(parsed, CURLUPART_HOST, &host, 0)) {
    in_addr number;
    const std::string_view name = host;
    is = name == "localhost" || name == "[::1]" ||
         (inet_pton(AF_INET, host, &number) == 1 && ntohl(number.s_addr) >> 24 == 127);
  }
  curl_free(host);
  curl_url_cleanup(parsed);
  return is;
}

Http& Http::Get() {
  static Http http;
  return http;
}

Http::Http() {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  multi_ = curl_multi_init();
  slept = [] {
    timespec all{}, awake{};
    clock_gettime(CLOCK_BOOTTIME, &all);
    clock_gettime(CLOCK_MONOTONIC, &awake);
    return double(all.tv_sec - awake.tv_sec);
  };
  slept_ = slept();
}

Http::~Http() {
  for (const auto& request : requests_) curl_multi_remove_handle(multi_, request->curl);
  requests_.clear();
  curl_multi_cleanup(multi_);
  curl_global_cleanup();
}

void Http::Fetch(const std::string& address, float seconds, Callback answered) {
  Start(std::make_unique<Request>(*this, address, seconds, std::move(answered)));
}

void Http::Post(const std::string& address, const Form& form, float seconds, Callback answered) {
  auto request = std::make_unique<Request>(*this, address, seconds, std::move(answered));
  std::string text;
  for (const auto& [name, value] : form) {
    if (request->AddHeader(name, value)) continue;
    for (const auto& [mark, part] : {std::pair(text.empty() ? "" : "&", &name), std::pair("=", &value)}) {
      char* escaped = curl_easy_escape(request->curl, part->data(), int(part->size()));
      text += mark;
      if (escaped) text += escaped;
      curl_free(escaped);
    }
  }
  curl_easy_setopt(request->curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(text.size()));
  curl_easy_setopt(request->curl, CURLOPT_COPYPOSTFIELDS, text.data());
  Start(std::move(request));
}

void Http::Post(const std::string& address, const Form& form, const HttpFile& file, float seconds, Callback answered) {
  auto request = std::make_unique<Request>(*this, address, seconds, std::move(answered));
  request->parts = curl_mime_init(request->curl);
  for (const auto& [name, value] : form) {
    if (request->AddHeader(name, value)) continue;
    curl_mimepart* part = curl_mime_addpart(request->parts);
    curl_mime_name(part, name.c_str());
    curl_mime_data(part, value.data(), value.size());
  }
  curl_mimepart* part = curl_mime_addpart(request->parts);
  curl_mime_name(part, file.field.c_str());
  curl_mime_filename(part, file.name.c_str());
  curl_mime_type(part, "application/octet-stream");
  curl_mime_data(part, file.bytes.data(), file.bytes.size());
  curl_easy_setopt(request->curl, CURLOPT_MIMEPOST, request->parts);
  Start(std::move(request));
}

void Http::Start(std::unique_ptr<Request> request) {
  request->longest = maxResponseBytes;
  CURL* curl = request->curl;
  curl_easy_setopt(curl, CURLOPT_PRIVATE, request.get());
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, request->headers);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Request::Take);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, request.get());
  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, &Request::TakeHeader);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, request.get());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  // Else a request that ran out of time would hold up the frame until a silent name server gives up as well.
  curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);
  Send(*request);
  requests_.push_back(std::move(request));
}

void Http::Send(Request& request) {
  constexpr std::chrono::seconds longestIdle{15};
  constexpr double nap = 2;  // seconds
  if (const double now = slept(); now > slept_ + nap) slept_ = now, newUntil_ = Clock::now() + longestIdle;
  CURL* curl = request.curl;
  curl_easy_setopt(curl, CURLOPT_MAXAGE_CONN, long(longestIdle.count()));
  curl_easy_setopt(curl, CURLOPT_FRESH_CONNECT, long(Clock::now() < newUntil_));
  const bool isLoopback = IsThisComputer(request.address);
  const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(request.until - Clock::now()).count();
  curl_easy_setopt(curl, CURLOPT_URL, request.address.c_str());
  curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, std::max(1L, long(left)));
  curl_easy_setopt(curl, CURLOPT_PROXY, isLoopback ? "" : nullptr);  // null: as the system says
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, isLoopback ? 0L : 1L);
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYHOST, isLoopback ? 0L : 2L);
  curl_multi_add_handle(multi_, curl);
}

// Goes on to the address that an answer names. Done here rather than by the library, since each address has its own
// rules about certificates and proxies.
bool Http::Follow(Request& request) {
  constexpr int mostHops = 5;
  char *next = nullptr, *scheme = nullptr;
  curl_easy_getinfo(request.curl, CURLINFO_REDIRECT_URL, &next);
  curl_easy_getinfo(request.curl, CURLINFO_SCHEME, &scheme);
  if (!next || ++request.hops > mostHops) return false;
  if (scheme && strcasecmp(scheme, "https") == 0) curl_easy_setopt(request.curl, CURLOPT_PROTOCOLS_STR, "https");
  if (request.answer.status < 307) curl_easy_setopt(request.curl, CURLOPT_HTTPGET, 1L);  // the form has been taken
  request.address = next;
  request.answer = {};
  Send(request);
  return true;
}

void Http::Update() {
  if (requests_.empty()) return;
  int count = 0;
  taken_ = 0;
  for (const auto& request : requests_)
    if (std::exchange(request->isPaused, false)) curl_easy_pause(request->curl, CURLPAUSE_CONT);
  curl_multi_perform(multi_, &count);
  while (const CURLMsg* news = curl_multi_info_read(multi_, &count)) {
    const CURLcode result = news->data.result;
    CURL* curl = news->easy_handle;  // the news go with the next call
    Request* request = nullptr;
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_PRIVATE, &request);
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    curl_multi_remove_handle(multi_, curl);
    HttpResponse& answer = request->answer;
    answer.status = int(status);
    if (result == CURLE_OK && status / 100 == 3 && Follow(*request)) continue;
    if (request->isTooLong)
      answer.error = "the answer is too long";
    else if (result != CURLE_OK)
      answer.error = curl_easy_strerror(result);
    else if (!request->hasHead)
      answer.error = "the answer is cut off";
    else if (status >= 300)
      answer.error = fmt::format("HTTP status {}", status);
    if (!answer.IsGood()) answer.text.clear();
    request->isOver = true;
  }
  // Callbacks may start new requests, so the list is tidied first.
  std::vector<std::unique_ptr<Request>> finished;
  for (auto& request : requests_)
    if (request->isOver) finished.push_back(std::move(request));
  std::erase(requests_, nullptr);
  for (const auto& request : finished)
    if (request->answered) request->answered(std::move(request->answer));
}
