/*
 * Packs the player's save into snapshots, keeps one in a file and one on the server, and finds out
 * whether the server has progress that this device doesn't know. MakeSnapshot produces the
 * compressed bytes for both places, and ReadSnapshot turns them back into a save. SaveToServer
 * serves the game's callbacks, the loss of focus and the player's own request, and queues its
 * uploads one behind the other. Uploads for other devices normally need
 * `hasSeenLatestServerSave_`, which CheckServerHasNoNewSave and a successful upload set, and
 * ApplySave clears. KeyValueStore keeps the hashes and counts for this decision across restarts.
 */
#include "platform/save_cloud.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/cipher.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/servers.h"
#include "platform/login_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/saving/game_callbacks.h"

COMPONENT(UserDataSaveCloud)

namespace {
constexpr const char* snapshotFileName = "kelvaro_save";
// Names of entries in KeyValueStore. Don't change them: the devices of players already contain these entries.
constexpr const char *deviceKeyEntry = "UniqueDeviceKey", *computerAndFolderHashEntry = "UniqueDevicePlace",
                     *seenSaveHashesEntry = "UserDataServerMarks",
                     *lastSaveCountOfThisDeviceEntry = "UserDataServerCount",
                     *highestSeenSaveCountEntry = "UserDataServerKnownCount";
// `hashLength` is also the width of each entry in the stored list of hashes, so another value
// would make existing lists unreadable. The list has at most 8 * 16 = 128 characters.
// `maxSaveBytes` is 8 MiB and limits the unpacked size.
constexpr size_t hashLength = 16, maxSaveHashes = 8, maxSaveBytes = 8 << 20;

// Returns a text such as "2026-07-17 18:40:00".
std::string FormatDateTime(int timestamp) {
  constexpr size_t lengthWithoutFraction = 19;
  std::string text = TimeManager::GetTimeToDateTime(timestamp).ToText();
  std::ranges::replace(text, 'T', ' ');
  return text.substr(0, lengthWithoutFraction);
}

Http::Form MakeUploadForm(const std::string& saveBytes, UploadPurpose uploadPurpose,
                          const std::string& nextSequenceNumber) {
  return {{"userKey", NorvaneService::GetEncodedUserKey()},
          {"saveOption", std::to_string(int(uploadPurpose))},
          {"fileLength", std::to_string(saveBytes.size())},
          {"crc", std::to_string(Crc16(saveBytes))},
          {"Turn:", nextSequenceNumber}};
}

// Returns the player's data for a snapshot. In the snapshot, the rift points that this device will send are marked as
// sent, so that no other device sends them, too.
std::vector<UserDataServerInfo> GetSavePartsForSnapshot() {
  UserRiftData& rift = UserDataManager::UserRiftData;
  const bool mustMarkPointsAsSent = rift.UnsentPoint > 0 && rift.SentPoint == 0;
  // With 30 unsent points, the snapshot says that 30 were sent. `SentPoint` goes back to 0 after
  // the copy, so this device still sends them.
  if (mustMarkPointsAsSent) rift.SentPoint = rift.UnsentPoint, rift.SentFrom = rift.RiftPoint;
  std::vector<UserDataServerInfo> saveParts = UserDataManager::GetAllData();
  const BigInteger nothingSent;
  if (mustMarkPointsAsSent) rift.SentPoint = nothingSent;
  return saveParts;
}

// Returns the highest `saveCount` of all snapshots that this device has uploaded or loaded.
int64_t GetHighestSeenSaveCount() {
  return KeyValueStore::Get().GetInt(highestSeenSaveCountEntry,
                                     KeyValueStore::Get().GetInt(lastSaveCountOfThisDeviceEntry));
}

HttpFile MakeUploadFile(const std::string& bytes) { return {"saveFile2", NorvaneService::GetEncodedUserKey(), bytes}; }
}  // namespace

