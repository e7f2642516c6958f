// PlayerRecord gives access to everything that is saved about the player. The data is divided into eighteen parts. Most
// parts are public members, and each of them has its own header. The other four parts are defined in player_data.h, and
// are read and changed by functions of this class.
//
// All members are static. So tables and simulations can use them without an instance of UserDataManager:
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
  static int IsCheater();  // returns 1 if the server has locked the player out of the game
  // Also opens or closes the popup that locks the game.
  static void SetIsCheater(int isCheater);
  static bool Review();  // returns whether the game has asked the player for a rating
  static void SetReview(bool review);
  static bool AutoCollect();
  static void SetAutoCollect(bool autoCollect);
  static int BattleSpeedStep();
  static void SetBattleSpeedStep(int step);
  static bool InGameSpeedX3();  // whether the third battle speed is unlocked
  static const std::string& Name();
  static void SetName(const std::string& name);
  static bool FreeChangeName();  // whether the player has used his free name change
  static void SetFreeChangeName(bool freeChangeName);
  static const std::string& ProfileImageID();
  static void SetProfileImageID(const std::string& id);
  static const std::string& ProfileFrameID();
  static void SetProfileFrameID(const std::string& id);
  static const std::string& ProfileNameID();  // returns the id of the style in which the player's name is shown
  static void SetProfileNameID(const std::string& id);

  // ---- levels: level-ups only happen in the restaurant, while no tutorial runs ----
  static int Level();
  static void SetLevel(int level);
  static float Exp();  // experience since the last level-up
  static void SetExp(float exp);
  static void CheckLevelUp();  // starts all level-ups for which the player has enough experience
  static bool UseExp();        // gives the next level and its rewards; false if the experience isn't enough
  // Whether the game may now open a popup by itself, for example an offer. The level-up popup may also open in front of
  // other popups.
  static bool CanOpenAutomaticPopup(bool isLevelUpPopup = false);

  // ---- stages; chapters and stages count from 1 ----
  static int SelectedChapterNo();
  static void SetSelectedChapterNo(int chapter);
  static int SelectedStageNo();
  static void SetSelectedStageNo(int stage);
  // Returns how often the player has started the first stage that he hasn't cleared yet.
  static int LastStagePlayCount();
  static void SetLastStagePlayCount(int count);
  static int HighestChapter();  // the highest chapter with a cleared stage
  static int Chapter();         // the next chapter to play; last chapter + 1 if the player has cleared all chapters
  static int StageNo();         // the highest cleared stage of Chapter()
  static int HighestStageNo();  // the highest cleared stage of HighestChapter()
  // Sets both parameters to the highest cleared stage. Ignores chapters that this build doesn't support.
  static void GetLastClearStageNo(int& chapter, int& stageNo);
  // Returns whether the player has cleared the previous stage. Stage 1 is always open, even in a locked chapter.
  static bool IsOpenStage(int chapter, int stage);
  static bool IsClearStage(int chapter, int stage);
  static void AddClearStage(int chapter, int stage);
  static void AddNewOpenChapter(int chapter);  // marks a chapter as new, but doesn't unlock it
  static bool IsNewOpenChapter(int chapter);
  static bool IsNewOpenChapter();
  static void ClearNewOpenChapter();  // marks all chapters as seen

  // ---- dungeons ----
  static int GetDungeonLv(StageType stageType);  // the level to play next
  // Raises the level to play next. If the dungeon has no level yet, only sets it to 1.
  static void AddDungeonLv(StageType stageType, int clearedLevels);
  static void SetDungeonLv(StageType stageType, int level);
  // Returns how often the player can still enter this dungeon today by watching an advert.
  static int GetDungeonAdsCount(StageType stageType);
  static void UseDungeonAdsCount(StageType stageType);

  // ---- times of the game clock in UTC, and days of the local calendar ----
  static int CurrentDay();        // the day of the last daily reset
  static int EnergyRefillTime();  // returns when the wait for the next energy began, not when it ends
  static void SetEnergyRefillTime(int time);
  static int LastOfflineTime();  // when the player last left the game, in local time
  static void SetLastOfflineTime(int time);
  static int LastTouchTime();  // when the player last tapped or pressed a key
  static void SetLastTouchTime(int time);
  static int RestaurantSpeedUpEndTime();
  static void SetRestaurantSpeedUpEndTime(int time);
  static int SpecialRecruitTime();
  static void SetSpecialRecruitTime(int time);
  static int HeroStoneChangeTime();
  static void SetHeroStoneChangeTime(int time);
  static int CrystalJarTime();
  static void SetCrystalJarTime(int endTime);
  static void StartCrystalJarCooldown(int seconds);  // the next crystal jar is offered after this cooldown
  static int GetLatestResetDay();                    // the latest day with a daily reset
  // Refills the dungeon tickets, and renews everything else that is limited per day. Returns false if no reset is due
  // (see UserTimeData::BeginDay).
  //
  // If there is a server for the rift, the rift's tickets are refilled only after a server has told the time since the
  // start of the game. Otherwise the player could set his clock ahead again and again, to win more points than the
  // other players.
  static bool DailyReset();

  // ---- cooldowns and limited offers of the shop ----

  // Returns the time when the product's cooldown or limited offer ends, or 0 if nothing is running.
  static int GetShopRefillTime(const std::string& shopID);
  static void SetShopRefillTime(const std::string& shopID, int refillTime);
  // Returns the remaining days of a cooldown that is counted in days. Returns 0 for other cooldowns.
  static int GetRemainingCooldownDays(const std::string& shopID);
  static void SetRemainingCooldownDays(const std::string& shopID, int days);
  // Starts the cooldown of a product. If the clock was set back, counts the cooldown in days, because a cooldown in
  // seconds could end too early when the player corrects the clock.
  static void StartShopCooldown(const std::string& shopID, int seconds);
  static void RemoveShopRefillTime(const std::string& shopID);  // ends the cooldown or the offer
  static const OrderedMap<std::string, int>& GetShopRefillDictionary();
  static bool CheckRunningShopRefillTime();  // whether any cooldown or limited offer is running

  // ---- tutorials ----
  static bool IsClearTutorial(TutorialType type);
  static void AddClearTutorial(TutorialType type);

  // ---- talents ----
  static int GetTalentLv(TalentUpgradeType upgradeType);
  static void AddTalentLv(TalentUpgradeType upgradeType, int addedLevels);
  // Returns the current maximum level of talents. The maximum rises by 10 when all talents have reached it.
  static int GetTalentMaxLv_OnlyTalent();
  static int GetTalentMaxLv();  // like GetTalentMaxLv_OnlyTalent, but the player's level also limits the result

 protected:
  static void RefillDailyTickets(StageType dungeon);
  struct Player;  // contains all eighteen parts of the player's data
  static Player player_;
  static ::UserData& UserData;
  static ::UserTutorialData& UserTutorialData;
  static ::UserTimeData& UserTimeData;
  static ::UserTalentData& UserTalentData;

 private:
  template <class T>
  static void SaveAndNotifyIfChanged(T& savedValue, const T& newValue, PlayerTopic topic);
  static void SaveShopRefillTime(const std::string& shopID, int refillTime);
  static ObscuredInteger* FindTalentLevel(TalentUpgradeType upgradeType);
  static Routine LevelUp();
  static inline RoutineHandle levelUpRoutine_;  // runs until no level-up is pending
};
