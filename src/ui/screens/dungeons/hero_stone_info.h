// When the mine digs up which stone: the five pass on a train, one every hour or at once for a price. The player may be
// told when it is the turn of some of them.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"

// The switch of one element.
class UIStoneNotice : public UIPart {
 public:
  void Refresh();

  AttributeType Type = AttributeType::Normal;
  FIELDS(Type)

 private:
  void OnClick_Button();
  WIDGET(Object, EnableObject)
  WIDGET(Object, DisableObject)
  CLICKS(OnClick_Button)
};

class UIPopup_Dungeon_HeroStone_Info : public UIPopup<UIPopup_Dungeon_HeroStone_Info> {
 public:
  void Initialize() override;
  void OnEnter() { SetStone(); }

 private:
  void SetStone();
  void OnClick_Info(int no);
  void OnClickUserCurrencyBtn();
  WIDGET(UITimeLeft, txt_Time)
  WIDGETS(Object, m_img_Stones)  // on their carts, by element
  WIDGETS(Object, go_Featured)   // around the one that is dug up now
  WIDGETS(Object, go_CartOn)
  WIDGETS(UIStoneNotice, m_noties)
  WIDGETS(Image, Chips)
  WIDGET(FigureImage, Rock)
  WIDGET(UICost, Price)
  CLICKS(OnClick_Info, OnClickUserCurrencyBtn)
  double readyAt_ = 0;  // real seconds: a double tap changes it once
};
