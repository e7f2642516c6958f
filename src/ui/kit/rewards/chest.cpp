/*
 * Stores the content and claim callback of a chest, and lets a tap either claim or show the
 * rewards.
 */
#include "ui/kit/rewards/chest.h"

#include "ui/kit/amounts/bubbles.h"

COMPONENT(UIChest)

void UIChest::Show(Content content, std::function<void()> onClaim) {
  content_ = std::move(content);
  onClaim_ = std::move(onClaim);
  // A chest that is reached but not claimed shows neither picture, only the badge.
  go_Closed->SetActive(!content_.isReached && !content_.isClaimed);
  go_Noti->SetActive(IsClaimable());
  go_Opened->SetActive(content_.isClaimed);
}

void UIChest::OnClick_Chest() {
  if (IsClaimable()) {
    const std::function<void()> onClaim = onClaim_;  // a copy, because the call may replace onClaim_
    return onClaim();
  }
  if (!content_.rewards.empty())
    UIPopup_CurrencyBubbleList::Open(&Owner(), Owner().WorldPosition(), content_.rewards, content_.title);
}
