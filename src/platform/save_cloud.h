// Saves and loads snapshots of the player's whole save. One snapshot is a file on this computer, which the player saves
// and loads in a popup. Another is on the save server, for the player's other devices.
//
// The server's snapshot is uploaded when the player asks for it, when he leaves the game, and at intervals. The server
// knows one active device for each player, and only that one may replace the snapshot. Another device must ask the
// player first, because the snapshot may contain progress from the active device. A snapshot that can't be read
// completely is an error, and never counts as "no save".
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "net/server_response.h"
#include "playerdata/owned/user_data_manager.h"

// A snapshot. The fields before `dataList` describe the save in the popups in which the player chooses one.
struct UserDataServer {
  std::string name, profileID, profileFrame, profileName;
  int lv = 0;
  float exp = 0;
  BigInteger energy, gold, jewel, crystal;
  std::vector<UserDataServerInfo> dataList;
  std::string saveTime;  // the time of the last play in the player's time zone, such as "2026-07-17 18:40:00"
  std::string userkey;
  int saveCount = 0;  // how many snapshots the player's devices had made before, including this one
  FIELDS(name, profileID, profileFrame, profileName, lv, exp, energy, gold, jewel, crystal, dataList, saveTime, userkey,
         saveCount)

  static UserDataServer DescribeLocalSave();  // without `dataList`
  // `saveTime` on the game clock, in UTC, so that snapshots from different time zones can be compared.
  int GetTimestamp() const;
};

// The result of loading a snapshot.
struct LoadedSave {
  Outcome outcome = Outcome::Refused;  // Refused: the snapshot can't be read
  std::optional<UserDataServer> save;  // empty although `how` is Done: there is no snapshot
  std::string hash;                    // identifies a snapshot of the server; "" for one from a file
};

// The active device of a player: the one that may upload his save. The server names it in its response to "getGameEnv".
struct Device {
  explicit Device(ServerResponse response);
  bool hasResponse = false;  // if false, the other fields are unknown
  bool exists = false, isThisDevice = false;
  std::string sequenceNumber;  // must be sent with the next change of the player's save or active device (servers.h)

  static std::string GetKey();  // identifies this device; created at the first call
  static std::string GetPlatform();
};

class UserDataSaveCloud : public SceneSingleton<UserDataSaveCloud> {
 public:
  void Initialize() override;

  // ---- called by the player ----
  // Saves to a file on this computer and, if there is a save server, to that server. Outcome::Done then means that the
  // server has the save.
  void SaveData(std::function<void(Outcome)> callback) { Start(SaveEverywhere(std::move(callback))); }
  static std::string GetLastSaveTime();  // of SaveData; "" if it has never succeeded
  LoadedSave LoadData();                 // loads the file
  static bool ResetDataPlatform();       // deletes the file; returns whether it is gone

  // ---- the server's snapshot ----
  void LoadDataNorvane(const std::string& userIndex, std::function<void(LoadedSave)> callback) {
    Download(userIndex, std::move(callback), "");
  }
  // Uploads a snapshot after a level-up or if the last upload was a day ago; `force`: always.
  void CheckSaveInterval(bool isLvUp, bool force);
  // Uploads a snapshot. `option` 0: for the player's other devices; 1: for the player support.
  void SaveToServer(
      int option, std::function<void(Outcome)> callback = [](Outcome) {});
  // Uploads a snapshot even if another device is active, because the player has chosen this device's save.
  void ReplaceServerSave(std::function<void(Outcome)> callback) {
    upload_ = Start(Upload(0, true, std::move(callback), upload_));
  }
  RoutineHandle GetUpload() const { return upload_; }

  // ---- saves of other devices ----
  // Replaces the save on this device, and its player if the snapshot names one. The caller must then reload the game.
  // Returns false if nothing has changed.
  static bool ApplySave(const LoadedSave& loadedSave);
  // Whether this device has already uploaded or loaded this snapshot, or the player has rejected it.
  static bool IsRememberedSave(const LoadedSave& loadedSave);
  static void RememberSave(const std::string& hash, int saveCount);
  // Returns whether the server's snapshot contains nothing that this device lacks. Until this was true once, the device
  // uploads no snapshots. This is checked after each start even on the active device, because its save may be older
  // than its last upload, for example if an old folder was restored.
  bool CheckServerSave(const LoadedSave& loadedSave, bool isActiveDevice);
  bool IsServerSaveChecked() const { return isServerSaveChecked_; }

 protected:
  void Frame(float seconds) override;

 private:
  struct SaveSnapshot;
  static bool CanUpload();
  static std::optional<SaveSnapshot> MakeSnapshot();
  static void StoreSaveTime(const UserDataServer& data);
  LoadedSave ReadSnapshot(const std::string& bytes) const;
  // Downloads the snapshot of a player. `damagedHash` is the hash of the last one that couldn't be read, or "".
  void Download(const std::string& userIndex, std::function<void(LoadedSave)> callback, const std::string& damagedHash);
  Routine Upload(int option, bool isChosen, std::function<void(Outcome)> callback, RoutineHandle previousUpload);
  Routine SaveEverywhere(std::function<void(Outcome)> callback);
  void UploadBeforeExit();
  void OnUploaded(bool isSuccess, const SaveSnapshot& snapshot);

  RoutineHandle upload_;
  std::string uploadedContent_;  // SaveSnapshot::content of the last upload
  bool isServerSaveChecked_ = false;
  bool hadFocus_ = true;
};
