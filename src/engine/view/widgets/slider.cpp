#include "engine/view/widgets/slider.h"

#include <algorithm>
#include <cmath>

COMPONENT(Slider)

void Slider::OnCreated() {
  TouchTarget::OnCreated();
  SetValue(value);
}

void Slider::SetValue(float newValue) {
  value = std::clamp(newValue, 0.f, 1.f);
  if (steps > 0) value = std::round(value * steps) / steps;
  if (Image* image = filling.Get()) image->fillRatio = value;
  if (Box* box = knob.Get()) box->SetAnchor({{value, box->anchor.min.y}, {value, box->anchor.max.y}});
}

void Slider::SetValueAndNotify(float newValue) {
  const float previousValue = value;
  SetValue(newValue);
  if (value != previousValue) changed.Emit(value);
}

bool Slider::WantsDrag(Vec2 direction) const { return IsEnabled() && std::abs(direction.x) > std::abs(direction.y); }

bool Slider::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down) {
    if (!IsEnabled() || finger_ >= 0) return true;
    finger_ = event.finger;
    valueAtDown_ = value;
  }
  if (event.finger != finger_) return true;
  if (event.phase == PointerPhase::Cancel) {  // The touch was the beginning of another gesture, such as scrolling.
    finger_ = noFinger;
    SetValueAndNotify(valueAtDown_);
    return true;
  }
  // The rail is the widget along which the knob moves. Without a knob, the whole slider is the rail.
  const Box* rail = knob ? knob->Parent() : nullptr;
  if (!rail) rail = &GetBox();
  const Rect& area = rail->Area();
  const float distanceFromLeft = rail->FromScreen(event.position).x - area.min.x;
  if (area.Size().x > 0) SetValueAndNotify(distanceFromLeft / area.Size().x);
  if (event.phase == PointerPhase::Up) finger_ = noFinger;
  return true;
}
