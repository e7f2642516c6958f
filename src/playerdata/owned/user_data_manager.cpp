/*
 * Holds the player's parts in one static record and moves them between memory, the key-value store
 * and encrypted snapshots. A table with one SaveInfo for each part drives all of this, so loading,
 * saving and snapshots run the same loop over it. Load must come first and LoadComplete second,
 * because they open the immediate and the regular saves in this order. Afterwards SaveData::Save
 * only marks a part as changed, and OnLateUpdate decides when marked parts go to the store and
 * when the store goes to the disk. SetAllData ends this cycle: it replaces the store and blocks
 * further writing.
 */
#include "playerdata/owned/user_data_manager.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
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
#include "playerdata/saving/game_callbacks.h"
#include "tables/language.h"

COMPONENT(UserDataManager)

// The eighteen parts in the order in which they are loaded. The second value is SaveInfo::Important.
// clang-format off
#define PLAYER_PARTS(X) \
  X(UserOptionData, false) X(UserData, true) X(UserShopData, true) X(UserTutorialData, true) \
  X(UserResourceData, true) X(UserTimeData, true) X(UserHeroData, true) X(UserTalentData, true) \
  X(UserRelicData, true) X(UserRestaurantData, true) X(UserDailyQuestData, true) X(UserAchievementData, true) \
  X(UserAttendanceData, true) X(UserMailData, true) X(UserStatData, true) X(UserRiftData, true) \
  X(UserInfinityData, true) X(UserProfileData, true)
// clang-format on

#define MEMBER(Part, isImportant) ::Part Part;
struct PlayerRecord::Player {
  PLAYER_PARTS(MEMBER)
};
// All parts live in this one object, so that assigning an empty Player resets them together. The
// assignment keeps their addresses. The references below and those in the table of parts therefore
// stay valid.
PlayerRecord::Player PlayerRecord::player_;
#define REFERENCE(Part, isImportant) Part& PlayerRecord::Part = player_.Part;
PLAYER_PARTS(REFERENCE)

namespace {
// The functions in the table take a plain SaveData and cast it back to Part. They have no
// captures, so an entry may only be used with a part of the type for which it was made.
template <class Part>
SaveInfo MakeSaveInfo(Part& part, bool isImportant) {
  return {.name = TypeName<Part>(),
          .Important = isImportant,
          .UserSaveData = part,
          .write = [](const SaveData& data) { return ToJson(static_cast<const Part&>(data)); },
          .read =
              [](SaveData* data, const DataNode& node) {
                // Reads into a new object first, so a part that can't be read leaves the player's
                // current data unchanged. If `data` is null, the JSON is only checked.
                Part newPart;
                const bool isValid = Read(newPart, node, DataSource::Save);
                if (isValid && data) static_cast<Part&>(*data) = std::move(newPart);
                return isValid;
              },
          .initialize = [](SaveData& data) { static_cast<Part&>(data).Initialize(); },
          .afterLoad = [](SaveData& data) { static_cast<Part&>(data).AfterLoad(); },
          .type = DataTypeOf<Part>()};
}

// Returns the encryption keys for snapshots. New snapshots use the first key.
std::vector<std::string> GetSaveSnapshotEncryptionKeys() {
  std::vector<std::string> encryptionKeys;
  const auto& backupFileKey = GameSettings::copyKey;
  // A key without a valid length is skipped. If only the second setting is valid, its key becomes
  // the first in the list, and GetAllData encrypts with it.
  for (const auto* settingName : {&GameSettings::saveServerKey, &backupFileKey})
    if (GameSettings::HasValidKeyLength(*settingName)) encryptionKeys.push_back(Settings::Get().Value(*settingName));
  if (encryptionKeys.empty())
    LogError("The setting \"saveServerKey\" must be the key of the save server, a text of 32 characters");
  return encryptionKeys;
}

// Decrypts a snapshot. Returns a map from the names of the parts to their JSON. The map is empty if a part can't be
// read.
std::map<std::string_view, std::string> DecryptSaveSnapshot(const std::vector<UserDataServerInfo>& snapshot,
                                                            std::span<const SaveInfo> supportedParts) {
  // This text is logged if no part failed but none was recognised either, for example for an empty
  // snapshot.
  std::string failureDetail = "no part that this build knows";
  // One key must fit the whole snapshot. The map is created again for each key, so parts decrypted
  // with different keys are never mixed.
  for (const std::string& encryptionKey : GetSaveSnapshotEncryptionKeys()) {
    std::map<std::string_view, std::string> jsonByPart;
    const auto decryptPart = [&](const UserDataServerInfo& encryptedPart) {
      const auto part = std::ranges::find(supportedParts, encryptedPart.type, &SaveInfo::name);
      if (part == supportedParts.end()) return true;  // ignores a part of a newer build
      std::optional<std::string> json = AES256Cipher::AES_decrypt(encryptedPart.data, encryptionKey);
      constexpr SaveData* onlyCheck = nullptr;
      const bool isValid = json && ReadPartFromJson(*part, onlyCheck, *json);
      // If a part occurs twice, the first JSON is kept, but both must be readable. The map's keys
      // come from the table of parts and not from the snapshot, so they don't depend on how long
      // the snapshot lives.
      if (isValid)
        jsonByPart.try_emplace(part->name, std::move(*json));
      else
        failureDetail = encryptedPart.type;
      return isValid;
    };
    // The first unreadable part ends the attempt with this key, and the next key starts again from
    // the first part. For an empty snapshot all_of is true, so the check for an empty map is
    // needed to reject it.
    if (std::ranges::all_of(snapshot, decryptPart) && !jsonByPart.empty()) return jsonByPart;
  }
  LogError("Failed Load Data : {}", failureDetail);
  return {};
}
}  // namespace

