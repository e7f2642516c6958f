#include "tools/server/door.h"

Door::Door(GameServer& server, int port) {
  constexpr size_t longestQuestion = 1 << 20;
  http_.new_task_queue = [] { return new httplib::ThreadPool(8); };
  http_.set_payload_max_length(longestQuestion);
  http_.set_keep_alive_max_count(1);  // idle connections would hold up the end, and others
  http_.set_read_timeout(5);
  // The library's own choice would let two programs share a port.
  http_.set_socket_options([](socket_t socket) {
    const int yes = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  });
  http_.Post("/(\\w+)", [&server](const httplib::Request& request, httplib::Response& response) {
    GameServer::Form form(request.params.begin(), request.params.end());
    form["Won:"] = request.get_header_value("Won");
    std::string file;
    for (const auto& [name, part] : request.files) (part.filename.empty() ? form[name] : file) = part.content;
    const auto answer = server.Answer(request.matches[1], form, file);
    response.status = answer ? 200 : 500;
    response.set_content(answer.value_or(""), "text/plain; charset=utf-8");
  });
  const char* host = "127.0.0.1";
  port_ = port == 0 ? http_.bind_to_any_port(host) : http_.bind_to_port(host, port) ? port : -1;
  if (!IsOpen()) return;
  thread_ = std::thread([this] { http_.listen_after_bind(); });
  while (!http_.is_running()) std::this_thread::yield();
}

Door::~Door() {
  if (!IsOpen()) return;
  http_.stop();
  thread_.join();
}
