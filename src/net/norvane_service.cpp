/*
 * Talks to the game server on behalf of the player, and creates and stores the key that identifies
 * him in the requests. The main path is the check at the start: RequestInitGameInfo sends it and
 * repeats it after a failure, then ReadAndApplyCheck reads the whole response before it passes the
 * data on to TimeManager and NorvaneServiceInfo. The key and the first country are in
 * KeyValueStore, while `country_` is only in memory.
 */
#include "net/norvane_service.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <memory>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/files/cipher.h"
#include "engine/files/key_value_store.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/time_manager.h"
#include "net/network.h"
#include "net/norvane_service_info.h"
#include "net/player_id.h"
#include "net/servers.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/aes256_cipher.h"
#include "playerdata/saving/game_callbacks.h"

COMPONENT(NorvaneService)

namespace {
constexpr const char* userKeyEntry = "NorvaneUserKey";
constexpr const char* firstCountryEntry = "NorvaneCountry";
// These are 34 characters: the letter O and the digit 0 are left out. GenAlphabetNumericCode
// relies on the missing 0, which it uses for padding.
constexpr std::string_view allowedCharacters = "ABCDEFGHIJKLMNPQRSTUVWXYZ123456789";

// Joins eight random bytes into one number and returns the remainder. `limit` must not be 0.
uint64_t GetRandomNumberBelow(uint64_t limit) {
  uint64_t number = 0;
  for (const unsigned char byte : GenerateRandomBytes(sizeof number)) number = number << 8 | byte;
  return number % limit;
}
}  // namespace

// ---- the start check ----

void NorvaneService::RequestInitGameInfo(bool skip, InitCheckCallback result, int tryCount) {
  constexpr int maxTries = 4;
  constexpr float firstTimeout = 10, timeout = 5;  // seconds
  // If `check` is set, it replaces the whole request, even if `skip` is true.
  if (check) return check(std::move(result));
  if (skip || !Network::isConnected || !HasServer(Server::Game)) {
    TimeManager::Instance()->DelayAction(*this, 0, [result = std::move(result)] { result(nullptr); });
    return;
  }
  // Each try has its own flag, shared by its timer and its response. The one that comes first sets
  // the flag, and the other then does nothing. So a late response can't call `result` a second
  // time, even if the next try is already running.
  const auto isOver = std::make_shared<bool>(false);
  const auto retry = [this, result, tryCount](const char* event) {
    GameCallbacks::Get().LogDesignEvent(event, 0);
    // `tryCount` starts at 0, so the try with number 3 is the last. If all four tries time out,
    // `result` gets null after 10 + 5 + 5 + 5 = 25 seconds.
    if (tryCount + 1 >= maxTries) return result(nullptr);
    RequestInitGameInfo(false, result, tryCount + 1);
  };
  TimeManager::Instance()->DelayAction(*this, tryCount == 0 ? firstTimeout : timeout, [isOver, retry] {
    if (!std::exchange(*isOver, true)) retry("InitCheckTimeout");
  });
  SendRequest("initGameCheck",
              {{"userID", GetEncodedUserKey()},
               {"version", appVersion},
               {"platform", "and"},
               {"isFirst", UserDataManager::IsFirstUser() ? "1" : "0"}},
              [self = Handle(*this), player = GetUserIndex(), isOver, retry, result](ServerResponse response) {
                // `self` is empty if this component no longer exists. Then `result` isn't called
                // from here.
                if (!self || std::exchange(*isOver, true)) return;
                if (player != GetUserIndex()) return result(nullptr);  // the response is for another player
                const std::optional<NorvaneInitCheckInfo> info = self->ReadAndApplyCheck(response);
                // The pointer refers to a local variable, so `result` must copy what it wants to
                // keep. An unreadable response leads to the next try.
                info ? result(&*info) : retry("InitCheckError");
              });
}

