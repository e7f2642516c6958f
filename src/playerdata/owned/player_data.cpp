#include "playerdata/owned/player_data.h"

#include <algorithm>
#include <utility>

#include "foundation/runtime/app_version.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "foundation/values/player_names.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "tables/stage.h"

void UserData::Initialize() { Name = Function::GetRandomUserName(); }

void UserData::AfterLoad() {
  if (InstallVersion.empty()) {
    const DateTime now = TimeManager::GetTimeToDateTime(TimeManager::GetCurrentTime(true));
    InstallVersion = appVersion;
    InstallTime = now.ToText();
    std::ranges::replace(InstallTime, 'T', ' ');
    InstallTime += " UTC";
  }
  if (ProfileImageID.empty()) ProfileImageID = "Default_0001";
  if (ProfileFrameID.empty()) ProfileFrameID = UserProfileData::defaultFrame;
  if (ProfileNameID.empty()) ProfileNameID = UserProfileData::defaultName;
  if (Level < 1) Level = 1;
  if (SelectedStageNo < 1) SelectedStageNo = 1;
  for (const StageType dungeon : members<StageType>) {
    if (!HasDailyTickets(dungeon)) continue;
    DungeonLvDictionary.TryAdd(dungeon, 1);
    DungeonAdsCountDictionary.TryAdd(dungeon, GameConfigManager::Instance()->DungeonAdsRefillMaxCount);
  }

  // Converts levels that no longer exist back to experience. Levels that only a newer build knows stay.
  const Table_Level* levels = Table_Level::Instance();
  if (levels && !levels->LevelReward.empty() && Level > levels->MaximumLevel && levels->GetTableLevelData(Level - 1)) {
    for (const TableLevelData& level : levels->Level)
      if (level.Level >= levels->MaximumLevel && level.Level < Level) Exp += float(level.Exp);
    Level = levels->MaximumLevel;
  }
  const Table_InGameStage* stages = Table_InGameStage::Instance();
  if (stages && stages->MaxChapter > 0) SelectedChapterNo = std::min<int>(SelectedChapterNo, stages->MaxChapter);
  if (AdsRemove) {
    if (!UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds))
      UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
    AdsRemove = false;
    Save(false);
  }
}

void UserTimeData::Initialize() {
  IsUtc = true;
  FirstLoginDay = TimeManager::GetCurrentDay(false);
  LastOfflineTime = TimeManager::GetCurrentTime(false);
  LastTouchTime = TimeManager::GetCurrentTime(true);
  HeroStoneChangeTime = TimeManager::GetCurrentTime(true);
}

void UserTimeData::ConvertTimestamps(int timeZone) {
  const auto convert = [timeZone](int& time) {
    time = int(std::clamp<int64_t>(int64_t(time) - timeZone, 0, INT32_MAX));
  };
  for (int* time :
       {&EnergyRefillTime, &RestaurantSpeedUpEndTime, &SpecialRecruitTime, &HeroStoneChangeTime, &CrystalJarTime})
    convert(*time);
  for (const std::string& shopID : ShopRefillTime.Keys()) convert(ShopRefillTime[shopID]);
  IsUtc = true;
  Save(false);
}

// Raises negative times to 0, because calculations with them could overflow.
void UserTimeData::AfterLoad() {
  // Old timestamps are in the local time of the place where the game was last played. The restaurant has saved its time
  // zone.
  const int timeZone = UserDataManager::UserRestaurantData.LastManageZone.value_or(TimeManager::GetZoneOffset());
  if (!IsUtc) ConvertTimestamps(timeZone);
  if (LastTouchTime == 0) LastTouchTime = LastOfflineTime - timeZone;
  LastTouchTime = std::min(LastTouchTime, TimeManager::GetCurrentTime(true));  // the clock may have been set back
  ForEachField([](std::string_view, auto& value) {
    if constexpr (std::is_same_v<decltype(value), int&>) value = std::max(value, 0);
  });
}

int UserTimeData::LatestDay() const {
  int latest = CurrentDay;
  for (const auto& [first, last] : BegunDays) latest = std::max(latest, last);
  return latest;
}

void UserTimeData::RemoveDaysAfter(int day) {
  for (const int first : BegunDays.Keys())
    if (first > day)
      BegunDays.erase(first);
    else
      BegunDays[first] = std::min(BegunDays[first], day);
}

