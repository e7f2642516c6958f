#include "engine/view/widgets/scroll.h"

#include <algorithm>
#include <cmath>

#include "engine/world/world.h"

COMPONENT(Scroll)

namespace {
constexpr float glideRate = 10;   // of the way that is left, in a second
constexpr float friction = 2.2f;  // the same for the speed of a fling
constexpr float arrived = 10;     // units from the target

// Beyond its end the content follows the finger less and less.
float Stretch(float offset, float end, float room) {
  const float beyond = offset < 0 ? offset : offset > end ? offset - end : 0;
  if (beyond == 0 || room <= 0) return offset;
  const float seen = std::copysign(room * (1 - 1 / (std::abs(beyond) * 0.55f / room + 1)), beyond);
  return offset - beyond + seen;
}
}  // namespace

Box* Scroll::Content() const {
  for (const Object* child : Owner().Children())
    if (Box* box = Box::Find(*child)) return box;
  return nullptr;
}

void Scroll::OnCreated() {
  TouchTarget::OnCreated();
  GetBox().clips = true;
}

void Scroll::OnHidden() {
  finger_ = -1;
  isDragging_ = false;
  motion_ = Motion::None;
  offset_ = Clamp(offset_);
}

void Scroll::OnEnabledChanged() {
  if (!IsEnabled()) Release();
}

Vec2 Scroll::Range() const {
  const Box* content = Content();
  if (!content) return {};
  const Vec2 over = content->Area().Size() - GetBox().Area().Size();
  return {horizontal ? std::max(0.f, over.x) : 0, vertical ? std::max(0.f, over.y) : 0};
}

Vec2 Scroll::Clamp(Vec2 offset) const {
  const Vec2 range = Range();
  return {std::clamp(offset.x, 0.f, range.x), std::clamp(offset.y, 0.f, range.y)};
}

// The layout keeps its say about where the content stands; its object's own position makes up the difference.
void Scroll::SetOffset(Vec2 offset) {
  Box* content = Content();
  if (!content) return;
  offset_ = offset;
  const Rect view = GetBox().Area(), area = content->Area();
  const Vec2 start = content->origin_;
  Vec2 position = content->Owner().Position();
  if (horizontal) position.x = view.min.x - area.min.x - start.x - offset.x;
  if (vertical) position.y = view.max.y - area.max.y - start.y + offset.y;
  if (position != content->Owner().Position()) content->Owner().SetPosition(position);
  ShowBars();
  Moved();
  moved.Emit();
}

void Scroll::OnResized() {
  Box& box = GetBox();
  if (const Box* content = maxHeight > 0 ? Content() : nullptr)
    box.SetSize({box.size.x, std::min(content->Area().Size().y, maxHeight)});
  SetOffset(isDragging_ || motion_ != Motion::None ? offset_ : Clamp(offset_));
}

void Scroll::ShowBars() {
  const Vec2 range = Range(), room = GetBox().Area().Size();
  const auto part = [](float offset, float range, float room) {  // from the beginning, in shares
    const float length = std::max(0.08f, room / (range + room));
    const float low = std::clamp(offset / range, 0.f, 1.f) * (1 - length);
    return Vec2{low, low + length};
  };
  if (Box* shown = bar.Get()) {
    shown->Owner().SetActive(range.y > 0);
    const Vec2 seen = range.y > 0 ? part(offset_.y, range.y, room.y) : Vec2{0, 1};
    shown->SetAnchor({{shown->anchor.min.x, 1 - seen.y}, {shown->anchor.max.x, 1 - seen.x}});
  }
  if (Box* shown = horizontalBar.Get()) {
    shown->Owner().SetActive(range.x > 0);
    const Vec2 seen = range.x > 0 ? part(offset_.x, range.x, room.x) : Vec2{0, 1};
    shown->SetAnchor({{seen.x, shown->anchor.min.y}, {seen.y, shown->anchor.max.y}});
  }
}

// ---- positions ----

Vec2 Scroll::Position() const {
  const Vec2 range = Range();
  return {range.x > 0 ? offset_.x / range.x : 0, range.y > 0 ? 1 - offset_.y / range.y : 1};
}

void Scroll::SetPosition(Vec2 position) {
  motion_ = Motion::None;
  SetOffset(Clamp(Range().Times({position.x, 1 - position.y})));
}

void Scroll::GlideTo(Vec2 position) { GlideToOffset(Range().Times({position.x, 1 - position.y})); }

