// A reward chest beside a progress bar. When the progress bar reaches the chest, a badge appears, and the player can
// claim the rewards with a tap. At other times, a tap only shows the rewards in a bubble.
#pragma once

#include <functional>
#include <string>

#include "tables/table.h"
#include "ui/frame/ui_part.h"

class UIChest : public UIPart {
 public:
  struct Content {
    Rewards rewards;
    std::string title;  // the title of the bubble that shows the rewards
    bool isReached = false, isClaimed = false;
  };
  void Show(Content content, std::function<void()> onClaim);
  bool IsClaimable() const { return content_.isReached && !content_.isClaimed; }

 private:
  void OnClick_Chest();
  WIDGET(Object, go_Closed)
  WIDGET(Object, go_Opened)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Chest)
  Content content_;
  std::function<void()> onClaim_;
};
