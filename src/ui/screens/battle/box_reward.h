// What a box from the battlefield held: it is shown one after another, and becomes the player's with the popup's end.
// Its gold can be doubled for an advert.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/battle/gain.h"

class Tween;

class UIPopup_BoxReward_Item_GetSkill : public UIBattleReward {
 public:
  void SetItem(const ::LevelUpDataInfo& info) override;
  void SetDoubleRewardTag(bool isDoubled) { go_DoubleReward->SetActive(isDoubled); }
  void SetTween(float delay, std::function<void()> callback);  // it comes after so many seconds

 private:
  WIDGET(Object, go_DoubleReward)
};

class UIBoxPrizes : public IUIPopup {
 public:
  void Destroy() override;  // whatever closes it, the battle gets its answer
  bool TrySkipAnimations() override;

  float firstDelay = 0, delay = 0.2f;  // seconds before the first thing, and from one to the next
  FIELDS_AFTER(IUIPopup, firstDelay, delay)

 protected:
  void ShowPrizes(std::vector<LevelUpDataInfo> entries);
  void RevealItems();
  virtual void OnClick_SkipDelays();

 private:
  void OnClick_GoldX2Ads();
  WIDGETS(UIPopup_BoxReward_Item_GetSkill, items)
  WIDGET(Object, itemParent)
  WIDGET(Box, Prizes)  // as high as they are
  WIDGET(Object, Confetti)
  WIDGET(Tween, tweenScale_Button)
  WIDGET(Object, go_GoldX2Button)
  CLICKS(OnClick_GoldX2Ads, OnClick_SkipDelays)
  size_t count_ = 0;
  int coming_ = 0;  // things that aren't shown yet
};

class UIPopup_BoxReward : public UIPopup<UIPopup_BoxReward, UIBoxPrizes> {
 public:
  void OnEnter();

 private:
  void OnClick_SkipDelays() override;
  WIDGET(Object, Boxes)  // each id has one of its name, which looks as on the field
  bool isOpened_ = false;
};

class UIPopup_BoxReward_LuckyBox_Reward : public UIPopup<UIPopup_BoxReward_LuckyBox_Reward, UIBoxPrizes> {
 public:
  void Initialize() override;
  void OnEnter();
  void Destroy() override;
  static void BringMusicBack();  // the battle's, instead of the lucky box's own tune
};
