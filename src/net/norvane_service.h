// Sends the requests to the game server. The start check asks for new versions of the game, feature flags, the time,
// and the player's mails. Its results for the player are stored in NorvaneServiceInfo.
//
// This class also creates and stores the key by which the servers recognize the player. Anybody who knows this key can
// act as the player. So never log it or show it to others.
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

  // Sends the start check. Calls `result` once, in a later frame, with null if there is no server or no response came.
  // After a timeout or an error, it tries again, up to four times in all. This takes 25 seconds at most.
  using InitCheckCallback = std::function<void(const NorvaneInitCheckInfo*)>;
  void RequestInitGameInfo(bool skip, InitCheckCallback result, int tryCount);
  // Stores a feature flag of the server.
  static void SetConfig(const std::string& configType, const std::string& configValue);

  // These functions confirm to the server that a mail or reward was received, or that a command was executed
  // ("Hero:3"). Call them after the save was written to the disk.
  using ResponseCallback = std::function<void(ServerResponse)>;
  static void RequestRewardRecvComplete(int rewardType, int rewardIndex, ResponseCallback onResponse);
  static void RequestRemoveItemComplete(int removeIndex, const std::string& removeInfo, ResponseCallback onResponse);

  // Sends a line to the log of the support team. Type 1 is an error. Never send a save or a key.
  void SendLog(const std::string& log, int type);

  // ---- the player ----
  static std::string GetUserIndex();  // the player's key; creates one if there is none
  static std::string GetPlayerId();   // the public id, see player_id.h
  static void SetUserIndex(const std::string& key);
  static void ClearUserIndex();  // the next GetUserIndex creates a new key
  static Signal<>& UserIndexChanged();
  static std::string GetEncodedUserKey();  // as requests contain it
  // The encrypted id of a platform account, for requests. Empty if the setting "encryptKey" is not a valid key.
  static std::optional<std::string> GetEncryptedAccountId(const std::string& id);
  static std::string GenUserKey();
  // Converts a number to letters and digits, without the ones that look alike. Adds "0" in front up to the length
  // `fillCount`.
  static std::string GenAlphabetNumericCode(int64_t sn, int fillCount);
  static std::string GenUniqueCode(int fillCount);  // random letters and digits that can't be guessed

  // The country that the server reported last, otherwise the first one that it ever reported, or "".
  static std::string GetCountryInfo();
  void SetCountryInfo(const std::string& info);

  // If this is set, it replaces the request of the start check. Only tests set it.
  std::function<void(InitCheckCallback)> check;

 private:
  std::optional<NorvaneInitCheckInfo> ReadCheck(ServerResponse& response);
  std::string country_;
};
