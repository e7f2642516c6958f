// A panel that opens within a screen, and that the back key closes like a popup. It isn't in the list of open popups;
// it counts as open while its object is shown. The back key closes the popup or panel that was opened last. For a
// panel, UIPopupManager emits `back`, and the owner must hide the panel:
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

  static UIOpenPanel* FindLatest(World& world);  // the panel that was opened last; null if none is open

 protected:
  void OnShown() override;

 private:
  double openedAt_ = 0;
};
