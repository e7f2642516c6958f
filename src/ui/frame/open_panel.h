// A panel that the player can close with the back key. The panel is open while its object is shown. When the player
// presses the back key, the panel emits the signal `backKeyPressed`. The screen must then hide the panel:
//
//   Listen(Pantry->backKeyPressed, [this] { Pantry->Owner().SetActive(false); });
//   WIDGET(UIOpenPanel, Pantry)
#pragma once

#include "engine/base/signal.h"
#include "engine/world/object.h"

class UIOpenPanel : public Component {
 public:
  Signal<> backKeyPressed;                       // emitted when the back key should close the panel
  double OpenedAt() const { return openedAt_; }  // real seconds

  static UIOpenPanel* FindLastOpened(World& world);  // the panel that was opened last; null if none is open

 protected:
  void OnShown() override;

 private:
  double openedAt_ = 0;
};
