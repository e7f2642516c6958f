// The way to a game server: a port of this computer, which nobody else can reach.
#pragma once

#include <httplib.h>

#include <string>
#include <thread>

#include "tools/server/game_server.h"

class Door {
 public:
  // Port 0 takes a free one. Where the port is taken, IsOpen() stays false.
  Door(GameServer& server, int port);
  ~Door();
  Door(const Door&) = delete;

  bool IsOpen() const { return port_ > 0; }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  httplib::Server http_;
  int port_ = -1;
  std::thread thread_;
};
