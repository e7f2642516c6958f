// A part of a screen that lies open as a popup does, but is none, such as what unfolds. It is open while it is shown.
// The back key closes whatever opened last, and asks a panel to do so itself:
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

  static UIOpenPanel* Latest(World& world);  // null if none is open

 protected:
  void Shown() override;

 private:
  double openedAt_ = 0;
};
