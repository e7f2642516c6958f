// Opens after an update in which the spare cards of fully awakened heroes became soul stones. When the player closes
// it, the popup with these soul stones opens.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

class UIPopup_Announce : public UIPopup<UIPopup_Announce> {
 public:
  void OnEnter();  // converts the cards; closes at once if there were none
  void Close() override;

 private:
  WIDGET(Label, txt_Desc)
  Rewards stones_;
};
