// A panel that opens within a screen. It behaves like a popup, but is none. It is open while it is shown. The back key
// closes whatever opened last. For a panel it sends `back`, and the owner closes the panel:
//
//   Listen(Pantry->back, [this] { Pantry->Owner().SetActive(false); });
//   WIDGET(UIOpenPanel, Pantry)
#pragma once

#include "engine/base/signal.h"
#include "engine/world/object.h"

class UIOpenPanel : public Component {
 public:
  Signal<> back;
  double OpenedAt() const { return openedAt_; }  // real seconds

  static UIOpenPanel* Latest(World& world);  // the one that opened last; null if none is open

 protected:
  void OnShown() override;

 private:
  double openedAt_ = 0;
};
