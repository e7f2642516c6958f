// A chest with rewards beside a gauge. It is closed ("go_Closed") until the gauge has reached it. Then it can be
// claimed ("go_Noti"), and after that it is open ("go_Opened"). A tap claims the rewards, or shows them if they can't
// be claimed now.
#pragma once

#include <functional>
#include <string>

#include "tables/table.h"
#include "ui/frame/ui_part.h"

class UIChest : public UIPart {
 public:
  struct Content {
    Rewards rewards;
    std::string title;  // title of the bubble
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
