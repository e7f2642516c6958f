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
#include "engine/files/store.h"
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
#include "playerdata/saving/hooks.h"

COMPONENT(UserDataSaveCloud)

namespace {
constexpr const char* snapshotFileName = "kelvaro_save";
// Names of entries in Store. They are stored on players' devices, so they must not change.
constexpr const char *deviceEntry = "UniqueDeviceKey", *deviceLocationEntry = "UniqueDevicePlace",
                     *hashesEntry = "UserDataServerMarks", *countEntry = "UserDataServerCount",
                     *rememberedCountEntry = "UserDataServerKnownCount";
constexpr size_t hashLength = 16, maxSaveHashes = 8, maxSaveBytes = 8 << 20;

std::string FormatTime(int time) {
  std::string text = TimeManager::GetTimeToDateTime(time).ToText();
  std::ranges::replace(text, 'T', ' ');
  return text.substr(0, 19);
}

Http::Form MakeUploadForm(const std::string& bytes, int option, const std::string& sequenceNumber) {
  return {{"userKey", NorvaneService::GetEncodedUserKey()},
          {"saveOption", std::to_string(option)},
          {"fileLength", std::to_string(bytes.size())},
          {"crc", std::to_string(Crc16(bytes))},
          {"Turn:", sequenceNumber}};
}

// Returns the parts of the save for a snapshot. Unsent rift points are marked as sent in the snapshot, because this
// device may still send them. A device that loads the snapshot then requests the server's total before it sends them.
std::vector<UserDataServerInfo> GetSnapshotParts() {
  UserRiftData& rift = UserDataManager::UserRiftData;
  const bool isUnsent = rift.UnsentPoint > 0 && rift.SentPoint == 0;
  if (isUnsent) rift.SentPoint = rift.UnsentPoint, rift.SentFrom = rift.RiftPoint;
  std::vector<UserDataServerInfo> parts = UserDataManager::GetAllData();
  if (isUnsent) rift.SentPoint = BigInteger();
  return parts;
}

// Returns the highest `saveCount` of all snapshots that this device has uploaded or loaded.
int64_t GetRememberedCount() { return Store::Get().GetInt(rememberedCountEntry, Store::Get().GetInt(countEntry)); }

HttpFile MakeUploadFile(const std::string& bytes) { return {"saveFile2", NorvaneService::GetEncodedUserKey(), bytes}; }
}  // namespace

// The key is stored together with a hash of the computer and the folder. If the player copies the folder to another
// computer, the hash is different there, and that device gets a new key.
std::string Device::GetKey() {
  std::string key = Store::Get().GetText(deviceEntry);
  const std::string computer = ReadFile("/etc/machine-id").value_or(""), location = Sha256(computer + DataFolder());
  const std::string storedLocation = Store::Get().GetText(deviceLocationEntry);
  if (!key.empty() && storedLocation == location) return key;
  if (key.empty() || !storedLocation.empty()) key = NorvaneService::GenUniqueCode(20);
  Store::Get().SetText(deviceEntry, key);
  Store::Get().SetText(deviceLocationEntry, location);
  Store::Get().Flush();
  return key;
}
std::string Device::GetPlatform() { return SDL_GetPlatform(); }
Device::Device(ServerResponse response) {
  exists = response.IsSuccess();
  // A refusal without fields means that the player has no active device.
  const bool hasFields = exists || response.HasMoreFields();
  const std::string platform = hasFields ? response.ReadText() : "";
  if (hasFields) response.ReadText();  // skips the game's version
  const std::string device = hasFields ? response.ReadText() : "";
  if (hasFields && response.HasMoreFields()) sequenceNumber = response.ReadBigInteger().ToString();
  hasResponse = response.IsValid();
  exists &= hasResponse;
  isThisDevice = exists && platform == GetPlatform() && device == GetKey();
}

UserDataServer UserDataServer::DescribeLocalSave() {
  const auto getAmount = [](CurrencyType type) { return UserDataManager::UserResourceData.GetCurrency(type); };
  const int playedUntil = Session::Current().LastPlayedTime;
  const int lastPlayTime = playedUntil > 0 ? playedUntil : UserDataManager::LastTouchTime();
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
          .saveTime = FormatTime(lastPlayTime + UserDataManager::GetTimeZone({})),
          .userkey = NorvaneService::GetUserIndex()};
}

int UserDataServer::GetTimestamp() const {
  const std::optional<DateTime> time = DateTime::Parse(saveTime);
  return time ? TimeManager::GetTimeFromDateTime(*time) - UserDataManager::GetTimeZone(dataList) : 0;
}

struct UserDataSaveCloud::SaveSnapshot {
  UserDataServer data;
  std::string bytes;
  std::string content;  // a hash of the player's data; equal if nothing has changed between two snapshots
};

