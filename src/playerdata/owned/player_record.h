// Everything that the player owns and has done. It is saved in eighteen parts. Fourteen of them have their own headers.
// The functions here read and change the other four (player_data.h): the player's record, times, tutorials and talents.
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
  static bool InGameSpeedX3();  // whether the third battle speed is unlocked
  static const std::string& Name();
  static void SetName(const std::string& name);
  static bool FreeChangeName();  // whether the free name change was used
  static void SetFreeChangeName(bool freeChangeName);
  static const std::string& ProfileImageID();
  static void SetProfileImageID(const std::string& id);
  static const std::string& ProfileFrameID();
  static void SetProfileFrameID(const std::string& id);
  static const std::string& ProfileNameID();
  static void SetProfileNameID(const std::string& id);

  // ---- levels: the player only gains them in the restaurant, while no tutorial runs ----
  static int Level();
  static void SetLevel(int level);
  static float Exp();  // experience since the last level-up
  static void SetExp(float exp);
  static void CheckLevelUp();  // starts the pending level-ups, each as soon as its popup may open
  static bool UseExp();        // gives the next level and its rewards; false if the experience isn't enough
  // Whether the game may open a popup that the player didn't ask for: no popup is open, no tutorial runs, no reward
  // flies to its counter, and no level-up is pending. `isNewLevel` is true for the level-up popup itself. It may open
  // in front of other popups, because it gives energy that the player may need there.
  static bool CanInterrupt(bool isNewLevel = false);

  // ---- stages; chapters and stages count from 1 ----
  static int SelectedChapterNo();
  static void SetSelectedChapterNo(int chapter);
  static int SelectedStageNo();
  static void SetSelectedStageNo(int stage);
  static int LastStagePlayCount();
  static void SetLastStagePlayCount(int count);
  static int HighestChapter();  // the highest chapter with a cleared stage
  static int Chapter();         // the next chapter to play; the last chapter + 1 when all are cleared
  static int StageNo();         // the highest cleared stage of Chapter()
  static int HighestStageNo();  // the highest cleared stage of HighestChapter()
  static void GetLastClearStageNo(int& chapter, int& stageNo);
  static bool IsOpenStage(int chapter, int stage);
  static bool IsClearStage(int chapter, int stage);
  static void AddClearStage(int chapter, int stage);
  static void AddNewOpenChapter(int chapter);
  static bool IsNewOpenChapter(int chapter);
  static bool IsNewOpenChapter();
  static void ClearNewOpenChapter();

  // ---- dungeons ----
  static int GetDungeonLv(StageType stageType);  // the level to play next
  static void AddDungeonLv(StageType stageType, int addLv);
  static void SetDungeonLv(StageType stageType, int lv);
  static int GetDungeonAdsCount(StageType stageType);  // how often adverts can replace a ticket today
  static void UseDungeonAdsCount(StageType stageType);

  // ---- times of the game clock: timestamps in UTC, days of the local calendar ----
  static int CurrentDay();  // the day of the last daily reset
  static int EnergyRefillTime();
  static void SetEnergyRefillTime(int time);
  static int LastOfflineTime();  // in local time
  static void SetLastOfflineTime(int time);
  static int LastTouchTime();  // the last input; an open window alone doesn't count
  static void SetLastTouchTime(int time);
  static int RestaurantSpeedUpEndTime();
  static void SetRestaurantSpeedUpEndTime(int time);
  static int SpecialRecruitTime();
  static void SetSpecialRecruitTime(int time);
  static int HeroStoneChangeTime();
  static void SetHeroStoneChangeTime(int time);
  static int CrystalJarTime();
  static void SetCrystalJarTime(int time);
  static void StartCrystalJarCooldown(int seconds);  // starts the time until the next jar is offered
  // The latest day with a daily reset. If the clock was set far ahead and back again, the wrong days don't count.
  static int LatestDay();
  // Gives the player everything that comes daily. Returns false and gives nothing if this day has already had its
  // reset.
  static bool DailyReset();

  // When a product of the shop can be bought again, or when its offer ends. 0 if neither is pending.
  static int GetShopRefillTime(const std::string& shopID);
  static void SetShopRefillTime(const std::string& shopID, int time);
  static int GetShopRefillDays(const std::string& shopID);  // 0 if the product waits for a time instead
  // How many new days must begin before the product can be bought again.
  static void SetShopRefillDays(const std::string& shopID, int days);
  // Starts the time until the product can be bought again. If the clock was set back earlier, the player could skip the
  // time by setting it forward again. In that case the product waits for new days instead, which the clock hasn't shown
  // yet.
  static void StartShopCooldown(const std::string& shopID, int seconds);
  static void RemoveShopRefillTime(const std::string& shopID);  // ends the cooldown or the offer
  static const OrderedMap<std::string, int>& GetShopRefillDictionary();
  static bool CheckRunningShopRefillTime();

  // ---- tutorials ----
  static bool IsClearTutorial(TutorialType type);
  static void AddClearTutorial(TutorialType type);

  // ---- talents ----
  static int GetTalentLv(TalentUpgradeType upgradeType);
  static void AddTalentLv(TalentUpgradeType upgradeType, int addLv);
  static int GetTalentMaxLv_OnlyTalent();  // the present limit, which rises when all three talents have reached it
  static int GetTalentMaxLv();             // the same, but also limited by the player's level

 protected:
  struct Player;  // contains all eighteen parts
  static Player player_;
  static ::UserData& UserData;
  static ::UserTutorialData& UserTutorialData;
  static ::UserTimeData& UserTimeData;
  static ::UserTalentData& UserTalentData;

 private:
  template <class T>
  static void SetAndNotify(T& value, const T& newValue, PlayerTopic topic);
  static void SetRefillTime(const std::string& shopID, int time);
  static ObscuredInteger* FindTalent(TalentUpgradeType upgradeType);
  static Routine LevelUp();
  static inline RoutineHandle levelUp_;  // runs until no level-up is pending
};
