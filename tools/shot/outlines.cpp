/*
 * Marks colliders, paths and boxes with thin coloured lines. DrawOutlines works in two spaces:
 * shapes and paths are drawn in world units, once for each camera with its view, then the view is
 * reset for boxes, whose corners are already converted to the screen. What is hidden or disabled
 * is filtered out beforehand by GetVisible.
 */
#include "tools/shot/outlines.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/overlap.h"
#include "engine/world/path.h"
#include "engine/world/world.h"

namespace {
constexpr Color red{230, 40, 40, 255}, violet{200, 0, 220, 255}, green{20, 200, 60, 255}, blue{40, 110, 240, 255};
constexpr float lineWidth = 0.04f;  // in world units

template <class T>
std::vector<const T*> GetVisible(World& world) {
  std::vector<const T*> visible;
  for (const T* component : world.Root().GetAllInTree<T>())
    if (component->Owner().IsShown() && component->IsEnabled()) visible.push_back(component);
  return visible;
}

// Draws the convex hull of the points, enlarged by `radius`. In each direction, the outline goes through the farthest
// point.
void DrawHull(std::span<const Vec2> points, float radius, Painter& painter, Color color) {
  // Asks for the farthest point in 60 directions, 6 degrees apart, and moves it outwards by the
  // radius. One point thus becomes a circle of 60 corners, two become a capsule. There must be at
  // least one point, since the result of max_element is dereferenced.
  std::vector<Vec2> outline;
  for (int degrees = 0; degrees < 360; degrees += 6) {
    const Vec2 direction = DirectionOf(float(degrees));
    const auto distance = [direction](Vec2 point) { return point.x * direction.x + point.y * direction.y; };
    outline.push_back(*std::ranges::max_element(points, {}, distance) + direction * radius);
  }
  painter.DrawLine(outline, lineWidth, {}, color, true);
}

void DrawShape(const WorldShape& shape, Painter& painter) {
  if (!shape.isChain) return DrawHull(shape.points, shape.radius, painter, red);
  // A chain is drawn piece by piece, each with its two ends, because a single hull would hide its
  // bends.
  for (size_t i = 1; i < shape.points.size(); ++i)
    DrawHull(std::span(shape.points).subspan(i - 1, 2), shape.radius, painter, red);
}

void DrawPaths(World& world, Painter& painter) {
  for (const PathObstacle* obstacle : GetVisible<PathObstacle>(world)) {
    const Vec2 half = obstacle->size / 2, otherCorner{half.x, -half.y};
    // The order goes around the rectangle, so that the closed line doesn't cross itself. For half
    // = (2, 1) it is (2, 1), (2, -1), (-2, -1), (-2, 1).
    Vec2 corners[] = {half, otherCorner, half * -1, otherCorner * -1};
    for (Vec2& corner : corners) corner = obstacle->Owner().WorldMatrix().TransformPoint(obstacle->offset + corner);
    painter.DrawLine(corners, lineWidth, {}, blue, true);
  }
  for (const PathAgent* agent : GetVisible<PathAgent>(world))
    if (agent->Path().size() > 1) painter.DrawLine(agent->Path(), lineWidth, {}, blue);
}

// Draws either the boxes with a TouchTarget or those without, so two calls cover both kinds. Green
// comes last and stays visible where it meets violet. The line widths are in units of the screen
// here, not of the world.
void DrawBoxes(World& world, Painter& painter, bool areTouchTargets) {
  for (const Box* box : GetVisible<Box>(world)) {
    if (!box->GetCanvas() || areTouchTargets != (box->Owner().Get<TouchTarget>() != nullptr)) continue;
    const Rect area = box->Area();
    const Vec2 corners[] = {box->ToScreen(area.min), box->ToScreen({area.max.x, area.min.y}), box->ToScreen(area.max),
                            box->ToScreen({area.min.x, area.max.y})};
    painter.DrawLine(corners, areTouchTargets ? 2 : 1, {}, areTouchTargets ? green : violet, true);
  }
}
}  // namespace

void DrawOutlines(World& world, Painter& painter) {
  for (const Camera* camera : Camera::All(world)) {
    painter.SetView(camera->View(painter.ScreenSize()));
    for (const Collider* collider : GetVisible<Collider>(world)) {
      if (collider->layer.empty()) continue;  // nothing can collide with it
      WorldShape shape;
      shape.SetShape(collider->GetShape(), collider->Owner().WorldMatrix());
      DrawShape(shape, painter);
    }
    DrawPaths(world, painter);
  }
  painter.SetView({});
  DrawBoxes(world, painter, false);
  DrawBoxes(world, painter, true);
}
