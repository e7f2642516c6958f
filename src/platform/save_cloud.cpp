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
#include "platform/account.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/saving/hooks.h"

COMPONENT(UserDataSaveCloud)

namespace {
constexpr const char* saveFileName = "kelvaro_save";
constexpr const char *deviceEntry = "UniqueDeviceKey", *placeEntry = "UniqueDevicePlace",
                     *hashesEntry = "UserDataServerMarks", *countEntry = "UserDataServerCount",
                     *rememberedCountEntry = "UserDataServerKnownCount";
constexpr size_t hashLength = 16, maxSaveHashes = 8, longestSave = 8 << 20;

std::string TimeText(int time) {
  std::string text = TimeManager::GetTimeToDateTime(time).ToText();
  std::ranges::replace(text, 'T', ' ');
  return text.substr(0, 19);
}

Http::Form FormOf(const std::string& bytes, int option, const std::string& turn) {
  return {{"userKey", NorvaneService::GetEncodedUserKey()},
          {"saveOption", std::to_string(option)},
          {"fileLength", std::to_string(bytes.size())},
          {"crc", std::to_string(Crc16(bytes))},
          {"Turn:", turn}};
}

// The rift's points that no board has heard of may still be sent from here. Whoever plays on with the copy has to ask
// for that before he sends them himself.
std::vector<UserDataServerInfo> GetSnapshotParts() {
  UserRiftData& rift = UserDataManager::UserRiftData;
  const bool isUnsent = rift.UnsentPoint > 0 && rift.SentPoint == 0;
  if (isUnsent) rift.SentPoint = rift.UnsentPoint, rift.SentFrom = rift.RiftPoint;
  std::vector<UserDataServerInfo> parts = UserDataManager::GetAllData();
  if (isUnsent) rift.SentPoint = BigInteger();
  return parts;
}

// The highest that a copy had which this device has sent or taken.
int64_t KnownCount() { return Store::Get().GetInt(rememberedCountEntry, Store::Get().GetInt(countEntry)); }

HttpFile FileOf(const std::string& bytes) { return {"saveFile2", NorvaneService::GetEncodedUserKey(), bytes}; }
}  // namespace

// Whoever copies his folder to another computer has two devices from then on.
std::string Device::Key() {
  std::string key = Store::Get().GetText(deviceEntry);
  const std::string computer = ReadFile("/etc/machine-id").value_or(""), place = Sha256(computer + DataFolder());
  const std::string known = Store::Get().GetText(placeEntry);
  if (!key.empty() && known == place) return key;
  if (key.empty() || !known.empty()) key = NorvaneService::GenUniqueCode(20);
  Store::Get().SetText(deviceEntry, key);
  Store::Get().SetText(placeEntry, place);
  Store::Get().Flush();
  return key;
}
std::string Device::Platform() { return SDL_GetPlatform(); }
Device::Device(ServerResponse reply) {
  isAny = reply.IsGood();
  const bool isTold = isAny || reply.HasMore();  // else the server knows none, and says no more
  const std::string platform = isTold ? reply.Text() : "";
  if (isTold) reply.Text();  // the version
  const std::string device = isTold ? reply.Text() : "";
  if (isTold && reply.HasMore()) sequenceNumber = reply.Big().ToString();
  hasResponse = reply.IsWhole();
  isAny &= hasResponse;
  isThis = isAny && platform == Platform() && device == Key();
}

UserDataServer UserDataServer::OfThisDevice() {
  const auto owned = [](CurrencyType type) { return UserDataManager::UserResourceData.GetCurrency(type); };
  const int before = Session::Current().PlayedUntil, last = before > 0 ? before : UserDataManager::LastTouchTime();
  return {.name = UserDataManager::Name(),
          .profileID = UserDataManager::ProfileImageID(),
          .profileFrame = UserDataManager::ProfileFrameID(),
          .profileName = UserDataManager::ProfileNameID(),
          .lv = UserDataManager::Level(),
          .exp = UserDataManager::Exp(),
          .energy = owned(CurrencyType::Energy),
          .gold = owned(CurrencyType::Gold),
          .jewel = owned(CurrencyType::Gem),
          .crystal = owned(CurrencyType::Crystal),
          .saveTime = TimeText(last + UserDataManager::ZoneOf({})),
          .userkey = NorvaneService::GetUserIndex()};
}

