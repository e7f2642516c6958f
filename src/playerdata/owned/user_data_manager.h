// The player's data: its eighteen parts, how they are saved, and the record of the player itself.
//
// All but the saving is static, so that tables and simulations can ask without a manager:
//
//   UserDataManager::UserResourceData.GetCurrency(CurrencyType::Gold)     // with playerdata/owned/resource_data.h
//   UserDataManager::Level()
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

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_load.h"

enum class PlayerTopic;
struct UserOptionData;
struct UserData;
struct UserShopData;
struct UserTutorialData;
struct UserResourceData;
struct UserTimeData;
struct UserHeroData;
struct UserTalentData;
struct UserRelicData;
struct UserRestaurantData;
struct UserDailyQuestData;
struct UserAchievementData;
struct UserAttendanceData;
struct UserMailData;
struct UserStatData;
struct UserRiftData;
struct UserInfinityData;
struct UserProfileData;

// A part as the save server keeps it.
struct UserDataServerInfo {
  std::string type;  // the part's name
  std::string data;  // its JSON, encrypted with the key that all devices of the server share
  FIELDS(type, data)
};

// The group of players in whose game something is tried out.
#define PLAYER_MODES(X) X(A, 0) X(B, 1) X(C, 2) X(D, 3)
ENUM(Mode, int, PLAYER_MODES)

class UserDataManager : public SceneSingleton<UserDataManager> {
 public:
  static ::UserOptionData& UserOptionData;
  static ::UserShopData& UserShopData;
  static ::UserResourceData& UserResourceData;
  static ::UserHeroData& UserHeroData;
  static ::UserRelicData& UserRelicData;
  static ::UserRestaurantData& UserRestaurantData;
  static ::UserDailyQuestData& UserDailyQuestData;
  static ::UserAchievementData& UserAchievementData;
  static ::UserAttendanceData& UserAttendanceData;
  static ::UserMailData& UserMailData;
  static ::UserStatData& UserStatData;
  static ::UserRiftData& UserRiftData;
  static ::UserInfinityData& UserInfinityData;
  static ::UserProfileData& UserProfileData;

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
  static const std::string& InstallVersion();
  static const std::string& InstallTime();

  // ---- the player's record ----
  static int IsCheater();
  static void SetIsCheater(int isCheater);
  static bool Review();
  static void SetReview(bool review);
  static bool AutoCollect();
  static void SetAutoCollect(bool autoCollect);
  static int BattleSpeedStep();
  static void SetBattleSpeedStep(int step);
  static bool InGameSpeedX3();  // the third speed is unlocked
  static const std::string& Name();
  static void SetName(const std::string& name);
  static bool FreeChangeName();  // has been used
  static void SetFreeChangeName(bool freeChangeName);
  static const std::string& ProfileImageID();
  static void SetProfileImageID(const std::string& id);
  static const std::string& ProfileFrameID();
  static void SetProfileFrameID(const std::string& id);
  static const std::string& ProfileNameID();
  static void SetProfileNameID(const std::string& id);

  // ---- levels: they rise in the restaurant, when no lesson runs ----
  static int Level();
  static void SetLevel(int level);
  static float Exp();  // gathered in this level
  static void SetExp(float exp);
  static RoutineHandle CheckLevelUp();  // runs until the levels that are due have come
  static bool UseExp();                 // the next level, if the experience is enough, with what it gives

  // ---- stages; chapters and stages count from 1 ----
  static int SelectedChapterNo();
  static void SetSelectedChapterNo(int chapter);
  static int SelectedStageNo();
  static void SetSelectedStageNo(int stage);
  static int LastStagePlayCount();
  static void SetLastStagePlayCount(int count);
  static int HighestChapter();  // in which a stage was cleared
  static int Chapter();         // to play next; one above the last when all is cleared
  static int StageNo();         // the highest cleared in Chapter()
  static int HighestStageNo();  // the highest cleared in HighestChapter()
  static void GetLastClearStageNo(int& chapter, int& stageNo);
  static bool IsOpenStage(int chapter, int stage);
  static bool IsClearStage(int chapter, int stage);
  static void AddClearStage(int chapter, int stage);
  static void AddNewOpenChapter(int chapter);
  static bool IsNewOpenChapter(int chapter);
  static bool IsNewOpenChapter();
  static void ClearNewOpenChapter();

