// A slider, with which the player sets a value from 0 to 1.
#pragma once

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class Slider : public TouchTarget {
 public:
  Signal<float> changed;  // sent when the player has changed the value
  void SetValue(float newValue);
  float Value() const { return value; }

  float value = 0;
  int steps = 0;       // the number of steps between 0 and 1; 0: all values are possible
  Ref<Image> filling;  // an image whose `fillRatio` is set to the value
  Ref<Box> knob;       // a widget that moves with the value, within its parent
  FIELDS(value, steps, filling, knob)

  bool OnPointer(const PointerEvent& event) override;
  bool WantsDrag(Vec2 direction) const override;

 protected:
  void OnCreated() override;

 private:
  void SetValueAndNotify(float newValue);  // also sends `changed`
  int finger_ = noFinger;
  float valueAtDown_ = 0;
};
