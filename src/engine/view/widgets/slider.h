// A value from 0 to 1 that the player drags from left to right, or taps.
#pragma once

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class Slider : public Touch {
 public:
  Signal<float> changed;  // by the player
  void SetValue(float value);
  float Value() const { return value; }

  float value = 0;
  int steps = 0;       // it rests only at 0, 1/steps, 2/steps ...; 0: anywhere
  Ref<Image> filling;  // shows the value as its amount
  Ref<Box> knob;       // stands at the value, along its parent
  FIELDS(value, steps, filling, knob)

  bool OnPointer(const PointerEvent& event) override;
  bool WantsDrag(Vec2 direction) const override;

 protected:
  void Created() override;

 private:
  void Choose(float value);
  int finger_ = -1;
  float before_ = 0;
};
