// A panel that the player can close with the back key. The panel is open while its object is shown. The back key emits
// `back`, and the screen must then hide the panel:
//
//   Listen(Pantry->back, [this] { Pantry->Owner().SetActive(false); });
//   WIDGET(UIOpenPanel, Pantry)
#pragma once

#include "engine/base/signal.h"
#include "engine/world/object.h"

class UIOpenPanel : public Component {
 public:
  Signal<> backKeyPressed;                       // emitted when the back key closes the panel
  double OpenedAt() const { return openedAt_; }  // real seconds

  static UIOpenPanel* FindLatest(World& world);  // the panel that was opened last; null if none is open

 protected:
  void OnShown() override;

 private:
  double openedAt_ = 0;
};
