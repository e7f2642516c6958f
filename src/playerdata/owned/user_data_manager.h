// Saves the player's data, and is the door to it: what he owns and has done stands in player_record.h, and is reached
// as UserDataManager::Level().
//
// A changed part is written to the store within 0.1 game seconds, its copy within 15; every 10 seconds, at every direct
// save, in a pause and at the end all goes to the disk, and whenever the game's time stops: then real seconds count. So
// a program that is killed loses those few seconds, but nothing that was paid for, won or claimed. All parts that
// changed are always written together, so that what is found later belongs together. Nothing is written before
// LoadComplete but direct saves. If the disk takes nothing, or gives nothing back, the player is told.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "playerdata/owned/player_record.h"
#include "playerdata/saving/save_load.h"

// A part as the save server keeps it.
struct UserDataServerInfo {
  std::string type;  // the part's name
  std::string data;  // its JSON, encrypted with the key that all devices of the server share
  FIELDS(type, data)
};

// The group of players in whose game something is tried out.
#define PLAYER_MODES(X) X(A, 0) X(B, 1) X(C, 2) X(D, 3)
ENUM(Mode, int, PLAYER_MODES)

class UserDataManager : public SceneSingleton<UserDataManager>, public PlayerRecord {
 public:
  // ---- saving ----
  float importantSaveTime = 0.1f, allSaveTime = 10, backSaveTime = 15;  // game seconds
  FIELDS(importantSaveTime, allSaveTime, backSaveTime)

  void Load() override;
  void LoadComplete() override;

  // Switched off, nothing more is written until the game loads anew: for whoever deletes the account.
  bool EnableSave() const { return enableSave_; }
  void SetEnableSave(bool enableSave);
  void SaveAll();
  void SaveImportant();
  void SaveBackup();
  // Writes at once, and answers whether all that has changed up to now is on the disk: a server may hear of a gain only
  // then, or it is lost with the program. While the disk takes nothing, it isn't.
  //   co_await Until(UserDataManager::OnDisk());
  static std::function<bool()> OnDisk();

  // All parts as the save server keeps them. Empty, with a report, if no key is set.
  static std::vector<UserDataServerInfo> GetAllData();
  static bool CanOpen(const std::vector<UserDataServerInfo>& items);  // with the keys of this computer
  // How many seconds the clocks were ahead of UTC where that was played last, or this diner if it is empty.
  static int ZoneOf(const std::vector<UserDataServerInfo>& items);
  // Replaces what is saved here, all or nothing. The caller then reloads the game; this manager writes no more.
  bool SetAllData(const std::vector<UserDataServerInfo>& items);

  // ---- the installation ----
  static bool IsFirstUser();  // the first start has not ended yet
  static ::Mode Mode();
  static void SetMode(::Mode mode);

  static std::span<const SaveInfo> Parts();  // all that is saved

 protected:
  void Initialize() override;
  void LateFrame(float seconds) override;
  void Paused(bool paused) override;
  void Quitting() override;

 private:
  friend struct ::SaveData;
  bool Write(bool isBackup, bool importantOnly = false);
  void TellWhetherSavesWork();

  NorvaneSaveLoad saveLoad_;
  static inline bool saveNow_ = false;     // a direct save waits for the end of the frame
  static inline uint64_t writeCount_ = 0;  // how often all that was due was handed to the store
  bool enableSave_ = false;
  bool isClosed_ = true;  // nothing was loaded that could be saved, or nothing may be saved any more
  bool isPaused_ = false;
  bool standsStill_ = false;  // the game's time, by which the schedules go
  bool hasLost_ = false;      // the player's old saves can't be read, which he has to hear
  bool isToldStuck_ = false;  // the player knows that nothing reaches the disk
  float importantTime_ = 0, allTime_ = 0, backupTime_ = 0;
};