void UserDataSaveCloud::Initialize() {
  Hooks::Get().CheckSaveInterval = [cloud = Handle(*this)](bool isLvUp, bool force) {
    if (cloud) cloud->CheckSaveInterval(isLvUp, force);
  };
  Hooks::Get().UploadSave = [cloud = Handle(*this)](const std::function<void(bool)>& callback) {
    if (!cloud || !PlatformLoginManager::HasAccounts()) return false;
    if (NorvaneServiceInfo::Instance()->GameDataSaveAuto)
      cloud->SaveToServer(0, [callback](Outcome outcome) { callback(outcome == Outcome::Done); });
    else
      callback(false);  // the server's snapshot lacks the latest changes
    return true;
  };
  Hooks::Get().OnGameLeft = [cloud = Handle(*this)] {
    if (cloud) cloud->UploadBeforeExit();
  };
  // Removes the device's key and the hashes of the saves that this device has seen. If the save was lost, but not the
  // player's key, the server's save is then offered to the player.
  Hooks::Get().OnNewSave = [] {
    Store::Get().Remove(deviceEntry);
    Store::Get().Remove(hashesEntry);
  };
}

// ---- making and reading snapshots ----

// Returns nothing if there is no key to encrypt the snapshot, or no data.
std::optional<UserDataSaveCloud::SaveSnapshot> UserDataSaveCloud::MakeSnapshot() {
  using namespace GameSettings;
  const bool hasKey = HasValidKey(saveServerKey) || HasValidKey(copyKey);
  if (!hasKey && !Settings::Get().Add(copyKey.name, ToBase64(RandomBytes(24)))) return {};
  SaveSnapshot snapshot{.data = UserDataServer::DescribeLocalSave()};
  UserDataServer& data = snapshot.data;
  data.dataList = GetSnapshotParts();
  if (data.dataList.empty()) return {};
  for (const UserDataServerInfo& part : data.dataList) snapshot.content += part.data;
  snapshot.content = Sha256(snapshot.content);

  // Counts on from the highest count that this device knows, so that the latest snapshot has the highest count on all
  // devices.
  data.saveCount = int(std::max(Store::Get().GetInt(countEntry), Store::Get().GetInt(rememberedCountEntry)) + 1);
  Store::Get().SetInt(countEntry, data.saveCount);
  Store::Get().Flush();
  snapshot.bytes = Gzip(ToJson(data));
  return snapshot;
}

LoadedSave UserDataSaveCloud::ReadSnapshot(const std::string& bytes) const {
  const std::optional<std::string> json = Ungzip(bytes, maxSaveBytes);
  const auto file = json ? DataFile::Parse(*json, "a snapshot", DataStyle::Save) : nullptr;
  UserDataServer save;
  if (!file || !file->Root() || !::Read(save, *file->Root(), DataStyle::Save) || save.dataList.empty()) {
    LogError("A snapshot of the save can't be read ({} bytes)", bytes.size());
    return {};
  }
  return {Outcome::Done, std::move(save)};
}

// ---- called by the player ----

std::string UserDataSaveCloud::GetLastSaveTime() { return Store::Get().GetText("DataSaveCloudTime"); }

void UserDataSaveCloud::StoreSaveTime(const UserDataServer& data) {
  Store::Get().SetText("DataSaveCloudTime", FormatTime(TimeManager::GetCurrentTime(false)));
  Store::Get().SetInt("DataSaveCloudLevel", data.lv);
  Store::Get().Flush();
}

Routine UserDataSaveCloud::SaveEverywhere(std::function<void(Outcome)> callback) {
  const std::optional<SaveSnapshot> snapshot = MakeSnapshot();
  if (!snapshot) {
    callback(Outcome::Refused);
    co_return;
  }
  const std::string error = ReplaceFile(DataFolder(snapshotFileName), snapshot->bytes);
  if (!error.empty()) {
    LogError("SaveData Error {}", error);
    NorvaneService::Instance()->SendLog("Save GooglePlay Fail", 0);
  }
  if (!PlatformLoginManager::HasAccounts() || !NorvaneServiceInfo::Instance()->GameDataSaveServer) {
    if (error.empty()) StoreSaveTime(snapshot->data);
    callback(error.empty() ? Outcome::Done : Outcome::Refused);
    co_return;
  }
  Future<Outcome> uploadOutcome;
  SaveToServer(0, uploadOutcome);
  const Outcome outcome = co_await uploadOutcome;
  if (outcome == Outcome::Done)
    StoreSaveTime(snapshot->data);
  else
    NorvaneService::Instance()->SendLog("Save Norvane Fail", 0);
  callback(outcome);
}

