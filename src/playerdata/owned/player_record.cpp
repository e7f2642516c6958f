#include "playerdata/owned/player_record.h"

#include <algorithm>
#include <utility>

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/player_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tables/talent.h"

namespace {
int GetHighestStage(const UserData& data, int chapter) {
  const std::vector<int>& stages = data.ClearStageDictionary[chapter];
  return stages.empty() ? 0 : std::ranges::max(stages);
}

const std::string crystalJarKey = "CrystalJar";  // its key in ShopRefillDays

// Whether the clock was set back by more than a day. One day is allowed, because a player who flies west has the same
// day twice.
bool WasClockSetBack() { return UserDataManager::LatestDay() > TimeManager::GetCurrentDay(false) + 1; }
}  // namespace

// ---- plain values ----

#define VALUE(Type, Part, Name)                   \
  Type PlayerRecord::Name() { return Part.Name; } \
  void PlayerRecord::Set##Name(Type value) {      \
    Part.Name = value;                            \
    Part.Save(false);                             \
  }
VALUE(bool, UserData, Review)
VALUE(bool, UserData, AutoCollect)
VALUE(int, UserData, BattleSpeedStep)
VALUE(int, UserData, SelectedChapterNo)
VALUE(int, UserData, SelectedStageNo)
VALUE(int, UserData, LastStagePlayCount)
VALUE(int, UserTimeData, EnergyRefillTime)
VALUE(int, UserTimeData, LastOfflineTime)
VALUE(int, UserTimeData, LastTouchTime)
VALUE(int, UserTimeData, RestaurantSpeedUpEndTime)
VALUE(int, UserTimeData, SpecialRecruitTime)
VALUE(int, UserTimeData, HeroStoneChangeTime)
#undef VALUE

const std::string& PlayerRecord::InstallVersion() { return UserData.InstallVersion; }
const std::string& PlayerRecord::InstallTime() { return UserData.InstallTime; }

int PlayerRecord::IsCheater() { return UserData.IsCheater ? UserData.IsCheater->Value() : 0; }
void PlayerRecord::SetIsCheater(int isCheater) {
  UserData.IsCheater = isCheater;
  UserData.Save(false);
}

bool PlayerRecord::InGameSpeedX3() { return UserResourceData.GetCurrency(CurrencyType::InGameSpeedX3) > 0; }

// ---- the profile that other players see ----

const std::string& PlayerRecord::Name() { return UserData.Name; }
const std::string& PlayerRecord::ProfileImageID() { return UserData.ProfileImageID; }
const std::string& PlayerRecord::ProfileFrameID() { return UserData.ProfileFrameID; }
const std::string& PlayerRecord::ProfileNameID() { return UserData.ProfileNameID; }
bool PlayerRecord::FreeChangeName() { return UserData.FreeChangeName; }

template <class T>
void PlayerRecord::SetAndNotify(T& value, const T& newValue, PlayerTopic topic) {
  if (value == newValue) return;
  value = newValue;
  UserData.Save(false);
  PlayerDataChanged(topic).Emit();
}
void PlayerRecord::SetName(const std::string& name) { SetAndNotify(UserData.Name, name, PlayerTopic::Name); }
void PlayerRecord::SetProfileImageID(const std::string& id) {
  SetAndNotify(UserData.ProfileImageID, id, PlayerTopic::ProfileImage);
}
void PlayerRecord::SetProfileFrameID(const std::string& id) {
  SetAndNotify(UserData.ProfileFrameID, id, PlayerTopic::ProfileImage);
}
void PlayerRecord::SetProfileNameID(const std::string& id) {
  SetAndNotify(UserData.ProfileNameID, id, PlayerTopic::Name);
}
void PlayerRecord::SetFreeChangeName(bool freeChangeName) {
  SetAndNotify(UserData.FreeChangeName, freeChangeName, PlayerTopic::ProfileNoti);
}

// ---- levels ----

int PlayerRecord::Level() { return UserData.Level; }
void PlayerRecord::SetLevel(int level) {
  UserData.Level = level;
  UserData.Save(false);
  PlayerDataChanged(PlayerTopic::Level).Emit();
}

