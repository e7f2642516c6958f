/*
 * Draws a world's pictures, lines and texts through cameras, and then its canvases on top.
 * DrawWorld goes through the enabled cameras by their order. Each camera sets the painter's view
 * and passes the world's root and its own layers to DrawVisuals. There, one shared Sorter walks
 * the tree of shown objects, gives every visual a sortable place, and draws from back to front.
 * Visuals load their picture or lay out their text only when they are drawn.
 */
#include "engine/visual.h"

#include <algorithm>
#include <bit>

#include "engine/assets.h"
#include "engine/data.h"
#include "engine/log.h"
#include "engine/visual_image.h"
#include "engine/world.h"

COMPONENT(VisualGroup)
COMPONENT(Sprite)
COMPONENT(LineVisual)
COMPONENT(TextVisual)
COMPONENT(Camera)
COMPONENT(WorldImage)

// ---- kinds of visuals ----

void Sprite::Replace(std::string_view name) {
  if (replacement_ == name) return;
  replacement_ = name;
  // The next Draw loads the new picture. An empty name brings back `picture`.
  loaded_ = nullptr;
}

void Sprite::Draw(Painter& painter) const {
  const std::string& shown = replacement_.empty() ? picture : replacement_;
  if (shown.empty()) return;
  if (!loaded_) loaded_ = &Picture::Load(shown);
  const Matrix place = Owner().WorldMatrix() * Matrix{mirrored ? -artUnit : artUnit, 0, 0, artUnit, {}};
  if (size == Vec2()) return painter.Draw(*loaded_, place, Style());
  // `place` scales by artUnit, so `size` is first divided by it. The pivot stays on the object's
  // origin: with a room of 200 x 100 and a pivot of {0.5, 0.5}, the picture reaches from {-100,
  // -50} to {100, 50}.
  const Vec2 room = size / artUnit, corner = -room.Times(loaded_->Pivot());
  painter.DrawStretched(*loaded_, {corner, corner + room}, place, Style());
}

void LineVisual::Draw(Painter& painter) const { painter.DrawLine(points, width, Owner().WorldMatrix(), tint); }

void TextVisual::Draw(Painter& painter) const {
  if (std::exchange(stale_, false)) layout_ = LayOutText(text, style);
  // The layout is drawn from its upper left corner, so this shift centres the text on the object.
  const Matrix place{artUnit, 0, 0, artUnit, layout_.size.Times({-0.5f, 0.5f}) * artUnit};
  painter.DrawText(layout_, style, Owner().WorldMatrix() * place, layout_.size.x, Style());
}

// ---- the order of drawing ----

namespace {
// A layer's place among all layers.
int LayerOf(const std::string& name) {
  static const std::vector<std::string> layers = [] {
    std::vector<std::string> read;
    const auto file = DataFile::Load(AssetPath("layers.json"));
    const DataNode* names = file && file->Root() ? file->Root()->Find("drawing") : nullptr;
    if (names) Read(read, *names);
    return read;
  }();
  static std::vector<std::string> unknown;
  const auto found = std::find(layers.begin(), layers.end(), name);
  if (found != layers.end()) return int(found - layers.begin());
  // Layers are looked up again in every frame, so each unknown name is logged only once.
  if (std::find(unknown.begin(), unknown.end(), name) == unknown.end()) {
    unknown.push_back(name);
    LogError("there is no drawing layer \"{}\"", name);
  }
  return 0;
}

bool IsVisual(const Component& component) {
  // Negative means not yet known. The slow dynamic_cast then runs once per component type, not
  // once per component.
  int8_t& known = component.Type().isVisual;
  if (known < 0) known = dynamic_cast<const Visual*>(&component) != nullptr;
  return known > 0;
}

// Collects what a camera draws and sorts it. Its memory is kept from frame to frame.
class Sorter {
 public:
  void Collect(const Object& root, const std::vector<std::string>& layers) {
    // Bit n stands for layer n, so layer numbers must stay below 64. An empty list selects all
    // layers.
    mask_ = layers.empty() ? ~uint64_t(0) : 0;
    for (const std::string& layer : layers) mask_ |= uint64_t(1) << LayerOf(layer);
    entries_.clear();
    Walk(root, nullptr);
    std::sort(entries_.begin(), entries_.end());
  }

  void Draw(Painter& painter) const {
    for (const Entry& entry : entries_) entry.visual->Draw(painter);
  }

 private:
  struct Place {
    uint64_t key = 0;     // layer, order, depth
    uint32_t number = 0;  // in the tree
    auto operator<=>(const Place&) const = default;
  };
  struct Entry {
    Place outer, inner;  // inner: within a group
    const Visual* visual;
    // A group's visuals share the same `outer`, so nothing from outside can come between them. The
    // group's number separates it from another group with an equal key.
    bool operator<(const Entry& other) const {
      if (outer.key != other.outer.key) return outer.key < other.outer.key;
      if (outer.number != other.outer.number) return outer.number < other.outer.number;
      return inner < other.inner;
    }
  };

