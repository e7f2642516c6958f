// The player's name, level, cleared stages, timers, tutorials and talents. Other classes should access this data
// through PlayerRecord.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserData : SaveData {
  std::optional<ObscuredInteger> IsCheater;  // 1: the server has locked this player out of the game
  std::string InstallVersion, InstallTime;   // version and time of the first start
  bool Review = false;                       // whether the game has asked the player for a rating
  bool AdsRemove = false;                    // only in old saves; replaced by the currency RemoveAds
  bool AutoCollect = false;
  int BattleSpeedStep = 1;
  bool FreeChangeName = false;  // whether the player has used his free name change
  std::string Name, ProfileImageID, ProfileFrameID, ProfileNameID;
  float Exp = 0;  // the experience since the last level-up
  ObscuredInteger Level = 1, SelectedChapterNo = 1, SelectedStageNo = 1;
  int LastStagePlayCount = 0;       // how often the player has started the first uncleared stage
  std::vector<int> NewOpenChapter;  // open chapters that the player hasn't looked at yet
  OrderedMap<StageType, ObscuredInteger> DungeonLvDictionary, DungeonAdsCountDictionary;
  // Cleared stages by chapter, in the order in which they were cleared.
  OrderedMap<int, std::vector<int>> ClearStageDictionary;
  FIELDS(IsCheater, InstallVersion, InstallTime, Review, AdsRemove, AutoCollect, BattleSpeedStep, FreeChangeName, Name,
         ProfileImageID, ProfileFrameID, ProfileNameID, Exp, Level, SelectedChapterNo, SelectedStageNo,
         LastStagePlayCount, NewOpenChapter, DungeonLvDictionary, DungeonAdsCountDictionary, ClearStageDictionary)
  void Initialize();
  void AfterLoad();
  // Whether the daily reset refills the tickets of this dungeon.
  static constexpr bool HasDailyTickets(StageType type) {
    return type > StageType::Normal && type != StageType::Dungeon_InfinityTower;
  }
};

// Times are in seconds, UTC. Days are days of the local calendar.
struct UserTimeData : SaveData {
  bool IsUtc = false;  // false in old saves, because their times are in local time
  int FirstLoginDay = 0;
  int CurrentDay = 0;              // the day of the last daily reset
  OrderedMap<int, int> BegunDays;  // all days with a daily reset, as ranges: first day, last day
  int EnergyRefillTime = 0;        // when the wait for the next energy began
  int LastOfflineTime = 0;         // when the player last left the game, in local time
  int LastTouchTime = 0;           // when the player last tapped or pressed a key; 0 in old saves
  int RestaurantSpeedUpEndTime = 0;
  int DungeonRefillTime = 0;    // only in old saves; not used any more
  int SpecialRecruitTime = 0;   // when the offers of the special recruit end
  int HeroStoneChangeTime = 0;  // when the featured stone changes next
  int CrystalJarTime = 0;       // when the sale or the cooldown of the crystal jar ends
  // By shop id: when the product's cooldown or limited offer ends.
  OrderedMap<std::string, int> ShopRefillTime;
  // By shop id: the remaining days of cooldowns that are counted in days.
  OrderedMap<std::string, int> ShopRefillDays;
  FIELDS(IsUtc, FirstLoginDay, CurrentDay, BegunDays, EnergyRefillTime, LastOfflineTime, LastTouchTime,
         RestaurantSpeedUpEndTime, DungeonRefillTime, SpecialRecruitTime, HeroStoneChangeTime, CrystalJarTime,
         ShopRefillTime, ShopRefillDays)
  void Initialize();
  void AfterLoad();
  // Decides whether `today` gets a daily reset. Returns 0 if it doesn't. Each day gets only one reset, even if the
  // player sets the clock back and forward again.
  //
  // If there is a reset, returns by how many days the cooldowns in ShopRefillDays advance. This is the number of days
  // between the previous two resets, or 1 if it was more than 7. The days since the last reset don't count yet, because
  // the clock may be wrong today. They count at the next reset.
  int BeginDay(int today);
  int GetLatestResetDay() const;  // the latest day with a daily reset

 private:
  void ConvertTimesToUtc(int zoneOffset);
  void RemoveResetDaysAfter(int lastValidDay);
};

struct UserTutorialData : SaveData {
  std::vector<TutorialType> ClearTutorialList;
  FIELDS(ClearTutorialList)
  void AfterLoad();

 private:
  void MarkTutorialsOfUnlockedFeaturesAsCleared();
};

struct UserTalentData : SaveData {
  ObscuredInteger Lv_Damage, Lv_Hp, Lv_FoodPrice;
  FIELDS(Lv_Damage, Lv_Hp, Lv_FoodPrice)
};
