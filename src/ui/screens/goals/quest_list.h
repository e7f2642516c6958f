// The popup with the daily quests and the achievements. If a new day begins while the popup is open, the player gets
// the quests of the new day when he closes the popup.
#pragma once

#include "ui/frame/page.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/rewards/chest.h"
#include "ui/kit/rewards/goal_row.h"

class UIPopup_QuestList_DailyQuest : public UIPageController_Item {
 public:
  void Initialize(int pageNo, std::function<void(int)> onTabTapped) override;
  void SetNoti() override;

 private:
  void RefreshDailyQuest();
  void OnClick_Point();
  WIDGET(UITimeLeft, txt_ResetTime)
  WIDGET(Label, txt_Point)
  WIDGET(Image, img_DailyQuestPoint)
  WIDGET(GaugeFillAnimation, dailyQuestGauge)
  WIDGETS(UIChest, rewards)
  WIDGET(UIGoalList, Quests)
  CLICKS(OnClick_Point)
  int pointsForLastChest_ = 1;
};

class UIPopup_QuestList_Achievement : public UIPageController_Item {
 public:
  void Initialize(int pageNo, std::function<void(int)> onTabTapped) override;
  void SetNoti() override;

 private:
  WIDGET(UIGoalList, Goals)
};

class UIPopup_QuestList : public UIPopup<UIPopup_QuestList> {
 public:
  void Initialize() override { PageController->Initialize(); }
  void OnEnter();
  void OnExit() override { PageController->OnExit(); }
  void Destroy() override;

  WIDGET(UIPageController, PageController)
};
