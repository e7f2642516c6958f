// The four parts that only PlayerRecord reads and changes: the player's record, clocks, lessons and talents.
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
  bool AdsRemove = false;                    // of old saves; today a currency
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
  // Each morning fills up the tickets of all dungeons but the tower, whose pass does that.
  static constexpr bool HasDailyTickets(StageType type) {
    return type > StageType::Normal && type != StageType::Dungeon_InfinityTower;
  }
};

// On the game clock: days by the local calendar, and moments in UTC, so that no journey brings them sooner or later.
struct UserTimeData : SaveData {
  bool IsUtc = false;  // older builds kept moments in local time
  int FirstLoginDay = 0;
  int CurrentDay = 0;              // of the last daily reset
  OrderedMap<int, int> BegunDays;  // those that had one, in rows: the first and the last of each
  int EnergyRefillTime = 0;        // when the last point came
  int LastOfflineTime = 0;         // local
  int LastTouchTime = 0;           // who only leaves his window open doesn't play; 0 in old saves
  int RestaurantSpeedUpEndTime = 0;
  int DungeonRefillTime = 0;  // of old saves
  int SpecialRecruitTime = 0;
  int HeroStoneChangeTime = 0;
  int CrystalJarTime = 0;
  OrderedMap<std::string, int> ShopRefillTime;  // by shop id: when it can be bought again, or is no longer offered
  OrderedMap<std::string, int> ShopRefillDays;  // or how many new days have to begin first, whatever the clock says
  FIELDS(IsUtc, FirstLoginDay, CurrentDay, BegunDays, EnergyRefillTime, LastOfflineTime, LastTouchTime,
         RestaurantSpeedUpEndTime, DungeonRefillTime, SpecialRecruitTime, HeroStoneChangeTime, CrystalJarTime,
         ShopRefillTime, ShopRefillDays)
  void Initialize();
  void AfterLoad();
  // A day begins once, however often the clock goes there and back. But days that a clock has shown which ran far ahead
  // are forgotten when it is right again and a new day comes. Answers how many days that counts for what waits for new
  // ones: 0 if it has begun before, else 1. But whoever was away for up to a week gets those days with the next one,
  // when the clock has gone on from there and it was no trip.
  int BeginDay(int day);
  int LatestDay() const;  // that has begun

 private:
  void ConvertMoments(int zone);
  void ForgetDaysAfter(int day);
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
