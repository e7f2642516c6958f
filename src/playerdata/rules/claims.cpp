#include "playerdata/rules/claims.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/profile.h"
#include "tables/progress.h"
#include "tables/relic.h"

namespace {
UserAchievementData& PlayerAchievements() { return UserDataManager::UserAchievementData; }
UserDailyQuestData& PlayerDailyQuests() { return UserDataManager::UserDailyQuestData; }

const TableAchievementData* FindCurrentStepRow(QuestType achievementType, int achievementNo, UserEventType eventType) {
  return Table_Achievement::Instance()->GetTableAchievementData(
      achievementType, achievementNo, eventType,
      PlayerAchievements().GetAchievementStep(achievementType, achievementNo, eventType));
}

// Returns the name of this achievement in the logs.
std::string GetAchievementEventName(QuestType achievementType, int achievementNo, UserEventType eventType) {
  switch (achievementType) {
    case QuestType::Chapter: return fmt::format("R_CptL_{}_{}", achievementNo, Name(eventType));
    case QuestType::Stage: return fmt::format("R_St_{}_{}", achievementNo, Name(eventType));
    default: return "R_Achieve_" + Name(eventType);
  }
}

bool GrantAndShowRewards(const Rewards& rewards, const std::string& eventName,
                         Claims::ConfirmedCallback onConfirmed = {}) {
  UserResourceManager::SetRewardReceivedPopup(rewards, eventName, std::move(onConfirmed), alsoGrant);
  return true;
}
}  // namespace

// ---- achievements ----

bool Claims::CanClaimAchievement(QuestType achievementType, int achievementNo, UserEventType eventType) {
  const TableAchievementData* row = FindCurrentStepRow(achievementType, achievementNo, eventType);
  return row && PlayerAchievements().GetAchievementCount(achievementType, achievementNo, eventType) >= row->Goal;
}

bool Claims::ClaimAchievement(QuestType achievementType, int achievementNo, UserEventType eventType) {
  const TableAchievementData* row = FindCurrentStepRow(achievementType, achievementNo, eventType);
  if (!row || !PlayerAchievements().ReceiveAchievementReward(achievementType, achievementNo, eventType, row->Goal))
    return false;
  if (achievementType == QuestType::Chapter) MakeReachedChapterRewardsClaimable(achievementNo);
  return GrantAndShowRewards(row->RewardDictionary, GetAchievementEventName(achievementType, achievementNo, eventType));
}

bool Claims::ClaimAllAchievements(QuestType achievementType, int achievementNo, ConfirmedCallback onConfirmed) {
  const RewardPopupCombiner combinedPopup(std::move(onConfirmed));  // shows all rewards in one popup at the end
  bool hasClaimed = false;
  for (const UserEventType eventType :
       Table_Achievement::Instance()->GetAchievementCategoryList(achievementType, achievementNo))
    while (ClaimAchievement(achievementType, achievementNo, eventType)) hasClaimed = true;
  return hasClaimed;
}

// ---- a chapter's progress ----

float Claims::GetChapterProgress(int chapter) {
  const int stepCount = Table_Achievement::Instance()->GetAchievementCount(QuestType::Chapter, chapter);
  return stepCount > 0 ? float(PlayerAchievements().GetAchievementCount(QuestType::Chapter, chapter)) / float(stepCount)
                       : 0;
}

void Claims::MakeReachedChapterRewardsClaimable(int chapter) {
  const auto* rewards = Table_Achievement::Instance()->GetChapterAchievementReward(chapter);
  if (!rewards) return;
  const float progressPercent = GetChapterProgress(chapter) * 100;
  for (const auto& [step, row] : *rewards)
    if (progressPercent >= row->Progress) PlayerAchievements().AddPendingChapterReward(chapter, step);
}

bool Claims::ClaimChapterReward(int chapter, int step, ConfirmedCallback onConfirmed) {
  const TableChapterRewardData* row = Table_Achievement::Instance()->GetChapterRewardData(chapter, step);
  if (!row || !PlayerAchievements().IsPendingChapterReward(chapter, step) ||
      !PlayerAchievements().AddReceivedChapterReward(chapter, step))
    return false;
  return GrantAndShowRewards(row->RewardDictionary, fmt::format("R_CptM_{}_{}", chapter, step), std::move(onConfirmed));
}

bool Claims::HasClaimableChapterReward(int chapter) {
  return PlayerAchievements().IsPendingChapterReward(chapter) ||
         PlayerAchievements().GetPendingRewardCount(QuestType::Chapter, chapter) > 0;
}

// ---- daily rewards ----

