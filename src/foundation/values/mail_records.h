// Mails with rewards: as servers send them, as the mailbox keeps them, and the templates of those that the game sends.
#pragma once

#include <string>
#include <vector>

#include "foundation/values/date_time.h"

// Who gets a mail: everybody, or one player. Local ones are written by the game itself.
#define MAIL_REWARD_TYPES(X) X(Common, 0) X(User, 1) X(Local, 2)
ENUM(MailRewardType, int, MAIL_REWARD_TYPES)

// What a mail brings. RewardNo is then the number of a CurrencyType, a hero, a relic or an InAppProduct. Of Rift the
// amount is the player's place in a week; 2 also pays it, 1 only notes it.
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
  int RewardIndex = 0;  // tells mails of one type apart
  std::string Title, Desc;
  DateTime EndTime;  // UTC
  std::vector<MailRewardItemInfo> RewardList;
  FIELDS(RewardType, RewardIndex, Title, Desc, EndTime, RewardList)
};

// An order of the server to take something away.
struct MailRemoveInfo {
  int Index = 0;
  MailItemType ItemType = MailItemType::Currency;
  int ItemNo = 0;
  int Amount = 0;
  FIELDS(Index, ItemType, ItemNo, Amount)
};

// A mail that the game sends by itself. Title and text may be keys of the language table.
struct LocalMailRewardInfo {
  std::string Title, Desc;
  int Time = 0;  // of a daily mail: seconds after the day began
  std::vector<MailRewardItemInfo> RewardList;
  FIELDS(Title, Desc, Time, RewardList)
};

// One that comes once with an update of the game.
struct UpdateMailRewardInfo : LocalMailRewardInfo {
  int UpdateNo = 0;
  FIELDS_AFTER(LocalMailRewardInfo, UpdateNo)
};
