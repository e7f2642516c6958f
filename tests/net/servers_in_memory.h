// The game's servers inside a test: questions reach them without a network, and answers come in the next frame, unless
// `fault` says what goes wrong with one. Needs TemporaryFolders; end it before the next one begins.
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
  enum Fault { None, NotHeard, AnswerLost, Cut, Damaged, Huge, Twice, Late, Trouble, HeardLate, faultCount };

  ServersInMemory() {
    const std::string path = DataFolder("settings.json");
    const std::string key(32, 'k');
    WriteFile(path, "{\"testMode\": true, \"encryptKey\": \"" + key + "\", \"saveServerKey\": \"" + key +
                        "\", \"gamesServiceAccount\": \"" + key + "\", \"warehouseKey\": \"" + key + "\"}");
    Settings::Get().Open(path);
    server.warehouseKey = key;
    server.clock = [] {  // the game's own, until a test sets another one
      return TimeManager::IsInstance() ? TimeManager::Instance()->clock.utc() : WallClock::ofNewGames().utc();
    };
    transport = [this](const ServerRequest& letter, auto answered) { Carry(letter, std::move(answered)); };
  }
  ~ServersInMemory() {
    transport = {};
    Settings::Get().Open("");
  }
  ServersInMemory(const ServersInMemory&) = delete;

  void Carry(const ServerRequest& letter, std::function<void(HttpResponse)> answered) {
    const std::string name(letter.question.name);
    asked.push_back(name);
    const Fault kind = fault ? fault(name) : None;
    if (kind == NotHeard) return;
    if (kind == HeardLate) return late.push_back([this, letter, answered] { Carry(letter, answered); });
    const auto text =
        server.HandleRequest(name, {letter.form.begin(), letter.form.end()}, letter.file ? letter.file->bytes : "");
    HttpResponse answer{.text = text.value_or(""), .error = text ? "" : "HTTP status 500", .status = text ? 200 : 500};
    if (kind == AnswerLost) return;
    if (kind == Trouble) answer = {.error = "HTTP status 500", .status = 500};
    if (kind == Cut) answer.text.resize(answer.text.size() / 2);
    if (kind == Damaged && !answer.text.empty()) answer.text[answer.text.size() / 2] ^= 1;
    if (kind == Huge) answer.text += "&" + std::string(11 << 20, '9');
    if (kind == Late) return late.push_back([answer, answered] { answered(answer); });
    if (seconds > 0)
      return (void)TimeManager::Instance()->DelayAction(seconds, [answer, answered] { answered(answer); });
    answered(answer);
    if (kind == Twice) answered(answer);
  }

  GameServer server;
  std::function<Fault(const std::string& question)> fault;
  float seconds = 0;                        // that each answer takes
  std::vector<std::string> asked;           // by name
  std::vector<std::function<void()>> late;  // call them when it is time
};
