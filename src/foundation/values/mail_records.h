// Mails with rewards. The server sends most mails. The game creates local mails itself, from templates.
#pragma once

#include <string>
#include <vector>

#include "foundation/values/date_time.h"

// Common: the server sends the mail to all players. User: the server sends the mail only to this player. Local: the
// game creates the mail itself.
#define MAIL_REWARD_TYPES(X) X(Common, 0) X(User, 1) X(Local, 2)
ENUM(MailRewardType, int, MAIL_REWARD_TYPES)

// The type of an item in a mail. RewardNo is the number of the currency, hero, relic or product. A Rift item tells the
// player which rank he reached in the rift in a past week: RewardAmount is the rank. If its RewardNo is 2, he also gets
// the rewards for this rank.
#define MAIL_ITEM_TYPES(X) X(Currency, 1) X(Hero, 2) X(Relic, 3) X(ShopProduct, 4) X(Rift, 5)
ENUM(MailItemType, int, MAIL_ITEM_TYPES)

struct MailRewardItemInfo {
  MailItemType RewardType = MailItemType::Currency;
  int RewardNo = 0;
  int RewardAmount = 0;
  FIELDS(RewardType, RewardNo, RewardAmount)
};

struct MailRewardInfoData {
  MailRewardType RewardType = MailRewardType::Common;
  int RewardIndex = 0;  // the number of the mail among the mails of this type
  std::string Title, Desc;
  DateTime EndTime;  // UTC
  std::vector<MailRewardItemInfo> RewardList;
  FIELDS(RewardType, RewardIndex, Title, Desc, EndTime, RewardList)
};

// A command of the server to remove an item from the player.
struct MailRemoveInfo {
  int Index = 0;
  MailItemType ItemType = MailItemType::Currency;
  int ItemNo = 0;
  int Amount = 0;
  FIELDS(Index, ItemType, ItemNo, Amount)
};

// The template of a local mail. Title and Desc contain the text itself, or its key in the language table.
struct LocalMailRewardInfo {
  std::string Title, Desc;
  int Time = 0;  // only for daily mails: the seconds after the start of the day
  std::vector<MailRewardItemInfo> RewardList;
  FIELDS(Title, Desc, Time, RewardList)
};

// The template of a mail that each player gets once, after an update of the game.
struct UpdateMailRewardInfo : LocalMailRewardInfo {
  int UpdateNo = 0;
  FIELDS_AFTER(LocalMailRewardInfo, UpdateNo)
};
