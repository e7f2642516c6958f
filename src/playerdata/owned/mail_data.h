// The player's side of the mailbox: mails that the game writes itself, and which mails were claimed.
#pragma once

#include <string>
#include <vector>

#include "foundation/values/mail_records.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// A mail of the server that was claimed; shown for a day.
struct ReceivedServerRewardInfo {
  MailRewardType RewardType{};
  int RewardIndex = 0;
  std::string Title, Desc;
  DateTime EndTime;  // UTC
  FIELDS(RewardType, RewardIndex, Title, Desc, EndTime)
};

struct UserMailData : SaveData {
  int LocalRewardIndex = 1000;      // of the next mail that the game writes
  int LastRewardMailTime = 0;       // until when the daily mails have been written
  OrderedMap<int, int> DailyMails;  // the latest of them: when each was due, and its RewardIndex
  std::vector<MailRewardInfoData> LocalRewardInfoList;
  OrderedMap<MailRewardType, std::vector<int>> ReceiveMailDictionary;
  std::vector<ReceivedServerRewardInfo> ReceivedRewardInfoList;
  std::vector<int> UpdateMailList;
  std::vector<MailRewardInfoData> ExpiredRewardInfoList;  // the latest; they return if only the clock was wrong
  std::vector<int> DoneOrderList;                         // what the server had taken away, by its orders' indexes
  FIELDS(LocalRewardIndex, LastRewardMailTime, DailyMails, LocalRewardInfoList, ReceiveMailDictionary,
         ReceivedRewardInfoList, UpdateMailList, ExpiredRewardInfoList, DoneOrderList)
  void Initialize();
  void AfterLoad();

  // `time`: when it vanishes, on the game clock.
  void AddLocalRewardInfo(const LocalMailRewardInfo& rewardInfo, int time);
  void RemoveLocalRewardInfo(const MailRewardInfoData& info);  // nothing uses it yet
  void RefreshReceivedRewardMailInfoList();                    // takes out what has run out
  void SetLastRewardMailTime(int time);
  void AddDailyEnergyMails();               // those that have fallen due, at most two weeks of them
  void RemoveDailyMailsAfter(int lastDay);  // they come in time, whatever has come before

  // Claims those that weren't claimed before, and answers them. However many they are, everybody hears of it once.
  std::vector<MailRewardInfoData> ReceiveMails(const std::vector<MailRewardInfoData>& mails);
  void AddReceivedRewardMailInfo(const MailRewardInfoData& info);
  const ReceivedServerRewardInfo* GetReceivedRewardMailInfo(MailRewardType type, int index) const;
  bool AddReceivedRewardMail(MailRewardType type, int index);  // claims it; false if it was claimed before
  bool IsReceivedMail(MailRewardType type, int index) const;
  bool IsReceivedMail(const MailRewardInfoData& info) const {
    return IsReceivedMail(info.RewardType, info.RewardIndex);
  }

 private:
  void TakeBackDailyMails();
};
