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
UserAchievementData& Achievements() { return UserDataManager::UserAchievementData; }
UserDailyQuestData& Daily() { return UserDataManager::UserDailyQuestData; }

const TableAchievementData* CurrentStep(QuestType group, int no, UserEventType type) {
  return Table_Achievement::Instance()->GetTableAchievementData(group, no, type,
                                                                Achievements().GetAchievementStep(group, no, type));
}

std::string GetEventName(QuestType group, int no, UserEventType type) {
  switch (group) {
    case QuestType::Chapter: return fmt::format("R_CptL_{}_{}", no, Name(type));
    case QuestType::Stage: return fmt::format("R_St_{}_{}", no, Name(type));
    default: return "R_Achieve_" + Name(type);
  }
}

bool GrantAndShow(const Rewards& rewards, const std::string& eventName, Claims::ConfirmedCallback onConfirmed = {}) {
  UserResourceManager::SetRewardReceivedPopup(rewards, eventName, std::move(onConfirmed), true);
  return true;
}
}  // namespace

// ---- achievements ----

bool Claims::CanClaimAchievement(QuestType group, int no, UserEventType type) {
  const TableAchievementData* row = CurrentStep(group, no, type);
  return row && Achievements().GetAchievementCount(group, no, type) >= row->Goal;
}

bool Claims::ClaimAchievement(QuestType group, int no, UserEventType type) {
  const TableAchievementData* row = CurrentStep(group, no, type);
  if (!row || !Achievements().ReceiveAchievementReward(group, no, type, row->Goal)) return false;
  if (group == QuestType::Chapter) MarkReachedChapterRewards(no);
  return GrantAndShow(row->RewardDictionary, GetEventName(group, no, type));
}

bool Claims::ClaimAllAchievements(QuestType group, int no, ConfirmedCallback onConfirmed) {
  const RewardPopupBatch popupBatch(std::move(onConfirmed));
  bool hasClaimed = false;
  for (const UserEventType type : Table_Achievement::Instance()->GetAchievementCategoryList(group, no))
    while (ClaimAchievement(group, no, type)) hasClaimed = true;
  return hasClaimed;
}

// ---- a chapter's progress ----

float Claims::GetChapterProgress(int chapter) {
  const int stepCount = Table_Achievement::Instance()->GetAchievementCount(QuestType::Chapter, chapter);
  return stepCount > 0 ? float(Achievements().GetAchievementCount(QuestType::Chapter, chapter)) / float(stepCount) : 0;
}

void Claims::MarkReachedChapterRewards(int chapter) {
  if (const auto* rewards = Table_Achievement::Instance()->GetChapterAchievementReward(chapter))
    for (const auto& [step, row] : *rewards)
      if (row->Progress <= GetChapterProgress(chapter) * 100) Achievements().AddPendingChapterReward(chapter, step);
}

bool Claims::ClaimChapterReward(int chapter, int step, ConfirmedCallback onConfirmed) {
  const TableChapterRewardData* row = Table_Achievement::Instance()->GetChapterRewardData(chapter, step);
  if (!row || !Achievements().IsPendingChapterReward(chapter, step) ||
      !Achievements().AddReceivedChapterReward(chapter, step))
    return false;
  return GrantAndShow(row->RewardDictionary, fmt::format("R_CptM_{}_{}", chapter, step), std::move(onConfirmed));
}

bool Claims::HasClaimableChapterReward(int chapter) {
  return Achievements().IsPendingChapterReward(chapter) ||
         Achievements().GetPendingRewardCount(QuestType::Chapter, chapter) > 0;
}

// ---- every day ----

bool Claims::ClaimDailyQuest(int questID, Vec2 from) {
  const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID);
  if (!row || !Daily().IsClearDailyQuest(questID) || !Daily().AddClaimedDailyQuestPoint(questID)) return false;
  UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType::DailyQuestPoint, row->RewardCount, from);
  Daily().Save(true);
  return true;
}

bool Claims::CanClaimDailyChest(int points) {
  return UserDataManager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint) >= points &&
         !Daily().IsReceiveDailyQuestReward(points);
}

bool Claims::ClaimDailyChest(int points) {
  const auto& rows = Table_Quest::Instance()->DailyQuest_Reward;
  const auto row = std::ranges::find(rows, points, &TableDailyQuestRewardData::PointCount);
  if (row == rows.end() || !CanClaimDailyChest(points) || !Daily().AddReceiveDailyQuestReward(points)) return false;
  return GrantAndShow(row->GetRewardDictionary(), fmt::format("R_DqT_{}", points));
}

bool Claims::ClaimAttendance(int day, ConfirmedCallback onConfirmed) {
  UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  const TableDailyAttendance* row = Table_Quest::Instance()->GetTableDailyAttendance(day);
  if (!row || day > attendance.AttendanceDay || !attendance.AddReceivedDay(day)) return false;
  return GrantAndShow(row->RewardDictionary, fmt::format("R_Atten_{}", day), std::move(onConfirmed));
}

// ---- mails ----

