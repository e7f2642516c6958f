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

  // Levels that no longer exist come back as experience. Those that only a newer build knows stay.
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

void UserTimeData::ConvertTimestamps(int zone) {
  const auto convert = [zone](int& moment) { moment = int(std::clamp<int64_t>(int64_t(moment) - zone, 0, INT32_MAX)); };
  for (int* moment :
       {&EnergyRefillTime, &RestaurantSpeedUpEndTime, &SpecialRecruitTime, &HeroStoneChangeTime, &CrystalJarTime})
    convert(*moment);
  for (const std::string& shopID : ShopRefillTime.Keys()) convert(ShopRefillTime[shopID]);
  IsUtc = true;
  Save(false);
}

// The game clock has no times before its beginning, and sums with them would not fit.
void UserTimeData::AfterLoad() {
  // They are in the time of the place where the game was played last, which the restaurant remembers.
  const int zone = UserDataManager::UserRestaurantData.LastManageZone.value_or(TimeManager::GetZone());
  if (!IsUtc) ConvertTimestamps(zone);
  if (LastTouchTime == 0) LastTouchTime = LastOfflineTime - zone;
  LastTouchTime = std::min(LastTouchTime, TimeManager::GetCurrentTime(true));  // the clock was set back
  EachField([](std::string_view, auto& value) {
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
  constexpr int far = 7;
  if (BegunDays.empty() && CurrentDay > 0) BegunDays[CurrentDay] = CurrentDay;  // an old save
  if (day == CurrentDay || day + 1 == CurrentDay) return 0;  // set back by some hours, it waits for the new day
  const int before = std::exchange(CurrentDay, day);
  Save(false);
  // Nor does one that is set back by some days bring anything at once, unless it had only run ahead.
  const bool ranAhead = std::ranges::any_of(BegunDays, [day](const auto& row) { return row.second < day; });
  if (day < before && before <= day + far && !ranAhead) return 0;
  if (day > before && day <= before + far && LatestDay() > before + far) RemoveDaysAfter(before);
  int previous = 0;  // that had begun before that one
  for (const auto& [first, last] : BegunDays) {
    if (day >= first && day <= last) return 0;
    if (first < before) previous = std::max(previous, std::min(last, before - 1));
  }
  const int away = before - previous;
  const int passed = day > before && day <= before + far && away <= far ? away : 1;
  for (auto& [first, last] : BegunDays)
    if (day == last + 1) return last = day, passed;
  BegunDays[day] = day;
  return passed;
}

// Whoever has used the special recruit needs no lesson in it.
void UserTutorialData::AfterLoad() {
  if (UserDataManager::UserShopData.SpecialRecruitGoldCount > 0)
    AddNew(ClearTutorialList, TutorialType::Tutorial_RecruitHero_Special);
  if (!Contains(ClearTutorialList, TutorialType::Tutorial_FirstStage_Direct) && UserDataManager::IsClearStage(1, 1))
    AddPast();
}

// Before there were lessons everything was open from the start. Who comes from there has won the first stage without
// them, and needs none in what he has reached since.
void UserTutorialData::AddPast() {
  using enum TutorialType;
  const GameConfigManager& config = *GameConfigManager::Instance();
  const auto has = [](FacilityType type) {
    return UserDataManager::UserRestaurantData.GetOpenFacilityLevel(1, type, 1) > 0;
  };
  const int level = UserDataManager::Level();
  const bool isFurther = UserDataManager::IsClearStage(1, 3);
  const std::pair<TutorialType, bool> lessons[] = {
      {Tutorial_FirstStage_Direct, true},
      {Tutorial_TouchToGetExp, true},
      {Tutorial_RecipeGet, true},
      {Tutorial_StageStart, true},
      {Tutorial_AutoCollect, true},
      {Tutorial_Evolution, true},
      {Tutorial_Restaurant_Welcome, true},
      {Tutorial_FacilityOpen_FirePit, has(FacilityType::FirePit)},
      {Tutorial_FacilityOpen_Table, has(FacilityType::Table)},
      {Tutorial_RecruitHero, level >= config.Shop_OpenLevel},
      {Tutorial_HeroEquip, level >= config.Shop_OpenLevel},
      {Tutorial_GetTip, isFurther},
      {Tutorial_SpeedUp_OutGame, isFurther},
      {Tutorial_StageSweep, isFurther},
      {Tutorial_IngredientRunout, isFurther},
      {Tutorial_Talent, level >= config.Talent_OpenLevel},
      {Tutorial_RecruitHero_Special, level >= config.Shop_SpecialRecruit_OpenLevel},
      {Tutorial_Attendance, level >= config.Attendance_OpenLevel},
      {Tutorial_SpecialItem, level >= config.Item_OpenLevel},
      {Tutorial_ChapterOpen, UserDataManager::IsClearStage(2, 1)}};
  for (const auto& [lesson, isPast] : lessons)
    if (isPast) AddNew(ClearTutorialList, lesson);
  Save(false);
}
