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

void UIGoalRow::Show(const Goal& goal, std::function<void(Vec2)> claim, bool isNext) {
  goal_ = goal;
  claim_ = std::move(claim);
  img_Goal->SetPicture(goal.picture);
  txt_Title->SetText(goal.title);
  txt_Level->SetText(goal.step);
  go_Clear->SetActive(goal.isDone);
  go_Claim->SetActive(goal.IsReached());
  go_Available->SetActive(!goal.isDone && !goal.IsReached());
  gauge->Owner().SetActive(!goal.isDone);
  gauge->gauge->SetPicture(goal.IsReached() ? "ui/gauge-gold" : "ui/gauge-experience");
  if (isNext) gauge->SetTarget(0, true);
  const float ratio = NormalizeBigInteger(goal.count, goal.needed);
  gauge->SetTarget(ratio, !isNext);
  ShowCount(isNext ? 0 : ratio);

  if (goal.rewards.empty()) return;
  const auto& [type, amount] = *goal.rewards.begin();
  for (Image* image : img_Rewards) image->SetPicture(GetRewardPicture(type, amount));
  for (Label* label : txt_RewardCounts) label->SetText(GetRewardCountText(type, amount));
}

void UIGoalRow::ShowCount(float ratio) {
  const bool isFull = ratio >= gauge->TargetFillAmount;
  const BigInteger count = isFull ? goal_.count : ScaleToBigInteger(goal_.needed, ratio);
  txt_QuestCount->SetText(GetMoneyString(count, CurrencyType::Gold) + "/" +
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
  ids_ = std::move(ids);
  getGoal_ = std::move(getGoal);
  claim_ = std::move(claim);
  std::ranges::stable_sort(ids_, {}, [this](int id) {
    const Goal goal = getGoal_(id);
    return goal.IsReached() ? 0 : goal.isDone ? 2 : 1;
  });
  Owner().Get<List>()->Show(int(ids_.size()), [this](Object& row, int index) { ShowRow(row, index); });
}

void UIGoalList::ShowRow(Object& row, int index) {
  const int id = ids_[size_t(index)];
  row.Get<UIGoalRow>()->Show(
      getGoal_(id), [this, id](Vec2 position) { ClaimRow(id, position); }, id == nextStepId_);
}

void UIGoalList::Refresh() {
  if (openClaimId_ < 0) Owner().Get<List>()->Refresh();
}

void UIGoalList::ClaimRow(int id, Vec2 position) {
  if (openClaimId_ >= 0) return;
  openClaimId_ = id;
  const Handle<UIGoalList> self = this;
  const auto onConfirmed = [self, id] {
    SoundManager::ActiveSound(SoundType::OutGame_Achieve);
    if (!self) return;
    self->openClaimId_ = -1;
    self->nextStepId_ = id;
    self->Refresh();
    self->nextStepId_ = -1;
  };
  if (claim_(id, position, onConfirmed)) return;
  openClaimId_ = -1;
  Refresh();
}
