// A lucky box: a light runs round a ring of things and stops at what was won. What that is stands fixed before the
// light begins, so the player may skip it.
#pragma once

#include "engine/base/curve.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/gain.h"

class Tween;

// A thing of the ring. Most of them can't be won, they only look good.
class UIPopup_BoxReward_LuckyBox_Item : public UIPart {
 public:
  void SetItem(const LevelUpDataInfo& shown, bool isPrize);
  bool IsSelect() const { return isPrize_; }
  const LevelUpDataInfo& Info() const { return info_; }
  void SetPass(bool isJackpot, float seconds);  // the light is here for so long, and fades
  void SetSelected(bool isJackpot);
  bool IsSelected() const { return isSelected_; }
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
  void Close() override;  // shows the prizes
  void Destroy() override;

  // Seconds of a jackpot's step, by the share of its way.
  Curve animationCurve_Jackpot{{{0, 0.035f}, {0.7f, 0.035f}, {1, 0.16f}}};
  FIELDS_AFTER(IUIPopup, animationCurve_Jackpot)

 private:
  void PlacePrizes();
  void PlaceDecoys();
  Routine Run();
  Routine RunNormal();
  Routine RunJackpot();
  void Light(int slot, float seconds);
  void Select(int slot);
  void ShowGold(float share);
  int Next(int slot) const { return slot + 1 < int(items.size()) ? slot + 1 : 0; }
  void OnClick_Start();
  void OnClick_Skip() { Close(); }
  WIDGETS(UIPopup_BoxReward_LuckyBox_Item, items)  // in the order of the ring
  WIDGET(Object, Chest)
  WIDGET(Label, txt_Gold)
  WIDGET(Tween, tween_Gold)
  WIDGET(Object, go_Start)
  WIDGET(Object, go_Skip)
  WIDGET(Object, go_Star_Default)
  WIDGET(Object, go_Star_Normal)
  WIDGET(Object, go_Star_Jackpot)
  CLICKS(OnClick_Start, OnClick_Skip)
  BigInteger goldAmount_;  // what was revealed of it
  int prizes_ = 0;
  bool isJackpot_ = false, start_ = false;
};
