#include "playerdata/owned/player_record.h"

#include <algorithm>
#include <utility>

#include "foundation/runtime/app_version.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "foundation/values/player_names.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_changes.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tables/talent.h"

namespace {
// Each morning fills up the tickets of all dungeons but the tower, whose pass does that.
constexpr bool IsDaily(StageType type) { return type > StageType::Normal && type != StageType::Dungeon_InfinityTower; }

int HighestStage(const UserData& data, int chapter) {
  const std::vector<int>& stages = data.ClearStageDictionary[chapter];
  return stages.empty() ? 0 : std::ranges::max(stages);
}

const std::string crystalJar = "CrystalJar";  // its key in ShopRefillDays

// Whether the clock was set back by more than a day: whoever flies west has one day twice.
bool HasClockRunAhead() { return UserDataManager::LatestDay() > TimeManager::GetCurrentDay(false) + 1; }
}  // namespace

// ---- the parts ----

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
    if (!IsDaily(dungeon)) continue;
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

void UserTimeData::ConvertMoments(int zone) {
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
  if (!IsUtc) ConvertMoments(zone);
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

void UserTimeData::ForgetDaysAfter(int day) {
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
  if (day > before && day <= before + far && LatestDay() > before + far) ForgetDaysAfter(before);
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

// ---- plain values ----

#define VALUE(Type, Part, Name)                      \
  Type UserDataManager::Name() { return Part.Name; } \
  void UserDataManager::Set##Name(Type value) {      \
    Part.Name = value;                               \
    Part.Save(false);                                \
  }
VALUE(bool, UserData, Review)
VALUE(bool, UserData, AutoCollect)
VALUE(int, UserData, BattleSpeedStep)
VALUE(int, UserData, SelectedChapterNo)
VALUE(int, UserData, SelectedStageNo)
VALUE(int, UserData, LastStagePlayCount)
VALUE(int, UserTimeData, CurrentDay)
VALUE(int, UserTimeData, EnergyRefillTime)
VALUE(int, UserTimeData, LastOfflineTime)
VALUE(int, UserTimeData, LastTouchTime)
VALUE(int, UserTimeData, RestaurantSpeedUpEndTime)
VALUE(int, UserTimeData, SpecialRecruitTime)
VALUE(int, UserTimeData, HeroStoneChangeTime)
#undef VALUE

const std::string& UserDataManager::InstallVersion() { return UserData.InstallVersion; }
const std::string& UserDataManager::InstallTime() { return UserData.InstallTime; }

int UserDataManager::IsCheater() { return UserData.IsCheater ? UserData.IsCheater->Value() : 0; }
void UserDataManager::SetIsCheater(int isCheater) {
  UserData.IsCheater = isCheater;
  UserData.Save(false);
}

bool UserDataManager::InGameSpeedX3() { return UserResourceData.GetCurrency(CurrencyType::InGameSpeedX3) > 0; }

// ---- what others see of the player ----

const std::string& UserDataManager::Name() { return UserData.Name; }
const std::string& UserDataManager::ProfileImageID() { return UserData.ProfileImageID; }
const std::string& UserDataManager::ProfileFrameID() { return UserData.ProfileFrameID; }
const std::string& UserDataManager::ProfileNameID() { return UserData.ProfileNameID; }
bool UserDataManager::FreeChangeName() { return UserData.FreeChangeName; }

template <class T>
void UserDataManager::Change(T& value, const T& newValue, PlayerTopic topic) {
  if (value == newValue) return;
  value = newValue;
  UserData.Save(false);
  Changed(topic)();
}
void UserDataManager::SetName(const std::string& name) { Change(UserData.Name, name, PlayerTopic::Name); }
void UserDataManager::SetProfileImageID(const std::string& id) {
  Change(UserData.ProfileImageID, id, PlayerTopic::ProfileImage);
}
void UserDataManager::SetProfileFrameID(const std::string& id) {
  Change(UserData.ProfileFrameID, id, PlayerTopic::ProfileImage);
}
void UserDataManager::SetProfileNameID(const std::string& id) { Change(UserData.ProfileNameID, id, PlayerTopic::Name); }
void UserDataManager::SetFreeChangeName(bool freeChangeName) {
  Change(UserData.FreeChangeName, freeChangeName, PlayerTopic::ProfileNoti);
}

// ---- levels ----

int UserDataManager::Level() { return UserData.Level; }
void UserDataManager::SetLevel(int level) {
  UserData.Level = level;
  UserData.Save(false);
  Changed(PlayerTopic::Level)();
}

float UserDataManager::Exp() { return UserData.Exp; }
void UserDataManager::SetExp(float exp) {
  Change(UserData.Exp, exp, PlayerTopic::Exp);
  CheckLevelUp();
}

RoutineHandle UserDataManager::CheckLevelUp() {
  UserDataManager* manager = IsInstance() ? Instance() : nullptr;
  if (!manager) return {};
  if (!manager->levelUp_.IsRunning()) manager->levelUp_ = manager->Start(manager->LevelUp());
  return manager->levelUp_;
}

Routine UserDataManager::LevelUp() {
  co_await Until([] {
    const Session& session = Session::Current();
    return session.GameStep == GameStep::OutGame && session.CurrentTutorial == TutorialType::None;
  });
  // Where a popup shows the level, it asks for the next one when it closes.
  while (!IsPopupOpen("UIPopup_LevelUp") && UseExp()) {
  }
}

bool UserDataManager::UseExp() {
  const Table_Level* table = Table_Level::Instance();
  const TableLevelData* row = table ? table->GetTableLevelData(Level()) : nullptr;
  const int level = Level() + 1;
  if (!row || !table->GetTableLevelData(level) || Exp() < float(row->Exp)) return false;
  SetLevel(level);
  Change(UserData.Exp, Exp() - float(row->Exp), PlayerTopic::Exp);
  RewardShares shares;
  if (const TableLevelRewardData* rewards = table->GetTableLevelRewardData(level)) {
    RewardLists lists;
    for (const int no : {1, 2})
      if (rewards->GetRewardAmount(no, false) > 0)
        lists[rewards->GetRewardType(no, false)].push_back(rewards->GetRewardAmount(no, false));
    shares = UserResourceManager::OnReward(lists, "R_Level_" + std::to_string(level));
  }

  Hooks& hooks = Hooks::Get();
  hooks.SendLvUpLog();
  hooks.SendEvent("cf_user_lv_" + std::to_string(level));
  if (level > 5) hooks.CheckSaveInterval(true, false);
  hooks.RequestUpdateUserInfo();
  UserScheduleManager::ActiveCrystalJar();
  const auto confirm = [shares] { UserResourceManager::OnRewardEffect(shares, {}); };
  if (!hooks.ShowLevelUp(level, confirm)) confirm();
  return true;
}

// ---- stages ----

int UserDataManager::HighestChapter() {
  int highest = 1;
  for (const auto& [chapter, stages] : UserData.ClearStageDictionary) highest = std::max(highest, chapter);
  return highest;
}
int UserDataManager::Chapter() {
  const int highest = HighestChapter();
  return IsClearStage(highest, Function::StageCount()) ? highest + 1 : highest;
}
int UserDataManager::StageNo() { return HighestStage(UserData, Chapter()); }
int UserDataManager::HighestStageNo() { return HighestStage(UserData, HighestChapter()); }

void UserDataManager::GetLastClearStageNo(int& chapter, int& stageNo) {
  chapter = 1;
  const Table_InGameStage* table = Table_InGameStage::Instance();
  for (const auto& [cleared, stages] : UserData.ClearStageDictionary)
    if (cleared > chapter && table && table->IsPlayableChapterLevel(cleared)) chapter = cleared;
  stageNo = HighestStage(UserData, chapter);
}

bool UserDataManager::IsOpenStage(int chapter, int stage) { return stage < 2 || IsClearStage(chapter, stage - 1); }
bool UserDataManager::IsClearStage(int chapter, int stage) {
  const std::vector<int>* stages = UserData.ClearStageDictionary.Find(chapter);
  return stages && Contains(*stages, stage);
}
void UserDataManager::AddClearStage(int chapter, int stage) {
  AddNew(UserData.ClearStageDictionary[chapter], stage);
  UserData.Save(false);
}

void UserDataManager::AddNewOpenChapter(int chapter) {
  UserData.NewOpenChapter.push_back(chapter);
  UserData.Save(false);
}
bool UserDataManager::IsNewOpenChapter(int chapter) { return Contains(UserData.NewOpenChapter, chapter); }
bool UserDataManager::IsNewOpenChapter() { return !UserData.NewOpenChapter.empty(); }
void UserDataManager::ClearNewOpenChapter() {
  UserData.NewOpenChapter.clear();
  UserData.Save(false);
}

// ---- dungeons ----

int UserDataManager::GetDungeonLv(StageType stageType) {
  if (UserData.DungeonLvDictionary.TryAdd(stageType, 1)) UserData.Save(false);
  return UserData.DungeonLvDictionary[stageType];
}
void UserDataManager::AddDungeonLv(StageType stageType, int addLv) {
  // One above the last level says that all are cleared.
  if (!UserData.DungeonLvDictionary.TryAdd(stageType, 1)) {
    ObscuredInteger& level = UserData.DungeonLvDictionary[stageType];
    level = std::min(level + addLv, Table_Dungeon::Instance()->GetDungeonMaxLevel(stageType) + 1);
  }
  UserData.Save(false);
}
void UserDataManager::SetDungeonLv(StageType stageType, int lv) {
  UserData.DungeonLvDictionary[stageType] = lv;
  UserData.Save(false);
}

int UserDataManager::GetDungeonAdsCount(StageType stageType) {
  return std::as_const(UserData.DungeonAdsCountDictionary)[stageType];
}
void UserDataManager::UseDungeonAdsCount(StageType stageType) {
  UserData.DungeonAdsCountDictionary[stageType] -= 1;
  UserData.Save(true);  // like a ticket: the entry is used up, however the battle ends
}

// ---- lessons ----

bool UserDataManager::IsClearTutorial(TutorialType type) { return Contains(UserTutorialData.ClearTutorialList, type); }
void UserDataManager::AddClearTutorial(TutorialType type) {
  if (AddNew(UserTutorialData.ClearTutorialList, type)) UserTutorialData.Save(false);
}

// ---- talents ----

ObscuredInteger* UserDataManager::Talent(TalentUpgradeType upgradeType) {
  switch (upgradeType) {
    case TalentUpgradeType::Damage: return &UserTalentData.Lv_Damage;
    case TalentUpgradeType::HP: return &UserTalentData.Lv_Hp;
    case TalentUpgradeType::FoodPrice: return &UserTalentData.Lv_FoodPrice;
  }
  return nullptr;
}
int UserDataManager::GetTalentLv(TalentUpgradeType upgradeType) {
  const ObscuredInteger* level = Talent(upgradeType);
  return level ? level->Value() : 0;
}
void UserDataManager::AddTalentLv(TalentUpgradeType upgradeType, int addLv) {
  if (ObscuredInteger* level = Talent(upgradeType)) *level += addLv;
  UserTalentData.Save(false);
}
int UserDataManager::GetTalentMaxLv_OnlyTalent() {
  const int lowest = std::min<int>({UserTalentData.Lv_Damage, UserTalentData.Lv_Hp, UserTalentData.Lv_FoodPrice});
  return lowest / 10 * 10 + 10;
}
int UserDataManager::GetTalentMaxLv() {
  return std::min(GetTalentMaxLv_OnlyTalent(), Table_Talent::Instance()->GetTalentMaxLevel());
}

// ---- the daily reset, and offers that come back or end ----

int UserDataManager::LatestDay() { return UserTimeData.LatestDay(); }

bool UserDataManager::DailyReset() {
  const int passed = UserTimeData.BeginDay(TimeManager::GetCurrentDay(false));
  if (passed == 0) return false;
  UserMailData.ForgetDailyMailsAfter(LatestDay());
  const GameConfigManager& config = *GameConfigManager::Instance();
  for (const StageType dungeon : members<StageType>) {
    if (!IsDaily(dungeon)) continue;
    UserData.DungeonAdsCountDictionary[dungeon] = config.DungeonAdsRefillMaxCount;
    const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
    const BigInteger missing = config.DungeonTicketRefillMaxCount - UserResourceData.GetCurrency(ticket);
    if (missing > 0) UserResourceData.AddCurrency(ticket, missing);
  }
  UserData.Save(false);
  if (UserResourceData.IsObtainCurrency(CurrencyType::InfinityTowerPass01))
    UserResourceData.AddCurrency(CurrencyType::DungeonTicket_InfinityTower,
                                 config.DungeonInfinityTowerPass_DailyTicket);
  for (const std::string& shopID : UserTimeData.ShopRefillDays.Keys())
    if ((UserTimeData.ShopRefillDays[shopID] -= passed) <= 0) RemoveShopRefillTime(shopID);
  UserShopData.ResetDailyShopInfo();
  UserShopData.ResetDailyShopCount();
  UserShopData.ResetDungeonPackagePopup();
  UserAttendanceData.AddAttendanceDay();
  UserStatData.AdddPlayDay();
  UserTimeData.Save(true);  // or whoever ends the program would draw another market
  return true;
}

const OrderedMap<std::string, int>& UserDataManager::GetShopRefillDictionary() { return UserTimeData.ShopRefillTime; }
int UserDataManager::GetShopRefillTime(const std::string& shopID) {
  const int* days = UserTimeData.ShopRefillDays.Find(shopID);
  if (!days) return GetShopRefillDictionary()[shopID];
  return (TimeManager::GetCurrentDay(false) + *days) * TimeManager::Day - TimeManager::GetZone();
}
int UserDataManager::GetShopRefillDays(const std::string& shopID) {
  return std::as_const(UserTimeData.ShopRefillDays)[shopID];
}
void UserDataManager::SetShopRefillTime(const std::string& shopID, int time) {
  UserTimeData.ShopRefillDays.erase(shopID);
  StartShopRefill(shopID, time);
}
void UserDataManager::StartShopRefill(const std::string& shopID, int time) {
  UserTimeData.ShopRefillTime[shopID] = time;
  UserTimeData.Save(false);
  UserScheduleManager::ActiveShopRefillTimer();
  Changed(PlayerTopic::Packages)();
}
void UserDataManager::SetShopRefillDays(const std::string& shopID, int days) {
  UserTimeData.ShopRefillDays[shopID] = days;
  StartShopRefill(shopID, GetShopRefillTime(shopID));
}
void UserDataManager::PauseShop(const std::string& shopID, int seconds) {
  if (HasClockRunAhead()) return SetShopRefillDays(shopID, TimeManager::DaysIn(seconds));
  SetShopRefillTime(shopID, TimeManager::GetCurrentTime(true) + seconds);
}
void UserDataManager::RemoveShopRefillTime(const std::string& shopID) {
  UserTimeData.ShopRefillDays.erase(shopID);
  if (!UserTimeData.ShopRefillTime.erase(shopID)) return;
  UserTimeData.Save(false);
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  if (package && package->Refill) UserShopData.RefillPackageCount(shopID);
  if (package && package->Period > 0) UserShopData.ClearPackage(shopID);
  Changed(PlayerTopic::Packages)();
}
bool UserDataManager::CheckRunningShopRefillTime() {
  const int now = TimeManager::GetCurrentTime(true);
  return std::ranges::any_of(UserTimeData.ShopRefillTime, [now](const auto& entry) { return entry.second > now; });
}

// The next jar waits for its moment and, after a trip of the clock, for new days as well.
int UserDataManager::CrystalJarTime() {
  return std::max(UserTimeData.CrystalJarTime,
                  UserTimeData.ShopRefillDays.contains(crystalJar) ? GetShopRefillTime(crystalJar) : 0);
}
void UserDataManager::SetCrystalJarTime(int time) {
  UserTimeData.CrystalJarTime = time;
  UserTimeData.ShopRefillDays.erase(crystalJar);
  UserTimeData.Save(false);
}
void UserDataManager::PauseCrystalJar(int seconds) {
  SetCrystalJarTime(TimeManager::GetCurrentTime(true) + seconds);
  if (HasClockRunAhead())
    UserTimeData.ShopRefillDays[crystalJar] = TimeManager::DaysIn(GameConfigManager::Instance()->CrystalJarResetTime);
}
