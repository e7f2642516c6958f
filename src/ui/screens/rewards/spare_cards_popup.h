// Tells the player that the spare cards of his fully awakened heroes have become soul stones. This happens once, after
// an update of the game. When the player closes the popup, a reward popup shows the soul stones.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

class UIPopup_Announce : public UIPopup<UIPopup_Announce> {
 public:
  void OnEnter();  // converts the cards; if the player has no spare cards, closes the popup at once
  void Close() override;

 private:
  WIDGET(Label, txt_Desc)
  Rewards soulStones_;
};
