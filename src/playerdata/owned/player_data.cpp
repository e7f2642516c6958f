/*
 * Sets the first values of the player's level, timers and tutorials, repairs them after loading,
 * and decides which days get a daily reset. The AfterLoad methods bring old saves into the current
 * form and also read other parts of the player's data, such as the restaurant and the shop.
 * BeginDay compares today with CurrentDay and with the ranges in BegunDays, so a clock that jumps
 * back and forth can't repeat a reset.
 */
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

namespace {
int UtcNow() { return TimeManager::GetCurrentTime(inUtc); }
int LocalNow() { return TimeManager::GetCurrentTime(inLocalTime); }
}  // namespace

void UserData::Initialize() { Name = Function::GetRandomUserName(); }

void UserData::AfterLoad() {
  if (InstallVersion.empty()) {
    const DateTime now = TimeManager::GetTimeToDateTime(UtcNow());
    InstallVersion = appVersion;
    InstallTime = now.ToText();
    std::ranges::replace(InstallTime, 'T', ' ');
    // Must come after the replacement above, which would also change the T in "UTC".
    InstallTime += " UTC";
  }
  if (ProfileImageID.empty()) ProfileImageID = "Default_0001";
  if (ProfileFrameID.empty()) ProfileFrameID = UserProfileData::defaultFrame;
  if (ProfileNameID.empty()) ProfileNameID = UserProfileData::defaultNameEffect;
  if (Level < 1) Level = 1;
  if (SelectedStageNo < 1) SelectedStageNo = 1;
  for (const StageType dungeon : enumValues<StageType>) {
    if (!HasDailyTickets(dungeon)) continue;
    DungeonLvDictionary.TryAdd(dungeon, 1);
    DungeonAdsCountDictionary.TryAdd(dungeon, GameConfigManager::Instance()->DungeonAdsRefillMaxCount);
  }

  // If an update has lowered the maximum level, gives back the experience of the removed levels.
  const Table_Level* table = Table_Level::Instance();
  const bool isLevelTooHigh = table && !table->LevelReward.empty() && Level > table->MaximumLevel;
  // If the table has no row for the level below the player's, the experience of the removed levels
  // is unknown. Then Level stays unchanged.
  const bool isSaveOfNewerBuild = isLevelTooHigh && !table->GetTableLevelData(Level - 1);
  if (isLevelTooHigh && !isSaveOfNewerBuild) {
    // UseExp takes the Exp of the current level's row at each level-up, so the same rows are added
    // back. With a maximum of 50 and a player at level 53, these are the rows 50, 51 and 52.
    for (const TableLevelData& row : table->Level)
      if (row.Level >= table->MaximumLevel && row.Level < Level) Exp += float(row.Exp);
    Level = table->MaximumLevel;
  }
  const Table_InGameStage* stages = Table_InGameStage::Instance();
  if (stages && stages->MaxChapter > 0) SelectedChapterNo = std::min<int>(SelectedChapterNo, stages->MaxChapter);
  // Turns the old flag into the currency. Clearing the flag makes sure that this happens only
  // once.
  if (AdsRemove) {
    if (!UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds))
      UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
    AdsRemove = false;
    Save(soon);
  }
}

void UserTimeData::Initialize() {
  IsUtc = true;
  FirstLoginDay = TimeManager::GetCurrentDay(inLocalTime);
  LastOfflineTime = LocalNow();
  LastTouchTime = UtcNow();
  HeroStoneChangeTime = UtcNow();
}

void UserTimeData::ConvertTimesToUtc(int zoneOffset) {
  const auto convertToUtc = [zoneOffset](int& time) {
    // Calculates in 64 bits, and stops at 0. With an offset of 7200, the time 10000 becomes 2800,
    // and an unset time stays 0 instead of becoming -7200.
    time = int(std::clamp<int64_t>(int64_t(time) - zoneOffset, 0, INT32_MAX));
  };
  // LastOfflineTime is missing here because it stays in local time. IsUtc is set below, because a
  // second conversion would subtract the offset again.
  for (int* time :
       {&EnergyRefillTime, &RestaurantSpeedUpEndTime, &SpecialRecruitTime, &HeroStoneChangeTime, &CrystalJarTime})
    convertToUtc(*time);
  for (const std::string& shopID : ShopRefillTime.Keys()) convertToUtc(ShopRefillTime[shopID]);
  IsUtc = true;
  Save(soon);
}

