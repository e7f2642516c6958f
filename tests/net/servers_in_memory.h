// The game's servers inside a test. Requests reach them without a network, and responses arrive in the next frame. A
// test can set `fault` to let requests fail. Needs TemporaryFolders. Only one object may exist at a time.
#pragma once

#include <functional>
#include <string>
#include <utility>

#include "engine/files/folders.h"
#include "engine/files/settings.h"
#include "foundation/runtime/time_manager.h"
#include "net/servers.h"
#include "tools/server/game_server.h"

struct ServersInMemory {
  // What goes wrong with a request: lost (NotHeard) or delayed (HeardLate) on its way to the server; the response lost
  // (AnswerLost), cut off, damaged, too large, received twice or delayed (Late); an error of the server (Trouble).
  enum Fault { None, NotHeard, AnswerLost, Cut, Damaged, Huge, Twice, Late, Trouble, HeardLate, faultCount };

  ServersInMemory() {
    const std::string path = DataFolder("settings.json");
    const std::string key(32, 'k');
    WriteFile(path, "{\"testMode\": true, \"encryptKey\": \"" + key + "\", \"saveServerKey\": \"" + key +
                        "\", \"gamesServiceAccount\": \"" + key + "\", \"warehouseKey\": \"" + key + "\"}");
    Settings::Get().Open(path);
    server.warehouseKey = key;
    server.clock = [] {  // the clock of the game, until a test sets another one
      return TimeManager::IsInstance() ? TimeManager::Instance()->clock.utc() : WallClock::ofNewGames().utc();
    };
    transport = [this](const ServerRequest& request, auto onResponse) { Carry(request, std::move(onResponse)); };
  }
  ~ServersInMemory() {
    transport = {};
    Settings::Get().Open("");
  }
  ServersInMemory(const ServersInMemory&) = delete;

  void Carry(const ServerRequest& request, std::function<void(HttpResponse)> onResponse) {
    const std::string name(request.question.name);
    asked.push_back(name);
    const Fault kind = fault ? fault(name) : None;
    if (kind == NotHeard) return;
    if (kind == HeardLate) return late.push_back([this, request, onResponse] { Carry(request, onResponse); });
    const auto responseText =
        server.HandleRequest(name, {request.form.begin(), request.form.end()}, request.file ? request.file->bytes : "");
    HttpResponse response{.text = responseText.value_or(""),
                          .error = responseText ? "" : "HTTP status 500",
                          .status = responseText ? 200 : 500};
    if (kind == AnswerLost) return;
    if (kind == Trouble) response = {.error = "HTTP status 500", .status = 500};
    if (kind == Cut) response.text.resize(response.text.size() / 2);
    if (kind == Damaged && !response.text.empty()) response.text[response.text.size() / 2] ^= 1;
    if (kind == Huge) response.text += "&" + std::string(11 << 20, '9');
    if (kind == Late) return late.push_back([response, onResponse] { onResponse(response); });
    if (seconds > 0)
      return (void)TimeManager::Instance()->DelayAction(seconds, [response, onResponse] { onResponse(response); });
    onResponse(response);
    if (kind == Twice) onResponse(response);
  }

  GameServer server;
  std::function<Fault(const std::string& name)> fault;  // returns the fault of each request, by its name
  float seconds = 0;                                    // the time until each response arrives
  std::vector<std::string> asked;                       // the names of all requests
  std::vector<std::function<void()>> late;  // delayed requests and responses: call these functions to let them arrive
};
