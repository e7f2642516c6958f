#include "ui/kit/rewards/chest.h"

#include "ui/kit/amounts/bubbles.h"

COMPONENT(UIChest)

void UIChest::Show(Content content, std::function<void()> take) {
  content_ = std::move(content);
  claim_ = std::move(take);
  go_Closed->SetActive(!content_.isReached && !content_.isClaimed);
  go_Noti->SetActive(IsReady());
  go_Opened->SetActive(content_.isClaimed);
}

void UIChest::OnClick_Chest() {
  if (IsReady()) {
    const std::function<void()> take = claim_;  // which may show it anew
    return take();
  }
  if (!content_.rewards.empty())
    UIPopup_CurrencyBubbleList::Open(&Owner(), Owner().WorldPosition(), content_.rewards, content_.title);
}
