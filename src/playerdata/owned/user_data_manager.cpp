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

// The eighteen parts, in the order in which they load, and whether each is written at once.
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
SaveInfo InfoOf(Part& part, bool important) {
  return {TypeName<Part>(),
          important,
          part,
          [](const SaveData& part) { return WriteText(static_cast<const Part&>(part)); },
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

// What closes copies of the player's data, the one for new copies first.
std::vector<std::string> SnapshotKeys() {
  std::vector<std::string> keys;
  for (const auto* key : {&GameSettings::saveServerKey, &GameSettings::copyKey})
    if (GameSettings::HasKey(*key)) keys.push_back(Settings::Get().Value(*key));
  if (keys.empty()) LogError("The setting \"saveServerKey\" has to be the save server's key, a text of 32 letters");
  return keys;
}

// The parts of a copy, by name; none, with a report, unless all of them can be read.
std::map<std::string_view, std::string> DecryptSnapshot(const std::vector<UserDataServerInfo>& items,
                                                        std::span<const SaveInfo> parts) {
  std::string failed = "nothing that this game knows";
  for (const std::string& key : SnapshotKeys()) {
    std::map<std::string_view, std::string> opened;
    const auto open = [&](const UserDataServerInfo& item) {
      const auto part = std::ranges::find(parts, item.type, &SaveInfo::name);
      if (part == parts.end()) return true;  // of a newer build
      std::optional<std::string> json = AES256Cipher::AES_decrypt(item.data, key);
      if (!json || !ReadPart(*part, nullptr, *json)) return failed = item.type, false;
      opened.try_emplace(part->name, std::move(*json));
      return true;
    };
    if (std::ranges::all_of(items, open) && !opened.empty()) return opened;
  }
  LogError("Failed Load Data : {}", failed);
  return {};
}
}  // namespace

std::span<const SaveInfo> UserDataManager::Parts() {
#define INFO(Part, important) InfoOf(player_.Part, important),
  static const SaveInfo parts[] = {PLAYER_PARTS(INFO)};
  return parts;
}

// ---- loading ----

void UserDataManager::Initialize() {
  if (Instance() != this) return;  // a second one must not touch the player
  player_ = {};
  saveNow_ = false;
}

void UserDataManager::Load() {
  Initialize();
  bool hasSaves = false;
  for (const SaveInfo& part : Parts())
    for (const bool isBackup : {false, true})
      hasSaves |= Store::Get().Has(NorvaneSaveLoad::GetKey(part.name, isBackup));
  saveLoad_.Load(hasSaves);

  // A new part may ask the others, so all are read before.
  std::vector<const SaveInfo*> missing;
  for (const SaveInfo& part : Parts())
    if (!saveLoad_.LoadData(part)) missing.push_back(&part);
  hasLost_ = Store::Get().TakeLoss() || saveLoad_.HasUnreadableSaves();
  for (const SaveInfo* part : missing) part->initialize(part->UserSaveData);
  const auto isPlayer = [](const SaveInfo* part) { return &part->UserSaveData == &UserData; };
  if (std::ranges::any_of(missing, isPlayer)) Hooks::Get().BeganAnew();
  for (const SaveInfo& part : Parts()) part.afterLoad(part.UserSaveData);
  isClosed_ = false;
}

void UserDataManager::LoadComplete() {
  enableSave_ = true;
  SceneSingleton::LoadComplete();
}

// ---- saving ----

void SaveData::Save(bool direct) {
  save_ = backUp_ = true;
  UserDataManager::saveNow_ |= direct;
}

void UserDataManager::SetEnableSave(bool enableSave) {
  enableSave_ = enableSave;
  isClosed_ = !enableSave;
}

bool UserDataManager::Write(bool isBackup, bool importantOnly) {
  if (isClosed_) return false;
  bool good = true;
  for (const SaveInfo& part : Parts()) {
    bool& isDue = isBackup ? part.UserSaveData.backUp_ : part.UserSaveData.save_;
    if (!isDue || (importantOnly && !part.Important)) continue;
    const bool isWritten = saveLoad_.SaveData(part.name, WritePart(part), isBackup);
    isDue = !isWritten;
    good &= isWritten;
  }
  if (!good) importantTime_ = -1;  // leave it a while
  if (good && !isBackup && !importantOnly) ++writeCount_;
  return good;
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

std::function<bool()> UserDataManager::OnDisk() {
  saveNow_ = true;
  return [before = writeCount_] {
    return writeCount_ > before && !Store::Get().IsFlushing() && !Store::Get().FlushFailed();
  };
}

void UserDataManager::TellWhetherSavesWork() {
  if (!Session::Current().IsLoading && std::exchange(hasLost_, false)) return ShowToast(Translate("Desc_SaveLost"));
  const bool isStuck = !saveLoad_.HasKey() || Store::Get().FlushFailed();
  if (isClosed_ || isStuck == isToldStuck_ || Session::Current().IsLoading) return;
  isToldStuck_ = isStuck;
  const Table_Language& texts = *Table_Language::Instance();
  if (!isStuck) return ShowToast(texts.GetLanguage("Desc_SaveAgain"));
  const std::string error = Store::Get().FlushFailed() ? Store::Get().FlushError() : saveLoad_.KeyError();
  if (IsDiskFull(error)) return ShowToast(texts.GetLanguage("Desc_SaveFail"));
  const size_t colon = error.rfind(": ");  // files stand before it
  const std::string cause = error.substr(colon == std::string::npos ? 0 : colon + 2);
  ShowToast(FormatText(texts.GetLanguage("Desc_SaveDenied"), DataFolder() + ": " + cause));
}

void UserDataManager::LateFrame(float seconds) {
  TellWhetherSavesWork();
  const bool stoodStill = std::exchange(standsStill_, seconds <= 0);
  saveNow_ |= enableSave_ && standsStill_ && !stoodStill;  // a pause begins: the game may be closed in it
  if (standsStill_) seconds = GetWorld().time.realFrame;
  if (std::exchange(saveNow_, false) && Write(false)) Store::Get().Flush();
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
  if (paused) OnQuitting();  // the program may not come back
  isPaused_ = paused;
}

void UserDataManager::OnQuitting() {
  if (!isPaused_ && !Session::Current().IsLoading) SetLastOfflineTime(TimeManager::GetCurrentTime(false));
  if (enableSave_ || std::exchange(saveNow_, false)) Write(false);
  Store::Get().FlushAndWait();
  if (!isPaused_) Hooks::Get().GameLeft();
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

int UserDataManager::ZoneOf(const std::vector<UserDataServerInfo>& items) {
  std::map<std::string_view, std::string> copied;
  if (!items.empty()) copied = DecryptSnapshot(items, Parts());
  ::UserRestaurantData diner;
  if (const auto found = copied.find("UserRestaurantData"); found != copied.end())
    Read(diner, *DataFile::Parse(found->second, "a copy", DataStyle::Save)->Root(), DataStyle::Save);
  else
    diner.LastManageZone = UserRestaurantData.LastManageZone;
  return diner.LastManageZone.value_or(TimeManager::GetZone());
}

bool UserDataManager::SetAllData(const std::vector<UserDataServerInfo>& items) {
  const std::map<std::string_view, std::string> found = DecryptSnapshot(items, Parts());
  for (const auto& [name, json] : found)
    for (const bool isBackup : {false, true})
      if (!saveLoad_.SaveData(name, json, isBackup)) return false;  // then the first one fails already
  if (found.empty()) return false;
  for (const SaveInfo& part : Parts())  // what the copy lacks begins anew, as it is another diner
    for (const bool isBackup : {false, true})
      if (!found.contains(part.name)) Store::Get().Remove(NorvaneSaveLoad::GetKey(part.name, isBackup));
  SetEnableSave(false);
  Store::Get().Flush();
  return true;
}
