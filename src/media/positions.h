// Converts positions from the world to the user interface, and back. All canvases have the same units, counted from the
// middle.
#pragma once

#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"

namespace Function {

// Nothing uses it yet.
inline Vec2 ScreenToUISpace(Vec2 pixel) { return Canvas::FromScreen(pixel); }
inline Vec2 WorldToUISpace(const Camera& camera, Vec2 worldPosition) {
  return Canvas::FromScreen(camera.WorldToScreen(worldPosition));
}
inline Vec2 UIToWorldPoint(const Camera& camera, Vec2 uiPosition) {
  return camera.ScreenToWorld(Canvas::ToScreen(uiPosition));
}
inline Vec2 GetWorldPositionFromUI(const Box& element, const Camera& worldCamera) {  // of its middle; unused yet
  return UIToWorldPoint(worldCamera, element.CanvasArea().Center());
}

}  // namespace Function