// Returns the key of this device. Creates a new key if the game's folder was copied to another computer.
std::string Device::GetKey() {
  std::string deviceKey = KeyValueStore::Get().GetText(deviceKeyEntry);
  const std::string computerId = ReadFile("/etc/machine-id").value_or("");
  const std::string computerAndFolderHash = GetSha256Hex(computerId + GetDataPath());
  const std::string storedHash = KeyValueStore::Get().GetText(computerAndFolderHashEntry);
  if (!deviceKey.empty() && storedHash == computerAndFolderHash) return deviceKey;
  // The hash covers the computer's ID and the folder's path, so moving the folder has the same
  // effect as copying it. If no hash is stored yet, an existing key is kept, and only the hash is
  // added.
  const bool wasFolderCopied = !storedHash.empty() && storedHash != computerAndFolderHash;
  if (deviceKey.empty() || wasFolderCopied) deviceKey = NorvaneService::GenUniqueCode(20);
  KeyValueStore::Get().SetText(deviceKeyEntry, deviceKey);
  KeyValueStore::Get().SetText(computerAndFolderHashEntry, computerAndFolderHash);
  KeyValueStore::Get().FlushInBackground();
  return deviceKey;
}
std::string Device::GetPlatform() { return SDL_GetPlatform(); }
Device::Device(ServerResponse response) {
  exists = response.IsSuccess();
  // The response has no fields if the player has no active device.
  const bool hasFields = exists || response.HasMoreFields();
  const std::string platform = hasFields ? response.ReadText() : "";
  if (hasFields) response.ReadText();  // skips the game's version
  const std::string device = hasFields ? response.ReadText() : "";
  if (hasFields && response.HasMoreFields()) nextSequenceNumber = response.ReadBigInteger().ToString();
  isKnown = response.IsValid();
  exists &= isKnown;
  // GetKey makes a new key after the folder was copied or a new save was started, so such a device
  // no longer counts as the active one.
  isThisDevice = exists && platform == GetPlatform() && device == GetKey();
}

UserDataServer UserDataServer::DescribeLocalSave() {
  const auto getAmount = [](CurrencyType type) { return UserDataManager::UserResourceData.GetCurrency(type); };
  const int lastTapTimeBeforeLeaving = Session::Current().AbsenceStartTime;
  const int lastPlayTime = lastTapTimeBeforeLeaving > 0 ? lastTapTimeBeforeLeaving : UserDataManager::LastTouchTime();
  // The offset makes `saveTime` a local time, and GetTimestamp subtracts it again. `saveCount` and
  // `dataList` stay unset here; MakeSnapshot fills them in.
  const int timeZoneSeconds = UserDataManager::GetSavedTimeZoneOffset({});
  return {.name = UserDataManager::Name(),
          .profileID = UserDataManager::ProfileImageID(),
          .profileFrame = UserDataManager::ProfileFrameID(),
          .profileName = UserDataManager::ProfileNameID(),
          .lv = UserDataManager::Level(),
          .exp = UserDataManager::Exp(),
          .energy = getAmount(CurrencyType::Energy),
          .gold = getAmount(CurrencyType::Gold),
          .jewel = getAmount(CurrencyType::Gem),
          .crystal = getAmount(CurrencyType::Crystal),
          .saveTime = FormatDateTime(lastPlayTime + timeZoneSeconds),
          .userkey = NorvaneService::GetUserIndex()};
}

int UserDataServer::GetTimestamp() const {
  const std::optional<DateTime> time = DateTime::Parse(saveTime);
  // The offset comes from the save itself, because the save may be from a device in another time
  // zone. An unreadable time gives 0.
  return time ? TimeManager::GetTimeFromDateTime(*time) - UserDataManager::GetSavedTimeZoneOffset(dataList) : 0;
}

struct UserDataSaveCloud::SaveSnapshot {
  UserDataServer data;
  // `data` as compressed JSON. It contains a new `saveCount` each time, so these bytes differ
  // between two snapshots even if `contentHash` is the same.
  std::string bytes;
  std::string contentHash;  // the hash of `data.dataList`; equal if nothing has changed since another snapshot
};

