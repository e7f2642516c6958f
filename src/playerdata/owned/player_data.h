// The four parts that only PlayerRecord reads and changes: the player's record, times, tutorials and talents.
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
  std::optional<ObscuredInteger> IsCheater;  // 1: the server has locked the game
  std::string InstallVersion, InstallTime;   // version and time of the first start
  bool Review = false;                       // the player was asked for a rating
  bool AdsRemove = false;                    // only in old saves; replaced by the currency RemoveAds
  bool AutoCollect = false;
  int BattleSpeedStep = 1;
  bool FreeChangeName = false;  // the free name change was used
  std::string Name, ProfileImageID, ProfileFrameID, ProfileNameID;
  float Exp = 0;  // collected since the last level-up
  ObscuredInteger Level = 1, SelectedChapterNo = 1, SelectedStageNo = 1;
  int LastStagePlayCount = 0;       // how often the first uncleared stage was started
  std::vector<int> NewOpenChapter;  // chapters that are open, but that the player hasn't looked at
  OrderedMap<StageType, ObscuredInteger> DungeonLvDictionary, DungeonAdsCountDictionary;
  // Cleared stages by chapter, in the order in which they were cleared.
  OrderedMap<int, std::vector<int>> ClearStageDictionary;
  FIELDS(IsCheater, InstallVersion, InstallTime, Review, AdsRemove, AutoCollect, BattleSpeedStep, FreeChangeName, Name,
         ProfileImageID, ProfileFrameID, ProfileNameID, Exp, Level, SelectedChapterNo, SelectedStageNo,
         LastStagePlayCount, NewOpenChapter, DungeonLvDictionary, DungeonAdsCountDictionary, ClearStageDictionary)
  void Initialize();
  void AfterLoad();
  // Whether the daily reset refills the tickets of this dungeon. The tower only gets tickets from its pass.
  static constexpr bool HasDailyTickets(StageType type) {
    return type > StageType::Normal && type != StageType::Dungeon_InfinityTower;
  }
};

// Times of the game clock, in seconds. Days are days of the local calendar. Timestamps are in UTC, so that a waiting
// time doesn't change when the player travels to another time zone.
struct UserTimeData : SaveData {
  bool IsUtc = false;  // false in old saves, whose timestamps are in local time
  int FirstLoginDay = 0;
  int CurrentDay = 0;              // the day of the last daily reset
  OrderedMap<int, int> BegunDays;  // all days with a daily reset, as ranges: first day, last day
  int EnergyRefillTime = 0;        // when the last point of energy was added
  int LastOfflineTime = 0;         // in local time
  int LastTouchTime = 0;           // the last input. An open window alone doesn't count as play. 0 in old saves
  int RestaurantSpeedUpEndTime = 0;
  int DungeonRefillTime = 0;  // only in old saves; not used any more
  int SpecialRecruitTime = 0;
  int HeroStoneChangeTime = 0;
  int CrystalJarTime = 0;
  // By shop id: when the product can be bought again, or when its offer ends.
  OrderedMap<std::string, int> ShopRefillTime;
  // By shop id: how many new days must begin before that, if it doesn't depend on the time.
  OrderedMap<std::string, int> ShopRefillDays;
  FIELDS(IsUtc, FirstLoginDay, CurrentDay, BegunDays, EnergyRefillTime, LastOfflineTime, LastTouchTime,
         RestaurantSpeedUpEndTime, DungeonRefillTime, SpecialRecruitTime, HeroStoneChangeTime, CrystalJarTime,
         ShopRefillTime, ShopRefillDays)
  void Initialize();
  void AfterLoad();
  // Begins a day. Returns by how many days the cooldowns that wait for new days advance: 0 if this day has begun
  // before, else 1 or more. Each day begins only once, even if the clock is set back and forward again. If the clock
  // had run far ahead and is right again, the days that were too far ahead are removed. After an absence of up to a
  // week, the missed days are added on the next day, if the clock has only gone forward since.
  int BeginDay(int day);
  int LatestDay() const;  // the latest day with a daily reset

 private:
  void ConvertTimestamps(int timeZone);
  void RemoveDaysAfter(int day);
};

struct UserTutorialData : SaveData {
  std::vector<TutorialType> ClearTutorialList;
  FIELDS(ClearTutorialList)
  void AfterLoad();

 private:
  void MarkTutorialsOfOldSave();
};

struct UserTalentData : SaveData {
  ObscuredInteger Lv_Damage, Lv_Hp, Lv_FoodPrice;
  FIELDS(Lv_Damage, Lv_Hp, Lv_FoodPrice)
};
