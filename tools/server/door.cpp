#include "tools/server/door.h"

#include <poll.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <utility>

#include "engine/base/log.h"

namespace {
using Clock = std::chrono::steady_clock;

constexpr size_t longestHead = 64 << 10, longestQuestion = GameServer::longestSave + longestHead;  // bytes

// What one caller says and hears, until his time is up or he has said more than anybody needs.
class Line : public httplib::Stream {
 public:
  Line(socket_t socket, Clock::duration patience) : socket_(socket), until_(Clock::now() + patience) {}

  bool is_readable() const override { return next_ < end_ || Wait(POLLIN); }
  bool is_writable() const override { return Wait(POLLOUT); }
  ssize_t read(char* bytes, size_t size) override {
    if (next_ == end_) {
      const ssize_t heard = left_ > 0 && Wait(POLLIN) ? recv(socket_, buffer_, std::min(left_, sizeof buffer_), 0) : -1;
      if (heard <= 0) return heard;
      next_ = 0, end_ = size_t(heard), left_ -= end_;
    }
    const size_t count = std::min(size, end_ - next_);
    std::copy_n(buffer_ + next_, count, bytes);
    next_ += count;
    return ssize_t(count);
  }
  ssize_t write(const char* bytes, size_t size) override {
    if (!std::exchange(isAnswered_, true)) hasWaitedInVain_ = HasHungUp();
    return Wait(POLLOUT) ? send(socket_, bytes, size, MSG_NOSIGNAL) : -1;
  }
  void get_remote_ip_and_port(std::string&, int&) const override {}  // everybody is on this computer
  void get_local_ip_and_port(std::string&, int&) const override {}
  socket_t socket() const override { return socket_; }
  bool HasWaitedInVain() const { return hasWaitedInVain_; }

 private:
  bool HasHungUp() const {
    pollfd asked{socket_, POLLRDHUP, 0};
    return poll(&asked, 1, 0) > 0;
  }
  bool Wait(short event) const {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(until_ - Clock::now()).count();
    pollfd asked{socket_, event, 0};
    return left > 0 && poll(&asked, 1, int(left)) > 0;
  }
  socket_t socket_;
  Clock::time_point until_;
  char buffer_[4096];
  size_t next_ = 0, end_ = 0, left_ = longestHead + longestQuestion;
  bool isAnswered_ = false, hasWaitedInVain_ = false;
};

// The library gives up whoever is silent for some seconds, but not one who drips letters.
class Server : public httplib::Server {
 public:
  explicit Server(double patience) : patience_(int64_t(patience * 1e3)) {}

 private:
  bool process_and_close_socket(socket_t socket) override {
    Line line(socket, patience_);
    bool isClosed = false;
    const bool isGood = Answer(line, isClosed);
    shutdown(socket, SHUT_RDWR);
    close(socket);
    if (line.HasWaitedInVain()) Report();
    return isGood;
  }
  void Report() {
    const auto now = Clock::now();
    const std::lock_guard lock(mutex_);
    if (now < nextReport_) return;
    LogWarning("Players have waited in vain: they are too many for this computer, or --sql has held them up");
    nextReport_ = now + std::chrono::minutes(1);
  }
  template <class Caller>  // since only a template may ask which of the two there is
  bool Answer(Caller& line, bool& isClosed) {
    if constexpr (requires { this->process_request(line, true, isClosed, nullptr); })
      return this->process_request(line, true, isClosed, nullptr);
    else  // newer libraries also want the addresses of both ends
      return this->process_request(line, "", 0, "", 0, true, isClosed, nullptr);
  }
  std::chrono::milliseconds patience_;
  std::mutex mutex_;
  Clock::time_point nextReport_;
};
}  // namespace

HttpServer::HttpServer(GameServer& server, int port, double patience) : http_(std::make_unique<Server>(patience)) {
  constexpr size_t callersAtOnce = 64;
  http_->new_task_queue = [] { return new httplib::ThreadPool(callersAtOnce); };
  http_->set_payload_max_length(longestQuestion);
  // No game packs its questions, and the library would unpack a small one into gigabytes.
  http_->set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
    if (!request.has_header("Content-Encoding")) return httplib::Server::HandlerResponse::Unhandled;
    response.status = 415;
    return httplib::Server::HandlerResponse::Handled;
  });
  // The library's own choice would let two programs share a port.
  http_->set_socket_options([this](socket_t socket) {
    const int yes = 1;
    setsockopt(listenSocket_ = socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  });
  http_->Post("/(\\w+)", [&server](const httplib::Request& request, httplib::Response& response) {
    GameServer::Form form(request.params.begin(), request.params.end());
    for (const char* header : {"Won", "Turn"}) form[std::string(header) + ":"] = request.get_header_value(header);
    std::string file;
    for (const auto& [name, part] : request.files) (part.filename.empty() ? form[name] : file) = part.content;
    const auto answer = server.HandleRequest(request.matches[1], form, file);
    response.status = answer ? 200 : 500;
    response.set_content(answer.value_or(""), "text/plain; charset=utf-8");
  });
  const char* host = "127.0.0.1";
  port_ = port == 0 ? http_->bind_to_any_port(host) : http_->bind_to_port(host, port) ? port : -1;
  if (!IsOpen()) return;
  listen(listenSocket_,
         SOMAXCONN);  // the library lets five wait, but all games ask at once when the rift's week changes
  thread_ = std::thread([this] { http_->listen_after_bind(); });
  while (!http_->is_running()) std::this_thread::yield();
}

HttpServer::~HttpServer() {
  if (!IsOpen()) return;
  http_->stop();
  thread_.join();
}
