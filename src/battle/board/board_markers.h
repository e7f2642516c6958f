// Shows markers on the board while a hero is dragged: his slot, the slot under the finger, and the heroes that match
// him. Belongs to the object of InGameCharacterController; each slot's template has the markers' objects.
#pragma once

#include "engine/world/object.h"

class InGameCharacterController;
class InGameSlot;

class BoardMarkers : public Component {
 protected:
  void LateFrame(float seconds) override;

 private:
  void UpdateMarkers();
  const InGameSlot *shownSlot_ = nullptr, *shownTargetSlot_ = nullptr;
};
