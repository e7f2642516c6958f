#include "net/norvane_service_info.h"

#include <set>
#include <utility>

#include "foundation/runtime/time_manager.h"
#include "net/norvane_service.h"
#include "net/server_response.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/removal.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(NorvaneServiceInfo)

namespace {
bool IsReceived(MailRewardType type, int index) { return UserDataManager::UserMailData.IsReceivedMail(type, index); }
}  // namespace

void NorvaneServiceInfo::Initialize() {
  Listen(NorvaneService::UserIndexChanged(), [this] {
    ClearReceivedServerData();
    receivedMailbox.reset();
    MailDictionary.clear();
    isPlayerDeleted = false;
  });
}

void NorvaneServiceInfo::ClearReceivedServerData() {
  receivedMailbox = Mails();
  DirectRewardDictionary.clear();
  RemoveDataDictionary.clear();
  changeUserID.clear();
}

void NorvaneServiceInfo::ApplyReceivedServerData() {
  // Tickets of a new day must arrive before tickets from rewards, because they only fill up what is missing.
  UserScheduleManager::ActiveDailyReset();
  if (receivedMailbox) MailDictionary = *std::exchange(receivedMailbox, std::nullopt);
  CheckReceivedMail();
  CheckRemoveData();
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

// Sends the confirmations one after another. Stops if another player signs in, because the other confirmations don't
// belong to him.
//
// The confirmations are sent only after the save was uploaded. Otherwise the player could later load an older save from
// the server, without these rewards, and the server wouldn't send them again. If the upload fails, the server offers
// the rewards again at the next start.
Routine NorvaneServiceInfo::ConfirmReceiptAfterSaving(ConfirmationRequests confirmations) {
  const std::string playerKey = NorvaneService::GetUserIndex();
  co_await Until(UserDataManager::StartSavingToDisk());
  const Future<bool> uploadResult;
  const bool hasUploadStarted = GameCallbacks::Get().UploadSave(uploadResult);
  constexpr bool needsNoUpload = true;
  if (!hasUploadStarted) uploadResult(needsNoUpload);
  if (!co_await uploadResult) co_return;
  for (const auto& sendConfirmation : confirmations) {
    if (playerKey != NorvaneService::GetUserIndex()) co_return;
    Future<ServerResponse> response;
    sendConfirmation(response);
    co_await response;
  }
}

NorvaneServiceInfo::ConfirmationRequests NorvaneServiceInfo::MakeConfirmationRequests(
    const std::set<std::pair<MailRewardType, int>>& receivedRewards) {
  ConfirmationRequests confirmations;
  for (const auto& [type, rewardIndex] : receivedRewards)
    confirmations.push_back([type = int(type), rewardIndex = rewardIndex](auto onResponse) {
      NorvaneService::RequestRewardRecvComplete(type, rewardIndex, std::move(onResponse));
    });
  return confirmations;
}

// Grants the rewards that the server has sent without a mail. Deletes mails that the player has already claimed, and
// mails that this version of the game doesn't support. Then confirms all claimed mails and rewards to the server,
// because an earlier confirmation may have been lost.
void NorvaneServiceInfo::CheckReceivedMail() {
  std::set<std::pair<MailRewardType, int>> rewardsToConfirm;
  for (const auto& [rewardIndex, reward] : std::exchange(DirectRewardDictionary, {}))
    if (Claims::ClaimServerReward(rewardIndex, reward)) rewardsToConfirm.emplace(MailRewardType::User, rewardIndex);
  for (auto& [type, mails] : MailDictionary)
    std::erase_if(mails, [&, type = type](const auto& entry) {
      const auto& [rewardIndex, mail] = entry;
      const bool wasReceivedBefore = IsReceived(type, rewardIndex);
      if (wasReceivedBefore) rewardsToConfirm.emplace(type, rewardIndex);
      return wasReceivedBefore || !Claims::SupportsAllItems(mail.RewardList);
    });
  if (!rewardsToConfirm.empty()) Start(ConfirmReceiptAfterSaving(MakeConfirmationRequests(rewardsToConfirm)));
}

// Executes the server's commands to remove items from the player, and confirms them.
void NorvaneServiceInfo::CheckRemoveData() {
  ConfirmationRequests confirmations;
  for (const auto& [index, command] : std::exchange(RemoveDataDictionary, {}))
    if (const bool isExecuted = Removal::Execute(command); isExecuted)
      confirmations.push_back([command = command](auto onResponse) {
        const std::string removedItem = Name(command.ItemType) + ":" + std::to_string(command.Amount);
        NorvaneService::RequestRemoveItemComplete(command.Index, removedItem, std::move(onResponse));
      });
  if (!confirmations.empty()) Start(ConfirmReceiptAfterSaving(std::move(confirmations)));
}

// ---- mails ----

std::vector<MailRewardInfoData> NorvaneServiceInfo::GetUnclaimedMails() {
  std::vector<MailRewardInfoData> unclaimedMails;
  if (!IsInstance()) return unclaimedMails;
  const int now = TimeManager::GetCurrentTime(inUtc);
  for (const auto& [type, mails] : Instance()->MailDictionary)
    for (const auto& [rewardIndex, mail] : mails) {
      const bool hasExpired = TimeManager::GetTimeFromDateTime(mail.EndTime) < now;
      if (!IsReceived(type, rewardIndex) && !hasExpired) unclaimedMails.push_back(mail);
    }
  return unclaimedMails;
}

bool NorvaneServiceInfo::ReceiveRewardMail(const std::vector<MailRewardInfoData>& mails,
                                           std::function<void()> onPopupClosed) {
  std::set<std::pair<MailRewardType, int>> newServerMails;  // a set, because a mail may be in the list twice
  for (const MailRewardInfoData& mail : mails)
    if (mail.RewardType != MailRewardType::Local && !IsReceived(mail.RewardType, mail.RewardIndex))
      newServerMails.emplace(mail.RewardType, mail.RewardIndex);
  if (!Claims::ClaimMails(mails, std::move(onPopupClosed))) return false;
  if (newServerMails.empty() || !IsInstance()) return true;
  Instance()->Start(Instance()->ConfirmReceiptAfterSaving(MakeConfirmationRequests(newServerMails)));
  return true;
}
