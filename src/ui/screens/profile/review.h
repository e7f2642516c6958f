// Asks once how the player likes the game. Only who likes it is sent on to the store.
#pragma once

#include "ui/frame/popup.h"

class UIPopup_RateReview : public UIPopup<UIPopup_RateReview> {
 public:
  void OnEnter();

 private:
  void OnClick_Star(int star);  // from 1
  void OnClick_Rate();
  void RequestReview();
  WIDGET(Object, go_Rate)
  WIDGET(Object, go_After)
  WIDGET(Object, go_Button_Enable)
  WIDGET(Object, go_Button_Disable)
  WIDGETS(Object, go_Stars)  // the golden ones
  CLICKS(OnClick_Star, OnClick_Rate, RequestReview)
};