void UserDataSaveCloud::Initialize() {
  GameCallbacks::Get().CheckSaveInterval = [cloud = Handle(*this)](bool isLvUp, bool force) {
    if (cloud) cloud->CheckSaveInterval(isLvUp, force);
  };
  GameCallbacks::Get().UploadSave = [cloud = Handle(*this)](const std::function<void(bool)>& onUploaded) {
    // False means that no upload is possible, and `onUploaded` isn't called. If the function
    // returns true, `onUploaded` gets the result, in the `else` branch even before the return.
    if (!cloud || !PlatformLoginManager::AreAccountsAvailable()) return false;
    if (NorvaneServiceInfo::Instance()->GameDataSaveAuto)
      cloud->SaveToServer(UploadPurpose::OtherDevices,
                          [onUploaded](Outcome outcome) { onUploaded(outcome == Outcome::Done); });
    else
      onUploaded(false);  // the server's snapshot lacks the latest changes
    return true;
  };
  GameCallbacks::Get().OnGameLeft = [cloud = Handle(*this)] {
    if (cloud) cloud->UploadBeforeExit();
  };
  // A device without a save counts as a new device, so that the player can load the server's snapshot.
  GameCallbacks::Get().OnNewSave = [] {
    KeyValueStore::Get().Remove(deviceKeyEntry);
    KeyValueStore::Get().Remove(seenSaveHashesEntry);
  };
}

// ---- making and reading snapshots ----

// Makes a snapshot of the save. Returns nothing if no save is loaded, or if the save can't be encrypted.
std::optional<UserDataSaveCloud::SaveSnapshot> UserDataSaveCloud::MakeSnapshot() {
  using namespace GameSettings;
  if (!UserDataManager::IsSaveLoaded()) return {};
  const auto& backupFileKey = copyKey;
  // A snapshot needs a valid key for the server or for the file. If there is neither, a random one
  // is added to the settings: 24 bytes, which are 32 characters in Base64.
  const bool hasEncryptionKey = HasValidKeyLength(saveServerKey) || HasValidKeyLength(backupFileKey);
  if (!hasEncryptionKey) {
    const bool isKeyCreated = Settings::Get().AddMissingSetting(backupFileKey.name, ToBase64(GenerateRandomBytes(24)));
    if (!isKeyCreated) return {};
  }
  SaveSnapshot snapshot{.data = UserDataServer::DescribeLocalSave()};
  UserDataServer& data = snapshot.data;
  data.dataList = GetSavePartsForSnapshot();
  if (data.dataList.empty()) return {};
  std::string content;
  for (const UserDataServerInfo& part : data.dataList) content += part.data;
  snapshot.contentHash = GetSha256Hex(content);

  // The latest snapshot has the highest `saveCount`.
  const int64_t highestSaveCount = std::max(KeyValueStore::Get().GetInt(lastSaveCountOfThisDeviceEntry),
                                            KeyValueStore::Get().GetInt(highestSeenSaveCountEntry));
  // If this device's last count is 7 and it has seen 9 from another device, the new count is 10.
  // The count is stored at once, so it isn't used again even if the snapshot is never uploaded.
  data.saveCount = int(highestSaveCount + 1);
  KeyValueStore::Get().SetInt(lastSaveCountOfThisDeviceEntry, data.saveCount);
  KeyValueStore::Get().FlushInBackground();
  snapshot.bytes = Gzip(ToJson(data));
  return snapshot;
}

LoadedSave UserDataSaveCloud::ReadSnapshot(const std::string& bytes) const {
  const std::optional<std::string> json = Ungzip(bytes, maxSaveBytes);
  const auto file = json ? DataFile::Parse(*json, "a snapshot", DataSource::Save) : nullptr;
  UserDataServer save;
  if (!file || !file->Root() || !::Read(save, *file->Root(), DataSource::Save) || save.dataList.empty()) {
    LogError("A snapshot of the save can't be read ({} bytes)", bytes.size());
    return {};
  }
  return {Outcome::Done, std::move(save)};
}

// ---- called by the player ----

std::string UserDataSaveCloud::GetLastSaveTime() { return KeyValueStore::Get().GetText("DataSaveCloudTime"); }

