// Saves and loads snapshots. A snapshot is a copy of the player's whole save. There are two of them: a file on this
// computer, which the player saves and loads in a popup, and the server's snapshot, for the player's other devices.
//
// The server's snapshot is uploaded when the player wants it, when he leaves the game, and once a day. Each player has
// one active device, and only this device may replace the server's snapshot. Any other device must ask the player
// first, because the snapshot may contain progress from the active device.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "net/server_response.h"
#include "playerdata/owned/user_data_manager.h"

// A snapshot of a save. Popups show the fields before `dataList` as a summary.
struct UserDataServer {
  std::string name, profileID, profileFrame, profileName;
  int lv = 0;
  float exp = 0;
  BigInteger energy, gold, jewel, crystal;
  std::vector<UserDataServerInfo> dataList;
  std::string saveTime;  // when the player last played, in his time zone, such as "2026-07-17 18:40:00"
  std::string userkey;
  int saveCount = 0;  // the number of this snapshot; later snapshots of the same player have higher numbers
  FIELDS(name, profileID, profileFrame, profileName, lv, exp, energy, gold, jewel, crystal, dataList, saveTime, userkey,
         saveCount)

  static UserDataServer DescribeLocalSave();  // without `dataList`
  // Returns `saveTime` in seconds, in UTC.
  int GetTimestamp() const;
};

// The result of loading a snapshot.
struct LoadedSave {
  Outcome outcome = Outcome::Refused;  // Done: loaded, or there is no snapshot; Refused: the snapshot can't be read
  std::optional<UserDataServer> save;  // empty if no snapshot was loaded
  std::string hash;                    // identifies the server's snapshot; "" if the snapshot is from a file
};

// The active device of a player. His other devices can't upload saves.
struct Device {
  explicit Device(ServerResponse response);  // the response to the request "getGameEnv"
  bool isKnown = false;                      // if false, the other fields are unknown
  bool exists = false, isThisDevice = false;
  // The next request that changes the save or the active device must contain this number (see servers.h).
  std::string nextSequenceNumber;

  static std::string GetKey();  // the random key of the device on which the game runs
  static std::string GetPlatform();
};

enum class UploadPurpose { OtherDevices = 0, PlayerSupport = 1 };  // the server gets these numbers

class UserDataSaveCloud : public SceneSingleton<UserDataSaveCloud> {
 public:
  void Initialize() override;

  // ---- called by the player ----
  // Saves to a file on this computer and, if there is a save server, to that server. Outcome::Done then means that the
  // server has the save.
  void SaveData(std::function<void(Outcome)> callback) { Start(SaveEverywhere(), std::move(callback)); }
  static std::string GetLastSaveTime();  // the time of the last successful SaveData, or ""
  LoadedSave LoadData();                 // loads the snapshot from the file on this computer
  static bool ResetDataPlatform();       // deletes the file on this computer; returns false after an error

  // ---- the server's snapshot ----
  void LoadDataNorvane(const std::string& userIndex, std::function<void(LoadedSave)> callback) {
    Download(userIndex, std::move(callback), "");
  }
  // Uploads a snapshot if the last upload was a day ago, if the player's level has increased, or if `force` is true.
  void CheckSaveInterval(bool isLvUp, bool force);
  // Uploads a snapshot. For UploadPurpose::OtherDevices, this device must be the active device.
  void SaveToServer(
      UploadPurpose purpose, std::function<void(Outcome)> callback = [](Outcome) {});
  // Uploads a snapshot even if another device is active. Ask the player before you call this function.
  void ReplaceServerSave(std::function<void(Outcome)> callback) {
    constexpr bool mustReplace = true;
    upload_ = Start(Upload(UploadPurpose::OtherDevices, mustReplace, upload_), std::move(callback));
  }
  RoutineHandle GetUpload() const { return upload_; }

  // ---- saves of other devices ----
  // Replaces this device's save by `loadedSave`. If this returns true, the caller must reload the game. If `loadedSave`
  // can't be used, this returns false and changes nothing.
  static bool ApplySave(const LoadedSave& loadedSave);
  // Returns whether the snapshot was already uploaded, loaded or rejected on this device.
  static bool HasThisDeviceSeenSave(const LoadedSave& loadedSave);
  static void RememberSeenSave(const std::string& hash, int saveCount);
  // Returns false if the server's snapshot may contain newer progress. This device can't upload snapshots before this
  // function has returned true.
  bool CheckServerHasNoNewSave(const LoadedSave& serverSave, bool isActiveDevice);
  bool HasSeenLatestServerSave() const { return hasSeenLatestServerSave_; }

 protected:
  void OnUpdate(float seconds) override;

 private:
  struct SaveSnapshot;
  static bool CanUpload();
  static std::optional<SaveSnapshot> MakeSnapshot();
  static void StoreSaveTimeAndLevel(const UserDataServer& data);
  LoadedSave ReadSnapshot(const std::string& bytes) const;
  // Downloads the server's snapshot of a player. If the downloaded snapshot is damaged, the function calls itself
  // again, with the hash of this snapshot as `damagedHash`. In the first call, `damagedHash` is "".
  void Download(const std::string& userIndex, std::function<void(LoadedSave)> callback, const std::string& damagedHash);
  ResultRoutine<Outcome> Upload(UploadPurpose purpose, bool mustReplace, RoutineHandle previousUpload);
  ResultRoutine<Outcome> SaveEverywhere();
  void UploadBeforeExit();
  void OnUploaded(bool isSuccess, const SaveSnapshot& snapshot);

  RoutineHandle upload_;
  std::string uploadedContentHash_;  // SaveSnapshot::contentHash of the last upload
  bool hasSeenLatestServerSave_ = false;
  bool hadFocus_ = true;
};