void Scroll::GlideToOffset(Vec2 offset) {
  target_ = Clamp(offset);
  motion_ = Motion::Glide;
  hasArrived_ = false;
}

Vec2 Scroll::PositionOf(Vec2 point, Vec2 place) const {
  const Box* content = Content();
  if (!content) return {0, 1};
  const Rect area = content->Area();
  const Vec2 room = GetBox().Area().Size(), range = Range();
  const Vec2 offset = Clamp({point.x - area.min.x - place.x * room.x, area.max.y - point.y - (1 - place.y) * room.y});
  return {range.x > 0 ? offset.x / range.x : 0, range.y > 0 ? 1 - offset.y / range.y : 1};
}

Vec2 Scroll::PositionOf(const Box& widget, Vec2 place) const {
  const Box* content = Content();
  if (!content) return {0, 1};
  const Rect area = widget.Area();
  const Vec2 point = widget.Owner().WorldMatrix().Point(area.min + area.Size().Times(place));
  return PositionOf(content->Owner().WorldMatrix().Inverse().Point(point), place);
}

// ---- fingers ----

bool Scroll::WantsDrag(Vec2 direction) const {
  if (!IsEnabled()) return false;
  const Vec2 range = Range();
  return std::abs(direction.x) > std::abs(direction.y) ? range.x > 0 : range.y > 0;
}

bool Scroll::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down) {
    if (!IsEnabled() || finger_ >= 0) return true;
    finger_ = event.finger;
    motion_ = Motion::None;
    speed_ = {};
    grabbed_ = GetBox().FromScreen(event.position);
    return true;
  }
  if (event.finger != finger_) return true;
  if (event.phase != PointerPhase::Move) {
    Release();
    return true;
  }
  const Vec2 way = GetBox().FromScreen(event.position) - grabbed_;
  if (!isDragging_) {
    if (way.Length() < 20 || !WantsDrag(way)) return true;
    isDragging_ = true;
    grabbed_ += way;
    grabbedOffset_ = lastOffset_ = offset_;
    draggingSince_ = GetWorld().time.real;
    dragBegan.Emit();
    return true;
  }
  const Vec2 range = Range(), room = GetBox().Area().Size();
  SetOffset({horizontal ? Stretch(grabbedOffset_.x - way.x, range.x, room.x) : 0,
             vertical ? Stretch(grabbedOffset_.y + way.y, range.y, room.y) : 0});
  return true;
}

bool Scroll::OnWheel(Vec2 notches) {
  constexpr float step = 220;  // units a notch
  if (!WantsDrag(notches)) return false;
  if (Input::Get().IsHeld(Owner())) return true;
  const Vec2 from = motion_ == Motion::Glide ? target_ : offset_;
  GlideToOffset(from + Vec2{notches.x, -notches.y} * step);
  return true;
}

double Scroll::DragSeconds() const { return GetWorld().time.real - draggingSince_; }

void Scroll::Release() {
  finger_ = -1;
  motion_ = Motion::Free;  // also brings back what was caught beyond its end
  const bool wasDragged = std::exchange(isDragging_, false);
  Released(wasDragged);
  if (wasDragged) dragEnded.Emit();
}

void Scroll::Frame(float) {
  const float seconds = GetWorld().time.realFrame;  // menus move in a paused game, too
  if (seconds <= 0) return;
  if (isDragging_) {
    speed_ = Lerp(speed_, (offset_ - lastOffset_) / seconds, std::min(1.f, seconds * 20));
    lastOffset_ = offset_;
    return;
  }
  if (motion_ == Motion::None) return;
  if (Input::Get().IsHeld(Owner())) return void(speed_ = {});

  Vec2 next = offset_;
  if (motion_ == Motion::Glide) {
    next = Lerp(offset_, target_, std::min(1.f, glideRate * seconds));
    if ((target_ - next).Length() < 0.5f) next = target_, motion_ = Motion::None;
  } else {
    next = offset_ + speed_ * seconds;
    speed_ *= std::exp(-friction * seconds);
    const Vec2 inside = Clamp(next), beyond = next - inside;
    if (beyond.x != 0) speed_.x *= std::exp(-20 * seconds);
    if (beyond.y != 0) speed_.y *= std::exp(-20 * seconds);
    next = inside + beyond * std::exp(-12 * seconds);
    if (speed_.Length() < 15 && beyond.Length() < 0.5f) next = inside, motion_ = Motion::None;
  }
  SetOffset(next);
  if (!hasArrived_ && (target_ - next).Length() <= arrived) {
    hasArrived_ = true;
    Arrived();
  }
}
