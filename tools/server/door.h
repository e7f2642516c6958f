// The way to a game server: a port of this computer, which nobody else can reach.
#pragma once

#include <httplib.h>

#include <memory>
#include <string>
#include <thread>

#include "tools/server/game_server.h"

class HttpServer {
 public:
  // Port 0 takes a free one. Where the port is taken, IsOpen() stays false. A question has so many seconds, however
  // slowly it is spoken.
  HttpServer(GameServer& server, int port, double patience = 10);
  ~HttpServer();
  HttpServer(const HttpServer&) = delete;

  bool IsOpen() const { return port_ > 0; }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  std::unique_ptr<httplib::Server> http_;
  int port_ = -1, listenSocket_ = -1;
  std::thread thread_;
};