std::span<const SaveInfo> UserDataManager::GetPlayerDataParts() {
#define MAKE_SAVE_INFO(Part, isImportant) MakeSaveInfo(player_.Part, isImportant),
  static const SaveInfo parts[] = {PLAYER_PARTS(MAKE_SAVE_INFO)};
  return parts;
}

// ---- loading ----

void UserDataManager::Initialize() {
  const bool isSecondInstance = Instance() != this;
  if (isSecondInstance) return;  // must not reset the player's data
  // The parts are static and outlive this object, so the data of an earlier game would otherwise
  // remain. The pending save is static too and is dropped for the same reason.
  player_ = {};
  isImmediateSavePending_ = false;
}

void UserDataManager::Load() {
  Initialize();
  bool hasSaves = false;
  // A backup alone is enough to count as a save.
  for (const SaveInfo& part : GetPlayerDataParts())
    for (const bool isBackup : {false, true})
      hasSaves |= KeyValueStore::Get().Has(NorvaneSaveLoad::GetKey(part.name, isBackup));
  saveLoad_.Load(hasSaves);

  // Missing parts are initialized last, because Initialize may read other parts.
  std::vector<const SaveInfo*> missingParts;
  for (const SaveInfo& part : GetPlayerDataParts())
    if (!saveLoad_.LoadData(part)) missingParts.push_back(&part);
  // Only remembers the loss. ShowSaveErrors shows the toast later, when the session is no longer
  // loading.
  hasLostSaves_ = KeyValueStore::Get().TakeDataLossFlag() || saveLoad_.HasUnreadableSaves();
  for (const SaveInfo* part : missingParts) part->initialize(part->UserSaveData);
  const auto isUserData = [](const SaveInfo* part) { return &part->UserSaveData == &UserData; };
  // Only a missing UserData makes this a new save. If another part is missing, it gets its initial
  // values and the player keeps the rest.
  const bool isNewSave = std::ranges::any_of(missingParts, isUserData);
  if (isNewSave) GameCallbacks::Get().OnNewSave();
  // Runs for loaded and for initialized parts alike, and only when all of them have their values,
  // so AfterLoad may read other parts.
  for (const SaveInfo& part : GetPlayerDataParts()) part.afterLoad(part.UserSaveData);
  // Comes last, so that a Save(atOnce) during loading can't write data that is only half loaded.
  isSaveReadOnly_ = false;
}

