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
  // What goes wrong with a request: lost (RequestLost) or delayed (RequestDelayed) on its way to the server; the
  // response lost (ResponseLost), cut off, damaged, too large, received twice or delayed (ResponseDelayed); an error of
  // the server (ServerError).
  enum Fault {
    None,
    RequestLost,
    ResponseLost,
    ResponseCutOff,
    ResponseDamaged,
    ResponseTooLarge,
    ResponseRepeated,
    ResponseDelayed,
    ServerError,
    RequestDelayed,
    faultCount
  };

  ServersInMemory() {
    const std::string path = GetDataPath("settings.json");
    const std::string key(32, 'k');
    WriteFile(path, "{\"testMode\": true, \"encryptKey\": \"" + key + "\", \"saveServerKey\": \"" + key +
                        "\", \"gamesServiceAccount\": \"" + key + "\", \"warehouseKey\": \"" + key + "\"}");
    Settings::Get().Open(path);
    server.warehouseKey = key;
    server.clock = [] {  // the clock of the game, until a test sets another one
      return TimeManager::IsInstance() ? TimeManager::Instance()->clock.getUtc() : WallClock::makeClock().getUtc();
    };
    transport = [this](const ServerRequest& request, auto onResponse) { Carry(request, std::move(onResponse)); };
  }
  ~ServersInMemory() {
    transport = {};
    Settings::Get().Open("");
  }
  ServersInMemory(const ServersInMemory&) = delete;

  void Carry(const ServerRequest& request, std::function<void(HttpResponse)> onResponse) {
    const std::string name(request.endpoint.name);
    requestNames.push_back(name);
    const Fault kind = getFault ? getFault(name) : None;
    if (kind == RequestLost) return;
    if (kind == RequestDelayed)
      return delayedCalls.push_back([this, request, onResponse] { Carry(request, onResponse); });
    const auto responseText =
        server.HandleRequest(name, {request.form.begin(), request.form.end()}, request.file ? request.file->bytes : "");
    HttpResponse response{.text = responseText.value_or(""),
                          .error = responseText ? "" : "HTTP status 500",
                          .status = responseText ? 200 : 500};
    if (kind == ResponseLost) return;
    if (kind == ServerError) response = {.error = "HTTP status 500", .status = 500};
    if (kind == ResponseCutOff) response.text.resize(response.text.size() / 2);
    if (kind == ResponseDamaged && !response.text.empty()) response.text[response.text.size() / 2] ^= 1;
    if (kind == ResponseTooLarge) response.text += "&" + std::string(11 << 20, '9');
    if (kind == ResponseDelayed) return delayedCalls.push_back([response, onResponse] { onResponse(response); });
    if (responseSeconds > 0)
      return (void)TimeManager::Instance()->DelayAction(responseSeconds,
                                                        [response, onResponse] { onResponse(response); });
    onResponse(response);
    if (kind == ResponseRepeated) onResponse(response);
  }

  GameServer server;
  std::function<Fault(const std::string& name)> getFault;  // returns the fault of each request, by its name
  float responseSeconds = 0;                               // the time until each response arrives
  std::vector<std::string> requestNames;                   // the names of all requests
  // Delayed requests and responses. Call these functions to let them arrive.
  std::vector<std::function<void()>> delayedCalls;
};
