// The latest data that the game server has sent for the player: feature flags, mails, direct rewards, and commands to
// remove an item. NorvaneService reads them from the response of the start check.
//
// Feature flags are used at once. The other data belongs to a certain player. After the start, the game first compares
// saves, and another player may sign in. So the data waits until ApplyReceivedServerData is called. If another player
// signs in, the data is deleted. The player's save contains the numbers of all received mails and executed commands, so
// that nothing is granted twice. The server gets a confirmation only after the save was written to the disk.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "foundation/values/mail_records.h"

class ServerResponse;

class NorvaneServiceInfo : public SceneSingleton<NorvaneServiceInfo> {
 public:
  using Mails = std::map<MailRewardType, std::map<int, MailRewardInfoData>>;  // by type, then by RewardIndex
  Mails MailDictionary;                                                       // the player's mailbox
  // New mails from the server. ApplyReceivedServerData moves them to MailDictionary.
  std::optional<Mails> receivedMailbox;
  std::map<int, MailRewardItemInfo> DirectRewardDictionary;  // rewards without a mail, by their index on the server
  std::map<int, MailRemoveInfo> RemoveDataDictionary;
  std::string changeUserID;  // the key of the player to which this device must switch; "" if there is no such command
  bool isPlayerDeleted = false;  // whether the player was deleted on another device

  // ---- feature flags ----
  int UseBigQueryLog = 0;          // the percentage of analytics events that are sent
  bool GameDataSaveServer = true;  // whether saves that the player starts by hand are also uploaded
  bool GameDataSaveAuto = true;    // whether saves are uploaded automatically
  bool UseFacebookLogin = false, UseGoogleLogin = false;

  void Initialize() override;

  // Deletes the mails, rewards and commands of the server's last response. Call this function before you add new data.
  void ClearReceivedServerData();
  void AddMail(const MailRewardInfoData& mailInfo) {
    if (!receivedMailbox) receivedMailbox.emplace();
    (*receivedMailbox)[mailInfo.RewardType].emplace(mailInfo.RewardIndex, mailInfo);
  }
  void AddRemoveData(const MailRemoveInfo& info) { RemoveDataDictionary.emplace(info.Index, info); }

  // Puts new mails into the mailbox, grants the rewards that don't belong to a mail, and removes the items that the
  // server wants to remove.
  void ApplyReceivedServerData();

  // ---- mails that have not expired ----
  static std::vector<MailRewardInfoData> GetUnclaimedMails();
  static bool IsExistReceiveRewardMail() { return !GetUnclaimedMails().empty(); }
  // Claims the mails (see Claims::ClaimMails). The list may contain mails of the server and local mails.
  static bool ReceiveRewardMail(const std::vector<MailRewardInfoData>& mails, std::function<void()> onPopupClosed = {});

 private:
  void CheckReceivedMail();
  void CheckRemoveData();
  using ConfirmationRequests = std::vector<std::function<void(std::function<void(ServerResponse)> onResponse)>>;
  static ConfirmationRequests MakeConfirmationRequests(const std::set<std::pair<MailRewardType, int>>& received);
  Routine ConfirmReceiptAfterSaving(ConfirmationRequests confirmations);
};
