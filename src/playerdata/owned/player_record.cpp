/*
 * Gives the rest of the game access to the player's data, and adds the rules that involve several
 * parts of it. Setters change a field, request a save and, where other code has to react, emit a
 * PlayerDataChanged signal. New experience starts the LevelUp routine, which waits for a quiet
 * moment and then raises one level at a time. DailyReset asks BeginDay whether a new day has
 * begun, then refills tickets and advances cooldowns. Cooldowns normally end at a UTC time, but
 * are counted in days while the clock is set back.
 */
#include "playerdata/owned/player_record.h"

#include <algorithm>
#include <utility>

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/player_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tables/talent.h"

namespace {
// Returns 0 if no stage of the chapter is cleared. The list is in order of clearing, so its last
// entry may not be the highest.
int GetHighestClearedStage(const UserData& data, int chapter) {
  const std::vector<int>& stages = data.ClearStageDictionary[chapter];
  return stages.empty() ? 0 : std::ranges::max(stages);
}

const std::string crystalJarCooldownID = "CrystalJar";  // the key of the crystal jar in ShopRefillDays

int UtcNow() { return TimeManager::GetCurrentTime(inUtc); }
int Today() { return TimeManager::GetCurrentDay(inLocalTime); }

// Whether the clock was set back by more than one day. Time zones can cause a difference of one day.
bool WasClockSetBack() { return UserDataManager::GetLatestResetDay() > Today() + 1; }
}  // namespace

// ---- plain values ----

#define VALUE(Type, Part, Name)                   \
  Type PlayerRecord::Name() { return Part.Name; } \
  void PlayerRecord::Set##Name(Type value) {      \
    Part.Name = value;                            \
    Part.Save(soon);                              \
  }
// These setters save without a signal, even if the value is the same. Values that need a signal
// have their own setter below.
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
  constexpr const char* lockPopup = "UIPopup_CheaterLock";
  UserData.IsCheater = isCheater;
  UserData.Save(soon);
  if (isCheater != 1)
    ClosePopup(lockPopup);
  else if (Session::Current().IsInRestaurant())  // otherwise, GameManager opens the popup after the battle
    OpenPopup(lockPopup);
}

bool PlayerRecord::InGameSpeedX3() { return UserResourceData.GetCurrency(CurrencyType::InGameSpeedX3) > 0; }

// ---- the profile that other players see ----

const std::string& PlayerRecord::Name() { return UserData.Name; }
const std::string& PlayerRecord::ProfileImageID() { return UserData.ProfileImageID; }
const std::string& PlayerRecord::ProfileFrameID() { return UserData.ProfileFrameID; }
const std::string& PlayerRecord::ProfileNameID() { return UserData.ProfileNameID; }
bool PlayerRecord::FreeChangeName() { return UserData.FreeChangeName; }

// An unchanged value causes neither a save nor a signal, so callers can set values without
// comparing them first.
template <class T>
void PlayerRecord::SaveAndNotifyIfChanged(T& savedValue, const T& newValue, PlayerTopic topic) {
  if (savedValue == newValue) return;
  savedValue = newValue;
  UserData.Save(soon);
  PlayerDataChanged(topic).Emit();
}
void PlayerRecord::SetName(const std::string& name) { SaveAndNotifyIfChanged(UserData.Name, name, PlayerTopic::Name); }
void PlayerRecord::SetProfileImageID(const std::string& id) {
  SaveAndNotifyIfChanged(UserData.ProfileImageID, id, PlayerTopic::ProfileImage);
}
void PlayerRecord::SetProfileFrameID(const std::string& id) {
  SaveAndNotifyIfChanged(UserData.ProfileFrameID, id, PlayerTopic::ProfileImage);
}
void PlayerRecord::SetProfileNameID(const std::string& id) {
  SaveAndNotifyIfChanged(UserData.ProfileNameID, id, PlayerTopic::Name);
}
void PlayerRecord::SetFreeChangeName(bool freeChangeName) {
  SaveAndNotifyIfChanged(UserData.FreeChangeName, freeChangeName, PlayerTopic::ProfileBadges);
}

// ---- levels ----

int PlayerRecord::Level() { return UserData.Level; }
void PlayerRecord::SetLevel(int level) {
  UserData.Level = level;
  UserData.Save(soon);
  PlayerDataChanged(PlayerTopic::Level).Emit();
}

float PlayerRecord::Exp() { return UserData.Exp; }
void PlayerRecord::SetExp(float exp) {
  SaveAndNotifyIfChanged(UserData.Exp, exp, PlayerTopic::Exp);
  CheckLevelUp();
}

