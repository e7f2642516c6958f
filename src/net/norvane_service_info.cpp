#include "net/norvane_service_info.h"

#include <set>
#include <utility>

#include "foundation/runtime/time_manager.h"
#include "net/norvane_service.h"
#include "net/server_response.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/removal.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(NorvaneServiceInfo)

namespace {
bool IsReceived(MailRewardType type, int index) { return UserDataManager::UserMailData.IsReceivedMail(type, index); }
}  // namespace

void NorvaneServiceInfo::Initialize() {
  Listen(NorvaneService::UserIndexChanged(), [this] {
    ClearServerData();
    newMails.reset();
    MailDictionary.clear();
    isDeleted = false;
  });
}

void NorvaneServiceInfo::ClearServerData() {
  newMails.emplace();
  DirectRewardDictionary.clear();
  RemoveDataDictionary.clear();
  changeUserID.clear();
}

void NorvaneServiceInfo::DeliverServerRewards() {
  if (newMails) MailDictionary = *std::exchange(newMails, std::nullopt);
  CheckReceivedMail();
  CheckRemoveData();
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

// Sends the confirmations one after another. Stops if another player has signed in, because the rest doesn't belong to
// him.
//
// The player may later load an older save from the server, which lacks these rewards. Then the server must send them
// again. So this waits until the present save was uploaded. If the upload fails, it sends no confirmation, and the
// server offers the rewards again at the next start.
Routine NorvaneServiceInfo::SendConfirmations(Confirmations confirmations) {
  const std::string player = NorvaneService::GetUserIndex();
  co_await Until(UserDataManager::SaveToDisk());
  const Future<bool> isUploaded;
  if (!Hooks::Get().UploadSave(isUploaded)) isUploaded(true);
  if (!co_await isUploaded) co_return;
  for (const auto& sendConfirmation : confirmations) {
    if (player != NorvaneService::GetUserIndex()) co_return;
    Future<ServerResponse> response;
    sendConfirmation(response);
    co_await response;
  }
}

NorvaneServiceInfo::Confirmations NorvaneServiceInfo::MakeConfirmations(
    const std::set<std::pair<MailRewardType, int>>& received) {
  Confirmations confirmations;
  for (const auto& [type, index] : received)
    confirmations.push_back([type = int(type), index = index](auto onResponse) {
      NorvaneService::RequestRewardRecvComplete(type, index, std::move(onResponse));
    });
  return confirmations;
}

// Grants the server's direct rewards, and removes mails that were received or that this version can't handle. Confirms
// all received ones, also again: the last confirmation may have been lost.
void NorvaneServiceInfo::CheckReceivedMail() {
  std::set<std::pair<MailRewardType, int>> received;
  for (const auto& [index, item] : std::exchange(DirectRewardDictionary, {}))
    if (Claims::ClaimServerReward(index, item)) received.emplace(MailRewardType::User, index);
  for (auto& [type, mails] : MailDictionary)
    std::erase_if(mails, [&, type = type](const auto& mail) {
      if (!IsReceived(type, mail.first)) return !Claims::SupportsAll(mail.second.RewardList);
      received.emplace(type, mail.first);
      return true;
    });
  if (!received.empty()) Start(SendConfirmations(MakeConfirmations(received)));
}

void NorvaneServiceInfo::CheckRemoveData() {
  Confirmations confirmations;
  for (const auto& [index, command] : std::exchange(RemoveDataDictionary, {}))
    if (Removal::Execute(command))
      confirmations.push_back([command = command](auto onResponse) {
        const std::string removedItem = Name(command.ItemType) + ":" + std::to_string(command.Amount);
        NorvaneService::RequestRemoveItemComplete(command.Index, removedItem, std::move(onResponse));
      });
  if (!confirmations.empty()) Start(SendConfirmations(std::move(confirmations)));
}

// ---- mails ----

std::vector<MailRewardInfoData> NorvaneServiceInfo::GetUnclaimedMails() {
  std::vector<MailRewardInfoData> unclaimed;
  if (!IsInstance()) return unclaimed;
  const int now = TimeManager::GetCurrentTime(true);
  for (const auto& [type, mails] : Instance()->MailDictionary)
    for (const auto& [index, mail] : mails)
      if (!IsReceived(type, index) && TimeManager::GetTimeFromDateTime(mail.EndTime) >= now) unclaimed.push_back(mail);
  return unclaimed;
}

bool NorvaneServiceInfo::ReceiveRewardMail(const std::vector<MailRewardInfoData>& mails,
                                           std::function<void()> onConfirmed) {
  std::set<std::pair<MailRewardType, int>> received;  // a set, because a mail may be in the list twice
  for (const MailRewardInfoData& mail : mails)
    if (mail.RewardType != MailRewardType::Local && !IsReceived(mail.RewardType, mail.RewardIndex))
      received.emplace(mail.RewardType, mail.RewardIndex);
  if (!Claims::ClaimMails(mails, std::move(onConfirmed))) return false;
  if (received.empty() || !IsInstance()) return true;
  Instance()->Start(Instance()->SendConfirmations(MakeConfirmations(received)));
  return true;
}