void UserDataManager::LoadComplete() {
  isSavingEnabled_ = true;
  SceneSingleton::LoadComplete();
}

// ---- saving ----

namespace {
// For UserDataManager::WriteChangedPartsToStore.
constexpr bool notAsBackup = false, asBackup = true, onlyImportantParts = true;
}  // namespace

void SaveData::Save(bool direct) {
  // The two flags are cleared separately. Writing the normal save doesn't cancel the backup that
  // is still due. Nothing is written here, so many calls in one frame cost only one write.
  needsSave_ = needsBackup_ = true;
  UserDataManager::isImmediateSavePending_ |= direct;
}

void UserDataManager::SetEnableSave(bool enableSave) {
  if (isSaveReplaced_) return;  // the old data must not overwrite the new save
  // The first flag controls the regular saves, the second blocks every write to the store,
  // including one requested with Save(atOnce).
  isSavingEnabled_ = enableSave;
  isSaveReadOnly_ = !enableSave;
}

// Writes the changed parts. Returns false if a part couldn't be written.
bool UserDataManager::WriteChangedPartsToStore(bool isBackup, bool isImportantOnly) {
  // Counts as a failure, so that OnLateUpdate doesn't flush and fullSaveCount_ doesn't rise. The
  // parts stay marked as changed.
  if (isSaveReadOnly_) return false;
  bool areAllWritten = true;
  for (const SaveInfo& part : GetPlayerDataParts()) {
    // This is a reference, because the flag of the chosen kind is updated below after writing.
    bool& needsWriting = isBackup ? part.UserSaveData.needsBackup_ : part.UserSaveData.needsSave_;
    // An unimportant part that is skipped here stays marked until the next full save.
    if (!needsWriting || (isImportantOnly && !part.Important)) continue;
    const bool isWritten = saveLoad_.SaveData(part.name, GetPartAsJson(part), isBackup);
    // A part that couldn't be written stays marked and is tried again later. The loop goes on, so
    // one failure doesn't hold up the other parts.
    needsWriting = !isWritten;
    areAllWritten &= isWritten;
  }
  constexpr float retryDelay = 1;  // seconds
  // Starting at -1 delays the next important save: with an interval of 0.1 it comes after 1.1
  // seconds instead of being tried every 0.1 seconds.
  if (!areAllWritten) secondsSinceImportantSave_ = -retryDelay;
  // Also counts when no part had changed. Otherwise the function from StartSavingToDisk would wait
  // for a change that may not come.
  if (areAllWritten && !isBackup && !isImportantOnly) ++fullSaveCount_;
  return areAllWritten;
}

void UserDataManager::SaveAll() {
  if (!isSavingEnabled_) return;
  // Must happen before writing, because a failed write sets the first counter to a negative value.
  // A full save includes the important parts, so both counters start again.
  secondsSinceImportantSave_ = secondsSinceFullSave_ = 0;
  WriteChangedPartsToStore(notAsBackup);
}

void UserDataManager::SaveImportant() {
  if (!isSavingEnabled_) return;
  secondsSinceImportantSave_ = 0;
  WriteChangedPartsToStore(notAsBackup, onlyImportantParts);
}

void UserDataManager::SaveBackup() {
  if (!isSavingEnabled_) return;
  secondsSinceBackup_ = 0;
  WriteChangedPartsToStore(asBackup);
}

std::function<bool()> UserDataManager::StartSavingToDisk() {
  isImmediateSavePending_ = true;
  // Remembers the count at the time of the call. If it is 7, only a full write after the call
  // makes it 8. Without this, the end of an earlier flush could be taken for the end of this one.
  return [previousCount = fullSaveCount_] {
    return fullSaveCount_ > previousCount && !KeyValueStore::Get().IsFlushing() &&
           !KeyValueStore::Get().HasFlushFailed();
  };
}

