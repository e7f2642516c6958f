// Saves the player's data. All of the data is also accessible through this class, for example UserDataManager::Level():
// see player_record.h.
//
// A changed part is written to the store in memory within 0.1 game seconds, and its backup copy within 15. The store is
// written to the disk every 10 seconds, at each direct save, when the game's time is stopped, when the window is
// minimised, and at the end. While the game's time is stopped, real seconds count. So if the program is killed, the
// player loses up to 10 seconds, but nothing that he has bought, won or claimed.
//
// All changed parts are written to the disk together, so that they always match. Before LoadComplete, only direct saves
// are written. If the disk can't be written or the saves can't be read, a toast tells the player.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "playerdata/owned/player_record.h"
#include "playerdata/saving/save_load.h"

// One part of a snapshot for the save server.
struct UserDataServerInfo {
  std::string type;  // the part's name
  std::string data;  // its JSON, encrypted with the key that all devices of the server share
  FIELDS(type, data)
};

// The player's group in A/B tests.
#define PLAYER_MODES(X) X(A, 0) X(B, 1) X(C, 2) X(D, 3)
ENUM(Mode, int, PLAYER_MODES)

class UserDataManager : public SceneSingleton<UserDataManager>, public PlayerRecord {
 public:
  // ---- saving ----
  float importantSaveTime = 0.1f, allSaveTime = 10, backSaveTime = 15;  // game seconds
  FIELDS(importantSaveTime, allSaveTime, backSaveTime)

  void Load() override;
  void LoadComplete() override;

  // While saving is disabled, nothing is written until the game is loaded again. Used when the account is deleted.
  bool EnableSave() const { return enableSave_; }
  void SetEnableSave(bool enableSave);
  void SaveAll();
  void SaveImportant();
  void SaveBackup();
  // Writes all changed parts at once. The returned function returns whether they are on the disk, and false as long as
  // the disk can't be written. Wait for that before you tell a server about a reward. Otherwise the reward is lost if
  // the program is killed.
  //   co_await Until(UserDataManager::SaveToDisk());
  static std::function<bool()> SaveToDisk();

  // Returns a snapshot of all parts for the save server. If no key is set, logs an error and returns nothing.
  static std::vector<UserDataServerInfo> GetAllData();
  // Whether this computer has the key of the snapshot.
  static bool CanDecrypt(const std::vector<UserDataServerInfo>& items);
  // Returns the time zone in which the snapshot was last played, in seconds ahead of UTC. If `items` is empty, uses the
  // save on this computer.
  static int GetTimeZone(const std::vector<UserDataServerInfo>& items);
  // Replaces the save on this computer by the snapshot. If this function returns false, nothing has changed. Otherwise
  // the caller must reload the game, and until then this manager writes nothing.
  bool SetAllData(const std::vector<UserDataServerInfo>& items);

  // ---- the installation ----
  static bool IsFirstUser();  // true during the first start
  static ::Mode Mode();
  static void SetMode(::Mode mode);

  static std::span<const SaveInfo> Parts();  // all eighteen parts

 protected:
  void Initialize() override;
  void LateFrame(float seconds) override;
  void OnPaused(bool paused) override;
  void OnQuitting() override;

 private:
  friend struct ::SaveData;
  bool Write(bool isBackup, bool importantOnly = false);
  void ShowSaveErrors();

  NorvaneSaveLoad saveLoad_;
  // A part was saved with `direct`, and will be written at the end of the frame.
  static inline bool isDirectSavePending_ = false;
  static inline uint64_t writeCount_ = 0;  // how often all changed parts were written to the store
  bool enableSave_ = false;
  bool isClosed_ = true;  // the player's data isn't loaded, or must not be saved any more
  bool isPaused_ = false;
  bool isTimeStopped_ = false;      // whether the game's time is stopped. Then the three save times count real seconds
  bool hasLostSaves_ = false;       // whether the player must be told that old saves can't be read
  bool wasSaveErrorShown_ = false;  // whether the player was told that the disk can't be written
  float importantTime_ = 0, allTime_ = 0, backupTime_ = 0;
};