void UserTimeData::AfterLoad() {
  // Old saves contain local times. LastManageZone is their time zone.
  const int zoneOffset = UserDataManager::UserRestaurantData.LastManageZone.value_or(TimeManager::GetZoneOffset());
  if (!IsUtc) ConvertTimesToUtc(zoneOffset);
  // LastOfflineTime is local, so the offset has to be subtracted. If it is 0, the result can be
  // negative; the loop at the end then raises it to 0.
  if (LastTouchTime == 0) LastTouchTime = LastOfflineTime - zoneOffset;
  LastTouchTime = std::min(LastTouchTime, UtcNow());  // the clock may have been set back
  // Replaces negative times with 0, to prevent overflows.
  ForEachField([](std::string_view, auto& value) {
    constexpr bool isTime = std::is_same_v<decltype(value), int&>;
    if constexpr (isTime) value = std::max(value, 0);
  });
}

int UserTimeData::GetLatestResetDay() const {
  int latestDay = CurrentDay;
  for (const auto& [firstDay, lastDay] : BegunDays) latestDay = std::max(latestDay, lastDay);
  return latestDay;
}

// With lastValidDay 100, the range 98-103 shrinks to 98-100, and the range 105-106 is erased.
void UserTimeData::RemoveResetDaysAfter(int lastValidDay) {
  for (const int firstDay : BegunDays.Keys()) {
    int& lastDay = BegunDays[firstDay];
    if (firstDay > lastValidDay)
      BegunDays.erase(firstDay);
    else
      lastDay = std::min(lastDay, lastValidDay);
  }
}

int UserTimeData::BeginDay(int today) {
  constexpr int maxDays = 7;  // if the date changes by more days, the clock was probably wrong
  const bool isOldSave = BegunDays.empty() && CurrentDay > 0;
  if (isOldSave) BegunDays[CurrentDay] = CurrentDay;
  if (today == CurrentDay) return 0;
  // CurrentDay follows the clock even if today gets no reset.
  const int previousDay = std::exchange(CurrentDay, today);
  Save(soon);

  const bool isShortStepBack = today < previousDay && previousDay <= today + maxDays;
  const bool isShortStepForward = today > previousDay && today <= previousDay + maxDays;
  // BegunDays contains ranges of days that had a daily reset. If a range ends before today, the clock may have jumped
  // over today. Then today still needs its reset.
  const bool wasTodaySkipped =
      std::ranges::any_of(BegunDays, [today](const auto& range) { return range.second < today; });
  // With a reset on the days 100-105, a step back from 105 to 103 gets none. With the ranges 95-99
  // and 103-105, a step back to 101 goes on, because 101 may have been skipped.
  if (isShortStepBack && !wasTodaySkipped) return 0;
  // Example: the clock once showed day 200, went back to 100 and now shows 101. The ranges after
  // day 100 are removed, so that those days get their reset when they really come.
  const bool wasClockFarAhead = GetLatestResetDay() > previousDay + maxDays;
  if (isShortStepForward && wasClockFarAhead) RemoveResetDaysAfter(previousDay);

  // Example: resets on the days 100 and 103, and today is 104. The loop finds 100, so 3 days have
  // passed. If there was no earlier reset, this stays 0, the difference is usually more than
  // maxDays, and 1 is returned.
  int resetBeforePrevious = 0;  // the latest day with a reset before `previousDay`
  for (const auto& [firstDay, lastDay] : BegunDays) {
    const bool hadReset = today >= firstDay && today <= lastDay;
    if (hadReset) return 0;
    if (firstDay < previousDay) resetBeforePrevious = std::max(resetBeforePrevious, std::min(lastDay, previousDay - 1));
  }
  const int daysBetweenResets = previousDay - resetBeforePrevious;
  const int passedDays = isShortStepForward && daysBetweenResets <= maxDays ? daysBetweenResets : 1;

  // Extends a range that ended yesterday, so playing every day needs one range, not one entry per
  // day.
  for (auto& [firstDay, lastDay] : BegunDays)
    if (lastDay + 1 == today) return lastDay = today, passedDays;
  BegunDays[today] = today;
  return passedDays;
}

void UserTutorialData::AfterLoad() {
  const bool hasUsedSpecialRecruit = UserDataManager::UserShopData.SpecialRecruitGoldCount > 0;
  if (hasUsedSpecialRecruit) AddIfMissing(ClearTutorialList, TutorialType::Tutorial_RecruitHero_Special);
  // The first stage is cleared, but its tutorial isn't marked. The call below marks that tutorial
  // in any case, so this is true only once per save.
  const bool isOldSave =
      !Contains(ClearTutorialList, TutorialType::Tutorial_FirstStage_Direct) && UserDataManager::IsClearStage(1, 1);
  if (isOldSave) MarkTutorialsOfUnlockedFeaturesAsCleared();
}

// Marks tutorials as done if the player has already unlocked the features that they explain.
void UserTutorialData::MarkTutorialsOfUnlockedFeaturesAsCleared() {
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
  Save(soon);
}
