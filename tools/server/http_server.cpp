#include "tools/server/http_server.h"

#include <poll.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <utility>

#include "engine/base/log.h"

namespace {
using Clock = std::chrono::steady_clock;

constexpr size_t maxHeaderBytes = 64 << 10, maxRequestBytes = GameServer::maxSaveBytes + maxHeaderBytes;

// The connection of one request. It ends when the time is over, or when the client has sent too much.
class Connection : public httplib::Stream {
 public:
  Connection(socket_t socket, Clock::duration timeout) : socket_(socket), timeoutAt_(Clock::now() + timeout) {}

  bool is_readable() const override { return position_ < bufferSize_ || Wait(POLLIN); }
  bool is_writable() const override { return Wait(POLLOUT); }
  ssize_t read(char* bytes, size_t size) override {
    if (position_ == bufferSize_) {
      const ssize_t received = remainingBytes_ > 0 && Wait(POLLIN)
                                   ? recv(socket_, buffer_, std::min(remainingBytes_, sizeof buffer_), 0)
                                   : -1;
      if (received <= 0) return received;
      position_ = 0, bufferSize_ = size_t(received), remainingBytes_ -= bufferSize_;
    }
    const size_t count = std::min(size, bufferSize_ - position_);
    std::copy_n(buffer_ + position_, count, bytes);
    position_ += count;
    return ssize_t(count);
  }
  ssize_t write(const char* bytes, size_t size) override {
    if (!std::exchange(hasResponded_, true)) isResponseTooLate_ = IsClosedByClient();
    return Wait(POLLOUT) ? send(socket_, bytes, size, MSG_NOSIGNAL) : -1;
  }
  void get_remote_ip_and_port(std::string&, int&) const override {}  // all clients are on this computer
  void get_local_ip_and_port(std::string&, int&) const override {}
  socket_t socket() const override { return socket_; }
  bool IsResponseTooLate() const { return isResponseTooLate_; }

 private:
  bool IsClosedByClient() const {
    pollfd request{socket_, POLLRDHUP, 0};
    return poll(&request, 1, 0) > 0;
  }
  bool Wait(short event) const {
    const auto milliseconds = std::chrono::ceil<std::chrono::milliseconds>(timeoutAt_ - Clock::now()).count();
    pollfd request{socket_, event, 0};
    return milliseconds > 0 && poll(&request, 1, int(milliseconds)) > 0;
  }
  socket_t socket_;
  Clock::time_point timeoutAt_;
  char buffer_[4096];
  size_t position_ = 0, bufferSize_ = 0, remainingBytes_ = maxHeaderBytes + maxRequestBytes;
  bool hasResponded_ = false, isResponseTooLate_ = false;
};

// The library closes a connection that sends nothing for some seconds, but not one that sends single bytes very slowly.
// This class limits the time of the whole request.
class Server : public httplib::Server {
 public:
  explicit Server(double requestTimeout) : requestTimeout_(int64_t(requestTimeout * 1e3)) {}

 private:
  bool process_and_close_socket(socket_t socket) override {
    Connection connection(socket, requestTimeout_);
    bool isClosed = false;
    const bool isGood = ProcessRequest(connection, isClosed);
    shutdown(socket, SHUT_RDWR);
    close(socket);
    if (connection.IsResponseTooLate()) ReportLateResponses();
    return isGood;
  }
  void ReportLateResponses() {
    const auto now = Clock::now();
    const std::lock_guard lock(mutex_);
    if (now < nextReport_) return;
    LogWarning(
        "Responses came too late for some players. There are too many players for this computer, or --sql has blocked "
        "the database");
    nextReport_ = now + std::chrono::minutes(1);
  }
  template <class AnyConnection>  // a template, because only a template can test which version of the library is used
  bool ProcessRequest(AnyConnection& connection, bool& isClosed) {
    if constexpr (requires { this->process_request(connection, true, isClosed, nullptr); })
      return this->process_request(connection, true, isClosed, nullptr);
    else  // newer versions also expect the addresses of client and server
      return this->process_request(connection, "", 0, "", 0, true, isClosed, nullptr);
  }
  std::chrono::milliseconds requestTimeout_;
  std::mutex mutex_;
  Clock::time_point nextReport_;
};
}  // namespace

HttpServer::HttpServer(GameServer& server, int port, double requestTimeout)
    : http_(std::make_unique<Server>(requestTimeout)) {
  constexpr size_t maxParallelRequests = 64;
  http_->new_task_queue = [] { return new httplib::ThreadPool(maxParallelRequests); };
  http_->set_payload_max_length(maxRequestBytes);
  // Refuses compressed requests, because the library could decompress a small one into gigabytes. The game never sends
  // them.
  http_->set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
    if (!request.has_header("Content-Encoding")) return httplib::Server::HandlerResponse::Unhandled;
    response.status = 415;
    return httplib::Server::HandlerResponse::Handled;
  });
  // With its default options, the library lets two programs share a port.
  http_->set_socket_options([this](socket_t socket) {
    const int yes = 1;
    setsockopt(listenSocket_ = socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  });
  http_->Post("/(\\w+)", [&server](const httplib::Request& request, httplib::Response& response) {
    GameServer::Form form(request.params.begin(), request.params.end());
    for (const char* header : {"Won", "Turn"}) form[std::string(header) + ":"] = request.get_header_value(header);
    std::string file;
    for (const auto& [name, part] : request.files) (part.filename.empty() ? form[name] : file) = part.content;
    const auto responseText = server.HandleRequest(request.matches[1], form, file);
    response.status = responseText ? 200 : 500;
    response.set_content(responseText.value_or(""), "text/plain; charset=utf-8");
  });
  const char* host = "127.0.0.1";
  port_ = port == 0 ? http_->bind_to_any_port(host) : http_->bind_to_port(host, port) ? port : -1;
  if (!IsOpen()) return;
  listen(listenSocket_, SOMAXCONN);
  thread_ = std::thread([this] { http_->listen_after_bind(); });
  while (!http_->is_running()) std::this_thread::yield();
}

HttpServer::~HttpServer() {
  if (!IsOpen()) return;
  http_->stop();
  thread_.join();
}