void UserDataSaveCloud::StoreSaveTimeAndLevel(const UserDataServer& snapshotData) {
  KeyValueStore::Get().SetText("DataSaveCloudTime", FormatDateTime(TimeManager::GetCurrentTime(inLocalTime)));
  KeyValueStore::Get().SetInt("DataSaveCloudLevel", snapshotData.lv);
  KeyValueStore::Get().FlushInBackground();
}

ResultRoutine<Outcome> UserDataSaveCloud::SaveEverywhere() {
  const std::optional<SaveSnapshot> snapshot = MakeSnapshot();
  if (!snapshot) co_return Outcome::Refused;
  // A failure here doesn't prevent the upload. If the servers are in use, the outcome of the
  // upload alone is returned; otherwise the file decides.
  const std::string error = ReplaceFile(GetDataPath(snapshotFileName), snapshot->bytes);
  if (!error.empty()) {
    LogError("SaveData Error {}", error);
    NorvaneService::Instance()->SendLog("Save GooglePlay Fail", NorvaneService::infoLog);
  }
  if (!PlatformLoginManager::AreAccountsAvailable() || !NorvaneServiceInfo::Instance()->GameDataSaveServer) {
    if (error.empty()) StoreSaveTimeAndLevel(snapshot->data);
    co_return error.empty() ? Outcome::Done : Outcome::Refused;
  }
  Future<Outcome> uploadOutcome;
  SaveToServer(UploadPurpose::OtherDevices, uploadOutcome);
  const Outcome outcome = co_await uploadOutcome;
  if (outcome == Outcome::Done)
    StoreSaveTimeAndLevel(snapshot->data);
  else
    NorvaneService::Instance()->SendLog("Save Norvane Fail", NorvaneService::infoLog);
  co_return outcome;
}

LoadedSave UserDataSaveCloud::LoadData() {
  std::string error;
  const std::optional<std::string> bytes = ReadFile(GetDataPath(snapshotFileName), &error);
  if (bytes) return ReadSnapshot(*bytes);
  const LoadedSave noSnapshot{Outcome::Done}, unreadableSnapshot{Outcome::Refused};
  // ReadFile gives no error text if the file doesn't exist. The player then simply has no
  // snapshot, which is Done without a save, not a failure.
  const bool isFileMissing = error.empty();
  if (isFileMissing) return noSnapshot;
  LogError("LoadData Error {}", error);
  return unreadableSnapshot;
}

bool UserDataSaveCloud::ResetDataPlatform() {
  const std::string snapshotFile = GetDataPath(snapshotFileName);
  std::error_code error;
  std::filesystem::remove(snapshotFile, error);
  if (error) LogError("SaveData Error {}", error.message());
  // `remove` reports no error for a missing file, so that counts as success.
  return !error;
}

// ---- the server's snapshot ----

// A damaged snapshot is downloaded once more. If the second download has the same damage, the snapshot counts as
// missing.
void UserDataSaveCloud::Download(const std::string& userIndex, std::function<void(LoadedSave)> callback,
                                 const std::string& damagedHash) {
  const auto onResponse = [cloud = Handle(*this), userIndex, callback = std::move(callback),
                           damagedHash](ServerResponse response) {
    if (!cloud) return;
    const std::optional<std::string> bytes = FromBase64(response.IsSuccess() ? response.ReadText() : "");
    const LoadedSave noSnapshot{Outcome::Done};
    // A refusal counts as an answer: the server has no snapshot for this key, which is Done
    // without a save. Other failures, and content that is empty or isn't Base64, become
    // NoResponse, so that a failed download isn't taken for an empty server.
    if (response.GetOutcome() == Outcome::Refused) return callback(noSnapshot);
    if (!bytes || bytes->empty()) return callback({Outcome::NoResponse});
    // Upload shortens its hash in the same way, so this device recognizes the snapshots that it
    // has uploaded itself.
    const std::string hash = GetSha256Hex(*bytes).substr(0, hashLength);
    LoadedSave loadedSave = cloud->ReadSnapshot(*bytes);
    if (!loadedSave.save) {
      // The hash of the damaged bytes goes to the next call. Equal hashes show that the damage is
      // in the server's copy; different ones point to the transfer, so the download is repeated.
      const bool isDamagedOnServer = damagedHash == hash;
      return isDamagedOnServer ? callback(noSnapshot) : cloud->Download(userIndex, callback, hash);
    }
    loadedSave.hash = hash;
    // The player support can give a player the snapshot of another player. Such a snapshot still contains the other
    // player's user key.
    loadedSave.save->userkey = userIndex;
    if (!UserDataManager::CanDecrypt(loadedSave.save->dataList)) {
      LogError("The server's snapshot can't be decrypted. Is the setting \"saveServerKey\" the same on all devices?");
      loadedSave = {.hash = hash};
    }
    callback(std::move(loadedSave));
  };
  SendRequest("loadUserData", {{"userKey", ToBase64(userIndex)}}, onResponse);
}

