#include "engine/view/widgets/slider.h"

#include <algorithm>
#include <cmath>

COMPONENT(Slider)

void Slider::OnCreated() {
  TouchTarget::OnCreated();
  SetValue(value);
}

void Slider::SetValue(float changed) {
  value = std::clamp(changed, 0.f, 1.f);
  if (steps > 0) value = std::round(value * steps) / steps;
  if (Image* image = filling.Get()) image->fillRatio = value;
  if (Box* box = knob.Get()) box->SetAnchor({{value, box->anchor.min.y}, {value, box->anchor.max.y}});
}

void Slider::ChangeValue(float newValue) {
  const float old = value;
  SetValue(newValue);
  if (value != old) changed.Emit(value);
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
    finger_ = -1;
    ChangeValue(valueAtDown_);
    return true;
  }
  // The knob moves within its parent. Without a knob, the whole slider is the rail.
  const Box* rail = knob ? knob->Parent() : nullptr;
  if (!rail) rail = &GetBox();
  const Rect& area = rail->Area();
  if (area.Size().x > 0) ChangeValue((rail->FromScreen(event.position).x - area.min.x) / area.Size().x);
  if (event.phase == PointerPhase::Up) finger_ = -1;
  return true;
}