float PlayerRecord::Exp() { return UserData.Exp; }
void PlayerRecord::SetExp(float exp) {
  SetAndNotify(UserData.Exp, exp, PlayerTopic::Exp);
  CheckLevelUp();
}

void PlayerRecord::CheckLevelUp() {
  if (UserDataManager::IsInstance() && !levelUp_.IsRunning()) levelUp_ = UserDataManager::Instance()->Start(LevelUp());
}

Routine PlayerRecord::LevelUp() {
  do co_await Until([] { return CanInterrupt(true); });
  while (UseExp());
}

bool PlayerRecord::CanInterrupt(bool isNewLevel) {
  const Session& session = Session::Current();
  if (session.GameStep != GameStep::OutGame || session.CurrentTutorial != TutorialType::None) return false;
  for (const auto& [type, rewards] : UserResourceData.DelayedCurrencyDictionary2)
    if (!rewards.empty()) return false;
  return isNewLevel ? !IsPopupOpen("UIPopup_LevelUp") && !IsPopupOpen("UIPopup_Quit")
                    : !levelUp_.IsRunning() && OpenPopupCount() == 0;
}

bool PlayerRecord::UseExp() {
  const Table_Level* table = Table_Level::Instance();
  const TableLevelData* levelRow = table ? table->GetTableLevelData(Level()) : nullptr;
  const int level = Level() + 1;
  if (!levelRow || !table->GetTableLevelData(level) || Exp() < float(levelRow->Exp)) return false;
  SetLevel(level);
  SetAndNotify(UserData.Exp, Exp() - float(levelRow->Exp), PlayerTopic::Exp);
  DelayedRewards delayedRewards;
  if (const TableLevelRewardData* rewards = table->GetTableLevelRewardData(level)) {
    RewardLists lists;
    for (const int no : {1, 2})
      if (rewards->GetRewardAmount(no, false) > 0)
        lists[rewards->GetRewardType(no, false)].push_back(rewards->GetRewardAmount(no, false));
    delayedRewards = UserResourceManager::OnReward(lists, "R_Level_" + std::to_string(level));
  }

  Hooks& hooks = Hooks::Get();
  hooks.SendLvUpLog();
  hooks.SendEvent("cf_user_lv_" + std::to_string(level));
  if (level > 5) hooks.CheckSaveInterval(true, false);
  hooks.RequestUpdateUserInfo();
  UserScheduleManager::ActiveCrystalJar();
  const auto onConfirmed = [delayedRewards] { UserResourceManager::OnRewardEffect(delayedRewards, {}); };
  if (!hooks.ShowLevelUp(level, onConfirmed)) onConfirmed();
  return true;
}

// ---- stages ----

int PlayerRecord::HighestChapter() {
  int highest = 1;
  for (const auto& [chapter, stages] : UserData.ClearStageDictionary) highest = std::max(highest, chapter);
  return highest;
}
int PlayerRecord::Chapter() {
  const int highest = HighestChapter();
  return IsClearStage(highest, Function::GetStageCount()) ? highest + 1 : highest;
}
int PlayerRecord::StageNo() { return GetHighestStage(UserData, Chapter()); }
int PlayerRecord::HighestStageNo() { return GetHighestStage(UserData, HighestChapter()); }

void PlayerRecord::GetLastClearStageNo(int& chapter, int& stageNo) {
  chapter = 1;
  const Table_InGameStage* table = Table_InGameStage::Instance();
  for (const auto& [cleared, stages] : UserData.ClearStageDictionary)
    if (cleared > chapter && table && table->IsPlayableChapterLevel(cleared)) chapter = cleared;
  stageNo = GetHighestStage(UserData, chapter);
}

bool PlayerRecord::IsOpenStage(int chapter, int stage) { return stage < 2 || IsClearStage(chapter, stage - 1); }
bool PlayerRecord::IsClearStage(int chapter, int stage) {
  const std::vector<int>* stages = UserData.ClearStageDictionary.Find(chapter);
  return stages && Contains(*stages, stage);
}
void PlayerRecord::AddClearStage(int chapter, int stage) {
  AddIfMissing(UserData.ClearStageDictionary[chapter], stage);
  UserData.Save(false);
}

