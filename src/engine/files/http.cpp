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
  Request(Http& http, const std::string& address, float timeout, Callback onResponse)
      : http(http),
        address(address),
        deadline(Clock::now() + std::chrono::microseconds(int64_t(timeout * 1e6))),
        onResponse(std::move(onResponse)) {}
  ~Request() {
    curl_easy_cleanup(curl);
    curl_mime_free(formParts);
    curl_slist_free_all(headers);
  }
  Request(const Request&) = delete;

  static size_t OnBody(char* bytes, size_t, size_t count, void* context) {
    Request& request = *static_cast<Request*>(context);
    request.isPaused = request.http.readBytes_ >= request.http.maxBytesPerUpdate;
    if (request.isPaused) return CURL_WRITEFUNC_PAUSE;  // the library will pass the same bytes again
    request.http.readBytes_ += count;
    request.isTooLong = request.response.text.size() + count > request.maxTextBytes;
    if (request.isTooLong) return 0;  // this ends the transfer
    constexpr size_t maxSmallText = 64 << 10;
    std::string& text = request.response.text;
    if (text.size() > maxSmallText) text.reserve(request.maxTextBytes);  // so that a long text is copied only once
    text.append(bytes, count);
    return count;
  }

  static size_t OnHeader(char* bytes, size_t, size_t count, void* context) {
    const std::string_view line(bytes, count);
    bool& hasHeaders = static_cast<Request*>(context)->hasHeaders;
    hasHeaders = line == "\r\n" || line == "\n" || (hasHeaders && !line.starts_with("HTTP/"));
    return count;
  }

  bool AddHeader(const std::string& name, const std::string& value) {
    if (!name.ends_with(':')) return false;
    headers = curl_slist_append(headers, (name + " " + value).c_str());
    return true;
  }

  Http& http;
  CURL* curl = curl_easy_init();
  curl_mime* formParts = nullptr;
  curl_slist* headers = nullptr;
  std::string address;
  Clock::time_point deadline;
  Callback onResponse;
  HttpResponse response;
  size_t maxTextBytes = 0;
  int redirects = 0;
  // Whether the empty line after the headers has arrived; the library reports no error without it.
  bool hasHeaders = false;
  bool isTooLong = false, isPaused = false, hasEnded = false;
};

bool Http::IsThisComputer(const std::string& address) {
  CURLU* parsed = curl_url();
  char* host = nullptr;
  bool isLocal = false;
  if (!curl_url_set(parsed, CURLUPART_URL, address.c_str(), CURLU_GUESS_SCHEME) &&
      !curl_url_get(parsed, CURLUPART_HOST, &host, 0)) {
    in_addr number;
    const std::string_view name = host;
    isLocal = name == "localhost" || name == "[::1]" ||
              (inet_pton(AF_INET, host, &number) == 1 && ntohl(number.s_addr) >> 24 == 127);
  }
  curl_free(host);
  curl_url_cleanup(parsed);
  return isLocal;
}

Http& Http::Get() {
  static Http http;
  return http;
}

Http::Http() {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  multi_ = curl_multi_init();
  getSleepSeconds = [] {
    timespec all{}, awake{};
    clock_gettime(CLOCK_BOOTTIME, &all);
    clock_gettime(CLOCK_MONOTONIC, &awake);
    return double(all.tv_sec - awake.tv_sec);
  };
  lastSleepSeconds_ = getSleepSeconds();
}

Http::~Http() {
  for (const auto& request : requests_) curl_multi_remove_handle(multi_, request->curl);
  requests_.clear();
  curl_multi_cleanup(multi_);
  curl_global_cleanup();
}

void Http::Fetch(const std::string& address, float timeout, Callback onResponse) {
  Start(std::make_unique<Request>(*this, address, timeout, std::move(onResponse)));
}

void Http::Post(const std::string& address, const Form& form, float timeout, Callback onResponse) {
  auto request = std::make_unique<Request>(*this, address, timeout, std::move(onResponse));
  std::string text;
  for (const auto& [name, value] : form) {
    if (request->AddHeader(name, value)) continue;
    for (const auto& [separator, part] : {std::pair(text.empty() ? "" : "&", &name), std::pair("=", &value)}) {
      char* escaped = curl_easy_escape(request->curl, part->data(), int(part->size()));
      text += separator;
      if (escaped) text += escaped;
      curl_free(escaped);
    }
  }
  curl_easy_setopt(request->curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(text.size()));
  curl_easy_setopt(request->curl, CURLOPT_COPYPOSTFIELDS, text.data());
  Start(std::move(request));
}