  // ---- dungeons ----
  static int GetDungeonLv(StageType stageType);  // to play next
  static void AddDungeonLv(StageType stageType, int addLv);
  static void SetDungeonLv(StageType stageType, int lv);
  static int GetDungeonAdsCount(StageType stageType);  // entries for adverts that are left today
  static void UseDungeonAdsCount(StageType stageType);

  // ---- times, on the game clock: moments in UTC, days by the local calendar ----
  static int CurrentDay();  // of the last daily reset
  static void SetCurrentDay(int day);
  static int EnergyRefillTime();
  static void SetEnergyRefillTime(int time);
  static int LastOfflineTime();  // local: people read it
  static void SetLastOfflineTime(int time);
  static int LastTouchTime();  // when he really played last
  static void SetLastTouchTime(int time);
  static int RestaurantSpeedUpEndTime();
  static void SetRestaurantSpeedUpEndTime(int time);
  static int SpecialRecruitTime();
  static void SetSpecialRecruitTime(int time);
  static int HeroStoneChangeTime();
  static void SetHeroStoneChangeTime(int time);
  static int CrystalJarTime();
  static void SetCrystalJarTime(int time);
  static void PauseCrystalJar(int seconds);  // until the next one
  static int LatestDay();                    // that the clock has shown, but for far trips that it came back from
  static bool DailyReset();  // what each day brings; false, and nothing, if this one has brought it before

  // When a shop's offer can be bought again, or ends; 0: no time runs.
  static int GetShopRefillTime(const std::string& shopID);
  static void SetShopRefillTime(const std::string& shopID, int time);
  static int GetShopRefillDays(const std::string& shopID);             // 0: it waits for a moment, not for days
  static void SetShopRefillDays(const std::string& shopID, int days);  // as many have to begin that never did before
  // It can be bought again after so long. But if the clock was set back, setting it forward again would do for that:
  // then as many days have to begin that it has never shown.
  static void PauseShop(const std::string& shopID, int seconds);
  static void RemoveShopRefillTime(const std::string& shopID);  // it has come
  static const OrderedMap<std::string, int>& GetShopRefillDictionary();
  static bool CheckRunningShopRefillTime();

  // ---- lessons ----
  static bool IsClearTutorial(TutorialType type);
  static void AddClearTutorial(TutorialType type);

  // ---- talents ----
  static int GetTalentLv(TalentUpgradeType upgradeType);
  static void AddTalentLv(TalentUpgradeType upgradeType, int addLv);
  static int GetTalentMaxLv_OnlyTalent();  // until all three have reached it
  static int GetTalentMaxLv();             // and as the account's level allows

  static std::span<const SaveInfo> Parts();  // all that is saved

 protected:
  void Initialize() override;
  void LateFrame(float seconds) override;
  void Paused(bool paused) override;
  void Quitting() override;

 private:
  friend struct ::SaveData;
  struct Player;
  static Player player_;
  bool Write(bool isBackup, bool importantOnly = false);
  void TellWhetherSavesWork();
  template <class T>
  static void Change(T& value, const T& newValue, PlayerTopic topic);
  static void StartShopRefill(const std::string& shopID, int time);
  static ObscuredInteger* Talent(TalentUpgradeType upgradeType);
  Routine LevelUp();
  RoutineHandle levelUp_;  // waits for its time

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

  static ::UserData& UserData;
  static ::UserTutorialData& UserTutorialData;
  static ::UserTimeData& UserTimeData;
  static ::UserTalentData& UserTalentData;
};
