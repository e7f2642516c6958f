#include "ui/screens/goals/quest_list.h"

#include <algorithm>

#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/goals/achievements.h"

POPUP(UIPopup_QuestList)
COMPONENT(UIPopup_QuestList_DailyQuest)
COMPONENT(UIPopup_QuestList_Achievement)

using enum CurrencyType;

namespace {
UserDailyQuestData& DailyQuests() { return UserDataManager::UserDailyQuestData; }

// The order of the daily quests in the list. Quests of other types are shown last.
constexpr std::array questOrder{UserEventType::Login,       UserEventType::GamePlay,      UserEventType::Sweep,
                                UserEventType::HeroRecruit, UserEventType::RelicPurchase, UserEventType::HeroUpgrade,
                                UserEventType::HeroSpawn,   UserEventType::MonsterKill,   UserEventType::SellDish,
                                UserEventType::Ads,         UserEventType::Purchase_InApp};

Goal MakeDailyGoal(int questID) {
  const TableDailyQuestData& quest = *Table_Quest::Instance()->GetTableDailyQuestData(questID);
  const bool isReached = DailyQuests().IsClearDailyQuest(questID);  // stays true if an update raises row.Goal
  return {.picture = "goal/" + Name(quest.QuestType),
          .title = FormatText(Translate("Title_DailyQuest_" + Name(quest.QuestType)), quest.GoalCount),
          .count = isReached ? quest.Goal : DailyQuests().GetDailyQuestProgress(questID),
          .needed = quest.Goal,
          .rewards = {{DailyQuestPoint, quest.RewardCount}},
          .isClaimed = DailyQuests().IsClaimedDailyQuestPoint(questID)};
}

std::vector<int> GetSortedQuestIds() {
  const auto getSortPosition = [](const TableDailyQuestData& quest) {
    constexpr std::ptrdiff_t samePosition = 0;  // UIGoalList moves claimed quests to the end
    const bool isClaimed = DailyQuests().IsClaimedDailyQuestPoint(quest.QuestID);
    return isClaimed ? samePosition : std::ranges::find(questOrder, quest.QuestType) - questOrder.begin();
  };
  std::vector<TableDailyQuestData> sortedQuests = Table_Quest::Instance()->DailyQuest;
  std::ranges::stable_sort(sortedQuests, {}, getSortPosition);
  std::vector<int> ids;
  for (const TableDailyQuestData& quest : sortedQuests) ids.push_back(quest.QuestID);
  return ids;
}
}  // namespace

// ---- daily quests ----

void UIPopup_QuestList_DailyQuest::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  UIPageController_Item::Initialize(pageNo, std::move(onTabTapped));
  for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
    maxPointCount_ = std::max(maxPointCount_, row.PointCount);
  dailyQuestGauge->Initialize(0, 1);
  constexpr bool utc = true;
  const bool isDayOver = !DailyQuests().Active;
  const int secondsLeft = isDayOver ? 0 : TimeManager::GetTimeUntilNextDay(!utc);
  txt_ResetTime->CountDownTo(TimeManager::GetCurrentTime(utc) + secondsLeft);
  const auto claimAll = [](int tappedQuestID, Vec2 position, const std::function<void()>& onConfirmed) {
    if (!Claims::ClaimDailyQuest(tappedQuestID, position)) return false;
    for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest)
      Claims::ClaimDailyQuest(row.QuestID, position);
    onConfirmed();
    return true;
  };
  Quests->Show(GetSortedQuestIds(), MakeDailyGoal, claimAll);
  Listen(QuestManager::OnQuestRefresh(QuestType::DailyQuest), [this] { RefreshDailyQuest(); });
  Listen(UserResourceManager::OnRefreshResource(DailyQuestPoint), [this] { RefreshDailyQuest(); });
  RefreshDailyQuest();
}

void UIPopup_QuestList_DailyQuest::RefreshDailyQuest() {
  const BigInteger points = UserDataManager::UserResourceData.GetCurrency(DailyQuestPoint);
  txt_Point->SetText(points.ToString());
  const float gaugePoints = std::min(points, BigInteger(maxPointCount_)).ToFloat();
  dailyQuestGauge->SetTarget(gaugePoints / float(maxPointCount_), withoutAnimation);
  const std::vector<TableDailyQuestRewardData>& pointRewards = Table_Quest::Instance()->DailyQuest_Reward;
  for (size_t i = 0; i < rewards.size(); ++i) {
    UIChest& chest = rewards[i];
    chest.Owner().SetActive(i < pointRewards.size());
    if (i >= pointRewards.size()) continue;
    const int neededPoints = pointRewards[i].PointCount;
    const float gaugePosition = float(neededPoints) / float(maxPointCount_);
    Box::Find(chest.Owner())->SetAnchor({{gaugePosition, 1}, {gaugePosition, 1}});
    chest.Owner().Find<Label>("txt_Value")->SetText(std::to_string(neededPoints));
    const bool isClaimed = DailyQuests().IsReceiveDailyQuestReward(neededPoints);
    const auto claimAllChests = [] {
      const RewardPopupBatch rewardPopup([] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
      for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
        Claims::ClaimDailyChest(row.PointCount);
    };
    chest.Show(
        {.rewards = pointRewards[i].GetRewardDictionary(), .isReached = points >= neededPoints, .isClaimed = isClaimed},
        claimAllChests);
  }
  Quests->Refresh();
  SetNoti();
}

void UIPopup_QuestList_DailyQuest::SetNoti() {
  UIPageController_Item::SetNoti(QuestManager::IsExistDailyQuestPendingReward() ||
                                 DailyQuests().IsExistPendingReward());
}

void UIPopup_QuestList_DailyQuest::OnClick_Point() {
  ShowCurrencyBubble(Owner(), img_DailyQuestPoint->Owner(), DailyQuestPoint);
}

// ---- achievements ----

void UIPopup_QuestList_Achievement::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  constexpr int noChapter = 0;
  UIPageController_Item::Initialize(pageNo, std::move(onTabTapped));
  ShowAchievements(*Goals, QuestType::Common, noChapter);
  Listen(QuestManager::OnQuestRefresh(QuestType::Common), [this] {
    Goals->Refresh();
    SetNoti();
  });
  SetNoti();
}

void UIPopup_QuestList_Achievement::SetNoti() {
  UIPageController_Item::SetNoti(QuestManager::IsExistAchievementPendingReward(QuestType::Common, 0));
}

// ---- the popup ----

void UIPopup_QuestList::OnEnter() {
  PageController->OnEnter();
  PageController->SetPage(0);
}

void UIPopup_QuestList::Destroy() {
  if (!DailyQuests().Active && QuestManager::IsInstance()) QuestManager::Instance()->ResetDailyQuest();
}
