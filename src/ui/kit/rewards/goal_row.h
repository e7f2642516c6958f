// A list of goals and their rewards: achievements, daily quests. Goals that can be claimed are first, finished ones
// last. After a claim, the row is updated at its place.
//
//   {"name": "Goals", "Box": {...}, "List": {"row": "layouts/kit/goal-row"}, "UIGoalList": {}}
//
//   Goals->Show(ids, [](int id) { return Goal{...}; },
//               [](int id, Vec2 place, auto confirmed) { return Claims::AllAchievements(..., confirmed); });
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tables/table.h"
#include "ui/frame/ui_part.h"
#include "ui/kit/amounts/gauges.h"

struct Goal {
  std::string picture, title;
  BigInteger count, needed;
  std::string step;  // "(3/8)" if the goal has several steps
  Rewards rewards;   // only the first one is shown
  bool isDone = false;
  bool IsReached() const { return !isDone && count >= needed; }
};

class UIGoalRow : public UIPart {
 public:
  // `claim` gets the position of the reward in the canvas. `isNext`: the row's last goal was just claimed, so the gauge
  // rises from 0.
  void Show(const Goal& goal, std::function<void(Vec2 place)> claim, bool isNext = false);

 protected:
  void OnCreated() override;

 private:
  void ShowCount(float share);
  void OnClick_Claim();
  void OnClick_Currency();
  WIDGET(Image, img_Goal)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Level)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Label, txt_QuestCount)
  WIDGET(Object, go_Available)
  WIDGET(Object, go_Claim)
  WIDGET(Object, go_Clear)
  WIDGETS(Image, img_Rewards)
  WIDGETS(Label, txt_RewardCounts)
  CLICKS(OnClick_Claim, OnClick_Currency)
  Goal goal_;
  std::function<void(Vec2)> claim_;
};

class UIGoalList : public Component {
 public:
  using Describe = std::function<Goal(int id)>;
  using Claim = std::function<bool(int id, Vec2 place, std::function<void()> confirmed)>;
  void Show(std::vector<int> ids, Describe describe, Claim claim);
  void Refresh();  // does nothing until an open claim is confirmed

 private:
  void ClaimRow(int id, Vec2 place);
  void Fill(Object& row, int index);
  std::vector<int> ids_;
  Describe describe_;
  Claim claim_;
  int claimed_ = -1;  // the id whose reward notice is open
  int next_ = -1;     // the id whose gauge will rise from 0
};