LoadedSave UserDataSaveCloud::LoadData() {
  std::string error;
  const std::optional<std::string> bytes = ReadFile(DataFolder(snapshotFileName), &error);
  if (!error.empty()) LogError("LoadData Error {}", error);
  return bytes ? ReadSnapshot(*bytes) : LoadedSave{error.empty() ? Outcome::Done : Outcome::Refused};
}

bool UserDataSaveCloud::ResetDataPlatform() {
  std::error_code error;
  std::filesystem::remove(DataFolder(snapshotFileName), error);
  if (error) LogError("SaveData Error {}", error.message());
  return !error;
}

// ---- the server's snapshot ----

// If the snapshot can't be read, it may have been damaged on the way, and is downloaded again. If the same data arrives
// twice, it counts as no save and may be replaced. An incomplete response counts as no response.
void UserDataSaveCloud::Download(const std::string& userIndex, std::function<void(LoadedSave)> callback,
                                 const std::string& damagedHash) {
  const auto onResponse = [cloud = Handle(*this), userIndex, callback = std::move(callback),
                           damagedHash](ServerResponse response) {
    if (!cloud) return;
    const std::optional<std::string> bytes = FromBase64(response.IsSuccess() ? response.ReadText() : "");
    if (response.GetOutcome() == Outcome::Refused) return callback({Outcome::Done});  // the server has no snapshot
    if (!bytes || bytes->empty()) return callback({Outcome::NoResponse});
    const std::string hash = Sha256(*bytes).substr(0, hashLength);
    LoadedSave loadedSave = cloud->ReadSnapshot(*bytes);
    if (!loadedSave.save)
      return damagedHash == hash ? callback({Outcome::Done}) : cloud->Download(userIndex, callback, hash);
    loadedSave.hash = hash;
    loadedSave.save->userkey = userIndex;  // the snapshot may name another player if the support has put it there
    if (!UserDataManager::CanDecrypt(loadedSave.save->dataList)) {
      LogError("The server's snapshot can't be decrypted. Is the setting \"saveServerKey\" the same on all devices?");
      loadedSave = {.hash = hash};
    }
    callback(std::move(loadedSave));
  };
  SendRequest("loadUserData", {{"userKey", ToBase64(userIndex)}}, onResponse);
}

bool UserDataSaveCloud::CanUpload() {
  return Network::isConnected && HasServer(Server::Game) && HasServer(Server::Save) &&
         GameSettings::HasValidKey(GameSettings::saveServerKey) && UserDataManager::IsInstance() &&
         UserDataManager::Instance()->EnableSave();
}

void UserDataSaveCloud::CheckSaveInterval(bool isLvUp, bool force) {
  const int64_t lastUpload = Store::Get().GetInt("LastAutoSaveTime"), now = TimeManager::GetCurrentTime(false);
  // If the last upload is in the future, the device's clock was ahead then.
  const bool isUploadDue = isLvUp || now - lastUpload >= TimeManager::Day || lastUpload > now;
  if (force || (NorvaneServiceInfo::Instance()->GameDataSaveAuto && isUploadDue)) SaveToServer(0);
}

void UserDataSaveCloud::SaveToServer(int option, std::function<void(Outcome)> callback) {
  upload_ = Start(Upload(option, false, std::move(callback), upload_));
}

// Waits until the previous upload has ended, so that the latest snapshot arrives last.
Routine UserDataSaveCloud::Upload(int option, bool isChosen, std::function<void(Outcome)> callback,
                                  RoutineHandle previousUpload) {
  co_await UntilEnded(previousUpload);
  if (!isChosen && !CanUpload()) {
    callback(Network::isConnected ? Outcome::Refused : Outcome::NoResponse);
    co_return;
  }
  const bool isForDevices = option == 0;
  const std::string player = NorvaneService::GetUserIndex();
  Future<ServerResponse> deviceResponse;
  SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, deviceResponse);
  ServerResponse response = co_await deviceResponse;
  const Device activeDevice(response);
  if (isForDevices && !isChosen && activeDevice.isThisDevice && !isServerSaveChecked_) {
    Future<LoadedSave> loadResult;
    LoadDataNorvane(player, loadResult);
    const LoadedSave serverSave = co_await loadResult;
    CheckServerSave(serverSave, true);
  }
  const bool canReplace = isChosen
                              ? activeDevice.hasResponse
                              : CanUpload() && (!isForDevices || (activeDevice.isThisDevice && isServerSaveChecked_));
  // Another save may have been loaded in the meantime.
  const bool isSamePlayer = player == NorvaneService::GetUserIndex();
  const std::optional<SaveSnapshot> snapshot = canReplace && isSamePlayer ? MakeSnapshot() : std::nullopt;
  if (!snapshot) {
    callback(activeDevice.hasResponse ? Outcome::Refused : Outcome::NoResponse);
    co_return;
  }
  if (isForDevices) RememberSave(Sha256(snapshot->bytes).substr(0, hashLength), snapshot->data.saveCount);
  Future<ServerResponse> uploadResponse;
  SendRequest("saveUserData", MakeUploadForm(snapshot->bytes, option, activeDevice.sequenceNumber), uploadResponse,
              MakeUploadFile(snapshot->bytes));
  response = co_await uploadResponse;
  if (isForDevices) OnUploaded(response.IsSuccess(), *snapshot);
  callback(response.GetOutcome());
}