int UserDataServer::GetTimestamp() const {
  const std::optional<DateTime> time = DateTime::Parse(saveTime);
  return time ? TimeManager::GetTimeFromDateTime(*time) - UserDataManager::ZoneOf(dataList) : 0;
}

struct UserDataSaveCloud::SaveSnapshot {
  UserDataServer data;
  std::string bytes;
  std::string content;  // the same for two copies between which nothing has changed
};

void UserDataSaveCloud::Initialize() {
  Hooks::Get().CheckSaveInterval = [self = Handle(*this)](bool isLvUp, bool force) {
    if (self) self->CheckSaveInterval(isLvUp, force);
  };
  Hooks::Get().CopySave = [self = Handle(*this)](const std::function<void(bool)>& answer) {
    if (!self || !PlatformLoginManager::HasAccounts()) return false;
    if (NorvaneServiceInfo::Instance()->GameDataSaveAuto)
      self->SaveToServer(0, [answer](Outcome how) { answer(how == Outcome::Done); });
    else
      answer(false);  // for now: the copy that is there lacks it
    return true;
  };
  Hooks::Get().GameLeft = [self = Handle(*this)] {
    if (self) self->GameLeft();
  };
  // Whoever has lost his save, but not his key, is a stranger to what the server has for him: it is offered to him.
  Hooks::Get().BeganAnew = [] {
    Store::Get().Remove(deviceEntry);
    Store::Get().Remove(hashesEntry);
  };
}

// ---- making and reading copies ----

// Nothing without a key: a copy that nobody can read is none.
std::optional<UserDataSaveCloud::SaveSnapshot> UserDataSaveCloud::Make() {
  using namespace GameSettings;
  const bool hasKey = HasKey(saveServerKey) || HasKey(copyKey);
  if (!hasKey && !Settings::Get().Add(copyKey.name, ToBase64(RandomBytes(24)))) return {};
  SaveSnapshot copy{.data = UserDataServer::OfThisDevice()};
  UserDataServer& data = copy.data;
  data.dataList = GetSnapshotParts();
  if (data.dataList.empty()) return {};
  for (const UserDataServerInfo& part : data.dataList) copy.content += part.data;
  copy.content = Sha256(copy.content);

  // The latest copy has the highest count on all devices: whoever plays on with one counts on from there.
  data.saveCount = int(std::max(Store::Get().GetInt(countEntry), Store::Get().GetInt(rememberedCountEntry)) + 1);
  Store::Get().SetInt(countEntry, data.saveCount);
  Store::Get().Flush();
  copy.bytes = Gzip(WriteText(data));
  return copy;
}

SaveFound UserDataSaveCloud::Read(const std::string& bytes) const {
  const std::optional<std::string> json = Ungzip(bytes, longestSave);
  const auto file = json ? DataFile::Parse(*json, "a copy", DataStyle::Save) : nullptr;
  UserDataServer save;
  if (!file || !file->Root() || !::Read(save, *file->Root(), DataStyle::Save) || save.dataList.empty()) {
    LogError("A copy of the save can't be read, {} bytes long", bytes.size());
    return {};
  }
  return {Outcome::Done, std::move(save)};
}

// ---- by hand ----

std::string UserDataSaveCloud::GetLastSaveTime() { return Store::Get().GetText("DataSaveCloudTime"); }

void UserDataSaveCloud::Stamp(const UserDataServer& data) {
  Store::Get().SetText("DataSaveCloudTime", TimeText(TimeManager::GetCurrentTime(false)));
  Store::Get().SetInt("DataSaveCloudLevel", data.lv);
  Store::Get().Flush();
}

Routine UserDataSaveCloud::Save(std::function<void(Outcome)> result) {
  const std::optional<SaveSnapshot> copy = Make();
  if (!copy) {
    result(Outcome::Refused);
    co_return;
  }
  const std::string error = ReplaceFile(DataFolder(saveFileName), copy->bytes);
  if (!error.empty()) {
    LogError("SaveData Error {}", error);
    NorvaneService::Instance()->SendLog("Save GooglePlay Fail", 0);
  }
  if (!PlatformLoginManager::HasAccounts() || !NorvaneServiceInfo::Instance()->GameDataSaveServer) {
    if (error.empty()) Stamp(copy->data);
    result(error.empty() ? Outcome::Done : Outcome::Refused);
    co_return;
  }
  Future<Outcome> sent;
  SaveToServer(0, sent);
  const Outcome how = co_await sent;
  if (how == Outcome::Done)
    Stamp(copy->data);
  else
    NorvaneService::Instance()->SendLog("Save Norvane Fail", 0);
  result(how);
}

