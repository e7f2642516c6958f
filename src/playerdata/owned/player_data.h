// The four parts that only PlayerRecord reads and changes: the player's record, times, lessons and talents.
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
  std::string InstallVersion, InstallTime;   // of the first start
  bool Review = false;                       // the game has asked for a rating
  bool AdsRemove = false;                    // only in old saves: now the currency RemoveAds
  bool AutoCollect = false;
  int BattleSpeedStep = 1;
  bool FreeChangeName = false;  // used up
  std::string Name, ProfileImageID, ProfileFrameID, ProfileNameID;
  float Exp = 0;  // gathered in this level
  ObscuredInteger Level = 1, SelectedChapterNo = 1, SelectedStageNo = 1;
  int LastStagePlayCount = 0;       // starts of the first stage that isn't cleared yet
  std::vector<int> NewOpenChapter;  // not looked at yet
  OrderedMap<StageType, ObscuredInteger> DungeonLvDictionary, DungeonAdsCountDictionary;
  OrderedMap<int, std::vector<int>> ClearStageDictionary;  // by chapter, as they were cleared
  FIELDS(IsCheater, InstallVersion, InstallTime, Review, AdsRemove, AutoCollect, BattleSpeedStep, FreeChangeName, Name,
         ProfileImageID, ProfileFrameID, ProfileNameID, Exp, Level, SelectedChapterNo, SelectedStageNo,
         LastStagePlayCount, NewOpenChapter, DungeonLvDictionary, DungeonAdsCountDictionary, ClearStageDictionary)
  void Initialize();
  void AfterLoad();
  // The daily reset refills the tickets of these dungeons. For the tower, a pass does that.
  static constexpr bool HasDailyTickets(StageType type) {
    return type > StageType::Normal && type != StageType::Dungeon_InfinityTower;
  }
};

// Times on the game clock. Days are those of the local calendar. Moments are in UTC, so that a journey to another time
// zone doesn't change how long the player waits.
struct UserTimeData : SaveData {
  bool IsUtc = false;  // false in old saves: their moments are in local time
  int FirstLoginDay = 0;
  int CurrentDay = 0;              // of the last daily reset
  OrderedMap<int, int> BegunDays;  // all days with a reset, as ranges: first day, last day
  int EnergyRefillTime = 0;        // when the last point was added
  int LastOfflineTime = 0;         // in local time
  int LastTouchTime = 0;           // the last touch: an open window alone doesn't count as play; 0 in old saves
  int RestaurantSpeedUpEndTime = 0;
  int DungeonRefillTime = 0;  // only in old saves; nothing reads it
  int SpecialRecruitTime = 0;
  int HeroStoneChangeTime = 0;
  int CrystalJarTime = 0;
  OrderedMap<std::string, int> ShopRefillTime;  // by shop id: when it can be bought again, or its offer ends
  OrderedMap<std::string, int> ShopRefillDays;  // by shop id: or how many new days have to begin first
  FIELDS(IsUtc, FirstLoginDay, CurrentDay, BegunDays, EnergyRefillTime, LastOfflineTime, LastTouchTime,
         RestaurantSpeedUpEndTime, DungeonRefillTime, SpecialRecruitTime, HeroStoneChangeTime, CrystalJarTime,
         ShopRefillTime, ShopRefillDays)
  void Initialize();
  void AfterLoad();
  // Begins a day. Each day begins only once, even if the clock is set back and forward again. But if the clock had run
  // far ahead and is right again, those later days are forgotten when a new day begins. Returns how many days count for
  // everything that waits for new days: 0 if this day has begun before, else 1. After an absence of up to a week, the
  // missed days are added on the next day, if the clock has only gone forward since.
  int BeginDay(int day);
  int LatestDay() const;  // the latest day that has begun

 private:
  void ConvertTimestamps(int zone);
  void RemoveDaysAfter(int day);
};

struct UserTutorialData : SaveData {
  std::vector<TutorialType> ClearTutorialList;
  FIELDS(ClearTutorialList)
  void AfterLoad();

 private:
  void AddPast();
};

struct UserTalentData : SaveData {
  ObscuredInteger Lv_Damage, Lv_Hp, Lv_FoodPrice;
  FIELDS(Lv_Damage, Lv_Hp, Lv_FoodPrice)
};