bool UserDataSaveCloud::CanUpload() {
  // Upload checks this again after its requests, because the connection and the loaded save can
  // change while it waits.
  return Network::isConnected && HasServer(Server::Game) && HasServer(Server::Save) &&
         GameSettings::HasValidKeyLength(GameSettings::saveServerKey) && UserDataManager::IsInstance() &&
         UserDataManager::Instance()->EnableSave();
}

void UserDataSaveCloud::CheckSaveInterval(bool isLvUp, bool force) {
  const int64_t lastUploadTime = KeyValueStore::Get().GetInt("LastAutoSaveTime"),
                now = TimeManager::GetCurrentTime(inLocalTime);
  // If the clock was set back, `now - lastUploadTime` is negative, and without this test no daily
  // upload would be due until the clock had caught up. `force` works even if automatic uploads are
  // off; a new level doesn't.
  const bool wasClockWrong = lastUploadTime > now;
  const bool isUploadDue = isLvUp || now - lastUploadTime >= TimeManager::Day || wasClockWrong;
  const bool areAutomaticUploadsOn = NorvaneServiceInfo::Instance()->GameDataSaveAuto;
  if (force || (areAutomaticUploadsOn && isUploadDue)) SaveToServer(UploadPurpose::OtherDevices);
}

void UserDataSaveCloud::SaveToServer(UploadPurpose purpose, std::function<void(Outcome)> callback) {
  constexpr bool mustReplace = false;
  // `upload_` is still the previous upload when it is passed as an argument. The new one then
  // takes its place, so the uploads started here form a queue and don't overlap.
  upload_ = Start(Upload(purpose, mustReplace, upload_), std::move(callback));
}

