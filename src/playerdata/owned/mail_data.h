// The mails that the game creates without a server, and a list of all claimed mails.
#pragma once

#include <string>
#include <vector>

#include "foundation/values/mail_records.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// A claimed mail. It stays in the mailbox for one more day.
struct ReceivedServerRewardInfo {
  MailRewardType RewardType{};
  int RewardIndex = 0;
  std::string Title, Desc;
  DateTime EndTime;  // UTC; when the mailbox removes the claimed mail
  FIELDS(RewardType, RewardIndex, Title, Desc, EndTime)
};

struct UserMailData : SaveData {
  int LocalRewardIndex = 1000;      // the RewardIndex of the next mail that the game creates
  int LastRewardMailTime = 0;       // local time; all daily mails until then were created
  OrderedMap<int, int> DailyMails;  // the latest daily mails: local time when the mail is due, and its RewardIndex
  std::vector<MailRewardInfoData> LocalRewardInfoList;                 // unclaimed mails that the game has created
  OrderedMap<MailRewardType, std::vector<int>> ReceiveMailDictionary;  // the RewardIndex of all claimed mails
  std::vector<ReceivedServerRewardInfo> ReceivedRewardInfoList;        // claimed mails that the mailbox still shows
  std::vector<int> UpdateMailList;  // the UpdateNo of all update mails that the player has got or will never get
  // Expired mails. They return to the mailbox if the clock is set back.
  std::vector<MailRewardInfoData> ExpiredRewardInfoList;
  std::vector<int> DoneOrderList;  // the Index of each executed removal command from the server
  FIELDS(LocalRewardIndex, LastRewardMailTime, DailyMails, LocalRewardInfoList, ReceiveMailDictionary,
         ReceivedRewardInfoList, UpdateMailList, ExpiredRewardInfoList, DoneOrderList)
  void Initialize();
  void AfterLoad();

  // Adds a mail to the mailbox. `localEndTime` is the local time when the mail expires.
  void AddLocalRewardInfo(const LocalMailRewardInfo& mail, int localEndTime);
  void RemoveLocalRewardInfo(const MailRewardInfoData& mail);  // removes a mail without granting its reward
  // Moves expired mails to ExpiredRewardInfoList. If the clock was set back, mails that are no longer expired return to
  // the mailbox.
  void RefreshReceivedRewardMailInfoList();
  void SetLastRewardMailTime(int localTime);
  void AddDailyEnergyMails();  // creates all daily mails that became due in the last two weeks
  // Removes the mails of the days after `lastDay` from DailyMails, so that the game can create them again.
  void RemoveDailyMailsAfter(int lastDay);

  // Marks mails as claimed, and returns the newly claimed mails. The caller must grant their rewards.
  std::vector<MailRewardInfoData> MarkMailsAsClaimed(const std::vector<MailRewardInfoData>& mails);
  void AddReceivedRewardMailInfo(const MailRewardInfoData& mail);  // keeps a claimed mail for one more day
  // Returns a claimed mail if the mailbox still shows it, otherwise null.
  const ReceivedServerRewardInfo* GetReceivedRewardMailInfo(MailRewardType type, int rewardIndex) const;
  // Marks a mail as claimed. Returns false if it was claimed before.
  bool AddReceivedRewardMail(MailRewardType type, int rewardIndex);
  // Returns whether the player has claimed the mail, not whether it has arrived.
  bool IsReceivedMail(MailRewardType type, int rewardIndex) const;
  bool IsReceivedMail(const MailRewardInfoData& mail) const {
    return IsReceivedMail(mail.RewardType, mail.RewardIndex);
  }

 private:
  void RemoveFutureDailyMails();
};
