// The popup of a lucky box. A light moves around a ring of possible rewards, and stops at the prizes that the player
// has won. The prizes are already known before the animation starts, so the player can skip the animation.
#pragma once

#include "engine/base/curve.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/battle_reward.h"

class Tween;

// A cell in the ring of the lucky box. Shows a reward that the player has won, or one that he has missed.
class UIPopup_BoxReward_LuckyBox_Item : public UIPart {
 public:
  void SetItem(const LevelUpDataInfo& info, bool isPrize);
  bool IsSelect() const { return isPrize_; }  // whether the player has won the reward in this cell
  const LevelUpDataInfo& Info() const { return info_; }
  void SetPass(bool isJackpot, float fadeSeconds);  // shows that the light passes this cell
  void SetSelected(bool isJackpot);                 // shows that the light has stopped at this cell
  bool IsSelected() const { return isSelected_; }   // whether the light has stopped at this cell
  void SetDim(bool isDim) { go_Dim->SetActive(isDim); }

 private:
  WIDGET(Image, bgImage)
  WIDGET(Image, img_Icon)
  WIDGET(Object, go_Dim)
  WIDGET(Object, go_Normal_Pass)
  WIDGET(Object, go_Jackpot_Pass)
  WIDGET(Object, go_Normal_Select)
  WIDGET(Object, go_Jackpot_Select)
  LevelUpDataInfo info_;
  bool isPrize_ = false, isSelected_ = false;
};

class UIPopup_BoxReward_LuckyBox : public UIPopup<UIPopup_BoxReward_LuckyBox> {
 public:
  void Initialize() override;
  void OnEnter();
  void Close() override;    // also opens the popup with the prizes
  void Destroy() override;  // grants the won heroes and skills, unless the popup with the prizes is open

  // In the jackpot animation, the seconds until the light moves to the next cell. They depend on the animation's
  // progress, from 0 to 1.
  Curve animationCurve_Jackpot{{{0, 0.035f}, {0.7f, 0.035f}, {1, 0.16f}}};
  FIELDS_AFTER(IUIPopup, animationCurve_Jackpot)

 private:
  void PlacePrizes();
  void PlaceDecoys();
  Routine PlayAnimation();
  Routine PlayNormalAnimation();
  Routine PlayJackpotAnimation();
  void LightUp(int cellIndex, float fadeSeconds);
  void MarkPrizeAndAddGold(int cellIndex);
  void ShowWonGold(float goldRatio);  // shows a part of the won gold; 0: nothing, 1: all
  int GetNextCellIndexInRing(int cellIndex) const { return cellIndex + 1 < int(items.size()) ? cellIndex + 1 : 0; }
  void OnClick_Start();
  void OnClick_Skip() { Close(); }
  WIDGETS(UIPopup_BoxReward_LuckyBox_Item, items)  // in the order in which the light moves
  WIDGET(Object, Chest)
  WIDGET(Label, txt_Gold)
  WIDGET(Tween, tween_Gold)
  WIDGET(Object, go_Start)
  WIDGET(Object, go_Skip)
  WIDGET(Object, go_Star_Default)
  WIDGET(Object, go_Star_Normal)
  WIDGET(Object, go_Star_Jackpot)
  CLICKS(OnClick_Start, OnClick_Skip)
  BigInteger wonGold_;  // the gold of the box and of the prizes that the light has reached
  int prizeCount_ = 0;
  bool isJackpot_ = false, hasAnimationStarted_ = false;
};
