#include "playerdata/rules/claims.h"

#include <fmt/format.h>

#include <algorithm>

#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/progress.h"

namespace {
UserAchievementData& Achievements() { return UserDataManager::UserAchievementData; }
UserDailyQuestData& Daily() { return UserDataManager::UserDailyQuestData; }

const TableAchievementData* CurrentStep(QuestType group, int no, UserEventType type) {
  return Table_Achievement::Instance()->GetTableAchievementData(group, no, type,
                                                                Achievements().GetAchievementStep(group, no, type));
}

std::string TagOf(QuestType group, int no, UserEventType type) {
  switch (group) {
    case QuestType::Chapter: return fmt::format("R_CptL_{}_{}", no, Name(type));
    case QuestType::Stage: return fmt::format("R_St_{}_{}", no, Name(type));
    default: return "R_Achieve_" + Name(type);
  }
}

bool Grant(const Rewards& rewards, const std::string& tag, Claims::Confirmed confirmed) {
  UserResourceManager::SetRewardReceivedPopup(rewards, tag, std::move(confirmed), true);
  return true;
}
}  // namespace

// ---- achievements ----

bool Claims::CanClaimAchievement(QuestType group, int no, UserEventType type) {
  const TableAchievementData* row = CurrentStep(group, no, type);
  return row && Achievements().GetAchievementCount(group, no, type) >= row->Goal;
}

bool Claims::Achievement(QuestType group, int no, UserEventType type, Confirmed confirmed) {
  const TableAchievementData* row = CurrentStep(group, no, type);
  if (!row || !Achievements().ReceiveAchievementReward(group, no, type, row->Goal)) return false;
  if (group == QuestType::Chapter) CheckChapterRewards(no);
  return Grant(row->RewardDictionary, TagOf(group, no, type), std::move(confirmed));
}

// ---- a chapter's progress ----

float Claims::ChapterProgress(int chapter) {
  const int all = Table_Achievement::Instance()->GetAchievementCount(QuestType::Chapter, chapter);
  return all > 0 ? float(Achievements().GetAchievementCount(QuestType::Chapter, chapter)) / float(all) : 0;
}

void Claims::CheckChapterRewards(int chapter) {
  if (const auto* rewards = Table_Achievement::Instance()->GetChapterAchievementReward(chapter))
    for (const auto& [step, row] : *rewards)
      if (row->Progress <= ChapterProgress(chapter) * 100) Achievements().AddPendingChapterReward(chapter, step);
}

bool Claims::ChapterReward(int chapter, int step, Confirmed confirmed) {
  const TableChapterRewardData* row = Table_Achievement::Instance()->GetChapterRewardData(chapter, step);
  if (!row || !Achievements().IsPendingChapterReward(chapter, step) ||
      !Achievements().AddReceivedChapterReward(chapter, step))
    return false;
  return Grant(row->RewardDictionary, fmt::format("R_CptM_{}_{}", chapter, step), std::move(confirmed));
}

bool Claims::HasChapterReward(int chapter) {
  return Achievements().IsPendingChapterReward(chapter) ||
         Achievements().GetPendingRewardCount(QuestType::Chapter, chapter) > 0;
}

// ---- every day ----

bool Claims::DailyQuest(int questID, Vec2 from) {
  const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID);
  if (!row || !Daily().IsClearDailyQuest(questID) || !Daily().AddClaimedDailyQuestPoint(questID)) return false;
  UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType::DailyQuestPoint, row->RewardCount, from);
  return true;
}

bool Claims::CanClaimDailyChest(int points) {
  return UserDataManager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint) >= points &&
         !Daily().IsReceiveDailyQuestReward(points);
}

bool Claims::DailyChest(int points, Confirmed confirmed) {
  const auto& rows = Table_Quest::Instance()->DailyQuest_Reward;
  const auto row = std::ranges::find(rows, points, &TableDailyQuestRewardData::PointCount);
  if (row == rows.end() || !CanClaimDailyChest(points) || !Daily().AddReceiveDailyQuestReward(points)) return false;
  return Grant(row->GetRewardDictionary(), fmt::format("R_DqT_{}", points), std::move(confirmed));
}

bool Claims::Attendance(int day, Confirmed confirmed) {
  UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  const TableDailyAttendance* row = Table_Quest::Instance()->GetTableDailyAttendance(day);
  if (!row || day > attendance.AttendanceDay || !attendance.AddReceivedDay(day)) return false;
  return Grant(row->RewardDictionary, fmt::format("R_Atten_{}", day), std::move(confirmed));
}

// ---- mails ----

RewardLists Claims::GiftsOf(const MailRewardInfoData& mail) {
  RewardLists gifts;
  for (const MailRewardItemInfo& item : mail.RewardList) switch (item.RewardType) {
      case MailItemType::Currency: {
        const CurrencyType type{item.RewardNo};
        std::vector<BigInteger>& entries = gifts[type];
        if (entries.empty() || type == CurrencyType::RiftStone)
          entries.push_back(item.RewardAmount);
        else
          entries.front() += item.RewardAmount;
        break;
      }
      case MailItemType::Hero:
      case MailItemType::Relic: {
        const auto type = item.RewardType == MailItemType::Hero ? CurrencyType::Hero : CurrencyType::Relic;
        for (int i = 0; i < item.RewardAmount; ++i) gifts[type].push_back(item.RewardNo);
        break;
      }
      default: break;
    }
  return gifts;
}

bool Claims::Mails(const std::vector<MailRewardInfoData>& mails, Confirmed confirmed) {
  UserMailData& box = UserDataManager::UserMailData;
  RewardLists gifts;
  int count = 0;
  for (const MailRewardInfoData& mail : mails) {
    if (!box.AddReceivedRewardMail(mail.RewardType, mail.RewardIndex)) continue;
    ++count;
    for (const auto& [type, entries] : GiftsOf(mail)) {
      std::vector<BigInteger>& sum = gifts[type];
      const bool isAmount =
          type != CurrencyType::Hero && type != CurrencyType::Relic && type != CurrencyType::RiftStone;
      if (isAmount && !sum.empty())
        sum.front() += entries.front();
      else
        sum.insert(sum.end(), entries.begin(), entries.end());
    }
    for (const MailRewardItemInfo& item : mail.RewardList)
      if (item.RewardType == MailItemType::ShopProduct)
        UserDataManager::UserShopData.AddInAppPurchase(InAppProduct(item.RewardNo), item.RewardAmount, true);
    box.AddReceivedRewardMailInfo(mail);
    if (mail.RewardType == MailRewardType::Local) box.RemoveLocalRewardInfo(mail);
  }
  if (count == 0) return false;
  const std::string tag =
      mails.size() == 1 ? fmt::format("Mail_{}_{}", int(mails[0].RewardType), mails[0].RewardIndex) : "Mail_All";
  if (!gifts.empty())
    UserResourceManager::SetRewardReceivedPopup(gifts, tag, std::move(confirmed), true);
  else if (confirmed)
    confirmed();
  return true;
}
