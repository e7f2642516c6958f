// The reward popup. It shows rewards that the player has already received. When it closes, the rewards fly to their
// counters, and the code that has opened it continues.
//
// If it is opened while it is already open, the new rewards are shown after the present ones. Don't open it directly:
// use UserResourceManager::SetRewardReceivedPopup.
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

  // Offers to double ingredients and hero stones for an advert. This and SetScene apply to the rewards that were added
  // last.
  void SetActiveDoubleReward(bool active);
  void SetScene(const std::string& layout);  // shows this layout above the rewards, instead of the picture of a gift
  // Plays the opening animation again, after the popup was hidden for a while.
  void ActiveAnimation();

 private:
  struct QueuedRewards {
    RewardLists rewards;
    std::string eventName;
    std::function<void()> endCallback;
    bool offersDouble = false;  // SetActiveDoubleReward
    std::string scene;          // the layout of SetScene
  };
  void Show();
  void OnClick_Confirm() { Close(); }
  void OnClick_DoubleReward();
  // A tap beside the rewards. The first tap shows all rewards at once, the next one closes the popup. While the rewards
  // can be doubled, the tap doesn't close it, because the player would lose this chance.
  void OnClick_SkipDelays();

  WIDGET(Object, Gift)
  WIDGET(UIItem_RewardGrid, rewardGrid)
  WIDGET(Label, txt_Cosmetic)  // the name of a new frame or name effect, and how the player has unlocked it
  WIDGET(Object, go_IngredientDouble)
  WIDGETS(TweenScale, btnScales)
  CLICKS(OnClick_Confirm, OnClick_DoubleReward, OnClick_SkipDelays)

  std::deque<QueuedRewards> queue_;  // the first entry is shown
};
