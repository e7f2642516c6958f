// Copies of the player's whole save: one in a file on this computer, which he keeps and loads by hand, and one on the
// save server, which his other devices are offered.
//
// The server's copy is sent by hand, when the game is left, and now and then in between. The server names one device
// for the player, and only that may replace the copy. Any other device asks him first, since the copy may hold what he
// has played elsewhere. A copy that can't be read whole is a failure, and never "no save".
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "net/reply.h"
#include "playerdata/owned/user_data_manager.h"

// One copy. What comes before the data tells two saves apart.
struct UserDataServer {
  std::string name, profileID, profileFrame, profileName;
  int lv = 0;
  float exp = 0;
  BigInteger energy, gold, jewel, crystal;
  std::vector<UserDataServerInfo> dataList;
  std::string saveTime;  // of the last play: "2026-07-17 18:40:00", in the player's own time
  std::string userkey;
  int saveCount = 0;  // copies that the device has made until then
  FIELDS(name, profileID, profileFrame, profileName, lv, exp, energy, gold, jewel, crystal, dataList, saveTime, userkey,
         saveCount)

  static UserDataServer OfThisDevice();  // without the data
  int GetTimestamp() const;              // the same time on the game clock, by UTC: two copies may come from two zones
};

struct SaveFound {
  Outcome how = Outcome::Refused;      // then it can't be read
  std::optional<UserDataServer> save;  // none though it is Done: there is none
  std::string hash;                    // tells copies on the server apart; "" for one from a file
};

// The device that the server names for a player, as it says to "getGameEnv".
struct Device {
  explicit Device(ServerResponse reply);
  bool hasResponse = false;  // false: nobody has answered, which says nothing about devices
  bool isAny = false, isThis = false;
  std::string sequenceNumber;  // for whatever changes the player's save or device next (servers.h)

  static std::string Key();  // made when it is first asked for
  static std::string Platform();
};

class UserDataSaveCloud : public SceneSingleton<UserDataSaveCloud> {
 public:
  void Initialize() override;

  // ---- by hand ----
  // Done: also on the server.
  void SaveData(std::function<void(Outcome)> result) { Start(Save(std::move(result))); }
  static std::string GetLastSaveTime();  // "" if none ever succeeded
  SaveFound LoadData();                  // from the file
  static bool ResetDataPlatform();       // deletes that file; true: there is none any more

  // ---- the server's copy ----
  void LoadDataNorvane(const std::string& userIndex, std::function<void(SaveFound)> result) {
    Fetch(userIndex, std::move(result), "");
  }
  void CheckSaveInterval(bool isLvUp, bool force);  // sends one if it is time
  // 0: for his other devices; 1: for whoever helps the player
  void SaveToServer(
      int option, std::function<void(Outcome)> result = [](Outcome) {});
  void Replace(std::function<void(Outcome)> result) {  // whichever device is named: the player has chosen this save
    sending_ = Start(Send(0, true, std::move(result), sending_));
  }
  RoutineHandle Sending() const { return sending_; }

  // ---- another save ----
  // Puts it in place of the one here, and its player in place of this one if it names him. The caller then reloads the
  // game; if it is false, nothing has changed.
  static bool ApplySave(const SaveFound& found);
  // Whether it holds nothing new, as this device has sent it or taken it, or the player has decided against it.
  static bool IsRememberedSave(const SaveFound& found);
  static void RememberSave(const std::string& mark, int saveCount);
  // Whether the server's copy holds nothing that this device lacks. Also the device that the server names may have lost
  // what it had sent: an old folder was put back, or the disk was full. So it compares once after each start, before it
  // sends a copy.
  bool HasAll(const SaveFound& found, bool isNamed);
  bool IsCompared() const { return isCompared_; }

 protected:
  void Frame(float seconds) override;

 private:
  struct SaveSnapshot;
  static bool CanUpload();
  static std::optional<SaveSnapshot> Make();
  static void Stamp(const UserDataServer& data);
  SaveFound Read(const std::string& bytes) const;
  void Fetch(const std::string& userIndex, std::function<void(SaveFound)> result, const std::string& damaged);
  Routine Send(int option, bool isChosen, std::function<void(Outcome)> result, RoutineHandle before);
  Routine Save(std::function<void(Outcome)> result);
  void GameLeft();
  void Sent(bool isGood, const SaveSnapshot& copy);

  RoutineHandle sending_;
  std::string sentContent_;
  bool isCompared_ = false;
  bool wasInFront_ = true;
};
