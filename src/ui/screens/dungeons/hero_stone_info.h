// Shows which hero stone the mine contains now. The five stones change every hour, or at once for a price. For each
// stone, the player can switch on a notification.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"

// Switches the notification for the stone of one element on and off.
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
  void SetStone();
  void OnClick_Info(int no);
  void OnClickUserCurrencyBtn();
  WIDGET(UITimeLeft, txt_Time)
  WIDGETS(Object, m_img_Stones)  // the stones on their carts, in the order of the elements
  WIDGETS(Object, go_Featured)   // the frame of the present stone
  WIDGETS(Object, go_CartOn)
  WIDGETS(UIStoneNotificationSwitch, m_noties)
  WIDGETS(Image, Chips)
  WIDGET(FigureImage, Rock)
  WIDGET(UICost, Price)
  CLICKS(OnClick_Info, OnClickUserCurrencyBtn)
  double nextChangeTime_ = 0;  // real time of the next possible change, so that a double tap pays only once
};