SaveFound UserDataSaveCloud::LoadData() {
  std::string error;
  const std::optional<std::string> bytes = ReadFile(DataFolder(saveFileName), &error);
  if (!error.empty()) LogError("LoadData Error {}", error);
  return bytes ? Read(*bytes) : SaveFound{error.empty() ? Outcome::Done : Outcome::Refused};
}

bool UserDataSaveCloud::ResetDataPlatform() {
  std::error_code error;
  std::filesystem::remove(DataFolder(saveFileName), error);
  if (error) LogError("SaveData Error {}", error.message());
  return !error;
}

// ---- the server's copy ----

// What was damaged on its way comes whole the next time. If it comes alike twice, the server has nothing else: that is
// no save, and the next one may take its place. Half an answer says nothing, however often it comes.
void UserDataSaveCloud::Fetch(const std::string& userIndex, std::function<void(SaveFound)> result,
                              const std::string& damaged) {
  const auto take = [self = Handle(*this), userIndex, result = std::move(result), damaged](ServerResponse reply) {
    if (!self) return;
    const std::optional<std::string> bytes = FromBase64(reply.IsGood() ? reply.Text() : "");
    if (reply.How() == Outcome::Refused) return result({Outcome::Done});  // there is none
    if (!bytes || bytes->empty()) return result({Outcome::NoResponse});
    const std::string mark = Sha256(*bytes).substr(0, hashLength);
    SaveFound found = self->Read(*bytes);
    if (!found.save) return damaged == mark ? result({Outcome::Done}) : self->Fetch(userIndex, result, mark);
    found.hash = mark;
    found.save->userkey = userIndex;  // whoever helps players may have put another one's copy there
    if (!UserDataManager::CanDecrypt(found.save->dataList)) {
      LogError("The server's copy can't be opened. Is the setting \"saveServerKey\" the same on all devices?");
      found = {.hash = mark};
    }
    result(std::move(found));
  };
  SendRequest("loadUserData", {{"userKey", ToBase64(userIndex)}}, take);
}

bool UserDataSaveCloud::CanUpload() {
  return Network::isConnected && HasServer(Server::Game) && HasServer(Server::Save) &&
         GameSettings::HasKey(GameSettings::saveServerKey) && UserDataManager::IsInstance() &&
         UserDataManager::Instance()->EnableSave();
}

void UserDataSaveCloud::CheckSaveInterval(bool isLvUp, bool force) {
  const int64_t last = Store::Get().GetInt("LastAutoSaveTime"), now = TimeManager::GetCurrentTime(false);
  const bool isDue = isLvUp || now - last >= TimeManager::Day || last > now;  // the clock ran ahead then
  if (force || (NorvaneServiceInfo::Instance()->GameDataSaveAuto && isDue)) SaveToServer(0);
}

void UserDataSaveCloud::SaveToServer(int option, std::function<void(Outcome)> result) {
  sending_ = Start(Send(option, false, std::move(result), sending_));
}

