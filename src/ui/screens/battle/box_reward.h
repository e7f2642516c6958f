// The popups that open when the player gets a box in a battle. The rewards in the box appear one after another. The
// player receives the rewards when the popup closes. If he watches an advert, he gets twice the gold.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/battle/battle_reward.h"

class Tween;

class UIPopup_BoxReward_Item_GetSkill : public UIBattleReward {
 public:
  void SetItem(const ::LevelUpDataInfo& info) override;
  void SetDoubleRewardTag(bool isDoubled) { go_DoubleReward->SetActive(isDoubled); }
  // Lets the reward appear after `startDelay` seconds. Then `onRevealed` is called.
  void SetTween(float startDelay, std::function<void()> onRevealed);

 private:
  WIDGET(Object, go_DoubleReward)
};

// The base class of the popups for normal boxes and lucky boxes.
class UIBoxPrizes : public IUIPopup {
 public:
  void Destroy() override;  // gives the rewards to the player and continues the battle
  bool TrySkipAnimations() override;

  float firstDelay = 0, delay = 0.2f;  // seconds before the first reward appears, and between two rewards
  FIELDS_AFTER(IUIPopup, firstDelay, delay)

 protected:
  void ShowPrizes(std::vector<LevelUpDataInfo> prizes);
  void RevealPrizes();
  virtual void OnClick_SkipDelays();

 private:
  void OnClick_GoldX2Ads();
  WIDGETS(UIPopup_BoxReward_Item_GetSkill, items)
  WIDGET(Object, itemParent)
  WIDGET(Box, Prizes)  // the area of the rewards; its height depends on the number of rows
  WIDGET(Object, Confetti)
  WIDGET(Tween, tweenScale_Button)
  WIDGET(Object, go_GoldX2Button)
  CLICKS(OnClick_GoldX2Ads, OnClick_SkipDelays)
  size_t prizeCount_ = 0;
  int pendingReveals_ = 0;  // rewards that haven't appeared yet
};

class UIPopup_BoxReward : public UIPopup<UIPopup_BoxReward, UIBoxPrizes> {
 public:
  void OnEnter();

 private:
  void OnClick_SkipDelays() override;
  void RevealPrizesOnce();  // does nothing when it is called again
  WIDGET(Object, Boxes)     // has a child for each box id, with the picture of the box
  bool arePrizesRevealed_ = false;
};

class UIPopup_BoxReward_LuckyBox_Reward : public UIPopup<UIPopup_BoxReward_LuckyBox_Reward, UIBoxPrizes> {
 public:
  void Initialize() override;
  void OnEnter();
  void Destroy() override;
  static void RestoreBattleMusic();  // stops the music of the lucky box and plays that of the battle again
};
