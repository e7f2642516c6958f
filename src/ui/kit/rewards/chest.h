// A gift that waits at a mark of a gauge, in a layout of its own: "go_Noti" is its look while it can be taken,
// "go_Closed" before and "go_Opened" after that. A tap takes it, or tells what is in it.
#pragma once

#include <functional>
#include <string>

#include "tables/table.h"
#include "ui/frame/ui_part.h"

class UIChest : public UIPart {
 public:
  struct Content {
    Rewards rewards;
    std::string title;  // of the bubble
    bool isReached = false, isTaken = false;
  };
  void Show(Content content, std::function<void()> take);
  bool IsReady() const { return content_.isReached && !content_.isTaken; }

 private:
  void OnClick_Chest();
  WIDGET(Object, go_Closed)
  WIDGET(Object, go_Opened)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Chest)
  Content content_;
  std::function<void()> take_;
};