void UserDataManager::ShowSaveErrors() {
  if (Session::Current().IsLoading) return;
  // The exchange makes sure that this toast appears once. Other errors wait for the next frame.
  if (std::exchange(hasLostSaves_, false)) return ShowToast(Translate("Desc_SaveLost"));
  const bool isSavingBlocked = !saveLoad_.HasEncryptionKey() || KeyValueStore::Get().HasFlushFailed();
  // Only a change leads to a toast: one when saving becomes blocked and one when it works again,
  // not one in each frame.
  const bool hasStateChanged = isSavingBlocked != wasSavingBlocked_;
  if (isSaveReadOnly_ || !hasStateChanged) return;
  wasSavingBlocked_ = isSavingBlocked;
  if (!isSavingBlocked) return ShowToast(Translate("Desc_SaveAgain"));
  const std::string error =
      KeyValueStore::Get().HasFlushFailed() ? KeyValueStore::Get().GetFlushError() : saveLoad_.KeyError();
  if (IsDiskFull(error)) return ShowToast(Translate("Desc_SaveFail"));
  // For "save.dat: Access denied" the last colon is at index 8, so the cause starts at index 10.
  // Searching from the end skips colons in the path. A text without a colon is used as a whole.
  const size_t lastColon = error.rfind(": ");  // an error has the form "file: cause"
  const std::string cause = error.substr(lastColon == std::string::npos ? 0 : lastColon + 2);
  ShowToast(FormatText(Translate("Desc_SaveDenied"), GetDataPath() + ": " + cause));
}

void UserDataManager::OnLateUpdate(float seconds) {
  ShowSaveErrors();
  // Compares with the previous frame, so that the save below happens once when the time stops and
  // not in each stopped frame.
  const bool wasTimeStopped = std::exchange(isTimeStopped_, seconds <= 0);
  // When the game is paused, the player may close it soon. So saves at once.
  const bool hasTimeJustStopped = isTimeStopped_ && !wasTimeStopped;
  if (isSavingEnabled_ && hasTimeJustStopped) isImmediateSavePending_ = true;
  if (isTimeStopped_) seconds = GetWorld().time.realFrameSeconds;
  // The request is cleared even if writing fails. Nothing is lost, because the parts stay marked
  // and the regular saves try again. The store is flushed only if all parts were written, so that
  // the disk doesn't get an incomplete state.
  if (std::exchange(isImmediateSavePending_, false) && WriteChangedPartsToStore(notAsBackup))
    KeyValueStore::Get().FlushInBackground();
  secondsSinceImportantSave_ += seconds;
  secondsSinceFullSave_ += seconds;
  secondsSinceBackup_ += seconds;
  // At most one of these saves runs in a frame. A backup that is due waits for a frame in which
  // neither of the other two is due.
  if (secondsSinceFullSave_ > fullSaveInterval) {
    SaveAll();
    if (isSavingEnabled_) KeyValueStore::Get().FlushInBackground();
  } else if (secondsSinceImportantSave_ > importantSaveInterval) {
    SaveImportant();
  } else if (secondsSinceBackup_ > backupInterval) {
    SaveBackup();
  }
}

void UserDataManager::OnPaused(bool isInBackground) {
  // Must run before isPaused_ is set. The offline time and OnGameLeft are then handled when the
  // program goes to the background, and not a second time if it ends there.
  if (isInBackground) OnQuitting();  // saves now, because the device may end a program in the background
  isPaused_ = isInBackground;
}

void UserDataManager::OnQuitting() {
  // Must come before the parts are written, so that this save can contain the offline time.
  if (!isPaused_ && !Session::Current().IsLoading) SetLastOfflineTime(TimeManager::GetCurrentTime(inLocalTime));
  // Before LoadComplete the regular saves are off, but a pending Save(atOnce) is still carried
  // out.
  if (isSavingEnabled_ || std::exchange(isImmediateSavePending_, false)) WriteChangedPartsToStore(notAsBackup);
  // Waits for the disk, because the program may end as soon as this function returns.
  KeyValueStore::Get().FlushAndWait();
  if (!isPaused_) GameCallbacks::Get().OnGameLeft();
}