void PlayerRecord::AddNewOpenChapter(int chapter) {
  UserData.NewOpenChapter.push_back(chapter);
  UserData.Save(false);
}
bool PlayerRecord::IsNewOpenChapter(int chapter) { return Contains(UserData.NewOpenChapter, chapter); }
bool PlayerRecord::IsNewOpenChapter() { return !UserData.NewOpenChapter.empty(); }
void PlayerRecord::ClearNewOpenChapter() {
  UserData.NewOpenChapter.clear();
  UserData.Save(false);
}

// ---- dungeons ----

int PlayerRecord::GetDungeonLv(StageType stageType) {
  if (UserData.DungeonLvDictionary.TryAdd(stageType, 1)) UserData.Save(false);
  return UserData.DungeonLvDictionary[stageType];
}
void PlayerRecord::AddDungeonLv(StageType stageType, int addLv) {
  // The level after the last one means that all levels are cleared.
  if (!UserData.DungeonLvDictionary.TryAdd(stageType, 1)) {
    ObscuredInteger& level = UserData.DungeonLvDictionary[stageType];
    level = std::min(level + addLv, Table_Dungeon::Instance()->GetDungeonMaxLevel(stageType) + 1);
  }
  UserData.Save(false);
}
void PlayerRecord::SetDungeonLv(StageType stageType, int lv) {
  UserData.DungeonLvDictionary[stageType] = lv;
  UserData.Save(false);
}

int PlayerRecord::GetDungeonAdsCount(StageType stageType) {
  return std::as_const(UserData.DungeonAdsCountDictionary)[stageType];
}
void PlayerRecord::UseDungeonAdsCount(StageType stageType) {
  UserData.DungeonAdsCountDictionary[stageType] -= 1;
  UserData.Save(true);  // saved at once like a used ticket, so that closing the game doesn't give the entry back
}

// ---- tutorials ----

bool PlayerRecord::IsClearTutorial(TutorialType type) { return Contains(UserTutorialData.ClearTutorialList, type); }
void PlayerRecord::AddClearTutorial(TutorialType type) {
  if (AddIfMissing(UserTutorialData.ClearTutorialList, type)) UserTutorialData.Save(false);
}

// ---- talents ----

ObscuredInteger* PlayerRecord::FindTalent(TalentUpgradeType upgradeType) {
  switch (upgradeType) {
    case TalentUpgradeType::Damage: return &UserTalentData.Lv_Damage;
    case TalentUpgradeType::HP: return &UserTalentData.Lv_Hp;
    case TalentUpgradeType::FoodPrice: return &UserTalentData.Lv_FoodPrice;
  }
  return nullptr;
}
int PlayerRecord::GetTalentLv(TalentUpgradeType upgradeType) {
  const ObscuredInteger* level = FindTalent(upgradeType);
  return level ? level->Value() : 0;
}
void PlayerRecord::AddTalentLv(TalentUpgradeType upgradeType, int addLv) {
  if (ObscuredInteger* level = FindTalent(upgradeType)) *level += addLv;
  UserTalentData.Save(false);
}
int PlayerRecord::GetTalentMaxLv_OnlyTalent() {
  const int lowest = std::min<int>({UserTalentData.Lv_Damage, UserTalentData.Lv_Hp, UserTalentData.Lv_FoodPrice});
  return lowest / 10 * 10 + 10;
}
int PlayerRecord::GetTalentMaxLv() {
  return std::min(GetTalentMaxLv_OnlyTalent(), Table_Talent::Instance()->GetTalentMaxLevel());
}

// ---- the daily reset and the times of the shop ----

int PlayerRecord::CurrentDay() { return UserTimeData.CurrentDay; }
int PlayerRecord::LatestDay() { return UserTimeData.LatestDay(); }