void PlayerRecord::CheckLevelUp() {
  // One routine at a time is enough: it reads Exp again in each round, so it also uses experience
  // that arrives while it waits.
  if (UserDataManager::IsInstance() && !levelUpRoutine_.IsRunning())
    levelUpRoutine_ = UserDataManager::Instance()->Start(LevelUp());
}

Routine PlayerRecord::LevelUp() {
  constexpr bool isLevelUpPopup = true;
  // Each round gives at most one level. With enough experience for two levels, the second one
  // waits until the first level-up popup is closed; the third round finds too little experience
  // and ends the routine.
  do co_await Until([] { return CanOpenAutomaticPopup(isLevelUpPopup); });
  while (UseExp());
}

bool PlayerRecord::CanOpenAutomaticPopup(bool isLevelUpPopup) {
  const Session& session = Session::Current();
  const bool isInRestaurant = session.GameStep == GameStep::OutGame;
  const bool isTutorialRunning = session.CurrentTutorial != TutorialType::None;
  if (!isInRestaurant || isTutorialRunning) return false;
  // While rewards are still flying, no automatic popup may open.
  for (const auto& [type, flyingRewards] : UserResourceData.DelayedCurrencyDictionary2)
    if (!flyingRewards.empty()) return false;
  // A level-up may open above other popups, except these three. The other automatic popups need an
  // empty screen.
  if (isLevelUpPopup)
    return !IsPopupOpen("UIPopup_LevelUp") && !IsPopupOpen("UIPopup_Quit") && !IsPopupOpen("UIPopup_CheaterLock");
  // SetExp starts the routine after any gain, even a small one. So the other popups wait until the
  // routine has checked whether a level-up is due.
  const bool isLevelUpPending = levelUpRoutine_.IsRunning();
  return !isLevelUpPending && OpenPopupCount() == 0;
}

bool PlayerRecord::UseExp() {
  const Table_Level* table = Table_Level::Instance();
  const TableLevelData* currentRow = table ? table->GetTableLevelData(Level()) : nullptr;
  const int newLevel = Level() + 1;
  // Without a row for the next level, the player is at the end of the table. Exp is then kept and
  // goes on growing.
  if (!currentRow || !table->GetTableLevelData(newLevel)) return false;
  const float neededExp = float(currentRow->Exp);
  if (Exp() < neededExp) return false;
  SetLevel(newLevel);
  // Doesn't use SetExp, which would call CheckLevelUp again. With 130 experience and 100 needed,
  // 30 remain for the next level.
  SaveAndNotifyIfChanged(UserData.Exp, Exp() - neededExp, PlayerTopic::Exp);
  FlyingRewards flyingRewards;
  if (const TableLevelRewardData* row = table->GetTableLevelRewardData(newLevel)) {
    constexpr bool isPassReward = false;
    RewardLists rewards;
    // Both rewards can have the same type, so the amounts are collected in a list for each type.
    // Amounts of 0 are left out.
    for (const int rewardNo : {1, 2})
      if (const BigInteger amount = row->GetRewardAmount(rewardNo, isPassReward); amount > 0)
        rewards[row->GetRewardType(rewardNo, isPassReward)].push_back(amount);
    flyingRewards = UserResourceManager::OnReward(rewards, "R_Level_" + std::to_string(newLevel));
  }

  GameCallbacks& callbacks = GameCallbacks::Get();
  callbacks.SendLvUpLog();
  callbacks.SendEvent("cf_user_lv_" + std::to_string(newLevel));
  constexpr bool isLevelUp = true, isForced = false;
  if (newLevel > 5) callbacks.CheckSaveInterval(isLevelUp, isForced);
  callbacks.RequestUpdateUserInfo();
  UserScheduleManager::ActiveCrystalJar();
  // Keeps its own copy of flyingRewards, because the popup may call it after this method has
  // returned. If no popup is shown, it is called at once, so that the effect isn't lost.
  const auto onConfirmed = [flyingRewards] { UserResourceManager::OnRewardEffect(flyingRewards, {}); };
  const bool isPopupShown = callbacks.ShowLevelUp(newLevel, onConfirmed);
  if (!isPopupShown) onConfirmed();
  return true;
}

// ---- stages ----

