// Loads and saves the player's data. It also gives access to the data, for example with UserDataManager::Level(): see
// player_record.h.
//
// The data is saved in two steps. First, each changed part is written to the store, which is in memory: after 0.1 game
// seconds, and as a backup after 15 game seconds. Then the whole store is written to the disk. This happens
//   every 10 game seconds
//   at the end of a frame in which a function has called Save(atOnce)
//   when the game's time stops, when the window is minimised, and when the program ends.
// So if the program is killed, the player loses at most the last 10 seconds, but nothing that he has bought, won or
// claimed. While the game's time is stopped, real seconds are used instead of game seconds.
//
// Before LoadComplete, only Save(atOnce) writes anything. If the game can't write to the disk or can't read the saves,
// a toast tells the player.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "playerdata/owned/player_record.h"
#include "playerdata/saving/save_load.h"

// An encrypted part of the save. A list of all parts is called a snapshot.
struct UserDataServerInfo {
  std::string type;  // the name of the part
  std::string data;  // the encrypted JSON of the part; all devices that use the save server have the same key
  FIELDS(type, data)
};

// The player's group in A/B tests.
#define PLAYER_MODES(X) X(A, 0) X(B, 1) X(C, 2) X(D, 3)
ENUM(Mode, int, PLAYER_MODES)

class UserDataManager : public SceneSingleton<UserDataManager>, public PlayerRecord {
 public:
  // ---- saving ----
  float importantSaveInterval = 0.1f, fullSaveInterval = 10, backupInterval = 15;  // game seconds
  FIELDS(importantSaveInterval, fullSaveInterval, backupInterval)

  void Load() override;
  void LoadComplete() override;
  // Returns false before the player's data is loaded, and as soon as its save is being replaced or deleted.
  static bool IsSaveLoaded() { return IsInstance() && !Instance()->isSaveReadOnly_; }

  // Stops all saves, or allows them again. After SetAllData, nothing is saved until the game is loaded again.
  bool EnableSave() const { return isSavingEnabled_; }
  void SetEnableSave(bool enableSave);
  void SaveAll();        // writes all changed parts to the store
  void SaveImportant();  // writes the changed parts with SaveInfo::Important to the store
  void SaveBackup();     // writes the backups of all changed parts to the store
  // Writes all changed parts to the disk at the end of this frame. Returns a function that tells whether this is done.
  // Before you tell a server that the player has got a reward, wait until the reward is on the disk. Otherwise the
  // player would lose the reward if the program is killed:
  //   co_await Until(UserDataManager::StartSavingToDisk());
  static std::function<bool()> StartSavingToDisk();

  // ---- snapshots for the save server ----

  // Returns an encrypted snapshot of the save, or an empty list if the game's settings contain no encryption key.
  static std::vector<UserDataServerInfo> GetAllData();
  // Whether the game's settings contain the key with which this snapshot was encrypted.
  static bool CanDecrypt(const std::vector<UserDataServerInfo>& snapshot);
  // Returns the time zone in which the snapshot was saved, in seconds ahead of UTC. If `snapshot` is empty, uses the
  // save on this computer.
  static int GetSavedTimeZoneOffset(const std::vector<UserDataServerInfo>& snapshot);
  // Replaces the save on this computer with the snapshot. The caller must then reload the game. Returns false if the
  // snapshot can't be used.
  bool SetAllData(const std::vector<UserDataServerInfo>& snapshot);

  // ---- the installation ----
  static bool IsFirstUser();  // whether this is the first start of the game on this computer
  static ::Mode Mode();
  static void SetMode(::Mode mode);

  static std::span<const SaveInfo> GetPlayerDataParts();  // all eighteen parts

 protected:
  void Initialize() override;
  void OnLateUpdate(float seconds) override;
  void OnPaused(bool paused) override;
  void OnQuitting() override;

 private:
  friend struct ::SaveData;
  bool WriteChangedPartsToStore(bool isBackup, bool isImportantOnly = false);
  void ShowSaveErrors();

  NorvaneSaveLoad saveLoad_;
  static inline bool isImmediateSavePending_ = false;  // whether Save(atOnce) was called in this frame
  static inline uint64_t fullSaveCount_ = 0;           // how often all changed parts were written to the store
  bool isSavingEnabled_ = false;                       // whether the regular saves are on
  // Whether nothing may be written: before the data is loaded, and after saving was disabled.
  bool isSaveReadOnly_ = true;
  bool isSaveReplaced_ = false;    // whether the store contains another save than the memory
  bool isPaused_ = false;          // whether the program is in the background
  bool isTimeStopped_ = false;     // whether the game's time is stopped
  bool hasLostSaves_ = false;      // whether the game must still tell the player that it can't read old saves
  bool wasSavingBlocked_ = false;  // whether the game has told the player that it can't write to the disk
  // Seconds since the last save of each kind.
  float secondsSinceImportantSave_ = 0, secondsSinceFullSave_ = 0, secondsSinceBackup_ = 0;
};
