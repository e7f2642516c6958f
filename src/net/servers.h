// The game's questions to its servers.
//
//   Ask("getGameEnv", {{"userID", NorvaneService::SentKey()}}, [](Reply reply) {
//     const std::string platform = reply.Text(), version = reply.Text();
//     if (reply.IsGood()) ...
//   });
//
// Whoever asks is answered once, in a later frame, and never after the end of his world. Nobody's answer, however it
// was lost, is Reply(): not whole, with code 0. A callback may outlive a component: hold it as a Handle. In a routine:
//
//   Answer<Reply> answer;
//   Ask("getGameEnv", {{"userID", NorvaneService::SentKey()}}, answer);
//   Reply reply = co_await answer;
//
// Settings say where the servers are (game_settings.h). None are built in; without an address nothing is sent. The
// boards' questions then go to `homeBoards`. Neither addresses nor what is sent are ever logged.
//
// A question may come too late: a server may handle it when the game has given it up and asked for something else. So
// code that changes a save, a device or an account first asks for the present state. The answer has a number, which the
// change then sends in the header "Turn". Our own server refuses a change whose number is older than that of the last
// one. Others tell no number, and ignore the header.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/fields.h"
#include "engine/files/http.h"
#include "net/reply.h"

#define SERVERS(X) X(Game, 0) X(Save, 1) X(Rift, 2) X(Board, 3) X(Warehouse, 4)
ENUM(Server, uint8_t, SERVERS)

struct Endpoint {
  std::string_view name;
  Server server;
  float seconds;                 // the longest that an answer may take
  std::string_view errorPrefix;  // begins the line that is logged if the answer can't be read; "" for none
};

bool HasServer(Server server);  // whether its address is set, and may be used
// How many seconds the player should wait for this server: `seconds`, or only one if it has owed an answer for longer
// than `silence`. That ends when it answers anything. An answer that comes later is still used.
float GetTimeout(Server server, float seconds, float silence = 4);

void SendRequest(std::string_view name, Http::Form form, std::function<void(ServerResponse)> answered = {},
                 std::optional<HttpFile> file = {});
// For the last moment before the game is left, when no frame follows: stops the game until the answer is here, or the
// server's Patience is over. What was asked before by the same name arrives first.
ServerResponse SendRequestAndWait(std::string_view name, Http::Form form, float seconds,
                                  std::optional<HttpFile> file = {});

// ---- for tests, and for a game that is alone ----

std::span<const Endpoint> Endpoints();  // all that the game may ask

// Answers for the boards if they have no address: the text that a server would send.
inline std::function<std::string(std::string_view question, const Http::Form& form)> localLeaderboards;

struct ServerRequest {
  const Endpoint& question;
  std::string address;  // with the question's name
  Http::Form form;
  std::optional<HttpFile> file;
};

// The way to the servers and back. A test puts its own here, and loses, cuts, repeats or delays what it likes; the
// world's time then says when an answer is too late. Empty: the web.
using Transport = std::function<void(const ServerRequest& letter, std::function<void(HttpResponse)> answered)>;
inline Transport transport;
