#include "engine/view/visual.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

COMPONENT(VisualGroup)
COMPONENT(Appearance)
COMPONENT(Sprite)
COMPONENT(LineVisual)
COMPONENT(TextVisual)
COMPONENT(Camera)

// ---- kinds of visuals ----

void Sprite::Replace(std::string_view name) {
  if (replacement_ == name) return;
  replacement_ = name;
  loaded_ = nullptr;
}

void Sprite::Draw(Painter& painter) const {
  const std::string& shown = replacement_.empty() ? picture : replacement_;
  if (shown.empty()) return;
  if (!loaded_) loaded_ = &Picture::Load(shown);
  const Matrix place = Owner().WorldMatrix() * Matrix{mirrored ? -artUnit : artUnit, 0, 0, artUnit, {}};
  if (tiled) return DrawOn(painter, place);
  if (size == Vec2()) return painter.Draw(*loaded_, place, Style());
  const Vec2 room = size / artUnit, corner = -room.Times(loaded_->Pivot());
  painter.DrawStretched(*loaded_, {corner, corner + room}, place, Style());
}

void Sprite::DrawOn(Painter& painter, const Matrix& place) const {
  const float width = loaded_->Size().x, left = -width * loaded_->Pivot().x;
  const Rect seen = (painter.View() * place).Inverse().Around({{}, painter.ScreenSize()});
  const Picture& others = beside.empty() ? *loaded_ : Picture::Load(beside);
  for (int i = int(std::floor((seen.min.x - left) / width)); float(i) * width + left < seen.max.x; ++i) {
    const bool isTurned = i % 2 != 0;
    const float middle = isTurned ? width + 2 * left : 0;  // mirrored around it, it stands where it stood
    painter.Draw(i == 0 ? *loaded_ : others,
                 place * Matrix{isTurned ? -1.f : 1.f, 0, 0, 1, {float(i) * width + middle, 0}}, Style());
  }
}

Appearance& Appearance::GetOrAdd(Object& object) {
  Appearance* found = object.Get<Appearance>();
  return found ? *found : object.Add<Appearance>();
}

void Appearance::SlideInFrom(Vec2 way) { slideOffset_ = way, slideStart_ = GetWorld().time.game; }

Vec2 Appearance::GetSlideOffset() const {
  constexpr float moment = 0.2f;
  if (slideOffset_ == Vec2()) return {};
  const float left = std::max(0.f, 1 - float(GetWorld().time.game - slideStart_) / moment);
  return slideOffset_ * (left * left * (3 - 2 * left));
}

void LineVisual::Draw(Painter& painter) const { painter.DrawLine(points, width, Owner().WorldMatrix(), tint); }

void TextVisual::Draw(Painter& painter) const {
  if (std::exchange(stale_, false)) layout_ = LayOutText(text, style);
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
  if (std::find(unknown.begin(), unknown.end(), name) == unknown.end()) {
    unknown.push_back(name);
    LogError("there is no drawing layer \"{}\"", name);
  }
  return 0;
}

bool IsVisual(const Component& component) {
  int8_t& known = component.Type().isVisual;
  if (known < 0) known = dynamic_cast<const Visual*>(&component) != nullptr;
  return known > 0;
}

// Collects what is to be drawn and sorts it. Its memory is kept from frame to frame.
class Sorter {
 public:
  void Collect(const Object& root, const std::vector<std::string>& layers) {
    mask_ = layers.empty() ? ~uint64_t(0) : 0;
    for (const std::string& layer : layers) mask_ |= uint64_t(1) << LayerOf(layer);
    entries_.clear();
    looks_.assign(1, {});
    Walk(root, 0);
    Sort();
  }

  void Draw(Painter& painter) const {
    const Matrix view = painter.View();
    uint32_t last = 0;
    for (size_t i = 0; i < entries_.size(); ++i) {
      // They lie anywhere in memory: ask for one while others are drawn.
      if (i + 4 < entries_.size()) __builtin_prefetch(entries_[i + 4].visual);
      if (i + 2 < entries_.size()) __builtin_prefetch(&entries_[i + 2].visual->Owner());
      if (!(mask_ >> (entries_[i].key >> 48) & 1)) continue;
      const RenderState& look = looks_[entries_[i].look];
      if (std::exchange(last, entries_[i].look) != entries_[i].look)
        painter.SetView(view * Matrix{1, 0, 0, 1, look.ahead + look.detour});
      if (look.alpha < 1) painter.BeginFade(look.alpha);
      entries_[i].visual->Draw(painter);
      if (look.alpha < 1) painter.EndFade();
    }
    if (last) painter.SetView(view);
  }

 private:
  struct Entry {
    uint64_t key;     // layer, order, depth
    uint32_t number;  // in the tree
    uint32_t look;    // by its appearance; 0 if it has none
    const Visual* visual;
    bool operator<(const Entry& other) const { return key != other.key ? key < other.key : number < other.number; }
  };

  struct RenderState {
    Vec2 ahead, detour;
    float alpha = 1;
  };