int PlayerRecord::HighestChapter() {
  int highestChapter = 1;
  for (const auto& [chapter, clearedStages] : UserData.ClearStageDictionary)
    highestChapter = std::max(highestChapter, chapter);
  return highestChapter;
}
// Example: in chapter 3, the highest chapter with a cleared stage, the last stage is cleared. Then
// Chapter() returns 4 and StageNo() 0, while HighestChapter() still returns 3 and HighestStageNo()
// its last stage.
int PlayerRecord::Chapter() {
  const int chapter = HighestChapter(), lastStage = Function::GetStageCount();
  return IsClearStage(chapter, lastStage) ? chapter + 1 : chapter;
}
int PlayerRecord::StageNo() { return GetHighestClearedStage(UserData, Chapter()); }
int PlayerRecord::HighestStageNo() { return GetHighestClearedStage(UserData, HighestChapter()); }

void PlayerRecord::GetLastClearStageNo(int& chapter, int& stageNo) {
  chapter = 1;
  const Table_InGameStage* table = Table_InGameStage::Instance();
  // Skips chapters that the table doesn't support, even if the save contains cleared stages in
  // them. If none is left, the result is chapter 1.
  for (const auto& [startedChapter, clearedStages] : UserData.ClearStageDictionary) {
    const bool isSupported = table && table->IsPlayableChapterLevel(startedChapter);
    if (isSupported) chapter = std::max(chapter, startedChapter);
  }
  stageNo = GetHighestClearedStage(UserData, chapter);
}

// Looks only inside the chapter: its first stage counts as open even if the previous chapter isn't
// finished.
bool PlayerRecord::IsOpenStage(int chapter, int stage) { return stage < 2 || IsClearStage(chapter, stage - 1); }
bool PlayerRecord::IsClearStage(int chapter, int stage) {
  // Uses Find, because operator[] would add an empty entry for the chapter. HighestChapter would
  // then count this chapter although no stage in it was cleared.
  const std::vector<int>* stages = UserData.ClearStageDictionary.Find(chapter);
  return stages && Contains(*stages, stage);
}
void PlayerRecord::AddClearStage(int chapter, int stage) {
  AddIfMissing(UserData.ClearStageDictionary[chapter], stage);
  UserData.Save(soon);
}

void PlayerRecord::AddNewOpenChapter(int chapter) {
  UserData.NewOpenChapter.push_back(chapter);
  UserData.Save(soon);
}
bool PlayerRecord::IsNewOpenChapter(int chapter) { return Contains(UserData.NewOpenChapter, chapter); }
bool PlayerRecord::IsNewOpenChapter() { return !UserData.NewOpenChapter.empty(); }
void PlayerRecord::ClearNewOpenChapter() {
  UserData.NewOpenChapter.clear();
  UserData.Save(soon);
}

// ---- dungeons ----

int PlayerRecord::GetDungeonLv(StageType stageType) {
  if (UserData.DungeonLvDictionary.TryAdd(stageType, 1)) UserData.Save(soon);
  return UserData.DungeonLvDictionary[stageType];
}
void PlayerRecord::AddDungeonLv(StageType stageType, int clearedLevels) {
  const bool isNewDungeon = UserData.DungeonLvDictionary.TryAdd(stageType, 1);
  if (!isNewDungeon) {
    // The stored level is the next one to play, so it may be one above the maximum. With a maximum
    // of 50, a next level of 49 and 5 cleared levels, the result is 51, not 54.
    const int levelWhenAllCleared = Table_Dungeon::Instance()->GetDungeonMaxLevel(stageType) + 1;
    ObscuredInteger& nextLevel = UserData.DungeonLvDictionary[stageType];
    nextLevel = std::min(nextLevel + clearedLevels, levelWhenAllCleared);
  }
  UserData.Save(soon);
}
void PlayerRecord::SetDungeonLv(StageType stageType, int level) {
  UserData.DungeonLvDictionary[stageType] = level;
  UserData.Save(soon);
}

int PlayerRecord::GetDungeonAdsCount(StageType stageType) {
  // The const access makes sure that reading the count doesn't add an entry for the dungeon.
  return std::as_const(UserData.DungeonAdsCountDictionary)[stageType];
}
// Doesn't stop at 0, so callers must check GetDungeonAdsCount first.
void PlayerRecord::UseDungeonAdsCount(StageType stageType) {
  UserData.DungeonAdsCountDictionary[stageType] -= 1;
  UserData.Save(atOnce);  // otherwise the player could close the game to get the advert back
}

// ---- tutorials ----

bool PlayerRecord::IsClearTutorial(TutorialType type) { return Contains(UserTutorialData.ClearTutorialList, type); }
void PlayerRecord::AddClearTutorial(TutorialType type) {
  if (AddIfMissing(UserTutorialData.ClearTutorialList, type)) UserTutorialData.Save(soon);
}

// ---- talents ----

