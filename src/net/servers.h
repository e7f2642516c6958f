// Sends requests to the game's servers.
//
//   SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, [](ServerResponse response) {
//     const std::string platform = response.ReadText(), version = response.ReadText();
//     if (response.IsValid()) ...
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
// `localLeaderboardServer` responds to requests for leaderboards. Neither addresses nor the content of requests are
// logged.
//
// A request may reach the server late, after newer requests. Such a request must not change anything. So before the
// game changes a save, a device or an account on a server, it requests the present state. The response contains the
// next sequence number. The game sends this number in the header "Turn" of the change. The server of tools/server
// refuses a change if its sequence number is lower than that of the last change. Other servers send no number and
// ignore the header.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/fields.h"
#include "engine/files/http.h"
#include "net/server_response.h"

#define SERVERS(X) X(Game, 0) X(Save, 1) X(Rift, 2) X(TowerLeaderboard, 3) X(Analytics, 4)
ENUM(Server, uint8_t, SERVERS)

struct Endpoint {
  std::string_view name;
  Server server;
  float seconds;  // the maximum time for a response
  // If the response can't be read, an error is logged that begins with this text. If the text is empty, no error is
  // logged.
  std::string_view errorPrefix;
};

bool HasServer(Server server);  // whether the settings contain a usable address for this server
// Returns how many seconds the player should wait for a response. This is normally `seconds`, but only one second if
// the server hasn't responded for more than `maxSilence` seconds.
float GetTimeout(Server server, float seconds, float maxSilence = 4);

void SendRequest(std::string_view endpointName, Http::Form form, std::function<void(ServerResponse)> onResponse = {},
                 std::optional<HttpFile> file = {});
// Sends a request and waits for the response. The game freezes while it waits, so use this function only when the game
// closes.
ServerResponse SendRequestAndWait(std::string_view endpointName, Http::Form form, float timeoutSeconds,
                                  std::optional<HttpFile> file = {});

// ---- for tests, and for games without a server ----

std::span<const Endpoint> Endpoints();  // all requests that the game can send

// Responds to requests for leaderboards if the game has no server for them.
inline std::function<std::string(std::string_view name, const Http::Form& form)> localLeaderboardServer;

struct ServerRequest {
  const Endpoint& endpoint;
  std::string address;  // complete, with the endpoint's name
  Http::Form form;
  std::optional<HttpFile> file;
};

// Tests set `transport` to handle all requests themselves, for example to lose or delay responses.
using Transport = std::function<void(const ServerRequest& request, std::function<void(HttpResponse)> onResponse)>;
inline Transport transport;