// One after the other, so that the latest arrives last.
Routine UserDataSaveCloud::Send(int option, bool isChosen, std::function<void(Outcome)> result, RoutineHandle before) {
  co_await EndOf(before);
  if (!isChosen && !CanUpload()) {
    result(Network::isConnected ? Outcome::Refused : Outcome::NoResponse);
    co_return;
  }
  const bool isForDevices = option == 0;
  const std::string player = NorvaneService::GetUserIndex();
  Future<ServerResponse> named;
  SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, named);
  ServerResponse told = co_await named;
  const Device device(told);
  if (isForDevices && !isChosen && device.isThis && !isCompared_) {
    Future<SaveFound> loaded;
    LoadDataNorvane(player, loaded);
    const SaveFound there = co_await loaded;
    HasAll(there, true);
  }
  const bool mayReplace =
      isChosen ? device.hasResponse : CanUpload() && (!isForDevices || (device.isThis && isCompared_));
  const bool isHis = player == NorvaneService::GetUserIndex();  // else another one has come meanwhile
  const std::optional<SaveSnapshot> copy = mayReplace && isHis ? Make() : std::nullopt;
  if (!copy) {
    result(device.hasResponse ? Outcome::Refused : Outcome::NoResponse);
    co_return;
  }
  if (isForDevices) RememberSave(Sha256(copy->bytes).substr(0, hashLength), copy->data.saveCount);
  Future<ServerResponse> answer;
  SendRequest("saveUserData", FormOf(copy->bytes, option, device.sequenceNumber), answer, FileOf(copy->bytes));
  ServerResponse reply = co_await answer;
  if (isForDevices) Sent(reply.IsGood(), *copy);
  result(reply.How());
}

void UserDataSaveCloud::Sent(bool isGood, const SaveSnapshot& copy) {
  constexpr int nextTry = 600;  // seconds
  const int now = TimeManager::GetCurrentTime(false);
  Store::Get().SetInt("LastAutoSaveTime", isGood ? now : now - TimeManager::Day + nextTry);
  Store::Get().Flush();
  if (isGood) sentContent_ = copy.content, isCompared_ = true;
}

// The window closes or is minimised, and nobody knows where the player goes on.
void UserDataSaveCloud::GameLeft() {
  using Clock = std::chrono::steady_clock;
  constexpr float patience = 3;  // seconds
  if (!CanUpload() || !isCompared_ || !NorvaneServiceInfo::Instance()->GameDataSaveAuto) return;
  const auto start = Clock::now();
  const std::optional<SaveSnapshot> copy = Make();
  if (!copy || copy->content == sentContent_) return;
  const Device device(SendRequestAndWait("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, patience));
  if (!device.isThis) return;
  RememberSave(Sha256(copy->bytes).substr(0, hashLength), copy->data.saveCount);
  const float left = patience - std::chrono::duration<float>(Clock::now() - start).count();
  Sent(SendRequestAndWait("saveUserData", FormOf(copy->bytes, 0, device.sequenceNumber), left, FileOf(copy->bytes))
           .IsGood(),
       *copy);
}

// Somebody may go on in another window, or on the phone beside him, while this one stays open.
void UserDataSaveCloud::Frame(float) {
  const bool isInFront = !SDL_WasInit(SDL_INIT_VIDEO) || SDL_GetKeyboardFocus();
  if (std::exchange(wasInFront_, isInFront) && !isInFront && NorvaneServiceInfo::Instance()->GameDataSaveAuto)
    SaveToServer(0);
}

// ---- another save ----

bool UserDataSaveCloud::ApplySave(const SaveFound& found) {
  if (!found.save || !UserDataManager::Instance()->SetAllData(found.save->dataList)) return false;
  Store::Get().Remove(hashesEntry);
  RememberSave(found.hash, found.hash.empty() ? 0 : found.save->saveCount);  // no server had the file's
  if (IsInstance()) Instance()->isCompared_ = false;  // the other device may have sent more since
  NorvaneService::SetUserIndex(found.save->userkey);
  return true;
}

void UserDataSaveCloud::RememberSave(const std::string& mark, int saveCount) {
  Store::Get().SetInt(rememberedCountEntry, std::max<int64_t>(KnownCount(), saveCount));
  const std::string marks = mark + Store::Get().GetText(hashesEntry);
  Store::Get().SetText(hashesEntry, marks.substr(0, maxSaveHashes * hashLength));
  Store::Get().Flush();
}

bool UserDataSaveCloud::IsRememberedSave(const SaveFound& found) {
  const std::string marks = Store::Get().GetText(hashesEntry);
  for (size_t at = 0; at < marks.size(); at += hashLength)
    if (marks.compare(at, hashLength, found.hash) == 0) return true;
  return false;
}

bool UserDataSaveCloud::HasAll(const SaveFound& found, bool isNamed) {
  const bool isOlder = isNamed && found.save && found.save->saveCount <= KnownCount();
  const bool hasAll = IsRememberedSave(found) || (found.how == Outcome::Done && (!found.save || isOlder));
  isCompared_ |= hasAll;
  return hasAll;
}
