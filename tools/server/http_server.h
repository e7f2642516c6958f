// Makes a GameServer available by HTTP, on a port that only programs on this computer can reach.
#pragma once

#include <string>
#include <thread>

#include "tools/server/game_server.h"

class HttpServer {
 public:
  // Port 0 chooses a free port. If the port can't be opened, IsOpen() returns false, and Error() the reason as a value
  // of errno. `requestTimeout` is the time in seconds in which a request must be complete. The destructor waits for the
  // responses of all requests that have begun.
  HttpServer(GameServer& server, int port, double requestTimeout = 10);
  HttpServer(const HttpServer&) = delete;

  bool IsOpen() const { return port_ > 0; }
  int Error() const { return error_; }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  int port_ = -1, error_ = 0;
  std::jthread thread_;
};
