// Goals with what they give: achievements, daily quests. What can be claimed stands first, what is done last; a claim
// changes its row in place.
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
  std::string step;  // "(3/8)", where there are several
  Rewards rewards;   // the first one is shown
  bool isDone = false;
  bool IsReached() const { return !isDone && count >= needed; }
};

class UIGoalRow : public UIPart {
 public:
  // A claim hears where the reward is seen, on the canvas. With `isNext` the row's last goal was claimed, and its gauge
  // rises from the start.
  void Show(const Goal& goal, std::function<void(Vec2 place)> claim, bool isNext = false);

 protected:
  void Created() override;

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
  void Refresh();  // waits while a claim is being confirmed

 private:
  void ClaimRow(int id, Vec2 place);
  void Fill(Object& row, int index);
  std::vector<int> ids_;
  Describe describe_;
  Claim claim_;
  int claimed_ = -1;  // the id whose notice is open
  int next_ = -1;     // the id whose gauge is to rise
};