void Http::Post(const std::string& address, const Form& form, const HttpFile& file, float timeout,
                Callback onResponse) {
  auto request = std::make_unique<Request>(*this, address, timeout, std::move(onResponse));
  request->formParts = curl_mime_init(request->curl);
  for (const auto& [name, value] : form) {
    if (request->AddHeader(name, value)) continue;
    curl_mimepart* part = curl_mime_addpart(request->formParts);
    curl_mime_name(part, name.c_str());
    curl_mime_data(part, value.data(), value.size());
  }
  curl_mimepart* part = curl_mime_addpart(request->formParts);
  curl_mime_name(part, file.field.c_str());
  curl_mime_filename(part, file.name.c_str());
  curl_mime_type(part, "application/octet-stream");
  curl_mime_data(part, file.bytes.data(), file.bytes.size());
  curl_easy_setopt(request->curl, CURLOPT_MIMEPOST, request->formParts);
  Start(std::move(request));
}

void Http::Start(std::unique_ptr<Request> request) {
  request->maxTextBytes = maxResponseBytes;
  CURL* curl = request->curl;
  curl_easy_setopt(curl, CURLOPT_PRIVATE, request.get());
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, request->headers);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Request::OnBody);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, request.get());
  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, &Request::OnHeader);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, request.get());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  // Without this option, a request whose time is over would block the frame until the name server's timeout.
  curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);
  Send(*request);
  requests_.push_back(std::move(request));
}

void Http::Send(Request& request) {
  constexpr std::chrono::seconds maxIdleTime{15};
  constexpr double minSleep = 2;  // seconds
  if (const double now = getSleepSeconds(); now > lastSleepSeconds_ + minSleep)
    lastSleepSeconds_ = now, newConnectionsUntil_ = Clock::now() + maxIdleTime;
  CURL* curl = request.curl;
  curl_easy_setopt(curl, CURLOPT_MAXAGE_CONN, long(maxIdleTime.count()));
  curl_easy_setopt(curl, CURLOPT_FRESH_CONNECT, long(Clock::now() < newConnectionsUntil_));
  const bool isLoopback = IsThisComputer(request.address);
  const auto remaining = std::chrono::duration_cast<std::chrono::milliseconds>(request.deadline - Clock::now()).count();
  curl_easy_setopt(curl, CURLOPT_URL, request.address.c_str());
  curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, std::max(1L, long(remaining)));
  curl_easy_setopt(curl, CURLOPT_PROXY, isLoopback ? "" : nullptr);  // null: uses the proxy of the system's settings
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, isLoopback ? 0L : 1L);
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYHOST, isLoopback ? 0L : 2L);
  curl_multi_add_handle(multi_, curl);
}

// Sends the request again to the address to which the server redirects it. Returns false if there is none or if there
// were too many redirects. The library could do this, too, but the rules for certificates and proxies depend on each
// address.
bool Http::FollowRedirect(Request& request) {
  constexpr int maxRedirects = 5;
  char *next = nullptr, *scheme = nullptr;
  curl_easy_getinfo(request.curl, CURLINFO_REDIRECT_URL, &next);
  curl_easy_getinfo(request.curl, CURLINFO_SCHEME, &scheme);
  if (!next || ++request.redirects > maxRedirects) return false;
  if (scheme && strcasecmp(scheme, "https") == 0) curl_easy_setopt(request.curl, CURLOPT_PROTOCOLS_STR, "https");
  // The first server has received the form, so the next request only asks for a page.
  if (request.response.status < 307) curl_easy_setopt(request.curl, CURLOPT_HTTPGET, 1L);
  request.address = next;
  request.response = {};
  Send(request);
  return true;
}

void Http::Update() {
  if (requests_.empty()) return;
  int count = 0;
  readBytes_ = 0;
  for (const auto& request : requests_)
    if (std::exchange(request->isPaused, false)) curl_easy_pause(request->curl, CURLPAUSE_CONT);
  curl_multi_perform(multi_, &count);
  while (const CURLMsg* message = curl_multi_info_read(multi_, &count)) {
    const CURLcode result = message->data.result;
    CURL* curl = message->easy_handle;  // read now, because removing the handle deletes the message
    Request* request = nullptr;
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_PRIVATE, &request);
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    curl_multi_remove_handle(multi_, curl);
    HttpResponse& response = request->response;
    response.status = int(status);
    if (result == CURLE_OK && status / 100 == 3 && FollowRedirect(*request)) continue;
    if (request->isTooLong)
      response.error = "the response is too long";
    else if (result != CURLE_OK)
      response.error = curl_easy_strerror(result);
    else if (!request->hasHeaders)
      response.error = "the response is incomplete";
    else if (status >= 300)
      response.error = fmt::format("HTTP status {}", status);
    if (!response.IsGood()) response.text.clear();
    request->hasEnded = true;
  }
  // Removes the finished requests first, because the callbacks may start new ones.
  std::vector<std::unique_ptr<Request>> finished;
  for (auto& request : requests_)
    if (request->hasEnded) finished.push_back(std::move(request));
  std::erase(requests_, nullptr);
  for (const auto& request : finished)
    if (request->onResponse) request->onResponse(std::move(request->response));
}
