// The saved part of the mailbox: mails that the game itself creates, and which mails were claimed.
#pragma once

#include <string>
#include <vector>

#include "foundation/values/mail_records.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// A claimed mail. The mailbox still shows it for a day.
struct ReceivedServerRewardInfo {
  MailRewardType RewardType{};
  int RewardIndex = 0;
  std::string Title, Desc;
  DateTime EndTime;  // UTC
  FIELDS(RewardType, RewardIndex, Title, Desc, EndTime)
};

struct UserMailData : SaveData {
  int LocalRewardIndex = 1000;      // RewardIndex of the next mail that the game creates
  int LastRewardMailTime = 0;       // the time until which all daily mails were created
  OrderedMap<int, int> DailyMails;  // the latest daily mails: RewardIndex by due time
  std::vector<MailRewardInfoData> LocalRewardInfoList;
  OrderedMap<MailRewardType, std::vector<int>> ReceiveMailDictionary;
  std::vector<ReceivedServerRewardInfo> ReceivedRewardInfoList;
  std::vector<int> UpdateMailList;
  // The latest expired mails. They return if the clock is set back.
  std::vector<MailRewardInfoData> ExpiredRewardInfoList;
  std::vector<int> DoneOrderList;  // indexes of the server's removal commands that were already executed
  FIELDS(LocalRewardIndex, LastRewardMailTime, DailyMails, LocalRewardInfoList, ReceiveMailDictionary,
         ReceivedRewardInfoList, UpdateMailList, ExpiredRewardInfoList, DoneOrderList)
  void Initialize();
  void AfterLoad();

  // `time` is when the mail expires, as local time of the game clock.
  void AddLocalRewardInfo(const LocalMailRewardInfo& rewardInfo, int time);
  void RemoveLocalRewardInfo(const MailRewardInfoData& info);  // removes a mail without giving its reward
  // Removes expired mails, and restores mails that had only expired because of a wrong clock.
  void RefreshReceivedRewardMailInfoList();
  void SetLastRewardMailTime(int time);
  void AddDailyEnergyMails();  // creates the daily mails that are due, at most those of the last two weeks
  // Allows the daily mails after `lastDay` to be created again when they are due.
  void RemoveDailyMailsAfter(int lastDay);

  // Marks the mails as claimed, and returns those that weren't claimed before. The caller must grant their rewards.
  // Emits the signal only once, however many mails there are.
  std::vector<MailRewardInfoData> ReceiveMails(const std::vector<MailRewardInfoData>& mails);
  void AddReceivedRewardMailInfo(const MailRewardInfoData& info);
  const ReceivedServerRewardInfo* GetReceivedRewardMailInfo(MailRewardType type, int index) const;
  // Marks the mail as claimed; false if it was claimed before.
  bool AddReceivedRewardMail(MailRewardType type, int index);
  bool IsReceivedMail(MailRewardType type, int index) const;
  bool IsReceivedMail(const MailRewardInfoData& info) const {
    return IsReceivedMail(info.RewardType, info.RewardIndex);
  }

 private:
  void RemoveEarlyDailyMails();
};
