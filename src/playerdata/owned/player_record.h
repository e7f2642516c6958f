// What the player owns and has done. It is saved in eighteen parts. Fourteen of them have their own headers. The
// functions here read and change the other four (player_data.h): the player's record, times, lessons and talents.
//
// Everything is static, so that tables and simulations can use it without a manager:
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
  static bool FreeChangeName();  // whether the free change was used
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
  static float Exp();  // gained since the last level
  static void SetExp(float exp);
  static void CheckLevelUp();  // gives all levels that are due, each as soon as it may be shown
  static bool UseExp();        // gives the next level and its rewards if the experience is enough
  // Whether a popup may open that the player didn't ask for: no popup is open, no tutorial runs, no reward flies to its
  // counter, and no new level is due. A new level brings energy for the next sweep, so it also covers open popups.
  static bool CanInterrupt(bool isNewLevel = false);

  // ---- stages; chapters and stages count from 1 ----
  static int SelectedChapterNo();
  static void SetSelectedChapterNo(int chapter);
  static int SelectedStageNo();
  static void SetSelectedStageNo(int stage);
  static int LastStagePlayCount();
  static void SetLastStagePlayCount(int count);
  static int HighestChapter();  // the highest chapter with a cleared stage
  static int Chapter();         // the chapter to play next; last + 1 when everything is cleared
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
  static int GetDungeonAdsCount(StageType stageType);  // how many entries for adverts are left today
  static void UseDungeonAdsCount(StageType stageType);

  // ---- times, on the game clock: moments in UTC, days by the local calendar ----
  static int CurrentDay();  // of the last daily reset
  static int EnergyRefillTime();
  static void SetEnergyRefillTime(int time);
  static int LastOfflineTime();  // in local time, as players read it
  static void SetLastOfflineTime(int time);
  static int LastTouchTime();  // the last touch; an open window doesn't count
  static void SetLastTouchTime(int time);
  static int RestaurantSpeedUpEndTime();
  static void SetRestaurantSpeedUpEndTime(int time);
  static int SpecialRecruitTime();
  static void SetSpecialRecruitTime(int time);
  static int HeroStoneChangeTime();
  static void SetHeroStoneChangeTime(int time);
  static int CrystalJarTime();
  static void SetCrystalJarTime(int time);
  static void StartCrystalJarCooldown(int seconds);  // until the next jar is offered
  // The latest day that the clock has shown. If the clock was set far ahead and back again, those days don't count.
  static int LatestDay();
  // Gives everything that comes daily. Returns false, and gives nothing, if this day has had its reset.
  static bool DailyReset();

  // When an offer of the shop can be bought again, or ends. 0 if it isn't waiting.
  static int GetShopRefillTime(const std::string& shopID);
  static void SetShopRefillTime(const std::string& shopID, int time);
  static int GetShopRefillDays(const std::string& shopID);             // 0 if it waits for a time instead
  static void SetShopRefillDays(const std::string& shopID, int days);  // how many new days have to begin
  // The offer can be bought again after this time. If the clock was set back before, the player could end the wait by
  // setting it forward again. In that case the offer waits for new days instead, which the clock has never shown.
  static void StartShopCooldown(const std::string& shopID, int seconds);
  static void RemoveShopRefillTime(const std::string& shopID);  // the wait is over
  static const OrderedMap<std::string, int>& GetShopRefillDictionary();
  static bool CheckRunningShopRefillTime();

  // ---- lessons ----
  static bool IsClearTutorial(TutorialType type);
  static void AddClearTutorial(TutorialType type);

  // ---- talents ----
  static int GetTalentLv(TalentUpgradeType upgradeType);
  static void AddTalentLv(TalentUpgradeType upgradeType, int addLv);
  static int GetTalentMaxLv_OnlyTalent();  // the cap until all three talents have reached it
  static int GetTalentMaxLv();             // the same, but not above what the account's level allows

 protected:
  struct Player;  // has all eighteen parts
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
  static inline RoutineHandle levelUp_;  // runs until no level is due
};
