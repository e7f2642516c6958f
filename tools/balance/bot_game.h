// The game as a bot plays it: all rules and both halves, without screens, on a clock that can jump. Adverts are
// watched, and nothing is paid with real money.
//
//   const BotHouse house;
//   BotGame game(7);
//   game.WaitUntil(0.5);  // noon of the first day
//   Fight fight = game.Battle({.chapterNo = 1, .stageNo = 2}, BotSkill::Sensible);
//   Snapshot later = game.Take();  // any battle can begin from there, in any process:
//   BotGame(8, later).Battle(...);
//
// There is one at a time, since the player's data exist once.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/world/world.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/battle_bot.h"
#include "tables/table.h"

// What all games of a program share; it keeps them quiet, and away from the real player's files.
class BotEnvironment {
 public:
  BotEnvironment();

 private:
  TemporaryFolders folders_;
  LogListener quiet_;
  std::vector<std::unique_ptr<ITable>> tables_;
};

// All that a player has and has done.
struct Snapshot {
  float day = 0;  // since his first start
  std::vector<UserDataServerInfo> parts;
  FIELDS(day, parts)
};

// How a battle went.
struct Fight {
  bool isWon = false;
  float wall = 0;      // what is left of it: 1 is whole
  float time = 0;      // its end, as a share of the stage's time
  int thirdStars = 0;  // heroes of the top step on the board
  int choices = 0;     // cards and boxes
  int early = 0;       // of them in the first half minute
  float thin = 0;      // seconds of the first minute with fewer than three monsters on the field
  float seconds = 0;
  float tail = 0;   // seconds from the end of its time until the last boss has fallen
  float reach = 0;  // of a daily dungeon: its health that this team breaks in the whole time, 1 is all
  FIELDS(isWon, wall, time, thirdStars, choices, early, thin, seconds, tail, reach)
};

class BotGame {
 public:
  explicit BotGame(uint64_t seed) : BotGame(seed, {}) {}
  BotGame(uint64_t seed, const Snapshot& snapshot);

  Snapshot Take() const;
  // Leaves its diner in a folder, where the game finds it if XDG_DATA_HOME names that.
  bool Leave(const std::string& folder) const;
  static constexpr const char* clock = "PhoneClock";       // in its store: when that was, in seconds since 1970
  double Day() const { return Now() / TimeManager::Day; }  // since the first start
  void WaitUntil(double day);                              // away from the game

  Fight Battle(const BattleSetup& call, BotSkill skill);  // what was found there comes home
  void EnterDiner();
  void LeaveDiner();
  void Spend(double seconds);  // in the diner

  World world;

 private:
  double Now() const { return offlineTime_ + world.time.real; }
  double offlineTime_ = 0;
};