namespace {
// Each card and each relic gets its own entry, so the number in a mail must be limited.
constexpr int maxItemCount = 1000, maxPackages = 100;

bool IsSupported(const MailRewardItemInfo& item) {
  const auto hasName = [&item](const EnumNames& names) { return !names.FindName(item.RewardNo).empty(); };
  switch (item.RewardType) {
    case MailItemType::Currency:
      if (item.RewardNo == int(CurrencyType::ProfileFrame))
        return Table_Profile::Instance()->GetTableProfileFrameData(item.RewardAmount) != nullptr;
      if (item.RewardNo == int(CurrencyType::ProfileNameEffect))
        return Table_Profile::Instance()->GetTableProfileNameData(item.RewardAmount) != nullptr;
      return hasName(NamesOf(CurrencyType()));
    case MailItemType::Hero:
      return Table_Character::Instance()->GetCharacterData(CharacterType(item.RewardNo)) != nullptr;
    case MailItemType::Relic: return Table_Relic::Instance()->GetRelicData(item.RewardNo) != nullptr;
    case MailItemType::ShopProduct: return hasName(NamesOf(InAppProduct()));
    case MailItemType::Rift: return true;
    default: return false;
  }
}
}  // namespace

bool Claims::CanGrantItem(const MailRewardItemInfo& item) {
  if (item.RewardAmount < 1 || !IsSupported(item)) return false;
  switch (item.RewardType) {
    case MailItemType::Currency: {
      const CurrencyType type{item.RewardNo};
      return type == CurrencyType::ProfileFrame || type == CurrencyType::ProfileNameEffect ||
             UserResourceManager::CanGrant(type);
    }
    case MailItemType::ShopProduct: return item.RewardNo >= 0;
    case MailItemType::Rift: return item.RewardNo == 1 || item.RewardNo == 2;
    default: return true;
  }
}

namespace {
// Grants the items that GetMailRewards doesn't contain: packages, ranks in the rift, and profile decorations.
void GrantOtherItems(const MailRewardItemInfo& item) {
  if (!Claims::CanGrantItem(item)) return;
  UserProfileData& profile = UserDataManager::UserProfileData;
  if (item.RewardType == MailItemType::ShopProduct) {
    const int count = std::min(item.RewardAmount, maxPackages);
    UserDataManager::UserShopData.AddInAppPurchase(InAppProduct(item.RewardNo), count, true);
  } else if (item.RewardType == MailItemType::Rift) {
    UserDataManager::UserRiftData.SetTopRiftRank(item.RewardAmount);
    RewardLists rewards = profile.CheckProfileReward(ProfileConditionType::Rift);
    const TableDungeonData_RiftRankReward* rankReward = Table_Dungeon::Instance()->GetRiftRankReward(item.RewardAmount);
    if (item.RewardNo != 2 || !rankReward) return;
    for (const auto& [type, amount] : rankReward->RewardDictionary) rewards[type].push_back(amount);
    UserResourceManager::SetRewardReceivedPopup(rewards, "RiftMail", {}, true);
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
      std::vector<BigInteger>& entries = rewards[type];
      if (entries.empty() || !Function::HasAmount(type))
        entries.push_back(item.RewardAmount);
      else
        entries.front() += item.RewardAmount;
    } else if (item.RewardType == MailItemType::Hero || item.RewardType == MailItemType::Relic) {
      const auto type = item.RewardType == MailItemType::Hero ? CurrencyType::Hero : CurrencyType::Relic;
      rewards[type].insert(rewards[type].end(), size_t(std::min(item.RewardAmount, maxItemCount)), item.RewardNo);
    }
  }
  return rewards;
}

bool Claims::SupportsAll(const std::vector<MailRewardItemInfo>& items) {
  const auto unsupported = std::ranges::find_if_not(items, IsSupported);
  if (unsupported == items.end()) return true;
  LogWarning("The server has sent {} {}, which this version of the game doesn't support", Name(unsupported->RewardType),
             unsupported->RewardNo);
  return false;
}

bool Claims::ClaimMails(const std::vector<MailRewardInfoData>& mails, ConfirmedCallback onConfirmed) {
  const std::vector<MailRewardInfoData> received = UserDataManager::UserMailData.ReceiveMails(mails);
  if (received.empty()) return false;
  std::vector<MailRewardItemInfo> items;
  for (const MailRewardInfoData& mail : received)
    items.insert(items.end(), mail.RewardList.begin(), mail.RewardList.end());
  const RewardPopupBatch popupBatch;  // also collects the rewards for a rank in the rift
  const RewardLists rewards = GetMailRewards(items);
  const std::string eventName =
      mails.size() == 1 ? fmt::format("Mail_{}_{}", int(mails[0].RewardType), mails[0].RewardIndex) : "Mail_All";
  if (!rewards.empty())
    UserResourceManager::SetRewardReceivedPopup(rewards, eventName, std::move(onConfirmed), true);
  else if (onConfirmed)
    onConfirmed();
  for (const MailRewardItemInfo& item : items) GrantOtherItems(item);
  return true;
}

bool Claims::ClaimServerReward(int index, const MailRewardItemInfo& item) {
  UserMailData& mailbox = UserDataManager::UserMailData;
  if (!mailbox.IsReceivedMail(MailRewardType::User, index) && !SupportsAll({item})) return false;
  if (!mailbox.AddReceivedRewardMail(MailRewardType::User, index)) return true;
  if (item.RewardType == MailItemType::ShopProduct && item.RewardNo == int(InAppProduct::None))
    UserDataManager::SetIsCheater(item.RewardAmount);
  for (const auto& [type, id] : UserResourceManager::OnReward(GetMailRewards({item}), fmt::format("Mail_1_{}", index)))
    UserDataManager::UserResourceData.RemoveDelayedCurrency(type, id);
  GrantOtherItems(item);
  return true;
}
