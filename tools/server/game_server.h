// The game's servers: who plays, his saves, mails and scores. It answers the questions of src/net/servers.h, each in a
// transaction of its own, so that whatever was counted was counted once, also if the program is killed.
//
// A player's key is all that one needs to be him: it comes from his device, and is told to nobody else. Lists, logs and
// rows name him by his ID, which follows from it. The id of an account is as secret as a key. Whoever runs the server
// changes its tables as he likes (game_server.cpp describes them), while it runs as well.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "tools/server/database.h"

// What it is asked: the game's own questions, those about saves, and those of the boards. game_server.cpp has a
// function of that name for each.
// clang-format off
#define SERVER_QUESTIONS(X) \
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
  using Form = std::map<std::string, std::string>;  // what a question says, by field

  explicit GameServer(const std::string& path = ":memory:", std::function<double()> clock = SystemTime);

  // The text that the game reads. Nothing if the server doesn't know the question, or is in trouble: the game then
  // takes it that nobody has answered. Any thread may ask.
  std::optional<std::string> HandleRequest(const std::string& question, const Form& form, const std::string& file = "");

  static constexpr size_t longestSave = 6'000'000;  // bytes: games can't read much longer ones

  std::function<double()> clock;  // seconds since 1970, UTC
  std::string warehouseKey;       // who sends rows must know it; none are taken without one
  int newPlayersAMinute = 100;
  Database database;

 private:
  static double SystemTime();
  struct Call {
    const Form& form;
    const std::string& file;
    std::string Text(const char* field, size_t longest = 100) const;  // "" for one that is longer
    std::string Decoded(const char* field, size_t longest = 100) const;
    int64_t Number(const char* field) const;             // 0 for what is none
    bool IsOlderThan(const std::string& changed) const;  // it comes late: somebody has asked since, and changed that
  };
  using Function = std::string (GameServer::*)(const Call&);
  static const std::map<std::string, Function> functions;

#define DECLARE(question) std::string question(const Call& call);
  SERVER_QUESTIONS(DECLARE)
#undef DECLARE

  struct Week {
    int number = 0, state = 0;  // as the game's RiftRankState has them
    double end = 0;             // of the state
  };
  Week PresentWeek() const;

  // The player who asks; a new one is taken in.
  std::string Player(const Call& call, const char* field = "userID");
  std::string TakeIn(const std::string& key);
  bool IsKey(const std::string& key);  // which may belong to a player
  bool IsDeleted(const std::string& key);
  struct RankEntry {
    int64_t rank = 0, score = 0;  // 0: not on the board
    std::string Text() const;
  };
  RankEntry Find(const std::string& board, int week, const std::string& player);
  std::string AddScore(const std::string& board, int week, const std::string& player, int64_t gain);
  std::string List(const std::string& board, int week, const std::string& player, int64_t first, int64_t count);

  void BringUpToDate();

  std::mutex mutex_;
  int lastFloor_ = 0;
};
