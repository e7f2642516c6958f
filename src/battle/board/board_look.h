// What the board shows beside its heroes while one is dragged: where he was, where he would land, and who is his equal.
// Stands beside the board's controller; each place has the parts that are shown.
#pragma once

#include "engine/world/object.h"

class InGameCharacterController;
class InGameSlot;

class BoardLook : public Component {
 protected:
  void LateFrame(float seconds) override;

 private:
  void ShowDrag();
  const InGameSlot *from_ = nullptr, *over_ = nullptr;
};
