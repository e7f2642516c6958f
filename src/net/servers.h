// Sends requests to the game's servers.
//
//   SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, [](ServerResponse response) {
//     const std::string platform = response.Text(), version = response.Text();
//     if (response.IsGood()) ...
//   });
//
// The callback is called exactly once, in a later frame, unless the World ends first. If no response came, it gets
// ServerResponse(), which is invalid and has code 0. The callback may be called after a component was destroyed, so
// capture components as a Handle. In a routine:
//
//   Future<ServerResponse> result;
//   SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, result);
//   ServerResponse response = co_await result;
//
// The settings contain the addresses of the servers (game_settings.h). Without an address nothing is sent, and
// `localLeaderboards` responds to requests for leaderboards. Neither addresses nor the content of requests are logged.
//
// A request may reach the server late, when the game no longer waits for it and has sent others. So before the game
// changes a save, a device or an account on a server, it asks for the present state. The response contains a sequence
// number, which the game sends back in the header "Turn" of the change. The server of tools/server refuses a change
// with an older number than that of the last change. Other servers send no number and ignore the header.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/fields.h"
#include "engine/files/http.h"
#include "net/server_response.h"

#define SERVERS(X) X(Game, 0) X(Save, 1) X(Rift, 2) X(Board, 3) X(Warehouse, 4)
ENUM(Server, uint8_t, SERVERS)

struct Endpoint {
  std::string_view name;
  Server server;
  float seconds;  // the maximum time for a response
  // The start of the line that is logged if the response can't be read; empty if nothing is logged.
  std::string_view errorPrefix;
};

bool HasServer(Server server);  // whether its address is set, and may be used
// How many seconds the player should wait for a response of this server. Returns `seconds`, or at most 1 if the server
// has not responded for more than `maxSilence` seconds. Later responses are still used.
float GetTimeout(Server server, float seconds, float maxSilence = 4);

void SendRequest(std::string_view name, Http::Form form, std::function<void(ServerResponse)> onResponse = {},
                 std::optional<HttpFile> file = {});
// Use this only when the game closes and no frame follows. It stops the game until the response has arrived or the
// server's timeout is over. It first waits for earlier requests with the same name, so that the server receives them
// first.
ServerResponse SendRequestAndWait(std::string_view name, Http::Form form, float seconds,
                                  std::optional<HttpFile> file = {});

// ---- for tests, and for games without a server ----

std::span<const Endpoint> Endpoints();  // all requests that the game can send

// Responds to requests for leaderboards if their server has no address. Returns the text that a server would send.
inline std::function<std::string(std::string_view name, const Http::Form& form)> localLeaderboards;

struct ServerRequest {
  const Endpoint& endpoint;
  std::string address;  // complete, with the endpoint's name
  Http::Form form;
  std::optional<HttpFile> file;
};

// If `transport` is set, it sends the requests instead of HTTP. Tests use it to lose, cut off, repeat or delay
// responses. Timeouts then follow the World's time.
using Transport = std::function<void(const ServerRequest& request, std::function<void(HttpResponse)> onResponse)>;
inline Transport transport;
