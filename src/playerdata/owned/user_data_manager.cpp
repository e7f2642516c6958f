#include "playerdata/owned/user_data_manager.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/player_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/saving/aes256_cipher.h"
#include "playerdata/saving/hooks.h"
#include "tables/language.h"

COMPONENT(UserDataManager)

// The eighteen parts in the order in which they are loaded, and SaveInfo::Important.
// clang-format off
#define PLAYER_PARTS(X) \
  X(UserOptionData, false) X(UserData, true) X(UserShopData, true) X(UserTutorialData, true) \
  X(UserResourceData, true) X(UserTimeData, true) X(UserHeroData, true) X(UserTalentData, true) \
  X(UserRelicData, true) X(UserRestaurantData, true) X(UserDailyQuestData, true) X(UserAchievementData, true) \
  X(UserAttendanceData, true) X(UserMailData, true) X(UserStatData, true) X(UserRiftData, true) \
  X(UserInfinityData, true) X(UserProfileData, true)
// clang-format on

#define MEMBER(Part, important) ::Part Part;
struct PlayerRecord::Player {
  PLAYER_PARTS(MEMBER)
};
PlayerRecord::Player PlayerRecord::player_;
#define REFERENCE(Part, important) Part& PlayerRecord::Part = player_.Part;
PLAYER_PARTS(REFERENCE)

namespace {
template <class Part>
SaveInfo MakeSaveInfo(Part& part, bool important) {
  return {TypeName<Part>(),
          important,
          part,
          [](const SaveData& part) { return ToJson(static_cast<const Part&>(part)); },
          [](SaveData* part, const DataNode& node) {
            Part found;
            if (!Read(found, node, DataStyle::Save)) return false;
            if (part) static_cast<Part&>(*part) = std::move(found);
            return true;
          },
          [](SaveData& part) { static_cast<Part&>(part).Initialize(); },
          [](SaveData& part) { static_cast<Part&>(part).AfterLoad(); },
          DataTypeOf<Part>()};
}

// The keys that encrypt snapshots of the save. New snapshots use the first key.
std::vector<std::string> SnapshotKeys() {
  std::vector<std::string> keys;
  for (const auto* key : {&GameSettings::saveServerKey, &GameSettings::copyKey})
    if (GameSettings::HasValidKey(*key)) keys.push_back(Settings::Get().Value(*key));
  if (keys.empty())
    LogError("The setting \"saveServerKey\" must be the key of the save server, a text of 32 characters");
  return keys;
}

// Decrypts a snapshot, and returns the JSON of its parts by name. If a part can't be read, logs an error and returns
// nothing.
std::map<std::string_view, std::string> DecryptSnapshot(const std::vector<UserDataServerInfo>& items,
                                                        std::span<const SaveInfo> parts) {
  std::string failedPart = "no part that this build knows";
  for (const std::string& key : SnapshotKeys()) {
    std::map<std::string_view, std::string> decrypted;
    const auto decryptPart = [&](const UserDataServerInfo& item) {
      const auto part = std::ranges::find(parts, item.type, &SaveInfo::name);
      if (part == parts.end()) return true;  // ignores a part that only a newer build knows
      std::optional<std::string> json = AES256Cipher::AES_decrypt(item.data, key);
      if (!json || !ReadPart(*part, nullptr, *json)) return failedPart = item.type, false;
      decrypted.try_emplace(part->name, std::move(*json));
      return true;
    };
    if (std::ranges::all_of(items, decryptPart) && !decrypted.empty()) return decrypted;
  }
  LogError("Failed Load Data : {}", failedPart);
  return {};
}
}  // namespace

std::span<const SaveInfo> UserDataManager::Parts() {
#define INFO(Part, important) MakeSaveInfo(player_.Part, important),
  static const SaveInfo parts[] = {PLAYER_PARTS(INFO)};
  return parts;
}

// ---- loading ----

void UserDataManager::Initialize() {
  if (Instance() != this) return;  // a second instance must not reset the player's data
  player_ = {};
  isDirectSavePending_ = false;
}