bool Claims::ClaimDailyQuest(int questID, Vec2 startPosition) {
  const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID);
  if (!row || !PlayerDailyQuests().IsClearDailyQuest(questID) ||
      !PlayerDailyQuests().AddClaimedDailyQuestPoint(questID))
    return false;
  UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType::DailyQuestPoint, row->RewardCount, startPosition);
  PlayerDailyQuests().Save(atOnce);
  return true;
}

bool Claims::CanClaimDailyChest(int neededPoints) {
  return UserDataManager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint) >= neededPoints &&
         !PlayerDailyQuests().IsReceiveDailyQuestReward(neededPoints);
}

bool Claims::ClaimDailyChest(int neededPoints) {
  const auto& chests = Table_Quest::Instance()->DailyQuest_Reward;
  const auto chest = std::ranges::find(chests, neededPoints, &TableDailyQuestRewardData::PointCount);
  if (chest == chests.end() || !CanClaimDailyChest(neededPoints)) return false;
  if (!PlayerDailyQuests().AddReceiveDailyQuestReward(neededPoints)) return false;
  return GrantAndShowRewards(chest->GetRewardDictionary(), fmt::format("R_DqT_{}", neededPoints));
}

bool Claims::ClaimAttendance(int day, ConfirmedCallback onConfirmed) {
  UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  const TableDailyAttendance* row = Table_Quest::Instance()->GetTableDailyAttendance(day);
  if (!row || day > attendance.AttendanceDay || !attendance.AddReceivedDay(day)) return false;
  return GrantAndShowRewards(row->RewardDictionary, fmt::format("R_Atten_{}", day), std::move(onConfirmed));
}

// ---- mails ----

namespace {
// Mail items of the type Rift contain the player's rank. Their RewardNo tells whether he also gets the rewards for this
// rank.
constexpr int riftRankOnly = 1, riftRankAndRewards = 2;

// Limits for one item of a mail, so that a faulty mail can't use up all memory.
constexpr int maxItemCount = 1000, maxPackages = 100;

// Whether this build knows the item.
bool IsItemKnownToThisBuild(const MailRewardItemInfo& item) {
  const auto isRewardNoIn = [&item](const EnumNames& names) { return !names.FindName(item.RewardNo).empty(); };
  switch (item.RewardType) {
    case MailItemType::Currency:
      if (item.RewardNo == int(CurrencyType::ProfileFrame))
        return Table_Profile::Instance()->GetTableProfileFrameData(item.RewardAmount) != nullptr;
      if (item.RewardNo == int(CurrencyType::ProfileNameEffect))
        return Table_Profile::Instance()->GetTableProfileNameData(item.RewardAmount) != nullptr;
      return isRewardNoIn(NamesOf(CurrencyType()));
    case MailItemType::Hero:
      return Table_Character::Instance()->GetCharacterData(CharacterType(item.RewardNo)) != nullptr;
    case MailItemType::Relic: return Table_Relic::Instance()->GetRelicData(item.RewardNo) != nullptr;
    case MailItemType::ShopProduct: return isRewardNoIn(NamesOf(InAppProduct()));
    case MailItemType::Rift: return true;
    default: return false;
  }
}
}  // namespace

bool Claims::CanGrantItem(const MailRewardItemInfo& item) {
  if (item.RewardAmount < 1 || !IsItemKnownToThisBuild(item)) return false;
  switch (item.RewardType) {
    case MailItemType::Currency: {
      const CurrencyType type{item.RewardNo};
      return type == CurrencyType::ProfileFrame || type == CurrencyType::ProfileNameEffect ||
             Function::IsGrantableCurrency(type);
    }
    case MailItemType::ShopProduct: return item.RewardNo >= 0;
    case MailItemType::Rift: return item.RewardNo == riftRankOnly || item.RewardNo == riftRankAndRewards;
    default: return true;
  }
}