  // Digit by digit: faster than comparing, and what has equal keys stays in the order of the tree.
  void Sort() {
    sorted_.resize(entries_.size());
    for (int shift = 0; shift < 64 && !entries_.empty(); shift += 8) {
      const auto digit = [&](const Entry& entry) { return entry.key >> shift & 255; };
      uint32_t places[256]{};
      for (const Entry& entry : entries_) ++places[digit(entry)];
      if (places[digit(entries_[0])] == entries_.size()) continue;
      uint32_t next = 0;
      for (uint32_t& place : places) next += std::exchange(place, next);
      for (const Entry& entry : entries_) sorted_[places[digit(entry)]++] = entry;
      entries_.swap(sorted_);
    }
  }

  uint64_t KeyOf(const Object& object, const std::string& layer, int order) {
    if (layer != lastLayer_) lastLayer_ = layer, lastLayerNumber_ = LayerOf(layer);
    const uint32_t bits = std::bit_cast<uint32_t>(object.WorldDepth() + 0.f);
    const uint32_t rising = bits >> 31 ? ~bits : bits | 1u << 31;
    const uint64_t shifted = uint64_t(std::clamp(order, -0x8000, 0x7fff) + 0x8000);
    return uint64_t(lastLayerNumber_) << 48 | shifted << 32 | uint32_t(~rising);
  }

  uint32_t LookOf(const Appearance& own, uint32_t outer) {
    const Vec2 detour = own.GetSlideOffset();
    if (own.alpha >= 1 && own.velocity == Vec2() && detour == Vec2()) return outer;
    RenderState look = looks_[outer];
    look.alpha *= own.alpha;
    look.detour += detour;
    if (own.velocity != Vec2()) look.ahead = own.velocity * own.GetWorld().time.sinceStep;
    looks_.push_back(look);
    return uint32_t(looks_.size() - 1);
  }

  void Walk(const Object& object, uint32_t look) {
    const size_t first = entries_.size();
    const VisualGroup* group = nullptr;
    for (const Component* component : object.Components()) {
      const ComponentType* type = &component->Type();
      if (type == &ComponentTypeOf<Canvas>()) return;  // it draws itself
      if (!component->IsEnabled()) continue;
      if (type == &ComponentTypeOf<VisualGroup>()) {
        group = static_cast<const VisualGroup*>(component);
      } else if (type == &ComponentTypeOf<Appearance>()) {
        look = LookOf(static_cast<const Appearance&>(*component), look);
        for (size_t i = first; i < entries_.size(); ++i) entries_[i].look = look;
      } else if (IsVisual(*component)) {
        const Visual& visual = static_cast<const Visual&>(*component);
        entries_.push_back({KeyOf(object, visual.layer, visual.order), uint32_t(entries_.size()), look, &visual});
      }
    }
    for (const Object* child : object.Children())
      if (child->IsShown()) Walk(*child, look);

    if (!group) return;
    std::sort(entries_.begin() + std::ptrdiff_t(first), entries_.end());
    const uint64_t key = KeyOf(object, group->layer, group->order);
    for (size_t i = first; i < entries_.size(); ++i) entries_[i].key = key, entries_[i].number = uint32_t(i);
  }

  std::vector<Entry> entries_, sorted_;
  std::vector<RenderState> looks_;
  uint64_t mask_ = 0;
  std::string lastLayer_;
  int lastLayerNumber_ = 0;
};
}  // namespace

void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter) {
  static Sorter sorter;
  sorter.Collect(root, layers);
  sorter.Draw(painter);
}

// ---- cameras ----

namespace {
std::vector<Camera*> cameras;
}

const std::vector<Camera*>& Camera::All(World&) {
  // An insertion sort: it needs no memory, and they are nearly always in order.
  for (size_t i = 1; i < cameras.size(); ++i)
    for (size_t j = i; j > 0 && cameras[j]->order < cameras[j - 1]->order; --j) std::swap(cameras[j], cameras[j - 1]);
  return cameras;
}

void Camera::OnShown() { cameras.push_back(this); }
void Camera::OnHidden() { std::erase(cameras, this); }

Matrix Camera::View(Vec2 screenSize) const { return View(screenSize, Owner()); }

Matrix Camera::View(Vec2 screenSize, const Object& from) const {
  const float halfWidth = halfHeight * 9 / 16;
  const float byHeight = screenSize.y / (2 * halfHeight);
  const float scale = keepWidth ? std::min(byHeight, screenSize.x / (2 * halfWidth)) : byHeight;
  const Matrix& place = from.WorldMatrix();
  return Matrix{scale, 0, 0, scale, screenSize / 2} * Matrix::Compose(place.shift, place.Rotation(), {1, 1}).Inverse();
}

Vec2 Camera::ScreenToWorld(Vec2 pixel) const { return View(Screen::Get().size).Inverse().Point(pixel); }
Vec2 Camera::WorldToScreen(Vec2 point) const { return View(Screen::Get().size).Point(point); }

Rect Camera::VisibleArea() const {
  const Vec2 size = Screen::Get().size;
  return View(size).Inverse().Around({{}, size});
}

void Camera::Draw(Painter& painter) const {
  painter.SetView(View(painter.ScreenSize(), eye ? *eye : Owner()));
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
