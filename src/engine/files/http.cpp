/*
 * Runs HTTP requests through one libcurl multi handle, on the thread that calls Update. Fetch and
 * Post build a Request, StartRequest sets the options that stay the same, and Send sets those that
 * depend on the address and the remaining time. Update moves the data, then either sends an ended
 * request again to follow a redirect or records its result, and runs the callbacks last.
 * `requests_` owns a running Request. The requests share the byte limit of the current Update and
 * the period in which new connections are forced.
 */
#include "engine/files/http.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <strings.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/base/log.h"

using Clock = std::chrono::steady_clock;

// The state of one request, including its redirects. libcurl holds raw pointers to this object, so
// it must stay at the same address until its handle has left `multi_`.
struct Http::Request {
  // The deadline is fixed here once, so redirects don't extend it.
  Request(Http& http, const std::string& address, float timeoutSeconds, Callback onResponse)
      : http(http),
        address(address),
        deadline(Clock::now() + std::chrono::microseconds(int64_t(timeoutSeconds * 1e6))),
        onResponse(std::move(onResponse)) {}
  // The handle must already be removed from `multi_`. The form parts and the headers are freed
  // here because libcurl uses them during the transfer without owning them.
  ~Request() {
    curl_easy_cleanup(curl);
    curl_mime_free(formParts);
    curl_slist_free_all(headers);
  }
  Request(const Request&) = delete;

  // libcurl calls this for each piece of the body, with `count` as its size in bytes. A return
  // value other than `count` ends the transfer, except for the pause code.
  static size_t OnBody(char* bytes, size_t, size_t count, void* context) {
    Request& request = *static_cast<Request*>(context);
    // The limit is checked before the piece is added, so an Update can exceed it by one piece.
    // With a limit of 262144 and 262000 bytes read, a piece of 16384 bytes is still accepted, and
    // the next one pauses its request.
    request.isPaused = request.http.bytesInThisUpdate_ >= request.http.maxBytesPerUpdate;
    if (request.isPaused) return CURL_WRITEFUNC_PAUSE;  // the library calls OnBody with the same bytes again later
    request.http.bytesInThisUpdate_ += count;
    std::string& text = request.response.text;
    // The flag lets Update tell this case from other write errors. A text of exactly
    // `maxResponseBytes` is still accepted.
    request.isTooLong = text.size() + count > request.maxResponseBytes;
    if (request.isTooLong) return 0;  // ends the request with an error
    // Reserves all memory for a long response at once, so that the text isn't copied each time it grows.
    constexpr size_t maxShortTextBytes = 64 << 10;
    if (text.size() > maxShortTextBytes) text.reserve(request.maxResponseBytes);
    text.append(bytes, count);
    return count;
  }

  static size_t OnHeader(char* bytes, size_t, size_t count, void* context) {
    const std::string_view line(bytes, count);
    const bool isFirstLine = line.starts_with("HTTP/"), isEmptyLine = line == "\r\n" || line == "\n";
    bool& hasAllHeaders = static_cast<Request*>(context)->hasAllHeaders;
    // A status line resets the flag, an empty line sets it, and other lines keep it. After
    // "HTTP/1.1 100 Continue" and an empty line it is true, but the following "HTTP/1.1 200 OK"
    // makes it false until the next empty line. Header lines that come after the body don't reset
    // it.
    hasAllHeaders = isEmptyLine || (hasAllHeaders && !isFirstLine);
    return count;
  }

