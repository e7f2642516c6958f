/*
 * Shows goals as rows and guides a claim from the tap to the closed reward popup. UIGoalList keeps
 * the sorted ids and asks getGoal_ for fresh data whenever a row is shown. A tap on a row leads to
 * ClaimGoal, which blocks refreshes until onConfirmed runs or the claim fails.
 */
#include "ui/kit/rewards/goal_row.h"

#include <algorithm>

#include "engine/view/widgets/list.h"
#include "foundation/values/money.h"
#include "media/sound_manager.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"

COMPONENT(UIGoalRow)
COMPONENT(UIGoalList)

using namespace Function::MoneyFormatter;

// ---- one goal ----

void UIGoalRow::OnCreated() {
  gauge->Initialize(0, 1, [this](float ratio) { ShowCount(ratio); });
}

void UIGoalRow::Show(const Goal& goal, std::function<void(Vec2)> claimReward, bool animatesGauge) {
  goal_ = goal;
  claimReward_ = std::move(claimReward);
  img_Goal->SetPicture(goal.picture);
  txt_Title->SetText(goal.title);
  txt_Level->SetText(goal.step);
  go_Clear->SetActive(goal.isClaimed);
  go_Claim->SetActive(goal.IsClaimable());
  go_Available->SetActive(!goal.isClaimed && !goal.IsClaimable());
  gauge->Owner().SetActive(!goal.isClaimed);
  gauge->gauge->SetPicture(goal.IsClaimable() ? "ui/gauge-gold" : "ui/gauge-experience");
  const float ratio = NormalizeBigInteger(goal.count, goal.needed);
  if (animatesGauge) {
    // The jump to 0 makes the animation start there instead of at the fill of the previous step.
    gauge->SetTarget(0, withoutAnimation);
    gauge->SetTarget(ratio, withAnimation);
    ShowCount(0);
  } else {
    gauge->SetTarget(ratio, withoutAnimation);
    ShowCount(ratio);
  }

  if (goal.rewards.empty()) return;
  const auto& [type, amount] = *goal.rewards.begin();
  for (Image* image : img_Rewards) image->SetPicture(GetRewardPicture(type, amount));
  for (Label* label : txt_RewardCounts) label->SetText(GetRewardCountText(type, amount));
}

void UIGoalRow::ShowCount(float gaugeRatio) {
  // While the bar rises, the count follows it: at a ratio of 0.5, a goal that needs 200 shows 100.
  // At the target, the exact count appears.
  const bool isGaugeRising = gaugeRatio < gauge->TargetFillAmount;
  const BigInteger shownCount = isGaugeRising ? ScaleToBigInteger(goal_.needed, gaugeRatio) : goal_.count;
  txt_QuestCount->SetText(GetMoneyString(shownCount, CurrencyType::Gold) + "/" +
                          GetMoneyString(goal_.needed, CurrencyType::Gold));
}

void UIGoalRow::OnClick_Claim() {
  // The copy keeps the function alive if the claim shows this row again and replaces claimReward_.
  if (const std::function<void(Vec2)> claimReward = claimReward_) claimReward(go_Claim->WorldPosition());
}

void UIGoalRow::OnClick_Currency() {
  if (!goal_.rewards.empty()) ShowCurrencyBubble(Owner(), img_Rewards[0].Owner(), goal_.rewards.begin()->first);
}

// ---- the list ----

void UIGoalList::Show(std::vector<int> goalIds, GetGoal getGoal, Claim claimReward) {
  goalIds_ = std::move(goalIds);
  getGoal_ = std::move(getGoal);
  claimReward_ = std::move(claimReward);
  enum SortPosition { claimable, unfinished, finished };
  const auto getSortPosition = [this](int goalId) {
    const Goal goal = getGoal_(goalId);
    return goal.IsClaimable() ? claimable : goal.isClaimed ? finished : unfinished;
  };
  // Goals of the same group keep their given order. Only Show sorts, so Refresh never moves a row.
  std::ranges::stable_sort(goalIds_, {}, getSortPosition);
  Owner().Get<List>()->Show(int(goalIds_.size()),
                            [this](Object& rowObject, int rowIndex) { ShowRow(rowObject, rowIndex); });
}

void UIGoalList::ShowRow(Object& rowObject, int rowIndex) {
  const int goalId = goalIds_[size_t(rowIndex)];
  const auto claimReward = [this, goalId](Vec2 rewardPosition) { ClaimGoal(goalId, rewardPosition); };
  const bool animatesGauge = goalId == goalIdToAnimate_;
  rowObject.Get<UIGoalRow>()->Show(getGoal_(goalId), claimReward, animatesGauge);
}

void UIGoalList::Refresh() {
  const bool isRewardPopupOpen = goalIdBeingClaimed_ != noGoal;
  if (!isRewardPopupOpen) Owner().Get<List>()->Refresh();
}

void UIGoalList::ClaimGoal(int goalId, Vec2 rewardPosition) {
  const bool isRewardPopupOpen = goalIdBeingClaimed_ != noGoal;
  if (isRewardPopupOpen) return;
  // Set before the claim, so that a Refresh during it does nothing.
  goalIdBeingClaimed_ = goalId;
  // The list may be destroyed while the popup is open.
  const Handle<UIGoalList> self = this;
  const auto onConfirmed = [self, goalId] {
    SoundManager::ActiveSound(SoundType::OutGame_Achieve);
    if (!self) return;
    // Must be reset before Refresh, which would otherwise do nothing.
    self->goalIdBeingClaimed_ = noGoal;
    self->goalIdToAnimate_ = goalId;
    self->Refresh();
    // Only the refresh above may animate the bar, not later ones.
    self->goalIdToAnimate_ = noGoal;
  };
  const bool isClaimed = claimReward_(goalId, rewardPosition, onConfirmed);
  if (isClaimed) return;
  // After a failed claim no popup will call onConfirmed, so the list is released here.
  goalIdBeingClaimed_ = noGoal;
  Refresh();
}
