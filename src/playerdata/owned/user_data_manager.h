// Saves the player's data. It also gives access to all of it, for example UserDataManager::Level(): see
// player_record.h.
//
// A changed part is written to the store, in memory, within 0.1 game seconds, and its backup copy within 15. The store
// is written to the disk every 10 seconds, at every direct save, when the game's time stops, when the window is
// minimised, and at the end. While the game's time stands still, real seconds count. So a program that is killed loses
// up to 10 seconds, but nothing that was paid for, won or claimed.
//
// All changed parts go to the disk together, so that they always fit each other. Before LoadComplete, only direct saves
// are written. If the disk can't be written, or the saves can't be read, the player is told.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "playerdata/owned/player_record.h"
#include "playerdata/saving/save_load.h"

// One part, as it is kept on the save server.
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

  // While it is off, nothing is written until the game is loaded again. For deleting the account.
  bool EnableSave() const { return enableSave_; }
  void SetEnableSave(bool enableSave);
  void SaveAll();
  void SaveImportant();
  void SaveBackup();
  // Writes at once. The returned function tells whether everything that had changed by this call is on the disk. Wait
  // for it before a server is told of a gain: otherwise the gain is lost if the program is killed. It stays false while
  // the disk can't be written.
  //   co_await Until(UserDataManager::OnDisk());
  static std::function<bool()> OnDisk();

  // All parts for the save server. Empty, with a report, if no key is set.
  static std::vector<UserDataServerInfo> GetAllData();
  static bool CanDecrypt(const std::vector<UserDataServerInfo>& items);  // by the keys of this computer
  // The time zone in which this save was last played, in seconds ahead of UTC. If `items` is empty, that of the save on
  // this computer.
  static int ZoneOf(const std::vector<UserDataServerInfo>& items);
  // Replaces the save on this computer. If it returns false, nothing has changed. Otherwise the caller has to reload
  // the game, and this manager writes nothing more.
  bool SetAllData(const std::vector<UserDataServerInfo>& items);

  // ---- the installation ----
  static bool IsFirstUser();  // during the first start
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
  void TellWhetherSavesWork();

  NorvaneSaveLoad saveLoad_;
  static inline bool saveNow_ = false;     // a direct save waits for the end of the frame
  static inline uint64_t writeCount_ = 0;  // how often all changed parts were written to the store
  bool enableSave_ = false;
  bool isClosed_ = true;  // nothing is loaded yet, or nothing may be saved any more
  bool isPaused_ = false;
  bool standsStill_ = false;  // the game's time, which importantTime_ and the others follow
  bool hasLost_ = false;      // old saves can't be read, and the player must be told
  bool isToldStuck_ = false;  // the player was told that the disk can't be written
  float importantTime_ = 0, allTime_ = 0, backupTime_ = 0;
};
