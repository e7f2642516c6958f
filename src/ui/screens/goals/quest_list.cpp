/*
 * Runs the two pages of the quest popup, daily quests and common achievements. Each page fills its
 * goal list once in Initialize, then listens for changes and redraws its rows and notification.
 * Daily quests reward DailyQuestPoint, and the player's amount of this currency moves the gauge
 * and decides which chests are reached. When the popup is destroyed, daily quests that are no
 * longer active are reset.
 */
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
constexpr int noChapter = 0;
UserDailyQuestData& GetDailyQuests() { return UserDataManager::UserDailyQuestData; }

// The order of the daily quests in the list. Quests of other types are shown last.
constexpr std::array questTypeOrder{
    UserEventType::Login,         UserEventType::GamePlay,    UserEventType::Sweep,         UserEventType::HeroRecruit,
    UserEventType::RelicPurchase, UserEventType::HeroUpgrade, UserEventType::HeroSpawn,     UserEventType::MonsterKill,
    UserEventType::SellDish,      UserEventType::Ads,         UserEventType::Purchase_InApp};

Goal MakeDailyQuestRowData(int questID) {
  const TableDailyQuestData& quest = *Table_Quest::Instance()->GetTableDailyQuestData(questID);
  const bool isReached = GetDailyQuests().IsClearDailyQuest(questID);  // stays true if an update raises row.Goal
  // A reached quest shows the full goal as its count, whatever progress is stored. If the goal
  // rose from 3 to 5 after the player had reached it, the row shows 5 of 5 instead of 3 of 5.
  return {.picture = "goal/" + Name(quest.QuestType),
          .title = FormatText(Translate("Title_DailyQuest_" + Name(quest.QuestType)), quest.GoalCount),
          .count = isReached ? quest.Goal : GetDailyQuests().GetDailyQuestProgress(questID),
          .needed = quest.Goal,
          .rewards = {{DailyQuestPoint, quest.RewardCount}},
          .isClaimed = GetDailyQuests().IsClaimedDailyQuestPoint(questID)};
}

std::vector<int> GetSortedDailyQuestIds() {
  const auto getSortPosition = [](const TableDailyQuestData& quest) {
    constexpr std::ptrdiff_t claimedQuestPosition = 0;  // UIGoalList moves claimed quests to the end
    const bool isClaimed = GetDailyQuests().IsClaimedDailyQuestPoint(quest.QuestID);
    // The position is the index in questTypeOrder: Login gets 0 and GamePlay 1. A type that isn't
    // listed gets the end position, 11, which puts it behind the others.
    return isClaimed ? claimedQuestPosition
                     : std::ranges::find(questTypeOrder, quest.QuestType) - questTypeOrder.begin();
  };
  // This is a copy, so sorting doesn't change the order in the table itself.
  std::vector<TableDailyQuestData> sortedQuests = Table_Quest::Instance()->DailyQuest;
  // The sort is stable, so quests with the same position, such as two unlisted types, keep their
  // order from the table.
  std::ranges::stable_sort(sortedQuests, {}, getSortPosition);
  std::vector<int> questIds;
  for (const TableDailyQuestData& quest : sortedQuests) questIds.push_back(quest.QuestID);
  return questIds;
}
}  // namespace

// ---- daily quests ----

void UIPopup_QuestList_DailyQuest::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  UIPageController_Item::Initialize(pageNo, std::move(onTabTapped));
  // The highest PointCount becomes the full length of the gauge. It has to be known before
  // RefreshDailyQuest runs, because that method divides by it.
  for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
    pointsForLastChest_ = std::max(pointsForLastChest_, row.PointCount);
  dailyQuestGauge->Initialize(emptyGauge, fullGauge);
  const bool isDayOver = !GetDailyQuests().Active;
  // The seconds run to the next local day but are added to the UTC time. This works because a
  // duration is the same on both clocks. If the quests are no longer active, the countdown gets no
  // time at all.
  const int secondsLeft = isDayOver ? 0 : TimeManager::GetTimeUntilNextDay(inLocalTime);
  txt_ResetTime->CountDownTo(TimeManager::GetCurrentTime(inUtc) + secondsLeft);
  const auto claimAllQuests = [](int tappedQuestID, Vec2 startPosition, const std::function<void()>& onClaimed) {
    // The tapped quest goes first and decides the result: if it can't be claimed, the others
    // aren't tried and onClaimed isn't called. The loop then tries the whole table and ignores the
    // results, so it depends on ClaimDailyQuest to refuse quests that aren't ready or were just
    // claimed.
    if (!Claims::ClaimDailyQuest(tappedQuestID, startPosition)) return false;
    for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest)
      Claims::ClaimDailyQuest(row.QuestID, startPosition);
    onClaimed();
    return true;
  };
  Quests->Show(GetSortedDailyQuestIds(), MakeDailyQuestRowData, claimAllQuests);
  Listen(QuestManager::OnQuestRefresh(QuestType::DailyQuest), [this] { RefreshDailyQuest(); });
  // Points can change without a change of a quest, so the page also listens to the currency.
  // Otherwise the gauge and the chests could lag behind.
  Listen(UserResourceManager::OnRefreshResource(DailyQuestPoint), [this] { RefreshDailyQuest(); });
  RefreshDailyQuest();
}