int UserTimeData::BeginDay(int day) {
  constexpr int maxDays = 7;
  if (BegunDays.empty() && CurrentDay > 0) BegunDays[CurrentDay] = CurrentDay;  // only old saves have no ranges yet
  // The clock was set back by some hours: this day has already begun.
  if (day == CurrentDay || day + 1 == CurrentDay) return 0;
  const int lastDay = std::exchange(CurrentDay, day);
  Save(false);
  // If the clock was set back by up to a week, no new day begins, unless the clock had jumped ahead before.
  const bool ranAhead = std::ranges::any_of(BegunDays, [day](const auto& row) { return row.second < day; });
  if (day < lastDay && lastDay <= day + maxDays && !ranAhead) return 0;
  if (day > lastDay && day <= lastDay + maxDays && LatestDay() > lastDay + maxDays) RemoveDaysAfter(lastDay);
  int dayBeforeLast = 0;  // the last day with a reset before `lastDay`
  for (const auto& [first, last] : BegunDays) {
    if (day >= first && day <= last) return 0;
    if (first < lastDay) dayBeforeLast = std::max(dayBeforeLast, std::min(last, lastDay - 1));
  }
  const int missedDays = lastDay - dayBeforeLast;
  const int passedDays = day > lastDay && day <= lastDay + maxDays && missedDays <= maxDays ? missedDays : 1;
  for (auto& [first, last] : BegunDays)
    if (day == last + 1) return last = day, passedDays;
  BegunDays[day] = day;
  return passedDays;
}

// A player who has already used the special recruit doesn't need its tutorial.
void UserTutorialData::AfterLoad() {
  if (UserDataManager::UserShopData.SpecialRecruitGoldCount > 0)
    AddIfMissing(ClearTutorialList, TutorialType::Tutorial_RecruitHero_Special);
  if (!Contains(ClearTutorialList, TutorialType::Tutorial_FirstStage_Direct) && UserDataManager::IsClearStage(1, 1))
    MarkTutorialsOfOldSave();
}

// For saves from before the tutorials existed: marks the tutorials as done for everything that the player has already
// reached.
void UserTutorialData::MarkTutorialsOfOldSave() {
  using enum TutorialType;
  const GameConfigManager& config = *GameConfigManager::Instance();
  const auto hasFacility = [](FacilityType type) {
    return UserDataManager::UserRestaurantData.GetOpenFacilityLevel(1, type, 1) > 0;
  };
  const int level = UserDataManager::Level();
  const bool hasClearedStage3 = UserDataManager::IsClearStage(1, 3);
  const std::pair<TutorialType, bool> tutorials[] = {
      {Tutorial_FirstStage_Direct, true},
      {Tutorial_TouchToGetExp, true},
      {Tutorial_RecipeGet, true},
      {Tutorial_StageStart, true},
      {Tutorial_AutoCollect, true},
      {Tutorial_Evolution, true},
      {Tutorial_Restaurant_Welcome, true},
      {Tutorial_FacilityOpen_FirePit, hasFacility(FacilityType::FirePit)},
      {Tutorial_FacilityOpen_Table, hasFacility(FacilityType::Table)},
      {Tutorial_RecruitHero, level >= config.Shop_OpenLevel},
      {Tutorial_HeroEquip, level >= config.Shop_OpenLevel},
      {Tutorial_GetTip, hasClearedStage3},
      {Tutorial_SpeedUp_OutGame, hasClearedStage3},
      {Tutorial_StageSweep, hasClearedStage3},
      {Tutorial_IngredientRunout, hasClearedStage3},
      {Tutorial_Talent, level >= config.Talent_OpenLevel},
      {Tutorial_RecruitHero_Special, level >= config.Shop_SpecialRecruit_OpenLevel},
      {Tutorial_Attendance, level >= config.Attendance_OpenLevel},
      {Tutorial_SpecialItem, level >= config.Item_OpenLevel},
      {Tutorial_ChapterOpen, UserDataManager::IsClearStage(2, 1)}};
  for (const auto& [tutorial, isReached] : tutorials)
    if (isReached) AddIfMissing(ClearTutorialList, tutorial);
  Save(false);
}
