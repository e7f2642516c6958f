// The game as a bot plays it: all rules, the restaurant and battles, but no screens. Its clock can skip time. Adverts
// give their rewards at once, and nothing costs real money.
//
//   const BotEnvironment environment;
//   BotGame game(7);
//   game.WaitUntil(0.5);  // noon of the first day
//   Fight fight = game.Battle({.chapterNo = 1, .stageNo = 2}, BotSkill::Sensible);
//   Snapshot snapshot = game.Take();  // another game can go on from there, also in another process:
//   BotGame(8, snapshot).Battle(...);
//
// There can be only one BotGame at a time, because a process can only have one player's data.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/world/world.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/battle_bot.h"
#include "tables/table.h"

// Loads the tables that all games of a process share. While a BotEnvironment exists, the log contains only warnings and
// errors, and the game uses temporary folders, so that the real player's files stay unchanged.
class BotEnvironment {
 public:
  BotEnvironment();

 private:
  TemporaryFolders folders_;
  LogListener infoFilter_;
  std::vector<std::unique_ptr<ITable>> tables_;
};

// The complete data of a player at one time.
struct Snapshot {
  float day = 0;  // days since the player's first start
  std::vector<UserDataServerInfo> parts;
  FIELDS(day, parts)
};

// The result of a battle.
struct BattleResult {
  bool isWon = false;
  float wallHealth = 0;  // at the end, from 0 to 1
  float timeRatio = 0;   // when the battle ended, as a part of the stage's time
  int topStepHeroes = 0;
  int choices = 0;       // cards and boxes that the bot has chosen
  int earlyChoices = 0;  // choices in the first 30 seconds
  float sparseTime = 0;  // seconds of the first minute with fewer than three monsters on the field
  float seconds = 0;
  float overtime = 0;  // seconds that the last boss survived after the stage's time was over
  // The part of a daily dungeon's health that this team would destroy in the full time. From 1 on the dungeon is won.
  float dungeonDamage = 0;
  FIELDS(isWon, wallHealth, timeRatio, topStepHeroes, choices, earlyChoices, sparseTime, seconds, overtime,
         dungeonDamage)
};

class BotGame {
 public:
  explicit BotGame(uint64_t seed) : BotGame(seed, {}) {}
  BotGame(uint64_t seed, const Snapshot& snapshot);

  Snapshot TakeSnapshot() const;
  // Writes the player's save into a folder. The game uses it if XDG_DATA_HOME is set to this folder. Returns false if
  // the folder can't be used.
  bool WriteSave(const std::string& folder) const;
  static constexpr const char* clockEntry = "PhoneClock";  // entry in the written save: its time, in seconds since 1970

  double GetDay() const { return Now() / TimeManager::Day; }  // days since the player's first start
  void WaitUntil(double day);                                 // skips time, as if the game was closed

  // Also adds the collected rewards to the player's data.
  BattleResult Battle(const BattleSetup& setup, BotSkill skill);
  void EnterRestaurant();
  void LeaveRestaurant();
  void StayInRestaurant(double seconds);

  World world;

 private:
  double Now() const { return offlineTime_ + world.time.real; }  // seconds since the player's first start
  double offlineTime_ = 0;
};