// Reads the server's response to RequestInitGameInfo. Stores the data only if the whole response can be read.
std::optional<NorvaneInitCheckInfo> NorvaneService::ReadAndApplyCheck(ServerResponse& response) {
  NorvaneInitCheckInfo info{.userState = response.GetCode()};
  if (info.userState == 410 && NorvaneServiceInfo::IsInstance()) NorvaneServiceInfo::Instance()->isPlayerDeleted = true;
  // Any other code is a complete answer if the response is valid: the caller gets `userState`
  // alone, and there is no new try. Only an invalid response returns null.
  if (info.userState != 1) return response.IsValid() ? std::optional(info) : std::nullopt;
  // A list is its number of entries, followed by the entries. The loop also ends when the response
  // becomes invalid, so a wrong, huge count doesn't keep it running.
  const auto readList = [&response](auto readEntry) {
    for (int count = response.ReadInt(); count > 0 && response.IsValid(); --count) readEntry();
  };
  const auto readItem = [&response] {
    MailRewardItemInfo item{MailItemType(response.ReadInt())};
    item.RewardNo = response.ReadInt();
    item.RewardAmount = response.ReadInt();
    return item;
  };

  info.needUpdate = response.ReadInt();
  info.country = response.ReadText();
  info.currentTime = response.ReadTime();
  std::vector<std::pair<std::string, std::string>> featureFlags;
  readList([&] {
    // The name is read in its own statement because C++ doesn't fix the order in which function
    // arguments are evaluated. With two calls of ReadText in one argument list, name and value
    // could be swapped.
    std::string name = response.ReadText();
    featureFlags.emplace_back(std::move(name), response.ReadText());
  });
  std::vector<MailRewardInfoData> mails;
  readList([&] {
    // The reference stays valid while the inner list is read, because `mails` doesn't grow until
    // the next entry.
    MailRewardInfoData& mail = mails.emplace_back();
    mail.RewardType = MailRewardType(response.ReadInt());
    mail.RewardIndex = response.ReadInt();
    mail.Title = response.ReadText();
    mail.Desc = response.ReadText();
    mail.EndTime = response.ReadTime();
    readList([&] { mail.RewardList.push_back(readItem()); });
  });
  std::vector<MailRemoveInfo> commands;
  readList([&] {
    MailRemoveInfo& command = commands.emplace_back();
    command.Index = response.ReadInt();
    const MailRewardItemInfo item = readItem();
    command.ItemType = item.RewardType, command.ItemNo = item.RewardNo, command.Amount = item.RewardAmount;
  });
  const bool mustSwitchPlayer = response.ReadInt() == 1;
  // The text follows only if the number before it is 1. Reading it in other cases would shift all
  // later fields.
  const std::string otherPlayer = mustSwitchPlayer ? response.ReadText() : "";
  std::vector<std::pair<int, MailRewardItemInfo>> directRewards;
  readList([&] {
    const int index = response.ReadInt();
    directRewards.emplace_back(index, readItem());
  });
  // Nothing from the lists has been applied up to here, so a response that breaks off halfway
  // changes nothing and can be requested again.
  if (!response.IsValid()) return {};

  if (!info.country.empty()) SetCountryInfo(info.country);
  if (info.currentTime != DateTime()) TimeManager::Instance()->SetServerTime(double(info.currentTime.milliseconds));
  for (const auto& [name, value] : featureFlags) SetConfig(name, value);
  if (!NorvaneServiceInfo::IsInstance()) return info;
  NorvaneServiceInfo& serverData = *NorvaneServiceInfo::Instance();
  // Clearing must come before the new entries are added, or it could remove them too.
  serverData.ClearReceivedServerData();
  for (const MailRewardInfoData& mail : mails) serverData.AddMail(mail);
  for (const MailRemoveInfo& command : commands) serverData.AddRemoveData(command);
  if (mustSwitchPlayer) serverData.changeUserID = otherPlayer;
  serverData.DirectRewardDictionary.insert(directRewards.begin(), directRewards.end());
  return info;
}

void NorvaneService::SetConfig(const std::string& configType, const std::string& configValue) {
  int value = 0;
  const char* end = configValue.data() + configValue.size();
  const auto [numberEnd, error] = std::from_chars(configValue.data(), end, value);
  // The whole text must be a number that fits into an int. "50" is accepted, while "", "50%" and
  // "+5" are ignored and leave the old setting in place. For the switches below, only 1 means on.
  const bool isNumber = error == std::errc() && numberEnd == end;
  if (!isNumber || !NorvaneServiceInfo::IsInstance()) return;
  NorvaneServiceInfo& info = *NorvaneServiceInfo::Instance();
  if (configType == "BigQLog") info.UseBigQueryLog = value;
  if (configType == "SaveData") info.GameDataSaveServer = value == 1;
  if (configType == "SaveDataAuto") info.GameDataSaveAuto = value == 1;
  if (configType == "UseFacebookLogin") info.UseFacebookLogin = value == 1;
  if (configType == "UseGoogleLogin2") info.UseGoogleLogin = value == 1;
}

// Changes nothing on the device and doesn't repeat a failed request: the response goes straight to
// the caller, who must handle both.
void NorvaneService::RequestRewardRecvComplete(int rewardType, int rewardIndex, ResponseCallback onResponse) {
  SendRequest("recvCompleteReward",
              {{"userID", GetEncodedUserKey()},
               {"version", appVersion},
               {"platform", "and"},
               {"rewardType", std::to_string(rewardType)},
               {"rewardIndex", std::to_string(rewardIndex)}},
              std::move(onResponse));
}

void NorvaneService::RequestRemoveItemComplete(int removeIndex, const std::string& removeInfo,
                                               ResponseCallback onResponse) {
  SendRequest("recvCompleteRemove",
              {{"userID", GetEncodedUserKey()},
               {"version", appVersion},
               {"platform", "and"},
               {"Idx", std::to_string(removeIndex)},
               {"removeInfo", removeInfo}},
              std::move(onResponse));
}

