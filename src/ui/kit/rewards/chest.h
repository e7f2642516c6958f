// A gift at a mark of a gauge. Its layout has three looks: "go_Closed" before it is reached, "go_Noti" while it can be
// taken, and "go_Opened" after that. A tap takes it, or shows what is in it.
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
  void Show(Content content, std::function<void()> take);
  bool IsReady() const { return content_.isReached && !content_.isClaimed; }

 private:
  void OnClick_Chest();
  WIDGET(Object, go_Closed)
  WIDGET(Object, go_Opened)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Chest)
  Content content_;
  std::function<void()> claim_;
};
