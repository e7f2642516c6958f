// Shows which hero stone the mine contains now. The stone changes every hour. The player can also pay to change the
// stone at once.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"

// Turns the notifications about the hero stone of one element on or off.
class UIStoneNotificationSwitch : public UIPart {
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
  void SetStone();  // only shows which stone the mine contains now
  void OnClick_Info(int stoneIndex);
  void OnClickUserCurrencyBtn();  // buys the next stone
  WIDGET(Button, Change)
  WIDGET(UITimeLeft, txt_Time)
  WIDGETS(Object, m_img_Stones)  // the stones on their carts, in the order of the elements
  WIDGETS(Object, go_Featured)   // the frame of the current stone
  WIDGETS(Object, go_CurrentStoneCart)
  WIDGETS(UIStoneNotificationSwitch, m_noties)
  WIDGETS(Image, Chips)
  WIDGET(FigureImage, Rock)
  WIDGET(UICost, Price)
  CLICKS(OnClick_Info, OnClickUserCurrencyBtn)
};
