// The notice of everything that the player gets. What it shows is the player's already; confirming it, by its button,
// the back key or however else it closes, lets the gains fly to their counters and the game go on.
//
// Asked for while another one is open, a notice waits for its turn. Nobody opens it directly: see UserResourceManager::
// SetRewardReceivedPopup.
#pragma once

#include <deque>

#include "engine/view/tween.h"
#include "playerdata/saving/hooks.h"
#include "ui/frame/popup.h"
#include "ui/kit/rewards/reward_grid.h"

class UIPopup_RewardReceived : public UIPopup<UIPopup_RewardReceived> {
 public:
  void Initialize() override;
  void OnEnter(RewardLists rewards, std::string eventName, std::function<void()> endCallback = {});
  void OnExit() override;
  void Destroy() override;

  // Offers to double ingredients and hero stones for an advert: in the notice that was asked for last.
  void SetActiveDoubleReward(bool active);
  void SetScene(const std::string& layout);  // that stands above the things instead of the gift; in the same notice
  void ActiveAnimation();                    // from its start, for who has hidden it for a while

 private:
  struct QueuedRewards {
    RewardLists rewards;
    std::string eventName;
    std::function<void()> endCallback;
    bool offersDouble = false;
    std::string scene;
  };
  void Show();
  void OnClick_Confirm() { Close(); }
  void OnClick_DoubleReward();
  // A tap beside the things: shows them all at once, or confirms. It doesn't confirm while they can be doubled, because
  // that would be lost.
  void OnClick_SkipDelays();

  WIDGET(Object, Gift)
  WIDGET(UIItem_RewardGrid, rewardGrid)
  WIDGET(Label, txt_Look)  // what a new frame or name effect was won by
  WIDGET(Object, go_IngredientDouble)
  WIDGETS(TweenScale, btnScales)
  CLICKS(OnClick_Confirm, OnClick_DoubleReward, OnClick_SkipDelays)

  std::deque<QueuedRewards> notices_;  // the first is shown
};
