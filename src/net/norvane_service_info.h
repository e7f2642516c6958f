// What the game's server said last: its switches, mails, gifts, and orders to take something away. NorvaneService reads
// them from its answer, and puts them here.
//
// All but the switches waits for HandOut. They are for one player, and before saves have been compared it isn't known
// who plays here; if another player comes, they are forgotten. What was received or carried out is remembered in the
// player's data, so that it counts once. It is on the disk before the server is told.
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
  using Mails = std::map<MailRewardType, std::map<int, MailRewardInfoData>>;  // by kind, then by RewardIndex
  Mails MailDictionary;                                                       // the player's box
  std::optional<Mails> arrivedMails;                         // which take its place with the next HandOut
  std::map<int, MailRewardItemInfo> DirectRewardDictionary;  // granted without a mail
  std::map<int, MailRemoveInfo> RemoveDataDictionary;
  std::string changeUserID;  // the player that this device is to switch to; "" for no such order
  bool isDeleted = false;    // the player of this device, by another one

  // ---- switches ----
  int UseBigQueryLog = 0;          // percent of the rows that are written
  bool GameDataSaveServer = true;  // a save by hand goes to the server, too
  bool GameDataSaveAuto = true;    // and copies are sent without being asked
  bool UseFacebookLogin = false, UseGoogleLogin = false;

  void Initialize() override;

  // A new answer begins: forgets the one before. Of several mails or orders with one number, the first stays.
  void ClearServerData();
  void AddMail(const MailRewardInfoData& mailInfo) {
    if (!arrivedMails) arrivedMails.emplace();
    (*arrivedMails)[mailInfo.RewardType].emplace(mailInfo.RewardIndex, mailInfo);
  }
  void AddRemoveData(const MailRemoveInfo& info) { RemoveDataDictionary.emplace(info.Index, info); }

  // Grants the gifts, carries out the orders and puts the mails into the box, where the player claims them. Comes once
  // all is loaded, and again when the server has said more.
  void DeliverServerRewards();

  // ---- mails that have not run out; without a server there are none ----
  static std::vector<MailRewardInfoData> UnclaimedMails();
  static bool IsExistReceiveRewardMail() { return !UnclaimedMails().empty(); }
  // Claims them, those that the game has written itself as well: see Claims::Mails.
  static bool ReceiveRewardMail(const std::vector<MailRewardInfoData>& mails, std::function<void()> confirmed = {});

 private:
  void CheckReceivedMail();
  void CheckRemoveData();
  using Confirmations = std::vector<std::function<void(std::function<void(ServerResponse)> heard)>>;
  static Confirmations MakeConfirmations(const std::set<std::pair<MailRewardType, int>>& received);
  Routine SendConfirmations(Confirmations news);
};