namespace {
// Grants packages, ranks in the rift, frames and name effects. UserResourceManager grants all other items.
void GrantIfPackageOrRankOrProfileItem(const MailRewardItemInfo& item) {
  if (!Claims::CanGrantItem(item)) return;
  UserProfileData& profile = UserDataManager::UserProfileData;
  if (item.RewardType == MailItemType::ShopProduct) {
    const int count = std::min(item.RewardAmount, maxPackages);
    constexpr bool addRefillCount = true;
    UserDataManager::UserShopData.AddInAppPurchase(InAppProduct(item.RewardNo), count, addRefillCount);
  } else if (item.RewardType == MailItemType::Rift) {
    const int rank = item.RewardAmount;
    UserDataManager::UserRiftData.SetTopRiftRank(rank);
    RewardLists rewards = profile.CheckProfileReward(ProfileConditionType::Rift);
    const TableDungeonData_RiftRankReward* rankReward = Table_Dungeon::Instance()->GetRiftRankReward(rank);
    if (item.RewardNo != riftRankAndRewards || !rankReward) return;
    for (const auto& [type, amount] : rankReward->RewardDictionary) rewards[type].push_back(amount);
    UserResourceManager::SetRewardReceivedPopup(rewards, "RiftMail", {}, alsoGrant);
  } else if (item.RewardType == MailItemType::Currency) {
    if (item.RewardNo == int(CurrencyType::ProfileFrame)) profile.AddFrame(fmt::format("Frame_{}", item.RewardAmount));
    if (item.RewardNo == int(CurrencyType::ProfileNameEffect))
      profile.AddName(fmt::format("Name_{}", item.RewardAmount));
  }
}
}  // namespace

RewardLists Claims::GetMailRewards(const std::vector<MailRewardItemInfo>& items) {
  RewardLists rewards;
  for (const MailRewardItemInfo& item : items) {
    if (!CanGrantItem(item)) continue;
    if (item.RewardType == MailItemType::Currency) {
      const CurrencyType type{item.RewardNo};
      std::vector<BigInteger>& amountsOrIDs = rewards[type];
      const bool canAddAmounts = Function::IsCountedCurrency(type) && !amountsOrIDs.empty();
      if (canAddAmounts)
        amountsOrIDs.front() += item.RewardAmount;
      else
        amountsOrIDs.push_back(item.RewardAmount);
    } else if (item.RewardType == MailItemType::Hero || item.RewardType == MailItemType::Relic) {
      const auto type = item.RewardType == MailItemType::Hero ? CurrencyType::Hero : CurrencyType::Relic;
      const int count = std::min(item.RewardAmount, maxItemCount), heroOrRelicID = item.RewardNo;
      rewards[type].insert(rewards[type].end(), size_t(count), heroOrRelicID);
    }
  }
  return rewards;
}

bool Claims::SupportsAllItems(const std::vector<MailRewardItemInfo>& items) {
  const auto unsupported = std::ranges::find_if_not(items, IsItemKnownToThisBuild);
  if (unsupported == items.end()) return true;
  LogWarning("The server has sent {} {}, which this version of the game doesn't support", Name(unsupported->RewardType),
             unsupported->RewardNo);
  return false;
}

bool Claims::ClaimMails(const std::vector<MailRewardInfoData>& mails, ConfirmedCallback onConfirmed) {
  const std::vector<MailRewardInfoData> newlyClaimedMails = UserDataManager::UserMailData.MarkMailsAsClaimed(mails);
  if (newlyClaimedMails.empty()) return false;
  std::vector<MailRewardItemInfo> items;
  for (const MailRewardInfoData& mail : newlyClaimedMails)
    items.insert(items.end(), mail.RewardList.begin(), mail.RewardList.end());
  const RewardPopupCombiner combinedPopup;  // shows all rewards in one popup, also those for a rank in the rift
  const RewardLists rewards = GetMailRewards(items);
  const std::string eventName =
      mails.size() == 1 ? fmt::format("Mail_{}_{}", int(mails[0].RewardType), mails[0].RewardIndex) : "Mail_All";
  if (!rewards.empty())
    UserResourceManager::SetRewardReceivedPopup(rewards, eventName, std::move(onConfirmed), alsoGrant);
  else if (onConfirmed)
    onConfirmed();
  for (const MailRewardItemInfo& item : items) GrantIfPackageOrRankOrProfileItem(item);
  return true;
}

bool Claims::ClaimServerReward(int rewardIndex, const MailRewardItemInfo& item) {
  UserMailData& mailbox = UserDataManager::UserMailData;
  if (mailbox.IsReceivedMail(MailRewardType::User, rewardIndex)) return true;
  if (!SupportsAllItems({item})) return false;
  mailbox.AddReceivedRewardMail(MailRewardType::User, rewardIndex);
  const bool setsCheaterMark = item.RewardType == MailItemType::ShopProduct && item.RewardNo == int(InAppProduct::None);
  if (setsCheaterMark) UserDataManager::SetIsCheater(item.RewardAmount);
  const std::string eventName = fmt::format("Mail_1_{}", rewardIndex);
  const FlyingRewards flyingRewards = UserResourceManager::OnReward(GetMailRewards({item}), eventName);
  for (const auto& [type, id] : flyingRewards)  // adds the amounts at once, without flying icons
    UserDataManager::UserResourceData.RemoveDelayedCurrency(type, id);
  GrantIfPackageOrRankOrProfileItem(item);
  return true;
}
