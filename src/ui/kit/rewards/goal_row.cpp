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

void UIGoalRow::Show(const Goal& goal, std::function<void(Vec2)> claim, bool hasJustAdvanced) {
  goal_ = goal;
  claim_ = std::move(claim);
  img_Goal->SetPicture(goal.picture);
  txt_Title->SetText(goal.title);
  txt_Level->SetText(goal.step);
  go_Clear->SetActive(goal.isClaimed);
  go_Claim->SetActive(goal.IsReached());
  go_Available->SetActive(!goal.isClaimed && !goal.IsReached());
  gauge->Owner().SetActive(!goal.isClaimed);
  gauge->gauge->SetPicture(goal.IsReached() ? "ui/gauge-gold" : "ui/gauge-experience");
  const float ratio = NormalizeBigInteger(goal.count, goal.needed);
  if (hasJustAdvanced) {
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
  const bool isGaugeRising = gaugeRatio < gauge->TargetFillAmount;
  const BigInteger shownCount = isGaugeRising ? ScaleToBigInteger(goal_.needed, gaugeRatio) : goal_.count;
  txt_QuestCount->SetText(GetMoneyString(shownCount, CurrencyType::Gold) + "/" +
                          GetMoneyString(goal_.needed, CurrencyType::Gold));
}

void UIGoalRow::OnClick_Claim() {
  if (const std::function<void(Vec2)> claim = claim_) claim(go_Claim->WorldPosition());
}

void UIGoalRow::OnClick_Currency() {
  if (!goal_.rewards.empty()) ShowCurrencyBubble(Owner(), img_Rewards[0].Owner(), goal_.rewards.begin()->first);
}

// ---- the list ----

void UIGoalList::Show(std::vector<int> ids, GetGoal getGoal, Claim claim) {
  goalIds_ = std::move(ids);
  getGoal_ = std::move(getGoal);
  claim_ = std::move(claim);
  const auto getSortPosition = [this](int id) {
    const Goal goal = getGoal_(id);
    return goal.IsReached() ? 0 : goal.isClaimed ? 2 : 1;
  };
  std::ranges::stable_sort(goalIds_, {}, getSortPosition);
  Owner().Get<List>()->Show(int(goalIds_.size()), [this](Object& row, int index) { ShowRow(row, index); });
}

void UIGoalList::ShowRow(Object& row, int index) {
  const int id = goalIds_[size_t(index)];
  const auto claim = [this, id](Vec2 position) { ClaimGoal(id, position); };
  const bool hasJustAdvanced = id == advancedGoalId_;
  row.Get<UIGoalRow>()->Show(getGoal_(id), claim, hasJustAdvanced);
}

void UIGoalList::Refresh() {
  const bool isRewardPopupOpen = idBeingClaimed_ != none;
  if (!isRewardPopupOpen) Owner().Get<List>()->Refresh();
}

void UIGoalList::ClaimGoal(int id, Vec2 position) {
  const bool isRewardPopupOpen = idBeingClaimed_ != none;
  if (isRewardPopupOpen) return;
  idBeingClaimed_ = id;
  const Handle<UIGoalList> self = this;
  const auto onConfirmed = [self, id] {
    SoundManager::ActiveSound(SoundType::OutGame_Achieve);
    if (!self) return;
    self->idBeingClaimed_ = none;
    self->advancedGoalId_ = id;
    self->Refresh();
    self->advancedGoalId_ = none;
  };
  const bool isClaimed = claim_(id, position, onConfirmed);
  if (isClaimed) return;
  idBeingClaimed_ = none;
  Refresh();
}
