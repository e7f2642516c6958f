// What the player owns and has done. Eighteen parts are saved; fourteen have a header of their own, and the functions
// here stand before the other four: his record, his lessons, clocks and talents.
//
// All of it is static, so that tables and simulations can ask without a manager:
//
//   UserDataManager::UserResourceData.GetCurrency(CurrencyType::Gold)     // with playerdata/owned/resource_data.h
//   UserDataManager::Level()
#pragma once

#include <string>

#include "engine/world/routine.h"
#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"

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

class PlayerRecord {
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

  // ---- the player ----
  static const std::string& InstallVersion();
  static const std::string& InstallTime();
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

 protected:
  struct Player;  // all parts
  static Player player_;
  static ::UserData& UserData;
  static ::UserTutorialData& UserTutorialData;
  static ::UserTimeData& UserTimeData;
  static ::UserTalentData& UserTalentData;

 private:
  template <class T>
  static void Change(T& value, const T& newValue, PlayerTopic topic);
  static void StartShopRefill(const std::string& shopID, int time);
  static ObscuredInteger* Talent(TalentUpgradeType upgradeType);
  static Routine LevelUp();
  static inline RoutineHandle levelUp_;  // waits for its time
};
