#include "net/norvane_service.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <memory>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/files/cipher.h"
#include "engine/files/store.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/time_manager.h"
#include "net/network.h"
#include "net/norvane_service_info.h"
#include "net/player_id.h"
#include "net/servers.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/aes256_cipher.h"
#include "playerdata/saving/hooks.h"

COMPONENT(NorvaneService)

namespace {
constexpr const char* keyEntry = "NorvaneUserKey";
constexpr const char* countryEntry = "NorvaneCountry";
constexpr std::string_view letters = "ABCDEFGHIJKLMNPQRSTUVWXYZ123456789";

uint64_t RandomNumber(uint64_t count) {  // below it, and as good as even
  uint64_t number = 0;
  for (const unsigned char byte : RandomBytes(sizeof number)) number = number << 8 | byte;
  return number % count;
}
}  // namespace

// ---- the start check ----

void NorvaneService::RequestInitGameInfo(bool skip, Checked result, int tryCount) {
  constexpr int mostTries = 4;
  constexpr float firstPatience = 10, patience = 5;  // seconds
  if (check) return check(std::move(result));
  if (skip || !Network::isConnected || !HasServer(Server::Game)) {
    TimeManager::Instance()->DelayAction(*this, 0, [result = std::move(result)] { result(nullptr); });
    return;
  }
  const auto isOver = std::make_shared<bool>(false);
  const auto again = [this, result, tryCount](const char* event) {
    Hooks::Get().LogDesignEvent(event, 0);
    if (tryCount + 1 >= mostTries) return result(nullptr);
    RequestInitGameInfo(false, result, tryCount + 1);
  };
  TimeManager::Instance()->DelayAction(*this, tryCount == 0 ? firstPatience : patience, [isOver, again] {
    if (!std::exchange(*isOver, true)) again("InitCheckTimeout");
  });
  SendRequest("initGameCheck",
              {{"userID", GetEncodedUserKey()},
               {"version", appVersion},
               {"platform", "and"},
               {"isFirst", UserDataManager::IsFirstUser() ? "1" : "0"}},
              [self = Handle(*this), player = GetUserIndex(), isOver, again, result](ServerResponse reply) {
                if (!self || std::exchange(*isOver, true)) return;
                if (player != GetUserIndex()) return result(nullptr);  // it was said to somebody else
                const std::optional<NorvaneInitCheckInfo> info = self->ReadCheck(reply);
                info ? result(&*info) : again("InitCheckError");
              });
}

// Half an answer changes nothing: a mail that was cut off would keep the whole one out.
std::optional<NorvaneInitCheckInfo> NorvaneService::ReadCheck(ServerResponse& reply) {
  NorvaneInitCheckInfo info{.userState = reply.Code()};
  if (info.userState == 410 && NorvaneServiceInfo::IsInstance()) NorvaneServiceInfo::Instance()->isDeleted = true;
  if (info.userState != 1) return reply.IsWhole() ? std::optional(info) : std::nullopt;
  const auto each = [&reply](auto read) {
    for (int count = reply.Int(); count > 0 && reply.IsWhole(); --count) read();
  };
  const auto readItem = [&reply] {
    MailRewardItemInfo item{MailItemType(reply.Int())};
    item.RewardNo = reply.Int();
    item.RewardAmount = reply.Int();
    return item;
  };

  info.needUpdate = reply.Int();
  info.country = reply.Text();
  info.currentTime = reply.Time();
  std::vector<std::pair<std::string, std::string>> switches;
  each([&] {
    std::string name = reply.Text();
    switches.emplace_back(std::move(name), reply.Text());
  });
  std::vector<MailRewardInfoData> mails;
  each([&] {
    MailRewardInfoData& mail = mails.emplace_back();
    mail.RewardType = MailRewardType(reply.Int());
    mail.RewardIndex = reply.Int();
    mail.Title = reply.Text();
    mail.Desc = reply.Text();
    mail.EndTime = reply.Time();
    each([&] { mail.RewardList.push_back(readItem()); });
  });
  std::vector<MailRemoveInfo> orders;
  each([&] {
    MailRemoveInfo& order = orders.emplace_back();
    order.Index = reply.Int();
    const MailRewardItemInfo item = readItem();
    order.ItemType = item.RewardType, order.ItemNo = item.RewardNo, order.Amount = item.RewardAmount;
  });
  const bool isToSwitch = reply.Int() == 1;
  const std::string otherPlayer = isToSwitch ? reply.Text() : "";
  std::vector<std::pair<int, MailRewardItemInfo>> gifts;
  each([&] {
    const int index = reply.Int();
    gifts.emplace_back(index, readItem());
  });
  if (!reply.IsWhole()) return {};

  if (!info.country.empty()) SetCountryInfo(info.country);
  if (info.currentTime != DateTime()) TimeManager::Instance()->SetServerTime(double(info.currentTime.milliseconds));
  for (const auto& [name, value] : switches) SetConfig(name, value);
  if (!NorvaneServiceInfo::IsInstance()) return info;
  NorvaneServiceInfo& news = *NorvaneServiceInfo::Instance();
  news.ClearServerData();
  for (const MailRewardInfoData& mail : mails) news.AddMail(mail);
  for (const MailRemoveInfo& order : orders) news.AddRemoveData(order);
  if (isToSwitch) news.changeUserID = otherPlayer;
  news.DirectRewardDictionary.insert(gifts.begin(), gifts.end());
  return info;
}

