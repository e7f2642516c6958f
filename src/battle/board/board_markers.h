// Shows markers on the board while the player drags a hero. "Was" marks the hero's old slot, "Target" marks the slot
// on which he would land now, and "Match" marks heroes with the same type and step as the dragged hero. The markers are
// objects in the template of each slot.
#pragma once

#include "engine/world/object.h"

class InGameCharacterController;
class InGameSlot;

class BoardMarkers : public Component {
 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void UpdateMarkers();
  const InGameSlot *markedDraggedSlot_ = nullptr, *markedTargetSlot_ = nullptr;  // the slots that the markers show now
};