// Uploads a snapshot after `previousUpload` has ended. If `mustReplace` is true, uploads even if another device is
// active.
ResultRoutine<Outcome> UserDataSaveCloud::Upload(UploadPurpose purpose, bool mustReplace,
                                                 RoutineHandle previousUpload) {
  const Handle<UserDataManager> userDataManager = UserDataManager::IsInstance() ? UserDataManager::Instance() : nullptr;
  co_await UntilEnded(previousUpload);
  if (!mustReplace && !CanUpload()) co_return Network::isConnected ? Outcome::Refused : Outcome::NoResponse;
  const bool isForDevices = purpose == UploadPurpose::OtherDevices;
  const std::string player = NorvaneService::GetUserIndex();
  Future<ServerResponse> deviceResponse;
  SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, deviceResponse);
  ServerResponse response = co_await deviceResponse;
  const Device activeDevice(response);
  // The active device may still lack the latest snapshot, for example after ApplySave. So it first
  // looks at the server's save, and CheckServerHasNoNewSave sets `hasSeenLatestServerSave_` if
  // nothing is new. Otherwise the flag stays false, and the upload ends below without replacing
  // anything.
  if (isForDevices && !mustReplace && activeDevice.isThisDevice && !hasSeenLatestServerSave_) {
    Future<LoadedSave> loadResult;
    LoadDataNorvane(player, loadResult);
    const LoadedSave serverSave = co_await loadResult;
    CheckServerHasNoNewSave(serverSave, activeDevice.isThisDevice);
  }
  // If the game has reloaded during the requests, the player's data may not be loaded yet.
  const bool canReplace =
      mustReplace ? activeDevice.isKnown && userDataManager
                  : CanUpload() && (!isForDevices || (activeDevice.isThisDevice && hasSeenLatestServerSave_));
  // Another player's save may have been loaded during the requests.
  const bool isSamePlayer = player == NorvaneService::GetUserIndex();
  // There is no wait between this check and the request, so the snapshot, the user key in the form
  // and the sequence number belong to the same player.
  const std::optional<SaveSnapshot> snapshot = canReplace && isSamePlayer ? MakeSnapshot() : std::nullopt;
  if (!snapshot) co_return activeDevice.isKnown ? Outcome::Refused : Outcome::NoResponse;
  // Stored before the request. If the server saves the snapshot but its response is lost, this
  // device still recognizes the snapshot as its own and sees no conflict.
  if (isForDevices) RememberSeenSave(GetSha256Hex(snapshot->bytes).substr(0, hashLength), snapshot->data.saveCount);
  Future<ServerResponse> uploadResponse;
  SendRequest("saveUserData", MakeUploadForm(snapshot->bytes, purpose, activeDevice.nextSequenceNumber), uploadResponse,
              MakeUploadFile(snapshot->bytes));
  response = co_await uploadResponse;
  if (isForDevices) OnUploaded(response.IsSuccess(), *snapshot);
  co_return response.GetOutcome();
}

// Stores the time of the upload. After a failure, CheckSaveInterval waits ten minutes before it tries again.
void UserDataSaveCloud::OnUploaded(bool isSuccess, const SaveSnapshot& snapshot) {
  constexpr int retryDelaySeconds = 600;
  const int secondsUntilNextUpload = isSuccess ? TimeManager::Day : retryDelaySeconds;
  const int now = TimeManager::GetCurrentTime(inLocalTime);
  // With now = 1000000, a failure stores 1000000 - 86400 + 600 = 914200, so a full day seems to
  // have passed at 1000600. A success stores `now` itself.
  KeyValueStore::Get().SetInt("LastAutoSaveTime", now - TimeManager::Day + secondsUntilNextUpload);
  KeyValueStore::Get().FlushInBackground();
  // After a failure, the hash of the last uploaded content stays, so UploadBeforeExit still
  // notices the changes.
  if (!isSuccess) return;
  uploadedContentHash_ = snapshot.contentHash;
  hasSeenLatestServerSave_ = true;
}

