// A value from 0 to 1, which the player sets by dragging or tapping.
#pragma once

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class Slider : public TouchTarget {
 public:
  Signal<float> changed;  // by the player
  void SetValue(float value);
  float Value() const { return value; }

  float value = 0;
  int steps = 0;       // only values of 0, 1/steps, 2/steps ... are possible; 0: any value
  Ref<Image> filling;  // shows the value as its amount
  Ref<Box> knob;       // moves with the value, within its parent
  FIELDS(value, steps, filling, knob)

  bool OnPointer(const PointerEvent& event) override;
  bool WantsDrag(Vec2 direction) const override;

 protected:
  void OnCreated() override;

 private:
  void Choose(float value);
  int finger_ = -1;
  float valueAtDown_ = 0;
};