  // Packs the layer into the top 16 bits, then the order, then the depth. Order -1 becomes 0x7fff
  // and order 0 becomes 0x8000. The depth's bits are changed to sort like integers and then
  // inverted, so that greater depths are drawn first: depth 1 gives 0x407fffff, depth 0 gives
  // 0x7fffffff. Adding 0.f turns -0 into 0. With equal keys, the order in the tree decides.
  Place PlaceOf(const Object& object, const std::string& layer, int order) {
    if (layer != lastLayer_) lastLayer_ = layer, lastLayerNumber_ = LayerOf(layer);
    const uint32_t bits = std::bit_cast<uint32_t>(object.WorldDepth() + 0.f);
    const uint32_t rising = bits >> 31 ? ~bits : bits | 1u << 31;
    const uint64_t shifted = uint64_t(std::clamp(order, -0x8000, 0x7fff) + 0x8000);
    return {uint64_t(lastLayerNumber_) << 48 | shifted << 32 | uint32_t(~rising), uint32_t(entries_.size())};
  }

  // A group holds the visuals that follow it in its object, and those of all descendants. Groups
  // inside a group have no effect. `own` lives on the stack until the children are done, so
  // `group` stays valid.
  void Walk(const Object& object, const Place* group) {
    Place own;
    for (const Component* component : object.Components()) {
      if (&component->Type() == &ComponentTypeOf<Canvas>()) return;  // it draws itself
      if (IsVisual(*component)) {
        const Visual& visual = static_cast<const Visual&>(*component);
        if (!visual.IsEnabled()) continue;
        const Place place = PlaceOf(object, visual.layer, visual.order);
        // PlaceOf has just set lastLayerNumber_ to this visual's layer. In a group, too, the
        // visual's own layer decides whether the camera sees it.
        if (mask_ >> lastLayerNumber_ & 1)
          entries_.push_back({group ? *group : place, group ? place : Place(), &visual});
      } else if (!group && &component->Type() == &ComponentTypeOf<VisualGroup>() && component->IsEnabled()) {
        const VisualGroup& found = static_cast<const VisualGroup&>(*component);
        own = PlaceOf(object, found.layer, found.order);
        group = &own;
      }
    }
    for (const Object* child : object.Children())
      if (child->IsShown()) Walk(*child, group);
  }

  std::vector<Entry> entries_;
  uint64_t mask_ = 0;
  std::string lastLayer_;
  int lastLayerNumber_ = 0;
};
}  // namespace

void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter) {
  // Because the sorter is shared, a visual's Draw must not call DrawVisuals: that would replace
  // the entries during the loop.
  static Sorter sorter;
  sorter.Collect(root, layers);
  sorter.Draw(painter);
}

void WorldImage::Draw(Painter& painter, const PaintStyle&) const { DrawVisuals(Owner(), {}, painter); }

// ---- cameras ----

namespace {
// The shown cameras, not owned. Showing or hiding one while DrawWorld loops over this list would
// break the loop.
std::vector<Camera*> cameras;
}

// Cameras with equal order stay in the order in which they were shown.
const std::vector<Camera*>& Camera::All(World&) {
  // An insertion sort: it needs no memory, and they are nearly always in order.
  for (size_t i = 1; i < cameras.size(); ++i)
    for (size_t j = i; j > 0 && cameras[j]->order < cameras[j - 1]->order; --j) std::swap(cameras[j], cameras[j - 1]);
  return cameras;
}

void Camera::Shown() { cameras.push_back(this); }
void Camera::Hidden() { std::erase(cameras, this); }

// Maps world points to pixels, with the camera's position at the screen's centre. The owner's
// scale has no effect. With keepWidth, a narrow screen shows more height instead of cutting off
// the sides: for halfHeight 8 and 900 x 1920 pixels, the scale is min(120, 100) = 100.
Matrix Camera::View(Vec2 screenSize) const {
  const float halfWidth = halfHeight * 9 / 16;
  const float byHeight = screenSize.y / (2 * halfHeight);
  const float scale = keepWidth ? std::min(byHeight, screenSize.x / (2 * halfWidth)) : byHeight;
  const Matrix& place = Owner().WorldMatrix();
  return Matrix{scale, 0, 0, scale, screenSize / 2} * Matrix::Place(place.shift, place.Rotation(), {1, 1}).Inverse();
}

Vec2 Camera::ScreenToWorld(Vec2 pixel) const { return View(Screen::Get().size).Inverse().Point(pixel); }
Vec2 Camera::WorldToScreen(Vec2 point) const { return View(Screen::Get().size).Point(point); }

// Returns the upright box around all four screen corners. If the camera is rotated, the box is
// larger than the visible area.
Rect Camera::Seen() const {
  const Vec2 size = Screen::Get().size;
  const Matrix toWorld = View(size).Inverse();
  Rect seen{toWorld.Point({}), toWorld.Point({})};
  for (const Vec2 corner : {Vec2{size.x, 0}, size, Vec2{0, size.y}}) {
    const Vec2 point = toWorld.Point(corner);
    seen.min = {std::min(seen.min.x, point.x), std::min(seen.min.y, point.y)};
    seen.max = {std::max(seen.max.x, point.x), std::max(seen.max.y, point.y)};
  }
  return seen;
}

void Camera::Draw(Painter& painter) const {
  painter.SetView(View(painter.ScreenSize()));
  DrawVisuals(GetWorld().Root(), layers, painter);
}

Screen& Screen::Get() {
  static Screen screen;
  return screen;
}

void DrawWorld(World& world, Painter& painter) {
  for (const Camera* camera : Camera::All(world))
    if (camera->IsEnabled()) camera->Draw(painter);
  DrawCanvases(world, painter);
}