void NorvaneService::SendLog(const std::string& log, int logType) {
  // The log line contains the public player id, while "userID" carries the encoded user key. The
  // response is ignored.
  const std::string logLine = fmt::format("{}_aos\t{}\t{}", GetPlayerId(), log, appVersion);
  SendRequest("sendLog", {{"userID", GetEncodedUserKey()},
                          {"gameName", ToBase64("Hearth & Horde")},
                          {"data", ToBase64(logLine)},
                          {"type", std::to_string(logType)}});
}

// ---- the player ----

std::string NorvaneService::GetUserIndex() {
  std::string userKey = KeyValueStore::Get().GetText(userKeyEntry);
  if (userKey.empty()) {
    userKey = GenUserKey();
    // Saves the new key at once, so that later calls return the same one. This also emits
    // UserIndexChanged.
    SetUserIndex(userKey);
  }
  return userKey;
}

std::string NorvaneService::GetPlayerId() { return GetPublicPlayerId(GetUserIndex()); }

void NorvaneService::SetUserIndex(const std::string& userKey) {
  if (userKey.empty()) return;
  // The comparison needs the old key, so it must come before SetText. The signal comes last, so
  // that a listener that calls GetUserIndex already gets the new key.
  const bool isOtherPlayer = userKey != KeyValueStore::Get().GetText(userKeyEntry);
  KeyValueStore::Get().SetText(userKeyEntry, userKey);
  KeyValueStore::Get().FlushInBackground();
  if (isOtherPlayer) UserIndexChanged().Emit();
}

Signal<>& NorvaneService::UserIndexChanged() {
  // A static variable inside the function is created at the first call, so code that runs during
  // static initialization can already connect to the signal.
  static Signal<> changed;
  return changed;
}

void NorvaneService::ClearUserIndex() {
  // SetUserIndex ignores an empty key, so the entry is written directly, and no signal is emitted.
  // The next call of GetUserIndex creates a new key. The stored first country remains.
  KeyValueStore::Get().SetText(userKeyEntry, "");
  KeyValueStore::Get().FlushInBackground();
  if (IsInstance()) Instance()->country_.clear();
}

std::string NorvaneService::GetEncodedUserKey() { return ToBase64(GetUserIndex()); }

std::optional<std::string> NorvaneService::GetEncryptedAccountId(const std::string& id) {
  const auto encrypted = AES256Cipher::AES_encrypt(id, Settings::Get().Value(GameSettings::encryptKey));
  return encrypted ? std::optional(ToBase64(*encrypted)) : std::nullopt;
}

std::string NorvaneService::GenUserKey() {
  using namespace std::chrono;
  constexpr int randomCodeCount = 34 * 34 * 34 * 34 * 34;  // the number of codes with five characters
  const auto countingStart = sys_days(year(2023) / January / 1);
  // A clock set before 2023 counts as 0, because GenAlphabetNumericCode expects a number that
  // isn't negative.
  const int64_t elapsedMilliseconds =
      std::max<int64_t>(0, duration_cast<milliseconds>(system_clock::now() - countingStart).count());
  const std::string randomCode = GenAlphabetNumericCode(int64_t(GetRandomNumberBelow(randomCodeCount)), 5);
  const std::string secondsCode = GenAlphabetNumericCode(elapsedMilliseconds / 1000, 8);
  const std::string millisecondsCode = GenAlphabetNumericCode(elapsedMilliseconds % 1000, 2);
  // For example, 34 seconds and 5 milliseconds after the start of 2023, the middle part is
  // "000000BA" + "0F". Two characters are enough for the milliseconds, since 34 * 34 = 1156.
  return fmt::format("{}_{}{}_{:05}", randomCode, secondsCode, millisecondsCode, GetRandomNumberBelow(100000));
}

std::string NorvaneService::GenAlphabetNumericCode(int64_t number, int minLength) {
  std::string code;
  // Writes the number in base 34, with the last digit first, where A stands for 0. So 34 becomes
  // "BA". The loop runs at least once, so 0 gives "A" and not an empty text. Longer codes than
  // `minLength` aren't cut.
  do code.insert(code.begin(), allowedCharacters[size_t(number) % allowedCharacters.size()]);
  while (number /= int64_t(allowedCharacters.size()));
  const size_t missingLength = size_t(std::max(0, minLength - int(code.size())));
  return std::string(missingLength, '0') + code;
}

std::string NorvaneService::GenUniqueCode(int length) {
  std::string code;
  for (int i = 0; i < length; ++i) code += allowedCharacters[GetRandomNumberBelow(allowedCharacters.size())];
  return code;
}

std::string NorvaneService::GetCountryInfo() {
  // The country from the latest check has priority. Before the first check of a run, the stored
  // first country is used.
  if (IsInstance() && !Instance()->country_.empty()) return Instance()->country_;
  return KeyValueStore::Get().GetText(firstCountryEntry);
}

void NorvaneService::SetCountryInfo(const std::string& country) {
  country_ = country;
  const bool hasFirstCountry = KeyValueStore::Get().Has(firstCountryEntry);
  // The stored country is written only once. Later countries change only `country_`.
  if (hasFirstCountry) return;
  KeyValueStore::Get().SetText(firstCountryEntry, country);
  KeyValueStore::Get().FlushInBackground();
}