// ---- the installation ----

bool UserDataManager::IsFirstUser() { return !KeyValueStore::Get().Has("First"); }

Mode UserDataManager::Mode() {
  KeyValueStore& store = KeyValueStore::Get();
  // An installation without a group gets 0, which is group A. The value isn't one of the player's
  // parts, so SetAllData leaves it unchanged.
  if (!store.Has("ABMode")) store.SetInt("ABMode", 0);
  return ::Mode(store.GetInt("ABMode"));
}
void UserDataManager::SetMode(::Mode mode) {
  KeyValueStore::Get().SetInt("ABMode", int64_t(mode));
  KeyValueStore::Get().FlushInBackground();
}

// ---- the save server ----

std::vector<UserDataServerInfo> UserDataManager::GetAllData() {
  std::vector<UserDataServerInfo> snapshot;
  const std::vector<std::string> encryptionKeys = GetSaveSnapshotEncryptionKeys();
  if (encryptionKeys.empty()) return snapshot;
  // Takes the parts from memory and not from the store, so the snapshot includes changes that
  // haven't been saved yet.
  for (const SaveInfo& part : GetPlayerDataParts())
    snapshot.push_back(
        {std::string(part.name), *AES256Cipher::AES_encrypt(GetPartAsJson(part), encryptionKeys.front())});
  return snapshot;
}

bool UserDataManager::CanDecrypt(const std::vector<UserDataServerInfo>& snapshot) {
  // Decrypts and checks the whole snapshot without changing the player's data. An empty snapshot
  // gives false.
  return !DecryptSaveSnapshot(snapshot, GetPlayerDataParts()).empty();
}

int UserDataManager::GetSavedTimeZoneOffset(const std::vector<UserDataServerInfo>& snapshot) {
  std::map<std::string_view, std::string> jsonByPart;
  // Skips the decryption of an empty snapshot, which would log an error.
  if (!snapshot.empty()) jsonByPart = DecryptSaveSnapshot(snapshot, GetPlayerDataParts());
  // Stays in use if the snapshot can't be decrypted or has no restaurant part.
  std::optional<int> zoneOffset = UserRestaurantData.LastManageZone;
  if (const auto found = jsonByPart.find("UserRestaurantData"); found != jsonByPart.end()) {
    ::UserRestaurantData restaurantInSnapshot;
    // DecryptSaveSnapshot has already checked this JSON, so the root is used without a test. The
    // local object keeps the player's own restaurant unchanged.
    const auto file = DataFile::Parse(found->second, "a snapshot", DataSource::Save);
    Read(restaurantInSnapshot, *file->Root(), DataSource::Save);
    zoneOffset = restaurantInSnapshot.LastManageZone;
  }
  return zoneOffset.value_or(TimeManager::GetZoneOffset());
}

bool UserDataManager::SetAllData(const std::vector<UserDataServerInfo>& snapshot) {
  // The whole snapshot is checked before the first write, so an unusable one leaves the current
  // save as it is.
  const std::map<std::string_view, std::string> jsonByPart = DecryptSaveSnapshot(snapshot, GetPlayerDataParts());
  if (jsonByPart.empty()) return false;
  // Both copies are replaced, because otherwise the backup would still hold the previous save.
  for (const auto& [name, json] : jsonByPart)
    for (const bool isBackup : {false, true})
      if (!saveLoad_.SaveData(name, json, isBackup)) return false;  // only fails without a key, so at the first part
  // Removes all parts that aren't in the snapshot. They may belong to another player.
  for (const SaveInfo& part : GetPlayerDataParts())
    for (const bool isBackup : {false, true})
      if (!jsonByPart.contains(part.name)) KeyValueStore::Get().Remove(NorvaneSaveLoad::GetKey(part.name, isBackup));
  constexpr bool enableSave = false;
  // Must come before isSaveReplaced_ is set, because SetEnableSave ignores every call after that.
  SetEnableSave(enableSave);
  isSaveReplaced_ = true;
  KeyValueStore::Get().FlushInBackground();
  return true;
}
