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
constexpr float line = 0.04f;  // units of the world

template <class T>
std::vector<const T*> Shown(World& world) {
  std::vector<const T*> shown;
  for (const T* component : world.Root().All<T>())
    if (component->Owner().IsShown() && component->IsEnabled()) shown.push_back(component);
  return shown;
}

// Around the hull of the points, with a rim: in each direction the farthest point.
void DrawHull(std::span<const Vec2> points, float rim, Painter& painter, Color color) {
  std::vector<Vec2> outline;
  for (int degrees = 0; degrees < 360; degrees += 6) {
    const Vec2 direction = Towards(float(degrees));
    const auto distance = [direction](Vec2 point) { return point.x * direction.x + point.y * direction.y; };
    outline.push_back(*std::ranges::max_element(points, {}, distance) + direction * rim);
  }
  painter.DrawLine(outline, line, {}, color, true);
}

void DrawShape(const WorldShape& shape, Painter& painter) {
  if (!shape.isChain) return DrawHull(shape.points, shape.radius, painter, red);
  for (size_t i = 1; i < shape.points.size(); ++i)
    DrawHull(std::span(shape.points).subspan(i - 1, 2), shape.radius, painter, red);
}

void DrawWays(World& world, Painter& painter) {
  for (const PathObstacle* obstacle : Shown<PathObstacle>(world)) {
    const Vec2 half = obstacle->size / 2, other{half.x, -half.y};
    Vec2 corners[] = {half, other, half * -1, other * -1};
    for (Vec2& corner : corners) corner = obstacle->Owner().WorldMatrix().Point(obstacle->offset + corner);
    painter.DrawLine(corners, line, {}, blue, true);
  }
  for (const PathAgent* agent : Shown<PathAgent>(world))
    if (agent->Path().size() > 1) painter.DrawLine(agent->Path(), line, {}, blue);
}

void DrawBoxes(World& world, Painter& painter, bool takesFinger) {
  for (const Box* box : Shown<Box>(world)) {
    if (!box->GetCanvas() || takesFinger != (box->Owner().Get<TouchTarget>() != nullptr)) continue;
    const Rect area = box->Area();
    const Vec2 corners[] = {box->ToScreen(area.min), box->ToScreen({area.max.x, area.min.y}), box->ToScreen(area.max),
                            box->ToScreen({area.min.x, area.max.y})};
    painter.DrawLine(corners, takesFinger ? 2 : 1, {}, takesFinger ? green : violet, true);
  }
}
}  // namespace

void DrawOutlines(World& world, Painter& painter) {
  for (const Camera* camera : Camera::All(world)) {
    painter.SetView(camera->View(painter.ScreenSize()));
    for (const Collider* collider : Shown<Collider>(world)) {
      if (collider->layer.empty()) continue;  // nobody meets it
      WorldShape shape;
      shape.Place(collider->GetShape(), collider->Owner().WorldMatrix());
      DrawShape(shape, painter);
    }
    DrawWays(world, painter);
  }
  painter.SetView({});
  DrawBoxes(world, painter, false);
  DrawBoxes(world, painter, true);
}
