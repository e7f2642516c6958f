// A list of goals and their rewards, used for achievements and daily quests. Goals with a reward that the player can
// claim are at the top of the list, and finished goals at the end. When the player claims a reward, the row stays at
// its position.
//
//   {"name": "Goals", "Box": {...}, "List": {"rowTemplate": "layouts/kit/goal-row"}, "UIGoalList": {}}
//
//   Goals->Show(ids, [](int id) { return Goal{...}; },
//               [](int id, Vec2 position, auto onConfirmed) { return Claims::ClaimAllAchievements(..., onConfirmed);
//               });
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
  std::string step;        // text of the present step, such as "(3/8)", if the goal has several steps
  Rewards rewards;         // only the first reward is shown
  bool isClaimed = false;  // whether the last step was claimed
  bool IsClaimable() const { return !isClaimed && count >= needed; }
};

class UIGoalRow : public UIPart {
 public:
  // `claimReward` is called when the player taps the reward. Its parameter is the position of the reward on the canvas.
  // `animatesGauge` is true if the player has just claimed the previous step of this goal. The progress bar then rises
  // from 0.
  void Show(const Goal& goal, std::function<void(Vec2 rewardPosition)> claimReward, bool animatesGauge = false);

 protected:
  void OnCreated() override;

 private:
  void ShowCount(float gaugeRatio);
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
  std::function<void(Vec2)> claimReward_;
};

class UIGoalList : public Component {
 public:
  using GetGoal = std::function<Goal(int goalId)>;
  // A function that claims the reward of the goal `goalId`, and returns false if that fails. It must call `onConfirmed`
  // when the player closes the popup with the reward.
  using Claim = std::function<bool(int goalId, Vec2 rewardPosition, std::function<void()> onConfirmed)>;
  void Show(std::vector<int> goalIds, GetGoal getGoal, Claim claimReward);
  void Refresh();  // does nothing while the popup that shows a claimed reward is open

 private:
  static constexpr int noGoal = -1;
  void ClaimGoal(int goalId, Vec2 rewardPosition);
  void ShowRow(Object& rowObject, int rowIndex);
  std::vector<int> goalIds_;
  GetGoal getGoal_;
  Claim claimReward_;
  int goalIdBeingClaimed_ = noGoal;  // the goal whose reward popup is open
  int goalIdToAnimate_ = noGoal;     // the goal whose progress bar rises from 0 at the next Refresh
};