  // A form field whose name ends with ":" is sent as a header. Returns false for all other fields.
  bool AddHeaderIfNameEndsWithColon(const std::string& name, const std::string& value) {
    if (!name.ends_with(':')) return false;
    // The name keeps its colon: "Accept:" and "text/plain" become "Accept: text/plain". libcurl
    // copies the string, so a temporary one is enough.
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
  // Copied from Http when the request starts, so a later change of the setting affects only later
  // requests.
  size_t maxResponseBytes = 0;
  int redirectCount = 0;
  // Whether the empty line after the headers has arrived. Without this line, the response is incomplete.
  bool hasAllHeaders = false;
  bool isTooLong = false, isPaused = false, hasEnded = false;
};

bool Http::IsAddressOfThisComputer(const std::string& address) {
  CURLU* parsedAddress = curl_url();
  char* host = nullptr;
  bool isThisComputer = false;
  if (!curl_url_set(parsedAddress, CURLUPART_URL, address.c_str(), CURLU_GUESS_SCHEME) &&
      !curl_url_get(parsedAddress, CURLUPART_HOST, &host, 0)) {
    in_addr ipAddress;
    const std::string_view name = host;
    const bool isLoopbackAddress = inet_pton(AF_INET, host, &ipAddress) == 1 && ntohl(ipAddress.s_addr) >> 24 == 127;
    isThisComputer = name == "localhost" || name == "[::1]" || isLoopbackAddress;
  }
  curl_free(host);
  curl_url_cleanup(parsedAddress);
  return isThisComputer;
}

Http& Http::Get() {
  static Http http;
  return http;
}

Http::Http() {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  multi_ = curl_multi_init();
  // On Linux, CLOCK_BOOTTIME includes standby and CLOCK_MONOTONIC doesn't. Only whole seconds are
  // subtracted, so the result can vary by one without any sleep: 100.1 and 99.9 give 1. The
  // threshold in Send is higher than that.
  getSleepSeconds = [] {
    timespec sinceBoot{}, awakeSinceBoot{};
    clock_gettime(CLOCK_BOOTTIME, &sinceBoot);
    clock_gettime(CLOCK_MONOTONIC, &awakeSinceBoot);
    return double(sinceBoot.tv_sec - awakeSinceBoot.tv_sec);
  };
  previousTotalSleepSeconds_ = getSleepSeconds();
}

Http::~Http() {
  for (const auto& request : requests_) curl_multi_remove_handle(multi_, request->curl);
  // The requests must be destroyed here. As a member, `requests_` would otherwise be destroyed
  // after curl_global_cleanup.
  requests_.clear();
  curl_multi_cleanup(multi_);
  curl_global_cleanup();
}

void Http::Fetch(const std::string& address, float timeoutSeconds, Callback onResponse) {
  StartRequest(std::make_unique<Request>(*this, address, timeoutSeconds, std::move(onResponse)));
}

// Sends the fields as one URL-encoded text: the field "a b" with the value "1&2" becomes
// "a%20b=1%262".
void Http::Post(const std::string& address, const Form& headersAndFields, float timeoutSeconds, Callback onResponse) {
  auto request = std::make_unique<Request>(*this, address, timeoutSeconds, std::move(onResponse));
  std::string body;
  const auto appendEscaped = [&](const std::string& text) {
    char* escaped = curl_easy_escape(request->curl, text.data(), int(text.size()));
    if (escaped) body += escaped;
    curl_free(escaped);
  };
  for (const auto& [name, value] : headersAndFields) {
    if (request->AddHeaderIfNameEndsWithColon(name, value)) continue;
    if (!body.empty()) body += '&';
    appendEscaped(name);
    body += '=';
    appendEscaped(value);
  }
  // The size must be set first, because CURLOPT_COPYPOSTFIELDS uses it to know how much to copy.
  // The copy is needed because `body` is gone when Update sends the request.
  curl_easy_setopt(request->curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
  curl_easy_setopt(request->curl, CURLOPT_COPYPOSTFIELDS, body.data());
  StartRequest(std::move(request));
}

void Http::Post(const std::string& address, const Form& headersAndFields, const HttpFile& file, float timeoutSeconds,
                Callback onResponse) {
  auto request = std::make_unique<Request>(*this, address, timeoutSeconds, std::move(onResponse));
  request->formParts = curl_mime_init(request->curl);
  for (const auto& [name, value] : headersAndFields) {
    if (request->AddHeaderIfNameEndsWithColon(name, value)) continue;
    curl_mimepart* fieldPart = curl_mime_addpart(request->formParts);
    curl_mime_name(fieldPart, name.c_str());
    curl_mime_data(fieldPart, value.data(), value.size());
  }
  curl_mimepart* filePart = curl_mime_addpart(request->formParts);
  curl_mime_name(filePart, file.field.c_str());
  curl_mime_filename(filePart, file.name.c_str());
  curl_mime_type(filePart, "application/octet-stream");
  // libcurl copies the bytes, so the caller's file needn't outlive this call.
  curl_mime_data(filePart, file.bytes.data(), file.bytes.size());
  curl_easy_setopt(request->curl, CURLOPT_MIMEPOST, request->formParts);
  StartRequest(std::move(request));
}

void Http::StartRequest(std::unique_ptr<Request> request) {
  request->maxResponseBytes = maxResponseBytes;
  CURL* curl = request->curl;
  // Update uses this pointer to find the Request of a finished handle. It stays valid when the
  // unique_ptr moves into `requests_`.
  curl_easy_setopt(curl, CURLOPT_PRIVATE, request.get());
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, request->headers);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Request::OnBody);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, request.get());
  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, &Request::OnHeader);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, request.get());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  // Without this option, the game could freeze while it waits for a DNS server.
  curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);
  Send(*request);
  requests_.push_back(std::move(request));
}

