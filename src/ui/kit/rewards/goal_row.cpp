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
  gauge->Initialize(0, 1, [this](float share) { ShowCount(share); });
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
  const float share = NormalizeBigInteger(goal.count, goal.needed);
  gauge->SetTarget(share, !isNext);
  ShowCount(isNext ? 0 : share);

  if (goal.rewards.empty()) return;
  const auto& [type, amount] = *goal.rewards.begin();
  for (Image* image : img_Rewards) image->SetPicture(RewardPicture(type, amount));
  for (Label* label : txt_RewardCounts) label->SetText(RewardCount(type, amount));
}

void UIGoalRow::ShowCount(float share) {
  const bool isThere = share >= gauge->TargetFillAmount;
  const BigInteger count = isThere ? goal_.count : ScaleToBigInteger(goal_.needed, share);
  txt_QuestCount->SetText(GetMoneyString(count, CurrencyType::Gold) + "/" +
                          GetMoneyString(goal_.needed, CurrencyType::Gold));
}

void UIGoalRow::OnClick_Claim() {
  if (const std::function<void(Vec2)> claim = claim_) claim(go_Claim->WorldPosition());
}

void UIGoalRow::OnClick_Currency() {
  if (!goal_.rewards.empty()) ShowCurrencyBubble(Owner(), img_Rewards[0].Owner(), goal_.rewards.begin()->first);
}

// ---- all ----

void UIGoalList::Show(std::vector<int> ids, Describe describe, Claim claim) {
  ids_ = std::move(ids);
  describe_ = std::move(describe);
  claim_ = std::move(claim);
  std::ranges::stable_sort(ids_, {}, [this](int id) {
    const Goal goal = describe_(id);
    return goal.IsReached() ? 0 : goal.isDone ? 2 : 1;
  });
  Owner().Get<List>()->Show(int(ids_.size()), [this](Object& row, int index) { Fill(row, index); });
}

void UIGoalList::Fill(Object& row, int index) {
  const int id = ids_[size_t(index)];
  row.Get<UIGoalRow>()->Show(
      describe_(id), [this, id](Vec2 place) { ClaimRow(id, place); }, id == next_);
}

void UIGoalList::Refresh() {
  if (claimed_ < 0) Owner().Get<List>()->Refresh();
}

void UIGoalList::ClaimRow(int id, Vec2 place) {
  if (claimed_ >= 0) return;
  claimed_ = id;
  const Handle<UIGoalList> self = this;
  const auto confirmed = [self, id] {
    SoundManager::ActiveSound(SoundType::OutGame_Achieve);
    if (!self) return;
    self->claimed_ = -1;
    self->next_ = id;
    self->Refresh();
    self->next_ = -1;
  };
  if (claim_(id, place, confirmed)) return;
  claimed_ = -1;
  Refresh();
}
