// News of an update: the spare cards of heroes who are fully awake have become soul stones. Closing it shows them.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

class UIPopup_Announce : public UIPopup<UIPopup_Announce> {
 public:
  void OnEnter();  // closes at once if there were none
  void Close() override;

 private:
  WIDGET(Label, txt_Desc)
  Rewards stones_;
};