bool PlayerRecord::DailyReset() {
  const int passedDays = UserTimeData.BeginDay(TimeManager::GetCurrentDay(false));
  if (passedDays == 0) return false;
  UserMailData.RemoveDailyMailsAfter(LatestDay());
  const GameConfigManager& config = *GameConfigManager::Instance();
  for (const StageType dungeon : members<StageType>) {
    if (!::UserData::HasDailyTickets(dungeon)) continue;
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
    if ((UserTimeData.ShopRefillDays[shopID] -= passedDays) <= 0) RemoveShopRefillTime(shopID);
  UserShopData.ResetDailyShopInfo();
  UserShopData.ResetDailyShopCount();
  UserShopData.ResetDungeonPackagePopup();
  UserAttendanceData.AddAttendanceDay();
  UserStatData.AdddPlayDay();
  UserTimeData.Save(true);  // at once: otherwise a player could restart the game to roll other daily offers
  return true;
}

const OrderedMap<std::string, int>& PlayerRecord::GetShopRefillDictionary() { return UserTimeData.ShopRefillTime; }
int PlayerRecord::GetShopRefillTime(const std::string& shopID) {
  const int* days = UserTimeData.ShopRefillDays.Find(shopID);
  if (!days) return GetShopRefillDictionary()[shopID];
  return (TimeManager::GetCurrentDay(false) + *days) * TimeManager::Day - TimeManager::GetZoneOffset();
}
int PlayerRecord::GetShopRefillDays(const std::string& shopID) {
  return std::as_const(UserTimeData.ShopRefillDays)[shopID];
}
void PlayerRecord::SetShopRefillTime(const std::string& shopID, int time) {
  UserTimeData.ShopRefillDays.erase(shopID);
  SetRefillTime(shopID, time);
}
void PlayerRecord::SetRefillTime(const std::string& shopID, int time) {
  UserTimeData.ShopRefillTime[shopID] = time;
  UserTimeData.Save(false);
  UserScheduleManager::ActiveShopRefillTimer();
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
void PlayerRecord::SetShopRefillDays(const std::string& shopID, int days) {
  UserTimeData.ShopRefillDays[shopID] = days;
  SetRefillTime(shopID, GetShopRefillTime(shopID));
}
void PlayerRecord::StartShopCooldown(const std::string& shopID, int seconds) {
  if (WasClockSetBack()) return SetShopRefillDays(shopID, TimeManager::RoundUpToDays(seconds));
  SetShopRefillTime(shopID, TimeManager::GetCurrentTime(true) + seconds);
}
void PlayerRecord::RemoveShopRefillTime(const std::string& shopID) {
  UserTimeData.ShopRefillDays.erase(shopID);
  if (!UserTimeData.ShopRefillTime.erase(shopID)) return;
  UserTimeData.Save(false);
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  if (package && package->Refill) UserShopData.RefillPackageCount(shopID);
  if (package && package->Period > 0) UserShopData.ClearPackage(shopID);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
bool PlayerRecord::CheckRunningShopRefillTime() {
  const int now = TimeManager::GetCurrentTime(true);
  return std::ranges::any_of(UserTimeData.ShopRefillTime, [now](const auto& entry) { return entry.second > now; });
}

// The next jar waits for its timestamp and, if the clock was set back, also for new days.
int PlayerRecord::CrystalJarTime() {
  return std::max(UserTimeData.CrystalJarTime,
                  UserTimeData.ShopRefillDays.contains(crystalJarKey) ? GetShopRefillTime(crystalJarKey) : 0);
}
void PlayerRecord::SetCrystalJarTime(int time) {
  UserTimeData.CrystalJarTime = time;
  UserTimeData.ShopRefillDays.erase(crystalJarKey);
  UserTimeData.Save(false);
}
void PlayerRecord::StartCrystalJarCooldown(int seconds) {
  SetCrystalJarTime(TimeManager::GetCurrentTime(true) + seconds);
  if (WasClockSetBack())
    UserTimeData.ShopRefillDays[crystalJarKey] =
        TimeManager::RoundUpToDays(GameConfigManager::Instance()->CrystalJarResetTime);
}
