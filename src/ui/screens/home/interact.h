// Joins the menus and the room behind them: the room is fitted between them, and what a tap there means becomes a
// popup.
#pragma once

#include "ui/frame/ui_manager.h"

class UIOutGame_Interact : public UIController<UIOutGame_Interact> {
 public:
  void OnEnter() override;
  void OnExit() override { heard_.clear(); }

 protected:
  void Frame(float seconds) override;

 private:
  void FitCamera();
  WIDGET(Box, topAnchor_Restaurant)
  WIDGET(Box, botAnchor_Restaurant)
  Vec2 fitted_;  // the canvas for which the room was fitted
  std::vector<Subscription> heard_;
};
