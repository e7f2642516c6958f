// Sends requests to the game server. The most important request is the start check. Its response tells whether there is
// a new version of the game, and contains feature flags, the time, and the player's mails. NorvaneServiceInfo stores
// them.
//
// This class also creates and stores the player's secret key, by which the servers recognize him. Anybody who knows
// this key can act as the player. So never log the key or show it to others.
//
// Without a server, the start check ends as if the device were offline, and the game continues.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "foundation/runtime/singleton.h"
#include "foundation/values/date_time.h"

class ServerResponse;

struct NorvaneInitCheckInfo {
  int userState = 0;   // 1: the response contains all other values; 410: the player has deleted his account
  int needUpdate = 0;  // 0: no; 1: the player must update the game; 2: the player may update it
  DateTime currentTime;
  std::string country;
};

class NorvaneService : public SceneSingleton<NorvaneService> {
 public:
  using SceneSingleton::Load;
  void Load() { GetUserIndex(); }

  // Requests the player's new mails, and asks the server whether the game needs an update. After four failed tries,
  // calls `result` with null. Pass 0 as `tryCount`. If `skip` is true, sends no request, and calls `result` with null.
  using InitCheckCallback = std::function<void(const NorvaneInitCheckInfo*)>;
  void RequestInitGameInfo(bool skip, InitCheckCallback result, int tryCount);
  // Stores a feature flag of the server in NorvaneServiceInfo.
  static void SetConfig(const std::string& configType, const std::string& configValue);

  // These functions confirm to the server that the player has received a reward, or that the game has removed an item
  // from his save. Call them only after the save was written to the disk. `removeInfo` is for example "Hero:3".
  using ResponseCallback = std::function<void(ServerResponse)>;
  static void RequestRewardRecvComplete(int rewardType, int rewardIndex, ResponseCallback onResponse);
  static void RequestRemoveItemComplete(int removeIndex, const std::string& removeInfo, ResponseCallback onResponse);

  // Sends a line to the log of the support team. `logType` is infoLog or errorLog. Never send a save or a key.
  static constexpr int infoLog = 0, errorLog = 1;
  void SendLog(const std::string& log, int logType);

  // ---- the player ----
  static std::string GetUserIndex();  // the player's secret key; if there is none, creates and stores a new key
  static std::string GetPlayerId();   // the player's public id, see player_id.h
  static void SetUserIndex(const std::string& key);
  static void ClearUserIndex();  // the next GetUserIndex creates a new key
  static Signal<>& UserIndexChanged();
  static std::string GetEncodedUserKey();  // the player's secret key in Base64, for requests
  // Encrypts the id of a platform account for requests. Returns nothing if the setting "encryptKey" isn't a valid key.
  static std::optional<std::string> GetEncryptedAccountId(const std::string& id);
  static std::string GenUserKey();
  // Converts a number to a code of letters and digits, without the letter O. If the code is shorter than `minLength`,
  // adds zeros at the start.
  static std::string GenAlphabetNumericCode(int64_t number, int minLength);
  static std::string GenUniqueCode(int length);  // random letters and digits that can't be guessed

  // Returns the player's country, as the server has reported it. Returns "" if the country is unknown.
  static std::string GetCountryInfo();
  void SetCountryInfo(const std::string& country);

  // Tests set this function to replace RequestInitGameInfo.
  std::function<void(InitCheckCallback)> check;

 private:
  std::optional<NorvaneInitCheckInfo> ReadAndApplyCheck(ServerResponse& response);
  std::string country_;
};
