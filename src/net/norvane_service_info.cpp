#include "net/norvane_service_info.h"

#include <set>
#include <utility>

#include "net/norvane_service.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/removal.h"

COMPONENT(NorvaneServiceInfo)

namespace {
bool IsReceived(MailRewardType type, int index) { return UserDataManager::UserMailData.IsReceivedMail(type, index); }
}  // namespace

void NorvaneServiceInfo::BelongTo(const std::string& key) {
  if (std::exchange(player, key) == key) return;
  MailDictionary.clear();
  DirectRewardDictionary.clear();
  RemoveDataDictionary.clear();
}

void NorvaneServiceInfo::LoadComplete(std::function<void()> complete) {
  if (player != NorvaneService::GetUserIndex()) BelongTo("");  // another one plays here since the server was asked
  CheckReceivedMail();
  CheckRemoveData();
  SceneSingleton::LoadComplete(std::move(complete));
}

Routine NorvaneServiceInfo::Acknowledge(std::function<void()> tell) {
  co_await Until(UserDataManager::OnDisk());
  tell();
}

// What the server still offers although it was received, it hears of once more: the last word may have been lost.
void NorvaneServiceInfo::CheckReceivedMail() {
  std::vector<std::pair<MailRewardType, int>> received;
  for (const auto& [index, item] : std::exchange(DirectRewardDictionary, {})) {
    Claims::Gift(index, item);
    received.emplace_back(MailRewardType::User, index);
  }
  for (auto& [type, mails] : MailDictionary)
    std::erase_if(mails, [&, type = type](const auto& mail) {
      if (!IsReceived(type, mail.first)) return false;
      received.emplace_back(type, mail.first);
      return true;
    });
  if (received.empty()) return;
  Start(Acknowledge([received] {
    for (const auto& [type, index] : received) NorvaneService::RequestRewardRecvComplete(int(type), index);
  }));
}

void NorvaneServiceInfo::CheckRemoveData() {
  std::vector<MailRemoveInfo> done;
  for (const auto& [index, order] : std::exchange(RemoveDataDictionary, {}))
    if (Removal::Execute(order)) done.push_back(order);
  if (done.empty()) return;
  Start(Acknowledge([done] {
    for (const MailRemoveInfo& order : done)
      NorvaneService::RequestRemoveItemComplete(order.Index, Name(order.ItemType) + ":" + std::to_string(order.Amount));
  }));
}

// ---- mails ----

std::vector<MailRewardInfoData> NorvaneServiceInfo::UnclaimedMails() {
  std::vector<MailRewardInfoData> unclaimed;
  if (!IsInstance()) return unclaimed;
  for (const auto& [type, mails] : Instance()->MailDictionary)
    for (const auto& [index, mail] : mails)
      if (!IsReceived(type, index)) unclaimed.push_back(mail);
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
  const auto tell = [received] {
    for (const auto& [type, index] : received) NorvaneService::RequestRewardRecvComplete(int(type), index);
  };
  Instance()->Start(Instance()->Acknowledge(tell));
  return true;
}
