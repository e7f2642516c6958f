// Asks the player once for a rating of the game. For more than three stars, it opens the store's review dialog.
#pragma once

#include "ui/frame/popup.h"

class UIPopup_RateReview : public UIPopup<UIPopup_RateReview> {
 public:
  void OnEnter();

 private:
  void OnClick_Star(int star);  // from 1; 0 clears the rating
  void OnClick_Rate();
  void RequestReview();
  WIDGET(Object, go_Rate)
  WIDGET(Object, go_After)
  WIDGET(Object, go_Button_Enable)
  WIDGET(Object, go_Button_Disable)
  WIDGETS(Object, go_Stars)  // the filled stars
  CLICKS(OnClick_Star, OnClick_Rate, RequestReview)
};
