// Converts between positions in the world, on the screen (in pixels) and in the user interface (in canvas units from
// the center of the screen).
#pragma once

#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"

namespace Function {

inline Vec2 ScreenToUISpace(Vec2 pixel) { return Canvas::FromScreen(pixel); }
inline Vec2 WorldToUISpace(const Camera& camera, Vec2 worldPosition) {
  return Canvas::FromScreen(camera.WorldToScreen(worldPosition));
}
inline Vec2 UIToWorldPoint(const Camera& camera, Vec2 uiPosition) {
  return camera.ScreenToWorld(Canvas::ToScreen(uiPosition));
}
// Returns the position in the world that the center of a widget covers.
inline Vec2 GetWorldPositionFromUI(const Box& element, const Camera& worldCamera) {
  return UIToWorldPoint(worldCamera, element.CanvasArea().Center());
}

}  // namespace Function
