// Makes a GameServer available by HTTP, on a port that only programs on this computer can reach.
#pragma once

#include <httplib.h>

#include <memory>
#include <string>
#include <thread>

#include "tools/server/game_server.h"

class HttpServer {
 public:
  // Port 0 chooses a free port. IsOpen() returns false if the port is taken. `requestTimeout` is the time in seconds in
  // which a request must be complete.
  HttpServer(GameServer& server, int port, double requestTimeout = 10);
  ~HttpServer();
  HttpServer(const HttpServer&) = delete;

  bool IsOpen() const { return port_ > 0; }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  std::unique_ptr<httplib::Server> http_;
  int port_ = -1, listenSocket_ = -1;
  std::thread thread_;
};