// Used for the first address and again for each redirect. The handle must not be in `multi_` at
// that time. Options that depend on the address are set in both directions, because a redirect can
// lead from this computer to another server.
void Http::Send(Request& request) {
  constexpr std::chrono::seconds maxIdleTime{15};
  constexpr double minSleepSeconds = 2;
  const double totalSleepSeconds = getSleepSeconds();
  // If the previous total was 100 seconds, 101 changes nothing, but 160 forces new connections for
  // 15 seconds. After this period, connections from before the sleep have been idle for too long,
  // and CURLOPT_MAXAGE_CONN excludes them.
  const bool hasComputerSlept = totalSleepSeconds > previousTotalSleepSeconds_ + minSleepSeconds;
  if (hasComputerSlept) {
    previousTotalSleepSeconds_ = totalSleepSeconds;
    newConnectionsUntil_ = Clock::now() + maxIdleTime;
  }
  const bool mustOpenNewConnection = Clock::now() < newConnectionsUntil_;
  CURL* curl = request.curl;
  curl_easy_setopt(curl, CURLOPT_MAXAGE_CONN, long(maxIdleTime.count()));
  curl_easy_setopt(curl, CURLOPT_FRESH_CONNECT, long(mustOpenNewConnection));
  const bool isThisComputer = IsAddressOfThisComputer(request.address);
  const auto remainingTime = std::chrono::duration_cast<std::chrono::milliseconds>(request.deadline - Clock::now());
  curl_easy_setopt(curl, CURLOPT_URL, request.address.c_str());
  // At least 1, because libcurl takes 0 as "no time limit". If a redirect arrives after 4 of 15
  // seconds, about 11000 milliseconds remain.
  curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, std::max(1L, long(remainingTime.count())));
  constexpr const char* noProxy = "";
  constexpr const char* proxyOfSystemSettings = nullptr;
  curl_easy_setopt(curl, CURLOPT_PROXY, isThisComputer ? noProxy : proxyOfSystemSettings);
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, isThisComputer ? 0L : 1L);
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYHOST, isThisComputer ? 0L : 2L);
  curl_multi_add_handle(multi_, curl);
}

// Follows a redirect: sends the request again, but to the new address. Returns false if the server sent no new address,
// or after too many redirects.
bool Http::TryFollowRedirect(Request& request) {
  constexpr int maxRedirects = 5;
  char *nextAddress = nullptr, *scheme = nullptr;
  curl_easy_getinfo(request.curl, CURLINFO_REDIRECT_URL, &nextAddress);
  curl_easy_getinfo(request.curl, CURLINFO_SCHEME, &scheme);
  // The fifth redirect is followed and the sixth isn't. Update then reports its status, such as
  // "HTTP status 302", as the error.
  if (!nextAddress || ++request.redirectCount > maxRedirects) return false;
  const bool isSecure = scheme && strcasecmp(scheme, "https") == 0;
  // The option stays on the handle, so after one https address the rest of the redirects must use
  // https too. A redirect to http then ends with an error.
  if (isSecure) curl_easy_setopt(request.curl, CURLOPT_PROTOCOLS_STR, "https");
  // After the status 307 or 308, the form is sent again. After other redirects, a GET request is sent.
  constexpr int firstStatusThatKeepsMethod = 307;
  const bool mustSendFormAgain = request.response.status >= firstStatusThatKeepsMethod;
  // This also stays on the handle: if a 302 is followed by a 307, the second redirect is sent as
  // GET as well.
  if (!mustSendFormAgain) curl_easy_setopt(request.curl, CURLOPT_HTTPGET, 1L);
  request.address = nextAddress;
  // Drops the body of the redirect, because OnBody appends to this text.
  request.response = {};
  Send(request);
  return true;
}

void Http::Update() {
  if (requests_.empty()) return;
  int ignoredCount = 0;
  bytesInThisUpdate_ = 0;
  // The flag is cleared before the request continues, because curl_easy_pause can call OnBody at
  // once, and OnBody may set it again. For the same reason, the byte count is reset before this
  // loop.
  for (const auto& request : requests_)
    if (std::exchange(request->isPaused, false)) curl_easy_pause(request->curl, CURLPAUSE_CONT);
  curl_multi_perform(multi_, &ignoredCount);
  while (const CURLMsg* message = curl_multi_info_read(multi_, &ignoredCount)) {
    const CURLcode result = message->data.result;
    CURL* curl = message->easy_handle;  // curl_multi_remove_handle deletes `message`
    Request* request = nullptr;
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_PRIVATE, &request);
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    // The handle must leave `multi_` before Send can add it again or the Request can be deleted.
    curl_multi_remove_handle(multi_, curl);
    HttpResponse& response = request->response;
    response.status = int(status);
    if (result == CURLE_OK && status / 100 == 3 && TryFollowRedirect(*request)) continue;
    // The order matters: libcurl reports a response that is too long as a general write error, so
    // the more exact reason is checked first.
    if (request->isTooLong)
      response.error = "the response is too long";
    else if (result != CURLE_OK)
      response.error = curl_easy_strerror(result);
    else if (!request->hasAllHeaders)
      response.error = "the response is incomplete";
    else if (status >= 300)
      response.error = fmt::format("HTTP status {}", status);
    if (!response.IsGood()) response.text.clear();
    request->hasEnded = true;
  }
  // Removes all finished requests from `requests_` first, because a callback may add new requests.
  std::vector<std::unique_ptr<Request>> finished;
  for (auto& request : requests_)
    if (request->hasEnded) finished.push_back(std::move(request));
  std::erase(requests_, nullptr);
  for (const auto& request : finished)
    if (request->onResponse) request->onResponse(std::move(request->response));
}