void UserDataSaveCloud::OnUploaded(bool isSuccess, const SaveSnapshot& snapshot) {
  constexpr int retryDelay = 600;  // seconds
  const int now = TimeManager::GetCurrentTime(false);
  Store::Get().SetInt("LastAutoSaveTime", isSuccess ? now : now - TimeManager::Day + retryDelay);
  Store::Get().Flush();
  if (isSuccess) uploadedContent_ = snapshot.content, isServerSaveChecked_ = true;
}

// Uploads a snapshot when the window closes or is minimized, because the player may continue on another device. Blocks
// the game for at most `timeout` seconds.
void UserDataSaveCloud::UploadBeforeExit() {
  using Clock = std::chrono::steady_clock;
  constexpr float timeout = 3;  // seconds
  if (!CanUpload() || !isServerSaveChecked_ || !NorvaneServiceInfo::Instance()->GameDataSaveAuto) return;
  const auto start = Clock::now();
  const std::optional<SaveSnapshot> snapshot = MakeSnapshot();
  if (!snapshot || snapshot->content == uploadedContent_) return;
  const Device activeDevice(
      SendRequestAndWait("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, timeout));
  if (!activeDevice.isThisDevice) return;
  RememberSave(Sha256(snapshot->bytes).substr(0, hashLength), snapshot->data.saveCount);
  const float remainingTime = timeout - std::chrono::duration<float>(Clock::now() - start).count();
  OnUploaded(SendRequestAndWait("saveUserData", MakeUploadForm(snapshot->bytes, 0, activeDevice.sequenceNumber),
                                remainingTime, MakeUploadFile(snapshot->bytes))
                 .IsSuccess(),
             *snapshot);
}

// Uploads a snapshot when the window loses the focus, because the player may continue on another device while the game
// stays open here.
void UserDataSaveCloud::Frame(float) {
  const bool hasFocus = !SDL_WasInit(SDL_INIT_VIDEO) || SDL_GetKeyboardFocus();
  if (std::exchange(hadFocus_, hasFocus) && !hasFocus && NorvaneServiceInfo::Instance()->GameDataSaveAuto)
    SaveToServer(0);
}

// ---- saves of other devices ----

bool UserDataSaveCloud::ApplySave(const LoadedSave& loadedSave) {
  if (!loadedSave.save || !UserDataManager::Instance()->SetAllData(loadedSave.save->dataList)) return false;
  Store::Get().Remove(hashesEntry);
  // The count of a file isn't remembered, because no server has that snapshot.
  RememberSave(loadedSave.hash, loadedSave.hash.empty() ? 0 : loadedSave.save->saveCount);
  // The other device may have uploaded more in the meantime.
  if (IsInstance()) Instance()->isServerSaveChecked_ = false;
  NorvaneService::SetUserIndex(loadedSave.save->userkey);
  return true;
}

void UserDataSaveCloud::RememberSave(const std::string& hash, int saveCount) {
  Store::Get().SetInt(rememberedCountEntry, std::max<int64_t>(GetRememberedCount(), saveCount));
  const std::string hashes = hash + Store::Get().GetText(hashesEntry);
  Store::Get().SetText(hashesEntry, hashes.substr(0, maxSaveHashes * hashLength));
  Store::Get().Flush();
}

bool UserDataSaveCloud::IsRememberedSave(const LoadedSave& loadedSave) {
  const std::string hashes = Store::Get().GetText(hashesEntry);
  for (size_t position = 0; position < hashes.size(); position += hashLength)
    if (hashes.compare(position, hashLength, loadedSave.hash) == 0) return true;
  return false;
}

bool UserDataSaveCloud::CheckServerSave(const LoadedSave& loadedSave, bool isActiveDevice) {
  const bool isOutdated = isActiveDevice && loadedSave.save && loadedSave.save->saveCount <= GetRememberedCount();
  const bool hasNothingNew =
      IsRememberedSave(loadedSave) || (loadedSave.outcome == Outcome::Done && (!loadedSave.save || isOutdated));
  isServerSaveChecked_ |= hasNothingNew;
  return hasNothingNew;
}
