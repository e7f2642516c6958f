// Shows the player the rewards that he has just received. Rewards that arrive while the popup is open are shown after
// it has closed.
//
// Don't open the popup directly: use UserResourceManager::SetRewardReceivedPopup.
#pragma once

#include <deque>

#include "engine/view/tween.h"
#include "playerdata/saving/game_callbacks.h"
#include "ui/frame/popup.h"
#include "ui/kit/rewards/reward_grid.h"

class UIPopup_RewardReceived : public UIPopup<UIPopup_RewardReceived> {
 public:
  void Initialize() override;
  void OnEnter(RewardLists rewards, std::string eventName, std::function<void()> endCallback = {});
  void OnExit() override;
  void Destroy() override;

  // Sets whether the player can watch an advert to double the newest rewards.
  void SetActiveDoubleReward(bool active);
  // Shows this layout above the newest rewards, instead of the picture of a gift.
  void ReplaceGiftPictureWithLayout(const std::string& layout);
  // Plays the opening animation again. Must be called when the popup was hidden and becomes visible again.
  void ActiveAnimation();

 private:
  struct QueuedRewards {
    RewardLists rewards;
    std::string eventName;
    std::function<void()> endCallback;
    bool canDoubleWithAdvert = false;  // set by SetActiveDoubleReward
    std::string layoutInsteadOfGift;   // set by ReplaceGiftPictureWithLayout
  };
  void Show();
  void OnClick_Confirm() { Close(); }
  // Doubles only the ingredients and hero stones. The player may have to watch an advert first.
  void OnClick_DoubleReward();
  // The first tap shows all rewards at once. The second tap closes the popup, unless the rewards can be doubled.
  void OnClick_SkipDelays();

  WIDGET(Object, Gift)
  WIDGET(UIItem_RewardGrid, rewardGrid)
  WIDGET(Label, txt_Cosmetic)  // the name of a new profile frame or name effect, and how the player has unlocked it
  WIDGET(Object, go_IngredientDouble)
  Object& DoubleRewardsButton() const { return *go_IngredientDouble; }
  WIDGETS(TweenScale, btnScales)
  CLICKS(OnClick_Confirm, OnClick_DoubleReward, OnClick_SkipDelays)

  std::deque<QueuedRewards> rewardQueue_;  // the first entry is shown
};