void UserDataManager::Load() {
  Initialize();
  bool hasSaves = false;
  for (const SaveInfo& part : Parts())
    for (const bool isBackup : {false, true})
      hasSaves |= Store::Get().Has(NorvaneSaveLoad::GetKey(part.name, isBackup));
  saveLoad_.Load(hasSaves);

  // Loads all parts first, because Initialize of a missing part may use the others.
  std::vector<const SaveInfo*> missing;
  for (const SaveInfo& part : Parts())
    if (!saveLoad_.LoadData(part)) missing.push_back(&part);
  hasLostSaves_ = Store::Get().ConsumeDataLoss() || saveLoad_.HasUnreadableSaves();
  for (const SaveInfo* part : missing) part->initialize(part->UserSaveData);
  const auto isUserData = [](const SaveInfo* part) { return &part->UserSaveData == &UserData; };
  if (std::ranges::any_of(missing, isUserData)) Hooks::Get().OnNewSave();
  for (const SaveInfo& part : Parts()) part.afterLoad(part.UserSaveData);
  isClosed_ = false;
}

void UserDataManager::LoadComplete() {
  enableSave_ = true;
  SceneSingleton::LoadComplete();
}

// ---- saving ----

void SaveData::Save(bool direct) {
  needsSave_ = needsBackup_ = true;
  UserDataManager::isDirectSavePending_ |= direct;
}

void UserDataManager::SetEnableSave(bool enableSave) {
  enableSave_ = enableSave;
  isClosed_ = !enableSave;
}

bool UserDataManager::Write(bool isBackup, bool importantOnly) {
  if (isClosed_) return false;
  bool areAllWritten = true;
  for (const SaveInfo& part : Parts()) {
    bool& needsWriting = isBackup ? part.UserSaveData.needsBackup_ : part.UserSaveData.needsSave_;
    if (!needsWriting || (importantOnly && !part.Important)) continue;
    const bool isWritten = saveLoad_.SaveData(part.name, WritePart(part), isBackup);
    needsWriting = !isWritten;
    areAllWritten &= isWritten;
  }
  if (!areAllWritten) importantTime_ = -1;  // tries again after about a second
  if (areAllWritten && !isBackup && !importantOnly) ++writeCount_;
  return areAllWritten;
}

void UserDataManager::SaveAll() {
  if (!enableSave_) return;
  importantTime_ = allTime_ = 0;
  Write(false);
}

void UserDataManager::SaveImportant() {
  if (!enableSave_) return;
  importantTime_ = 0;
  Write(false, true);
}

void UserDataManager::SaveBackup() {
  if (!enableSave_) return;
  backupTime_ = 0;
  Write(true);
}

std::function<bool()> UserDataManager::SaveToDisk() {
  isDirectSavePending_ = true;
  return [previousCount = writeCount_] {
    return writeCount_ > previousCount && !Store::Get().IsFlushing() && !Store::Get().HasFlushFailed();
  };
}

void UserDataManager::ShowSaveErrors() {
  if (!Session::Current().IsLoading && std::exchange(hasLostSaves_, false))
    return ShowToast(Translate("Desc_SaveLost"));
  const bool isSavingBlocked = !saveLoad_.HasKey() || Store::Get().HasFlushFailed();
  if (isClosed_ || isSavingBlocked == wasSaveErrorShown_ || Session::Current().IsLoading) return;
  wasSaveErrorShown_ = isSavingBlocked;
  if (!isSavingBlocked) return ShowToast(Translate("Desc_SaveAgain"));
  const std::string error = Store::Get().HasFlushFailed() ? Store::Get().GetFlushError() : saveLoad_.KeyError();
  if (IsDiskFull(error)) return ShowToast(Translate("Desc_SaveFail"));
  const size_t colon = error.rfind(": ");  // the names of files are in front of it
  const std::string cause = error.substr(colon == std::string::npos ? 0 : colon + 2);
  ShowToast(FormatText(Translate("Desc_SaveDenied"), DataFolder() + ": " + cause));
}