ObscuredInteger* PlayerRecord::FindTalentLevel(TalentUpgradeType upgradeType) {
  switch (upgradeType) {
    case TalentUpgradeType::Damage: return &UserTalentData.Lv_Damage;
    case TalentUpgradeType::HP: return &UserTalentData.Lv_Hp;
    case TalentUpgradeType::FoodPrice: return &UserTalentData.Lv_FoodPrice;
  }
  return nullptr;
}
int PlayerRecord::GetTalentLv(TalentUpgradeType upgradeType) {
  const ObscuredInteger* level = FindTalentLevel(upgradeType);
  return level ? level->Value() : 0;
}
void PlayerRecord::AddTalentLv(TalentUpgradeType upgradeType, int addedLevels) {
  if (ObscuredInteger* level = FindTalentLevel(upgradeType)) *level += addedLevels;
  UserTalentData.Save(soon);
}
int PlayerRecord::GetTalentMaxLv_OnlyTalent() {
  const int lowestLevel = std::min<int>({UserTalentData.Lv_Damage, UserTalentData.Lv_Hp, UserTalentData.Lv_FoodPrice});
  constexpr int levelsPerMilestone = 10;
  // The weakest talent sets the limit. With the levels 12, 15 and 10 the limit is 20; with 9, 30
  // and 30 it is 10, so the first talent must catch up.
  const int reachedMilestoneCount = lowestLevel / levelsPerMilestone;
  return (reachedMilestoneCount + 1) * levelsPerMilestone;
}
int PlayerRecord::GetTalentMaxLv() {
  return std::min(GetTalentMaxLv_OnlyTalent(), Table_Talent::Instance()->GetTalentMaxLevel());
}

// ---- the daily reset and the times of the shop ----

int PlayerRecord::CurrentDay() { return UserTimeData.CurrentDay; }
int PlayerRecord::GetLatestResetDay() { return UserTimeData.GetLatestResetDay(); }

void PlayerRecord::RefillDailyTickets(StageType dungeon) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  UserData.DungeonAdsCountDictionary[dungeon] = config.DungeonAdsRefillMaxCount;
  UserData.Save(soon);
  const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
  // Fills up to the daily number but takes nothing away: with a maximum of 5, a player with 2
  // tickets gets 3, and a player with 7 keeps them.
  const BigInteger missingTickets = config.DungeonTicketRefillMaxCount - UserResourceData.GetCurrency(ticket);
  if (missingTickets > 0) UserResourceData.AddCurrency(ticket, missingTickets);
}

bool PlayerRecord::DailyReset() {
  const bool hasRiftServer = GameCallbacks::Get().HasRiftServer();
  // The rift has its own ticket day, which begins only with the server's time. This comes before
  // the return below, because the server's time may become available after today's normal reset.
  if (hasRiftServer && TimeManager::Instance()->EnableServerTime() && UserRiftData.BeginTicketDay(Today()))
    RefillDailyTickets(StageType::Dungeon_Rift);
  const int passedDays = UserTimeData.BeginDay(Today());
  if (passedDays == 0) return false;
  // Must follow BeginDay, which may have removed days that the clock reached too early. The daily
  // mails of those days are then forgotten too.
  UserMailData.RemoveDailyMailsAfter(GetLatestResetDay());
  const GameConfigManager& config = *GameConfigManager::Instance();
  for (const StageType dungeon : enumValues<StageType>) {
    const bool needsServerTime = dungeon == StageType::Dungeon_Rift && hasRiftServer;
    // The leading :: is needed because the name UserData alone means the player's data here, not
    // its type. A rift with a server was handled above; without one it is refilled like the
    // others.
    if (::UserData::HasDailyTickets(dungeon) && !needsServerTime) RefillDailyTickets(dungeon);
  }
  // These tickets are added, not refilled, so unused ones pile up.
  if (UserResourceData.IsObtainCurrency(CurrencyType::InfinityTowerPass01))
    UserResourceData.AddCurrency(CurrencyType::DungeonTicket_InfinityTower,
                                 config.DungeonInfinityTowerPass_DailyTicket);
  // A cooldown with 3 days left and 2 passed days continues with 1. At 0 or below it ends, which
  // also removes its entry from ShopRefillDays.
  for (const std::string& shopID : UserTimeData.ShopRefillDays.Keys())
    if ((UserTimeData.ShopRefillDays[shopID] -= passedDays) <= 0) RemoveShopRefillTime(shopID);
  UserShopData.ResetDailyShopInfo();
  UserShopData.ResetDailyShopCount();
  UserShopData.ResetDungeonPackagePopup();
  UserAttendanceData.AddAttendanceDay();
  UserStatData.AdddPlayDay();
  UserTimeData.Save(atOnce);  // otherwise the player could restart the game to get other daily offers
  return true;
}

