#include "net/norvane_service_info.h"

#include <set>
#include <utility>

#include "foundation/runtime/time_manager.h"
#include "net/norvane_service.h"
#include "net/reply.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/removal.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_changes.h"

COMPONENT(NorvaneServiceInfo)

namespace {
bool IsReceived(MailRewardType type, int index) { return UserDataManager::UserMailData.IsReceivedMail(type, index); }
}  // namespace

void NorvaneServiceInfo::Initialize() {
  Listen(NorvaneService::UserIndexChanged(), [this] {
    ClearServerData();
    arrivedMails.reset();
    MailDictionary.clear();
    isDeleted = false;
  });
}

void NorvaneServiceInfo::ClearServerData() {
  arrivedMails.emplace();
  DirectRewardDictionary.clear();
  RemoveDataDictionary.clear();
  changeUserID.clear();
}

void NorvaneServiceInfo::DeliverServerRewards() {
  if (arrivedMails) MailDictionary = *std::exchange(arrivedMails, std::nullopt);
  CheckReceivedMail();
  CheckRemoveData();
  Changed(PlayerTopic::Mail).Emit();
}

// One after the other, however many they are. If another player comes meanwhile, the rest isn't his.
//
// The player may go on with the server's copy of his save: what that lacks has to come again there. So the server hears
// nothing before it has a copy with all of this, and until then offers it at each start.
Routine NorvaneServiceInfo::SendConfirmations(Confirmations news) {
  const std::string player = NorvaneService::GetUserIndex();
  co_await Until(UserDataManager::OnDisk());
  const Future<bool> copied;
  if (!Hooks::Get().CopySave(copied)) copied(true);
  if (!co_await copied) co_return;
  for (const auto& tell : news) {
    if (player != NorvaneService::GetUserIndex()) co_return;
    Future<ServerResponse> heard;
    tell(heard);
    co_await heard;
  }
}

NorvaneServiceInfo::Confirmations NorvaneServiceInfo::MakeConfirmations(
    const std::set<std::pair<MailRewardType, int>>& received) {
  Confirmations news;
  for (const auto& [type, index] : received)
    news.push_back([type = int(type), index = index](auto heard) {
      NorvaneService::RequestRewardRecvComplete(type, index, std::move(heard));
    });
  return news;
}

// What the server still offers although it was received, it hears of once more: the last word may have been lost.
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
  Confirmations done;
  for (const auto& [index, order] : std::exchange(RemoveDataDictionary, {}))
    if (Removal::Execute(order))
      done.push_back([order = order](auto heard) {
        const std::string what = Name(order.ItemType) + ":" + std::to_string(order.Amount);
        NorvaneService::RequestRemoveItemComplete(order.Index, what, std::move(heard));
      });
  if (!done.empty()) Start(SendConfirmations(std::move(done)));
}

// ---- mails ----

std::vector<MailRewardInfoData> NorvaneServiceInfo::UnclaimedMails() {
  std::vector<MailRewardInfoData> unclaimed;
  if (!IsInstance()) return unclaimed;
  const int now = TimeManager::GetCurrentTime(true);
  for (const auto& [type, mails] : Instance()->MailDictionary)
    for (const auto& [index, mail] : mails)
      if (!IsReceived(type, index) && TimeManager::GetTimeFromDateTime(mail.EndTime) >= now) unclaimed.push_back(mail);
  return unclaimed;
}

bool NorvaneServiceInfo::ReceiveRewardMail(const std::vector<MailRewardInfoData>& mails,
                                           std::function<void()> confirmed) {
  std::set<std::pair<MailRewardType, int>> received;  // each once, however often it is in the list
  for (const MailRewardInfoData& mail : mails)
    if (mail.RewardType != MailRewardType::Local && !IsReceived(mail.RewardType, mail.RewardIndex))
      received.emplace(mail.RewardType, mail.RewardIndex);
  if (!Claims::Mails(mails, std::move(confirmed))) return false;
  if (received.empty() || !IsInstance()) return true;
  Instance()->Start(Instance()->SendConfirmations(MakeConfirmations(received)));
  return true;
}
