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
UserDailyQuestData& Daily() { return UserDataManager::UserDailyQuestData; }

// As the player's day goes; those that nobody thought of come last.
constexpr std::array dayOrder{UserEventType::Login,       UserEventType::GamePlay,      UserEventType::Sweep,
                              UserEventType::HeroRecruit, UserEventType::RelicPurchase, UserEventType::HeroUpgrade,
                              UserEventType::HeroSpawn,   UserEventType::MonsterKill,   UserEventType::SellDish,
                              UserEventType::Ads,         UserEventType::Purchase_InApp};

Goal DailyGoal(int questID) {
  const TableDailyQuestData& row = *Table_Quest::Instance()->GetTableDailyQuestData(questID);
  const bool isReached = Daily().IsClearDailyQuest(questID);  // also if newer tables ask for more since
  return {.picture = "goal/" + Name(row.QuestType),
          .title = FormatText(Translate("Title_DailyQuest_" + Name(row.QuestType)), row.GoalCount),
          .count = isReached ? row.Goal : Daily().GetDailyQuestProgress(questID),
          .needed = row.Goal,
          .rewards = {{DailyQuestPoint, row.RewardCount}},
          .isDone = Daily().IsClaimedDailyQuestPoint(questID)};
}

std::vector<int> QuestsInOrder() {
  const auto place = [](const TableDailyQuestData& row) {
    const bool isClaimed = Daily().IsClaimedDailyQuestPoint(row.QuestID);
    return isClaimed ? 0 : std::ranges::find(dayOrder, row.QuestType) - dayOrder.begin();
  };
  std::vector<TableDailyQuestData> rows = Table_Quest::Instance()->DailyQuest;
  std::ranges::stable_sort(rows, {}, place);
  std::vector<int> ids;
  for (const TableDailyQuestData& row : rows) ids.push_back(row.QuestID);
  return ids;
}
}  // namespace

// ---- today ----

void UIPopup_QuestList_DailyQuest::Initialize(int no, std::function<void(int)> callback) {
  UIPageController_Item::Initialize(no, std::move(callback));
  for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
    maxPointCount_ = std::max(maxPointCount_, row.PointCount);
  dailyQuestGauge->Initialize(0, 1);
  // Of a day that is over already, no time is left.
  txt_ResetTime->Until(TimeManager::GetCurrentTime(true) +
                       (Daily().Active ? TimeManager::GetTimeUntilNextDay(false) : 0));
  Quests->Show(QuestsInOrder(), DailyGoal, [](int questID, Vec2 place, const std::function<void()>& confirmed) {
    if (!Claims::DailyQuest(questID, place)) return false;
    for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest) Claims::DailyQuest(row.QuestID, place);
    confirmed();
    return true;
  });
  Listen(QuestManager::OnQuestRefresh(QuestType::DailyQuest), [this] { RefreshDailyQuest(); });
  Listen(UserResourceManager::OnRefreshResource(DailyQuestPoint), [this] { RefreshDailyQuest(); });
  RefreshDailyQuest();
}

void UIPopup_QuestList_DailyQuest::RefreshDailyQuest() {
  const BigInteger points = UserDataManager::UserResourceData.GetCurrency(DailyQuestPoint);
  txt_Point->SetText(points.ToString());
  dailyQuestGauge->SetTarget(std::min(points, BigInteger(maxPointCount_)).ToFloat() / float(maxPointCount_), true);
  const std::vector<TableDailyQuestRewardData>& rows = Table_Quest::Instance()->DailyQuest_Reward;
  for (size_t i = 0; i < rewards.size(); ++i) {
    UIChest& chest = rewards[i];
    chest.Owner().SetActive(i < rows.size());
    if (i >= rows.size()) continue;
    const int needed = rows[i].PointCount;
    const float place = float(needed) / float(maxPointCount_);
    Box::Find(chest.Owner())->SetAnchor({{place, 1}, {place, 1}});
    chest.Owner().Find<Label>("txt_Value")->SetText(std::to_string(needed));
    chest.Show({rows[i].GetRewardDictionary(), "", points >= needed, Daily().IsReceiveDailyQuestReward(needed)}, [] {
      const RewardPopupBatch notice([] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
      for (const TableDailyQuestRewardData& row : Table_Quest::Instance()->DailyQuest_Reward)
        Claims::DailyChest(row.PointCount);
    });
  }
  Quests->Refresh();
  SetNoti();
}

void UIPopup_QuestList_DailyQuest::SetNoti() {
  UIPageController_Item::SetNoti(QuestManager::IsExistDailyQuestPendingReward() || Daily().IsExistPendingReward());
}

void UIPopup_QuestList_DailyQuest::OnClick_Point() {
  ShowCurrencyBubble(Owner(), img_DailyQuestPoint->Owner(), DailyQuestPoint);
}

// ---- long goals ----

void UIPopup_QuestList_Achievement::Initialize(int no, std::function<void(int)> callback) {
  UIPageController_Item::Initialize(no, std::move(callback));
  ShowAchievements(*Goals, QuestType::Common, 0);
  Listen(QuestManager::OnQuestRefresh(QuestType::Common), [this] {
    Goals->Refresh();
    SetNoti();
  });
  SetNoti();
}

void UIPopup_QuestList_Achievement::SetNoti() {
  UIPageController_Item::SetNoti(QuestManager::IsExistAchievementPendingReward(QuestType::Common, 0));
}

// ---- both ----

void UIPopup_QuestList::OnEnter() {
  PageController->OnEnter();
  PageController->SetPage(0);
}

void UIPopup_QuestList::Destroy() {
  if (!Daily().Active && QuestManager::IsInstance()) QuestManager::Instance()->ResetDailyQuest();
}
