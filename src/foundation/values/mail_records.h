// Mails with rewards, as the server sends them and as saves contain them, and the templates of the mails that the game
// sends itself.
#pragma once

#include <string>
#include <vector>

#include "foundation/values/date_time.h"

// Who gets a mail: all players, or only this one. Local mails are created by the game itself.
#define MAIL_REWARD_TYPES(X) X(Common, 0) X(User, 1) X(Local, 2)
ENUM(MailRewardType, int, MAIL_REWARD_TYPES)

// The kind of a mail's reward. RewardNo is the number of a CurrencyType, a hero, a relic or an InAppProduct. For Rift,
// RewardAmount is the player's rank in a past week; RewardNo 2 also grants that rank's rewards, 1 only records the
// rank.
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

// The template of a mail that the game sends itself. Title and Desc are texts or keys of the language table.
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