// Uploads a snapshot when the player leaves the game. This delays the exit by at most `timeoutSeconds`.
void UserDataSaveCloud::UploadBeforeExit() {
  using Clock = std::chrono::steady_clock;
  constexpr float timeoutSeconds = 3;
  // This function doesn't download the server's save to compare it, so it uploads only if an
  // earlier check or upload has set the flag.
  if (!CanUpload() || !hasSeenLatestServerSave_ || !NorvaneServiceInfo::Instance()->GameDataSaveAuto) return;
  const auto startTime = Clock::now();
  const std::optional<SaveSnapshot> snapshot = MakeSnapshot();
  const bool hasChanges = snapshot && snapshot->contentHash != uploadedContentHash_;
  if (!hasChanges) return;
  const Device activeDevice(
      SendRequestAndWait("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, timeoutSeconds));
  if (!activeDevice.isThisDevice) return;
  RememberSeenSave(GetSha256Hex(snapshot->bytes).substr(0, hashLength), snapshot->data.saveCount);
  // Both requests share the limit: if the snapshot and the first request took 1.2 seconds, the
  // upload gets 1.8.
  const float remainingSeconds = timeoutSeconds - std::chrono::duration<float>(Clock::now() - startTime).count();
  const ServerResponse response = SendRequestAndWait(
      "saveUserData", MakeUploadForm(snapshot->bytes, UploadPurpose::OtherDevices, activeDevice.nextSequenceNumber),
      remainingSeconds, MakeUploadFile(snapshot->bytes));
  OnUploaded(response.IsSuccess(), *snapshot);
}

// Uploads a snapshot when the window loses the focus, because the player may continue on another device.
void UserDataSaveCloud::OnUpdate(float) {
  const bool hasWindow = SDL_WasInit(SDL_INIT_VIDEO);
  // Without a window, the game counts as focused, so no upload starts. `hadFocus_` limits the
  // upload to the update in which the focus is lost.
  const bool hasFocus = !hasWindow || SDL_GetKeyboardFocus();
  const bool hasLostFocus = hadFocus_ && !hasFocus;
  hadFocus_ = hasFocus;
  if (hasLostFocus && NorvaneServiceInfo::Instance()->GameDataSaveAuto) SaveToServer(UploadPurpose::OtherDevices);
}

// ---- saves of other devices ----

bool UserDataSaveCloud::ApplySave(const LoadedSave& loadedSave) {
  if (!loadedSave.save || !UserDataManager::Instance()->SetAllData(loadedSave.save->dataList)) return false;
  // Runs after SetAllData has succeeded, so that a failed load keeps the old marks. These hashes
  // belong to the replaced save and must not count as seen for the new one.
  KeyValueStore::Get().Remove(seenSaveHashesEntry);
  const bool isFromFile = loadedSave.hash.empty();
  constexpr int unknownCount = 0;
  // The count in a file says nothing about the server. With 0, the highest seen count stays as it
  // is, so an unseen snapshot on the server doesn't look old.
  RememberSeenSave(loadedSave.hash, isFromFile ? unknownCount : loadedSave.save->saveCount);
  // The device that made the loaded save may have uploaded a newer snapshot.
  if (IsInstance()) Instance()->hasSeenLatestServerSave_ = false;
  NorvaneService::SetUserIndex(loadedSave.save->userkey);
  return true;
}

void UserDataSaveCloud::RememberSeenSave(const std::string& hash, int saveCount) {
  KeyValueStore::Get().SetInt(highestSeenSaveCountEntry, std::max<int64_t>(GetHighestSeenSaveCount(), saveCount));
  const std::string joinedHashes = hash + KeyValueStore::Get().GetText(seenSaveHashesEntry);
  // The newest hash comes first. A ninth one makes 9 * 16 = 144 characters, and the cut to 128
  // drops the oldest. An empty hash adds nothing.
  KeyValueStore::Get().SetText(seenSaveHashesEntry, joinedHashes.substr(0, maxSaveHashes * hashLength));
  KeyValueStore::Get().FlushInBackground();
}

bool UserDataSaveCloud::HasThisDeviceSeenSave(const LoadedSave& loadedSave) {
  const std::string joinedHashes = KeyValueStore::Get().GetText(seenSaveHashesEntry);
  // Moves by whole hashes, so that a match can't start in the middle of one. An empty hash matches
  // nothing.
  for (size_t position = 0; position < joinedHashes.size(); position += hashLength)
    if (joinedHashes.compare(position, hashLength, loadedSave.hash) == 0) return true;
  return false;
}

bool UserDataSaveCloud::CheckServerHasNoNewSave(const LoadedSave& serverSave, bool isActiveDevice) {
  const bool isServerEmpty = serverSave.outcome == Outcome::Done && !serverSave.save;
  // On the active device, a count that isn't higher than the highest seen one is old. On another
  // device the count proves nothing: two devices that both continue from 9 each make a snapshot
  // with 10.
  const bool isOldSnapshot = serverSave.outcome == Outcome::Done && serverSave.save && isActiveDevice &&
                             serverSave.save->saveCount <= GetHighestSeenSaveCount();
  const bool hasNothingNew = HasThisDeviceSeenSave(serverSave) || isServerEmpty || isOldSnapshot;
  // `|=` keeps an earlier true, so a failed download doesn't undo what is already known.
  hasSeenLatestServerSave_ |= hasNothingNew;
  return hasNothingNew;
}