void UserDataManager::LateFrame(float seconds) {
  ShowSaveErrors();
  const bool wasTimeStopped = std::exchange(isTimeStopped_, seconds <= 0);
  // The game was paused, and may be closed now.
  isDirectSavePending_ |= enableSave_ && isTimeStopped_ && !wasTimeStopped;
  if (isTimeStopped_) seconds = GetWorld().time.realFrameSeconds;
  if (std::exchange(isDirectSavePending_, false) && Write(false)) Store::Get().Flush();
  importantTime_ += seconds;
  allTime_ += seconds;
  backupTime_ += seconds;
  if (allTime_ > allSaveTime) {
    SaveAll();
    if (enableSave_) Store::Get().Flush();
  } else if (importantTime_ > importantSaveTime) {
    SaveImportant();
  } else if (backupTime_ > backSaveTime) {
    SaveBackup();
  }
}

void UserDataManager::OnPaused(bool paused) {
  if (paused) OnQuitting();  // the program may be closed before it returns to the foreground
  isPaused_ = paused;
}

void UserDataManager::OnQuitting() {
  if (!isPaused_ && !Session::Current().IsLoading) SetLastOfflineTime(TimeManager::GetCurrentTime(false));
  if (enableSave_ || std::exchange(isDirectSavePending_, false)) Write(false);
  Store::Get().FlushAndWait();
  if (!isPaused_) Hooks::Get().OnGameLeft();
}

// ---- the installation ----

bool UserDataManager::IsFirstUser() { return !Store::Get().Has("First"); }

Mode UserDataManager::Mode() {
  Store& store = Store::Get();
  if (!store.Has("ABMode")) store.SetInt("ABMode", 0);
  return ::Mode(store.GetInt("ABMode"));
}
void UserDataManager::SetMode(::Mode mode) {
  Store::Get().SetInt("ABMode", int64_t(mode));
  Store::Get().Flush();
}

// ---- the save server ----

std::vector<UserDataServerInfo> UserDataManager::GetAllData() {
  std::vector<UserDataServerInfo> items;
  const std::vector<std::string> keys = SnapshotKeys();
  if (keys.empty()) return items;
  for (const SaveInfo& part : Parts())
    items.push_back({std::string(part.name), *AES256Cipher::AES_encrypt(WritePart(part), keys.front())});
  return items;
}

bool UserDataManager::CanDecrypt(const std::vector<UserDataServerInfo>& items) {
  return !DecryptSnapshot(items, Parts()).empty();
}

int UserDataManager::GetTimeZone(const std::vector<UserDataServerInfo>& items) {
  std::map<std::string_view, std::string> parts;
  if (!items.empty()) parts = DecryptSnapshot(items, Parts());
  ::UserRestaurantData restaurant;
  if (const auto found = parts.find("UserRestaurantData"); found != parts.end())
    Read(restaurant, *DataFile::Parse(found->second, "a snapshot", DataStyle::Save)->Root(), DataStyle::Save);
  else
    restaurant.LastManageZone = UserRestaurantData.LastManageZone;
  return restaurant.LastManageZone.value_or(TimeManager::GetZoneOffset());
}

bool UserDataManager::SetAllData(const std::vector<UserDataServerInfo>& items) {
  const std::map<std::string_view, std::string> parts = DecryptSnapshot(items, Parts());
  for (const auto& [name, json] : parts)
    for (const bool isBackup : {false, true})
      if (!saveLoad_.SaveData(name, json, isBackup)) return false;  // without a key, already the first part fails
  if (parts.empty()) return false;
  // Removes parts that the snapshot lacks, because it may belong to another player.
  for (const SaveInfo& part : Parts())
    for (const bool isBackup : {false, true})
      if (!parts.contains(part.name)) Store::Get().Remove(NorvaneSaveLoad::GetKey(part.name, isBackup));
  SetEnableSave(false);
  Store::Get().Flush();
  return true;
}
