// What the game's server said at the start: its switches, mails, gifts, and orders to take something away. And what
// becomes of them: whatever was received or carried out is on the disk before the server hears of it, and remembered in
// the player's data, so that it counts once.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "foundation/values/mail_records.h"

class Reply;

class NorvaneServiceInfo : public SceneSingleton<NorvaneServiceInfo> {
 public:
  std::map<MailRewardType, std::map<int, MailRewardInfoData>> MailDictionary;  // by kind, then by RewardIndex
  std::map<int, MailRewardItemInfo> DirectRewardDictionary;                    // granted without a mail
  std::map<int, MailRemoveInfo> RemoveDataDictionary;
  std::string player;        // whose they are: his key; "" until the server has answered
  std::string changeUserID;  // the player that this device is to switch to; "" for no such order
  bool isDeleted = false;    // the player of this device, by another one

  // ---- switches ----
  int UseBigQueryLog = 0;          // percent of the rows that are written
  bool GameDataSaveServer = true;  // a save by hand goes to the server, too
  bool GameDataSaveAuto = true;    // and copies are sent without being asked
  bool UseFacebookLogin = false, UseGoogleLogin = false;

  void BelongTo(const std::string& key);  // forgets what was sent to another player
  // The first with a number stays: a start that asks again brings the same ones.
  void AddMail(const MailRewardInfoData& mailInfo) {
    MailDictionary[mailInfo.RewardType].emplace(mailInfo.RewardIndex, mailInfo);
  }
  void AddRemoveData(const MailRemoveInfo& info) { RemoveDataDictionary.emplace(info.Index, info); }

  // Grants the gifts and carries out the orders. What stays are the mails, which the player claims. Call it again when
  // the server has said more.
  void LoadComplete() override;

  // ---- mails that have not run out; without a server there are none ----
  static std::vector<MailRewardInfoData> UnclaimedMails();
  static bool IsExistReceiveRewardMail() { return !UnclaimedMails().empty(); }
  // Claims them, those that the game has written itself as well: see Claims::Mails.
  static bool ReceiveRewardMail(const std::vector<MailRewardInfoData>& mails, std::function<void()> confirmed = {});

 private:
  void CheckReceivedMail();
  void CheckRemoveData();
  using News = std::vector<std::function<void(std::function<void(Reply)> heard)>>;
  static News NewsOf(const std::set<std::pair<MailRewardType, int>>& received);
  Routine Acknowledge(News news);
};