void NorvaneService::SetConfig(const std::string& configType, const std::string& configValue) {
  int value = 0;
  const char* end = configValue.data() + configValue.size();
  const auto [read, error] = std::from_chars(configValue.data(), end, value);
  if (error != std::errc() || read != end || !NorvaneServiceInfo::IsInstance()) return;
  NorvaneServiceInfo& info = *NorvaneServiceInfo::Instance();
  if (configType == "BigQLog") info.UseBigQueryLog = value;
  if (configType == "SaveData") info.GameDataSaveServer = value == 1;
  if (configType == "SaveDataAuto") info.GameDataSaveAuto = value == 1;
  if (configType == "UseFacebookLogin") info.UseFacebookLogin = value == 1;
  if (configType == "UseGoogleLogin2") info.UseGoogleLogin = value == 1;
}

void NorvaneService::RequestRewardRecvComplete(int rewardType, int rewardIndex, ResponseCallback heard) {
  SendRequest("recvCompleteReward",
              {{"userID", GetEncodedUserKey()},
               {"version", appVersion},
               {"platform", "and"},
               {"rewardType", std::to_string(rewardType)},
               {"rewardIndex", std::to_string(rewardIndex)}},
              std::move(heard));
}

void NorvaneService::RequestRemoveItemComplete(int removeIndex, const std::string& removeInfo, ResponseCallback heard) {
  SendRequest("recvCompleteRemove",
              {{"userID", GetEncodedUserKey()},
               {"version", appVersion},
               {"platform", "and"},
               {"Idx", std::to_string(removeIndex)},
               {"removeInfo", removeInfo}},
              std::move(heard));
}

void NorvaneService::SendLog(const std::string& log, int type) {
  const std::string line = fmt::format("{}_aos\t{}\t{}", PlayerID(), log, appVersion);
  SendRequest("sendLog", {{"userID", GetEncodedUserKey()},
                          {"gameName", ToBase64("Hearth & Horde")},
                          {"data", ToBase64(line)},
                          {"type", std::to_string(type)}});
}

// ---- the player ----

std::string NorvaneService::GetUserIndex() {
  std::string key = Store::Get().GetText(keyEntry);
  if (key.empty()) SetUserIndex(key = GenUserKey());
  return key;
}

std::string NorvaneService::PlayerID() { return PlayerIDOf(GetUserIndex()); }

void NorvaneService::SetUserIndex(const std::string& key) {
  if (key.empty()) return;
  const bool isOther = key != Store::Get().GetText(keyEntry);
  Store::Get().SetText(keyEntry, key);
  Store::Get().Flush();
  if (isOther) UserIndexChanged().Emit();
}

Signal<>& NorvaneService::UserIndexChanged() {
  static Signal<> changed;
  return changed;
}

void NorvaneService::ClearUserIndex() {
  Store::Get().SetText(keyEntry, "");
  Store::Get().Flush();
  if (IsInstance()) Instance()->country_.clear();
}

std::string NorvaneService::GetEncodedUserKey() { return ToBase64(GetUserIndex()); }

std::optional<std::string> NorvaneService::GetEncryptedAccountId(const std::string& id) {
  const auto sent = AES256Cipher::AES_encrypt(id, Settings::Get().Value(GameSettings::encryptKey));
  return sent ? std::optional(ToBase64(*sent)) : std::nullopt;
}

std::string NorvaneService::GenUserKey() {
  using namespace std::chrono;
  constexpr int codes = 34 * 34 * 34 * 34 * 34;  // of five letters
  const auto start = sys_days(year(2023) / January / 1);
  const int64_t time = std::max<int64_t>(0, duration_cast<milliseconds>(system_clock::now() - start).count());
  return fmt::format("{}_{}{}_{:05}", GenAlphabetNumericCode(int64_t(RandomNumber(codes)), 5),
                     GenAlphabetNumericCode(time / 1000, 8), GenAlphabetNumericCode(time % 1000, 2),
                     RandomNumber(100000));
}

std::string NorvaneService::GenAlphabetNumericCode(int64_t sn, int fillCount) {
  std::string code;
  do code.insert(code.begin(), letters[size_t(sn) % letters.size()]);
  while (sn /= int64_t(letters.size()));
  return std::string(size_t(std::max(0, fillCount - int(code.size()))), '0') + code;
}

std::string NorvaneService::GenUniqueCode(int fillCount) {
  std::string code;
  for (int i = 0; i < fillCount; ++i) code += letters[RandomNumber(letters.size())];
  return code;
}

std::string NorvaneService::GetCountryInfo() {
  if (IsInstance() && !Instance()->country_.empty()) return Instance()->country_;
  return Store::Get().GetText(countryEntry);
}

void NorvaneService::SetCountryInfo(const std::string& info) {
  country_ = info;
  if (Store::Get().Has(countryEntry)) return;
  Store::Get().SetText(countryEntry, info);
  Store::Get().Flush();
}
