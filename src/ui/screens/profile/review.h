// The popup in which the player rates the game. It opens only once. If the player gives more than three stars, the
// store's dialog for reviews opens.
#pragma once

#include "ui/frame/popup.h"

class UIPopup_RateReview : public UIPopup<UIPopup_RateReview> {
 public:
  void OnEnter();

 private:
  void OnClick_Star(int starCount);  // from 1 to 5; 0 clears the rating
  void OnClick_Rate();
  void RequestReview();
  WIDGET(Object, go_Rate)
  WIDGET(Object, go_AfterRating)
  WIDGET(Object, go_Button_Enable)
  WIDGET(Object, go_Button_Disable)
  WIDGETS(Object, go_Stars)  // the filled stars
  CLICKS(OnClick_Star, OnClick_Rate, RequestReview)
};