void UIPopup_QuestList_DailyQuest::RefreshDailyQuest() {
  const BigInteger points = UserDataManager::UserResourceData.GetCurrency(DailyQuestPoint);
  txt_Point->SetText(points.ToString());
  // Points beyond the last chest are cut off, so the gauge can't overflow: with 130 points and a
  // last chest at 100, the target is 100 / 100 = 1. The label above still shows 130.
  const float gaugePoints = std::min(points, BigInteger(pointsForLastChest_)).ToFloat();
  dailyQuestGauge->SetTarget(gaugePoints / float(pointsForLastChest_), withoutAnimation);
  const std::vector<TableDailyQuestRewardData>& pointRewards = Table_Quest::Instance()->DailyQuest_Reward;
  for (size_t i = 0; i < rewards.size(); ++i) {
    UIChest& chest = rewards[i];
    // A layout may have more chests than the table has rows. The spare ones are hidden, and the
    // next line skips them before pointRewards is indexed.
    chest.Owner().SetActive(i < pointRewards.size());
    if (i >= pointRewards.size()) continue;
    const int neededPoints = pointRewards[i].PointCount;
    // Uses the same scale as the gauge, so the filled part meets a chest just when it is reached:
    // 60 of 100 points puts the chest at 0.6.
    const float gaugeRatio = float(neededPoints) / float(pointsForLastChest_);
    Box::Find(chest.Owner())->SetAnchor({{gaugeRatio, 1}, {gaugeRatio, 1}});
    chest.Owner().Find<Label>("txt_Value")->SetText(std::to_string(neededPoints));
    const bool isClaimed = GetDailyQuests().IsReceiveDailyQuestReward(neededPoints);
    const auto claimAllChests = [] {
      // The combiner has a name so that it lives until the end of the lambda and spans all claims
      // of the loop. An unnamed temporary would be destroyed before the first claim.
      const RewardPopupCombiner rewardPopupCombiner([] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
      // A tap on one chest tries all of them, so the player needn't tap each reached chest.
      // Whether a chest can be claimed is left to ClaimDailyChest.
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
  // Either kind of pending reward is enough to show the notification. The class name is needed in
  // the call, because this class's own SetNoti without parameters hides the one of the base class.
  UIPageController_Item::SetNoti(QuestManager::IsExistDailyQuestPendingReward() ||
                                 GetDailyQuests().IsExistPendingReward());
}

void UIPopup_QuestList_DailyQuest::OnClick_Point() {
  ShowCurrencyBubble(Owner(), img_DailyQuestPoint->Owner(), DailyQuestPoint);
}

// ---- achievements ----

void UIPopup_QuestList_Achievement::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  UIPageController_Item::Initialize(pageNo, std::move(onTabTapped));
  ShowAchievements(*Goals, QuestType::Common, noChapter);
  Listen(QuestManager::OnQuestRefresh(QuestType::Common), [this] {
    Goals->Refresh();
    SetNoti();
  });
  // The listener only reacts to later changes, so the first state of the notification is set here.
  SetNoti();
}

void UIPopup_QuestList_Achievement::SetNoti() {
  UIPageController_Item::SetNoti(QuestManager::IsExistAchievementPendingReward(QuestType::Common, noChapter));
}

// ---- the popup ----

void UIPopup_QuestList::OnEnter() {
  PageController->OnEnter();
  constexpr int firstPageNo = 0;
  PageController->SetPage(firstPageNo);
}

void UIPopup_QuestList::Destroy() {
  // The reset waits until the popup is destroyed, so the listed quests aren't exchanged while the
  // player looks at them. IsInstance() is asked before Instance(), because the manager may already
  // be gone at this point.
  if (!GetDailyQuests().Active && QuestManager::IsInstance()) QuestManager::Instance()->ResetDailyQuest();
}
