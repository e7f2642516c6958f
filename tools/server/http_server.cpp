#include "tools/server/http_server.h"

#include <arpa/inet.h>
#include <malloc.h>
#include <microhttpd.h>
#include <poll.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <chrono>
#include <map>
#include <memory>
#include <string_view>
#include <utility>

#include "engine/base/log.h"

namespace {
using Clock = std::chrono::steady_clock;

constexpr size_t maxRequestBytes = GameServer::maxSaveBytes + (64 << 10);
constexpr size_t maxTotalBytes = 250'000'000;  // of all unfinished requests and responses
constexpr size_t maxFields = 100;              // because a field needs much more memory than its bytes
constexpr std::chrono::milliseconds tick(50);

// A connection. It ends after one request.
struct Request {
  int socket = -1, remainingTicks = 0;
  bool hasHeaders = false, isMalformed = false;
  size_t bytes = 0;  // of the form, then also of the response
  GameServer::Form form;
  std::string file;
  struct DestroyParser {
    void operator()(MHD_PostProcessor* parser) const { MHD_destroy_post_processor(parser); }
  };
  std::unique_ptr<MHD_PostProcessor, DestroyParser> formParser;  // null if the request contains no form
};

// Receives requests with the library libmicrohttpd. The library calls the functions On... while MHD_run_wait runs, so
// all connections share one thread and need no locks. More threads would hardly help, because GameServer handles only
// one request at a time.
class Daemon {
 public:
  Daemon(GameServer& server, int port, double requestTimeout)
      : server_(server), maxTicks_(int(requestTimeout / std::chrono::duration<double>(tick).count())) {
    // Each connection needs a file descriptor, and by default a program gets only 1024. Two HttpServers together use at
    // most half of them, because the program also needs some for its other files.
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    const auto maxConnections = unsigned(std::min<rlim_t>(files.rlim_max / 4, 10'000));
    const sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    daemon_ = MHD_start_daemon(MHD_USE_EPOLL, 0, nullptr, nullptr, OnRequest, this, MHD_OPTION_SOCK_ADDR, &address,
                               MHD_OPTION_CONNECTION_LIMIT, maxConnections, MHD_OPTION_NOTIFY_CONNECTION, OnConnection,
                               this, MHD_OPTION_END);
  }
  ~Daemon() { MHD_stop_daemon(daemon_); }
  Daemon(const Daemon&) = delete;

  // Returns -1 if the port can't be opened.
  int GetPort() const { return daemon_ ? MHD_get_daemon_info(daemon_, MHD_DAEMON_INFO_BIND_PORT)->port : -1; }

  void Run(const std::stop_token& stop) {
    while (!stop.stop_requested()) HandleEvents();
    // Also accepts the clients that are still waiting, because they may have sent their requests already.
    const int listenSocket = MHD_quiesce_daemon(daemon_);
    sockaddr_in client{};
    socklen_t size = sizeof client;
    for (int socket = 0; (socket = accept(listenSocket, reinterpret_cast<sockaddr*>(&client), &size)) >= 0;)
      MHD_add_connection(daemon_, socket, reinterpret_cast<const sockaddr*>(&client), size);
    close(listenSocket);
    MHD_run(daemon_);  // because newer versions of the library call OnConnection only now
    while (!requests_.empty()) HandleEvents();
  }

 private:
  void HandleEvents() {
    MHD_run_wait(daemon_, int(tick.count()));
    if (Clock::now() < nextTick_) return;
    nextTick_ = Clock::now() + tick;
    // The library has a time limit, too, but only for connections that send nothing, not for single bytes that arrive
    // very slowly. Ticks are counted here instead of seconds, because a blocked database can stop this thread for many
    // seconds. Requests that have arrived meanwhile must still be read.
    for (auto& [connection, request] : requests_)
      if (--request.remainingTicks < 0) shutdown(request.socket, SHUT_RDWR);  // the library then closes the connection
  }

  static void OnConnection(void* self, MHD_Connection* connection, void**, MHD_ConnectionNotificationCode event) {
    Daemon& daemon = *static_cast<Daemon*>(self);
    if (event == MHD_CONNECTION_NOTIFY_STARTED) {
      Request& request = daemon.requests_[connection];
      request.socket = MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CONNECTION_FD)->connect_fd;
      request.remainingTicks = daemon.maxTicks_;
    } else {
      daemon.totalBytes_ -= daemon.requests_.at(connection).bytes;
      daemon.requests_.erase(connection);
    }
  }

  // Called first without data when the headers have arrived, then with each part of the form, and at last again without
  // data. Only then may the server respond, because a client that still sends could miss the response. MHD_NO closes
  // the connection.
  static MHD_Result OnRequest(void* self, MHD_Connection* connection, const char* path, const char* method, const char*,
                              const char* data, size_t* size, void**) {
    Daemon& daemon = *static_cast<Daemon*>(self);
    Request& request = daemon.requests_.at(connection);
    daemon.AddBytes(request, *size);
    if (request.bytes > maxRequestBytes) return MHD_NO;
    if (daemon.totalBytes_ > maxTotalBytes) return daemon.ReportLateResponses(), MHD_NO;
    if (!std::exchange(request.hasHeaders, true)) {
      constexpr size_t bufferSize = 4096;
      request.formParser.reset(MHD_create_post_processor(connection, bufferSize, OnFormData, &request));
      return MHD_YES;
    }
    if (*size == 0) return daemon.Respond(connection, request, path, method);
    if (request.formParser && !request.isMalformed)
      request.isMalformed = MHD_post_process(request.formParser.get(), data, *size) == MHD_NO;
    *size = 0;  // the number of bytes that the library has to pass again
    return MHD_YES;
  }

  // Called with each part of a field. MHD_NO refuses the form.
  static MHD_Result OnFormData(void* context, MHD_ValueKind, const char* name, const char* filename, const char*,
                               const char*, const char* data, uint64_t offset, size_t size) {
    Request& request = *static_cast<Request*>(context);
    if (!name || request.form.size() > maxFields) return MHD_NO;
    std::string& value = filename && *filename ? request.file : request.form[name];
    if (offset == 0) value.clear();  // the last field counts if several have the same name
    value.append(data, size);
    return MHD_YES;
  }

  MHD_Result Respond(MHD_Connection* connection, Request& request, std::string_view path, std::string_view method) {
    const auto getHeader = [connection](const char* name) {
      return MHD_lookup_connection_value(connection, MHD_HEADER_KIND, name);
    };
    const std::string endpoint(path.empty() ? path : path.substr(1));  // without the slash
    const bool isEndpoint = !endpoint.empty() && std::ranges::all_of(endpoint, [](unsigned char character) {
      return std::isalnum(character) || character == '_';
    });
    request.formParser.reset();                                                // This adds the end of the last field.
    if (getHeader("Content-Encoding")) return Send(connection, request, 415);  // the game never compresses requests
    if (method != "POST" || !isEndpoint) return Send(connection, request, 404);
    if (request.isMalformed) return Send(connection, request, 400);
    for (const std::string name : {"Won", "Turn"})
      if (const char* value = getHeader(name.c_str())) request.form[name + ":"] = value;
    const auto responseText = server_.HandleRequest(endpoint, request.form, request.file);
    pollfd closedByClient{request.socket, POLLRDHUP, 0};
    if (poll(&closedByClient, 1, 0) > 0) ReportLateResponses();
    return Send(connection, request, responseText ? 200 : 500, responseText.value_or(""));
  }

  MHD_Result Send(MHD_Connection* connection, Request& request, unsigned status, std::string text = "") {
    AddBytes(request, text.size());
    MHD_Response* response = MHD_create_response_from_buffer(text.size(), text.data(), MHD_RESPMEM_MUST_COPY);
    MHD_add_response_header(response, "Content-Type", "text/plain; charset=utf-8");
    MHD_add_response_header(response, "Connection", "close");
    const MHD_Result result = MHD_queue_response(connection, status, response);
    MHD_destroy_response(response);  // the library keeps it until it is sent
    return result;
  }

  void AddBytes(Request& request, size_t bytes) { request.bytes += bytes, totalBytes_ += bytes; }

  void ReportLateResponses() {
    if (Clock::now() < nextReport_) return;
    nextReport_ = Clock::now() + std::chrono::minutes(1);
    LogWarning(
        "Responses came too late for some players, or not at all. There are too many players for this computer, --sql "
        "has blocked the database, or a player with a slow line has closed his game");
  }

  GameServer& server_;
  const int maxTicks_;
  MHD_Daemon* daemon_ = nullptr;
  std::map<MHD_Connection*, Request> requests_;
  size_t totalBytes_ = 0;
  Clock::time_point nextTick_, nextReport_;
};
}  // namespace

HttpServer::HttpServer(GameServer& server, int port, double requestTimeout) {
  signal(SIGPIPE, SIG_IGN);  // The reader of the program's output may end before the servers do.
  // Keeps up to 16 MB of free memory in the program. By default, the program returns the memory of nearly every request
  // to the system at once, which takes as long as the request itself.
  mallopt(M_TRIM_THRESHOLD, 16 << 20);
  auto daemon = std::make_unique<Daemon>(server, port, requestTimeout);
  error_ = errno;  // set by MHD_start_daemon if the port can't be opened
  port_ = daemon->GetPort();
  if (IsOpen()) thread_ = std::jthread([daemon = std::move(daemon)](std::stop_token stop) { daemon->Run(stop); });
}
