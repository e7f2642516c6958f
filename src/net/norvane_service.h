// Asks the game's own server, at the start and later, for newer versions, its switches, its time and the player's
// mails. What it says about the player is kept in NorvaneServiceInfo.
//
// It also has the key by which servers know the player. It is made here. Whoever has the key is the player for all
// servers, so it is never logged, nor shown to others.
//
// Without a server the start check is answered as if the device were offline, and the game plays on.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "foundation/runtime/singleton.h"
#include "foundation/values/date_time.h"

class ServerResponse;

struct NorvaneInitCheckInfo {
  int userState = 0;   // 1: the server has said all the rest; 410: the player has been deleted
  int needUpdate = 0;  // 0 none, 1 the player must update, 2 may
  DateTime currentTime;
  std::string country;
};

class NorvaneService : public SceneSingleton<NorvaneService> {
 public:
  using SceneSingleton::Load;
  void Load() { GetUserIndex(); }

  // Answers once, in a later frame; null if no server could be asked. A timeout leads to a retry, three times at most:
  // a server that stays silent costs 25 seconds.
  using Checked = std::function<void(const NorvaneInitCheckInfo*)>;
  void RequestInitGameInfo(bool skip, Checked result, int tryCount);
  static void SetConfig(const std::string& configType, const std::string& configValue);  // a switch of the server

  // Tells that a mail or a gift was received, or that an order was carried out ("Hero:3"). Whoever calls has saved it.
  using ResponseCallback = std::function<void(ServerResponse)>;
  static void RequestRewardRecvComplete(int rewardType, int rewardIndex, ResponseCallback heard);
  static void RequestRemoveItemComplete(int removeIndex, const std::string& removeInfo, ResponseCallback heard);

  // A line for whoever supports players; type 1 is a failure. Never put a save or a key into it.
  void SendLog(const std::string& log, int type);

  // ---- the player ----
  static std::string GetUserIndex();  // his key; made when it is first asked for
  static std::string PlayerID();      // what others may know of him (player_id.h)
  static void SetUserIndex(const std::string& key);
  static void ClearUserIndex();  // the next question makes a new one
  static Signal<>& UserIndexChanged();
  static std::string GetEncodedUserKey();  // as questions hold it
  // The same for an account of a platform, by its id; nothing if the setting "encryptKey" is no key.
  static std::optional<std::string> GetEncryptedAccountId(const std::string& id);
  static std::string GenUserKey();
  // A number in letters and digits that can't be mistaken for each other, filled up with "0".
  static std::string GenAlphabetNumericCode(int64_t sn, int fillCount);
  static std::string GenUniqueCode(int fillCount);  // such letters by chance, unguessable

  // The country that a server reported; "" if none has. The first one is remembered.
  static std::string GetCountryInfo();
  void SetCountryInfo(const std::string& info);

  // Another way to ask, for tests.
  std::function<void(Checked)> check;

 private:
  std::optional<NorvaneInitCheckInfo> ReadCheck(ServerResponse& reply);
  std::string country_;
};
