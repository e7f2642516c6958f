// The game's servers: accounts, saves, mails and leaderboards. GameServer handles the requests of src/net/servers.h,
// each in its own transaction, so that nothing is lost or counted twice, even if the program is killed.
//
// Anybody who knows a player's key can act as this player. The key is created on his device, and the server never sends
// it to other players. Leaderboards, logs and analytics events contain the public id instead, which is calculated from
// the key. The id of a platform account is as secret as a key. The owner of the server can change its tables at any
// time, also while it runs. game_server.cpp describes them.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "net/rift_week_state.h"
#include "tools/server/database.h"

// The names of all requests. GameServer has a function with the same name for each, in game_server.cpp.
// clang-format off
#define SERVER_ENDPOINTS(X) \
  X(initGameCheck) X(recvCompleteReward) X(recvCompleteRemove) X(getGameEnv) X(updateGameEnv) X(connectPlatformUser) \
  X(updatePlatformUserInfo) X(updatePlatformUserInfo2) X(deletePlatformUserID) X(recoverComplete) X(sendLog) \
  X(insertRow) \
  X(saveUserData) X(loadUserData) \
  X(updateuserinfo) X(riftGetRankState) X(riftCompleteRankReward) X(riftUpdateScore) X(riftGetMyRank) \
  X(riftGetRankListPage) X(riftGetRankListCount) X(updateRankScore) X(getMyRank) X(getRankListPage) \
  X(getRankListCount)
// clang-format on

class GameServer {
 public:
  using Form = std::map<std::string, std::string>;  // the fields of a request

  explicit GameServer(const std::string& path = ":memory:", std::function<double()> clock = SystemTime);

  // Returns the text that the game expects as response. Returns nullopt if the server doesn't know the request or has
  // an internal error; the game then handles it as if no response came. Can be called from any thread.
  std::optional<std::string> HandleRequest(const std::string& name, const Form& form, const std::string& file = "");

  // The number of floors of the tower, from the game's tables. If they are missing, logs an error and returns 0.
  int GetFloorCount();

  static constexpr size_t maxSaveBytes = 6'000'000;  // the game can't read much longer saves

  std::function<double()> clock;  // seconds since 1970, UTC
  std::string warehouseKey;       // the password for analytics events; if it is empty, none are accepted
  int maxNewPlayersPerMinute = 100;
  Database database;

 private:
  static double SystemTime();
  struct Request {
    const Form& form;
    const std::string& file;
    std::string Text(const char* field, size_t maxLength = 100) const;  // "" if the text is longer
    std::string Decoded(const char* field, size_t maxLength = 100) const;
    int64_t Number(const char* field) const;  // 0 if the field isn't a number
    // Whether the request was sent before the latest change, which had the sequence number `changed`. A late request
    // must not replace newer data.
    bool IsOlderThan(const std::string& changed) const;
  };
  using Function = std::string (GameServer::*)(const Request&);
  static const std::map<std::string, Function> functions;

#define DECLARE(name) std::string name(const Request& request);
  SERVER_ENDPOINTS(DECLARE)
#undef DECLARE

  struct Week {
    int number = 0, state = RiftWeekState::Unknown;
    double end = 0;  // when the state ends, in seconds since 1970
  };
  Week GetPresentWeek() const;

  // The key of the player who sent the request. Adds him to the database if he is new.
  std::string GetOrAddPlayer(const Request& request, const char* field = "userID");
  std::string GetOrAddPlayer(const std::string& key);
  bool IsKey(const std::string& key);  // whether the key is valid and its player was not deleted
  bool IsDeleted(const std::string& key);
  bool IsLocked(const std::string& player);  // whether the operator has locked the player as a cheater
  struct RankEntry {
    int64_t rank = 0, score = 0;  // 0 if the player isn't on the leaderboard
    std::string ToResponse() const;
  };
  RankEntry FindRank(const std::string& board, int week, const std::string& player);
  std::string AddScore(const std::string& board, int week, const std::string& player, int64_t points);
  std::string MakeRankList(const std::string& board, int week, const std::string& player, int64_t first, int64_t count);

  void UpdateTables();

  std::mutex mutex_;
  int floorCount_ = 0;  // 0 until GetFloorCount is called
};