const OrderedMap<std::string, int>& PlayerRecord::GetShopRefillDictionary() { return UserTimeData.ShopRefillTime; }
int PlayerRecord::GetShopRefillTime(const std::string& shopID) {
  const int* remainingDays = UserTimeData.ShopRefillDays.Find(shopID);
  if (!remainingDays) return GetShopRefillDictionary()[shopID];
  // The cooldown ends at a local midnight. With 2 days left on day 100, this is the start of day
  // 102, minus the zone offset to get UTC. The result is based on today, so it moves along if the
  // clock is changed.
  const int refillDay = Today() + *remainingDays;
  return refillDay * TimeManager::Day - TimeManager::GetZoneOffset();
}
int PlayerRecord::GetRemainingCooldownDays(const std::string& shopID) {
  return std::as_const(UserTimeData.ShopRefillDays)[shopID];
}
void PlayerRecord::SetShopRefillTime(const std::string& shopID, int refillTime) {
  // Otherwise GetShopRefillTime would go on using the days and ignore the new time.
  UserTimeData.ShopRefillDays.erase(shopID);
  SaveShopRefillTime(shopID, refillTime);
}
void PlayerRecord::SaveShopRefillTime(const std::string& shopID, int refillTime) {
  UserTimeData.ShopRefillTime[shopID] = refillTime;
  UserTimeData.Save(soon);
  UserScheduleManager::ActiveShopRefillTimer();
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
void PlayerRecord::SetRemainingCooldownDays(const std::string& shopID, int days) {
  UserTimeData.ShopRefillDays[shopID] = days;
  // The days must be stored first, because GetShopRefillTime calculates the end from them. The end
  // is also saved in ShopRefillTime, where RemoveShopRefillTime and CheckRunningShopRefillTime
  // look for it.
  SaveShopRefillTime(shopID, GetShopRefillTime(shopID));
}
void PlayerRecord::StartShopCooldown(const std::string& shopID, int seconds) {
  // An end time based on the wrong clock would be over as soon as the player sets the clock
  // forward again. Days are counted by daily resets instead, and a day that already had its reset
  // doesn't count again. A cooldown of 36 hours becomes 2 days.
  if (WasClockSetBack()) return SetRemainingCooldownDays(shopID, TimeManager::RoundUpToDays(seconds));
  SetShopRefillTime(shopID, UtcNow() + seconds);
}
void PlayerRecord::RemoveShopRefillTime(const std::string& shopID) {
  UserTimeData.ShopRefillDays.erase(shopID);
  const bool hadRefillTime = UserTimeData.ShopRefillTime.erase(shopID);
  // The crystal jar has an entry in ShopRefillDays but none in ShopRefillTime, so its cooldown
  // ends here without touching any package.
  if (!hadRefillTime) return;
  UserTimeData.Save(soon);
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  if (package && package->Refill) UserShopData.RefillPackageCount(shopID);
  const bool wasLimitedOffer = package && package->Period > 0;
  if (wasLimitedOffer) UserShopData.ClearPackage(shopID);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
bool PlayerRecord::CheckRunningShopRefillTime() {
  return std::ranges::any_of(UserTimeData.ShopRefillTime,
                             [now = UtcNow()](const auto& entry) { return entry.second > now; });
}

// Returns when the sale or the cooldown of the crystal jar ends.
int PlayerRecord::CrystalJarTime() {
  const bool isCountedInDays = UserTimeData.ShopRefillDays.contains(crystalJarCooldownID);
  // The later end counts, as both values can be set at the same time.
  return std::max(UserTimeData.CrystalJarTime, isCountedInDays ? GetShopRefillTime(crystalJarCooldownID) : 0);
}
void PlayerRecord::SetCrystalJarTime(int endTime) {
  UserTimeData.CrystalJarTime = endTime;
  UserTimeData.ShopRefillDays.erase(crystalJarCooldownID);
  UserTimeData.Save(soon);
}
void PlayerRecord::StartCrystalJarCooldown(int seconds) {
  // Must come first, because SetCrystalJarTime erases the count of days that is stored below.
  SetCrystalJarTime(UtcNow() + seconds);
  if (WasClockSetBack())
    UserTimeData.ShopRefillDays[crystalJarCooldownID] =
        TimeManager::RoundUpToDays(GameConfigManager::Instance()->CrystalJarResetTime);
}
