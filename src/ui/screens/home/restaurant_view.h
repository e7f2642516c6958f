// Connects the main menu with the restaurant, which is visible behind the menu. Fits the restaurant into the space
// between the bars of the menu. When the player taps a table or a fire pit, opens its popup.
#pragma once

#include "ui/frame/ui_manager.h"

class UIOutGame_Interact : public UIController<UIOutGame_Interact> {
 public:
  void OnEnter() override;
  void OnExit() override { activeSubscriptions_.clear(); }

 protected:
  void OnUpdate(float seconds) override;

 private:
  void FitRestaurantIntoView();
  WIDGET(Box, topAnchor_Restaurant)
  WIDGET(Box, botAnchor_Restaurant)
  Vec2 fittedCanvasSize_;  // the size of the canvas at the last FitRestaurantIntoView
  std::vector<Subscription> activeSubscriptions_;
};
