/*
 * Moves the content within its view according to offset_, which counts from the content's upper
 * left corner. Fingers, the wheel and the position setters either set the offset at once or choose
 * a motion, which OnUpdate then carries on frame by frame. SetOffset places the content, updates
 * the scroll bars and tells the listeners. A press runs from Down through an optional drag to
 * ReleaseFinger, which starts a fling; a glide heads for targetOffset_ instead. Public positions
 * are ratios that count upwards, so their y is 1 minus the share of the offset.
 */
#include "engine/view/widgets/scroll.h"

#include <algorithm>
#include <cmath>

#include "engine/world/world.h"

COMPONENT(Scroll)

namespace {
constexpr float glideRate = 10;        // the part of the remaining distance that a glide covers in a second
constexpr float friction = 2.2f;       // the part of its speed that a fling loses in a second
constexpr float arrivalDistance = 10;  // the distance from the target, in units, at which OnArrived is called

// Slows the content down when a finger drags it beyond its end. Returns the offset at which the content is shown.
float ApplyRubberBand(float offset, float maxOffset, float viewLength) {
  const float overshoot = offset < 0 ? offset : offset > maxOffset ? offset - maxOffset : 0;
  if (overshoot == 0 || viewLength <= 0) return offset;
  const float end = offset - overshoot;
  // The farther the finger goes, the less the content follows, and it stays within one view length
  // of its end. In a view 400 high, 100 units beyond the end are shown as about 48.
  const float resistance = std::abs(overshoot) * 0.55f / viewLength + 1;
  return end + std::copysign(viewLength * (1 - 1 / resistance), overshoot);
}
}  // namespace

Box* Scroll::Content() const {
  for (const Object* child : Owner().Children())
    if (Box* box = Box::Find(*child)) return box;
  return nullptr;
}

void Scroll::OnCreated() {
  TouchTarget::OnCreated();
  GetBox().clipsChildren = true;
}

void Scroll::OnHidden() {
  finger_ = noFinger;
  isDragging_ = false;
  motion_ = Motion::None;
  offset_ = Clamp(offset_);
}

void Scroll::OnEnabledChanged() {
  // Disabling the view during a drag ends the drag as if the finger had been lifted, so listeners
  // still get dragEnded.
  if (!IsEnabled()) ReleaseFinger();
}

Vec2 Scroll::GetMaxOffset() const {
  const Box* content = Content();
  if (!content) return {};
  // Content 1000 high in a view 400 high gives 600. Content that fits, or an axis that is switched
  // off, gives 0. The result is never negative, so std::clamp gets a valid range in Clamp.
  const Vec2 excess = content->Area().Size() - GetBox().Area().Size();
  return {horizontal ? std::max(0.f, excess.x) : 0, vertical ? std::max(0.f, excess.y) : 0};
}

Vec2 Scroll::Clamp(Vec2 offset) const {
  const Vec2 maxOffset = GetMaxOffset();
  return {std::clamp(offset.x, 0.f, maxOffset.x), std::clamp(offset.y, 0.f, maxOffset.y)};
}

// Moves the content's object instead of its Box, so that scrolling needs no new layout.
void Scroll::SetOffset(Vec2 offset) {
  // The offset isn't limited here, because a drag or a fling may show the content beyond its end.
  // Callers that want a valid position pass it through Clamp first.
  Box* content = Content();
  if (!content) return;
  offset_ = offset;
  const Rect viewArea = GetBox().Area(), contentArea = content->Area();
  const Vec2 layoutPosition = content->layoutPosition_;
  Vec2 position = content->Owner().Position();
  if (horizontal) position.x = viewArea.min.x - contentArea.min.x - layoutPosition.x - offset.x;
  // With y pointing up, a larger offset raises the content: 0 aligns the upper edges, 50 puts the
  // content's upper edge 50 units above the view's.
  if (vertical) position.y = viewArea.max.y - contentArea.max.y - layoutPosition.y + offset.y;
  if (position != content->Owner().Position()) content->Owner().SetPosition(position);
  UpdateScrollbars();
  OnScrolled();
  moved.Emit();
}

void Scroll::OnResized() {
  Box& box = GetBox();
  const bool growsWithContent = maxHeight > 0;
  if (const Box* content = growsWithContent ? Content() : nullptr)
    box.SetSize({box.size.x, std::min(content->Area().Size().y, maxHeight)});
  // Clamping during a drag or a fling would make content beyond its end jump back at once.
  const bool isMoving = isDragging_ || motion_ != Motion::None;
  SetOffset(isMoving ? offset_ : Clamp(offset_));
}

void Scroll::UpdateScrollbars() {
  const Vec2 maxOffset = GetMaxOffset(), viewSize = GetBox().Area().Size();
  struct BarSpan {
    float start, end;
  };
  // Returns where a scroll bar starts and ends within its parent: 0 is the beginning of the parent, 1 its end.
  const auto getBarSpan = [](float offset, float maxOffsetOnAxis, float viewLength) {
    constexpr float minLengthRatio = 0.08f;
    // With 400 of 1000 units visible, the bar takes 0.4 of its parent; at offset 300 of 600 it
    // spans 0.3 to 0.7. The next line divides by maxOffsetOnAxis, so the callers check that it is
    // above 0.
    const float lengthRatio = std::max(minLengthRatio, viewLength / (maxOffsetOnAxis + viewLength));
    const float startRatio = std::clamp(offset / maxOffsetOnAxis, 0.f, 1.f) * (1 - lengthRatio);
    return BarSpan{startRatio, startRatio + lengthRatio};
  };
  if (Box* barBox = verticalBar.Get()) {
    barBox->Owner().SetActive(maxOffset.y > 0);
    const BarSpan span = maxOffset.y > 0 ? getBarSpan(offset_.y, maxOffset.y, viewSize.y) : BarSpan{0, 1};
    // Anchors count from the bottom but the span from the top, so 0 to 0.4 becomes 0.6 to 1.
    barBox->SetAnchor({{barBox->anchor.min.x, 1 - span.end}, {barBox->anchor.max.x, 1 - span.start}});
  }
  if (Box* barBox = horizontalBar.Get()) {
    barBox->Owner().SetActive(maxOffset.x > 0);
    const BarSpan span = maxOffset.x > 0 ? getBarSpan(offset_.x, maxOffset.x, viewSize.x) : BarSpan{0, 1};
    barBox->SetAnchor({{span.start, barBox->anchor.min.y}, {span.end, barBox->anchor.max.y}});
  }
}

// ---- positions ----

Vec2 Scroll::Position() const {
  const Vec2 maxOffset = GetMaxOffset();
  return {maxOffset.x > 0 ? offset_.x / maxOffset.x : 0, maxOffset.y > 0 ? 1 - offset_.y / maxOffset.y : 1};
}

void Scroll::SetPosition(Vec2 scrollRatio) {
  // Otherwise a running glide would pull the content away again in the next update.
  motion_ = Motion::None;
  SetOffset(Clamp(GetMaxOffset().Times({scrollRatio.x, 1 - scrollRatio.y})));
}

void Scroll::ScrollSmoothlyTo(Vec2 scrollRatio) {
  ScrollSmoothlyToOffset(GetMaxOffset().Times({scrollRatio.x, 1 - scrollRatio.y}));
}

void Scroll::ScrollSmoothlyToOffset(Vec2 offset) {
  targetOffset_ = Clamp(offset);
  motion_ = Motion::Glide;
  hasArrived_ = false;
  isMovedByWheel_ = false;
}

void Scroll::ScrollByWheelToOffset(Vec2 offset) {
  // The flag has to be set after this call, which resets it.
  ScrollSmoothlyToOffset(offset);
  isMovedByWheel_ = true;
}

Vec2 Scroll::GetScrollRatioToShowPoint(Vec2 point, Vec2 alignment) const {
  const Box* content = Content();
  if (!content) return {0, 1};
  const Rect area = content->Area();
  const Vec2 viewSize = GetBox().Area().Size(), maxOffset = GetMaxOffset();
  const Vec2 pointInContent{point.x - area.min.x, area.max.y - point.y};  // from the upper left
  const Vec2 pointInView{alignment.x * viewSize.x, (1 - alignment.y) * viewSize.y};
  // A point near an end can't reach its place in the view: 100 units below the top in a view 400
  // high, centring needs offset -100, which becomes 0.
  const Vec2 offset = Clamp(pointInContent - pointInView);
  return {maxOffset.x > 0 ? offset.x / maxOffset.x : 0, maxOffset.y > 0 ? 1 - offset.y / maxOffset.y : 1};
}

Vec2 Scroll::GetScrollRatioToShow(const Box& widget, Vec2 alignment) const {
  const Box* content = Content();
  if (!content) return {0, 1};
  const Rect widgetArea = widget.Area();
  const Vec2 point = widget.Owner().WorldMatrix().TransformPoint(widgetArea.min + widgetArea.Size().Times(alignment));
  const Vec2 pointInContent = content->Owner().WorldMatrix().Inverse().TransformPoint(point);
  return GetScrollRatioToShowPoint(pointInContent, alignment);
}

// ---- fingers ----

bool Scroll::WantsDrag(Vec2 direction) const {
  if (!IsEnabled()) return false;
  const Vec2 maxOffset = GetMaxOffset();
  const bool isHorizontalDrag = std::abs(direction.x) > std::abs(direction.y);
  return isHorizontalDrag ? maxOffset.x > 0 : maxOffset.y > 0;
}

bool Scroll::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down) {
    if (!IsEnabled() || finger_ >= 0) return true;
    finger_ = event.finger;
    motion_ = Motion::None;
    speed_ = {};
    dragStartPoint_ = GetBox().FromScreen(event.position);
    return true;
  }
  if (event.finger != finger_) return true;
  if (event.phase != PointerPhase::Move) {
    ReleaseFinger();
    return true;
  }
  const Vec2 movement = GetBox().FromScreen(event.position) - dragStartPoint_;
  if (!isDragging_) {
    if (movement.Length() < Input::minDragDistance || !WantsDrag(movement)) return true;
    isDragging_ = true;
    // Counts from here on, so the content doesn't jump by the distance that was needed to begin
    // the drag.
    dragStartPoint_ += movement;
    dragStartOffset_ = lastOffset_ = offset_;
    dragStartTime_ = GetWorld().time.real;
    dragBegan.Emit();
    return true;
  }
  const Vec2 maxOffset = GetMaxOffset(), viewSize = GetBox().Area().Size();
  SetOffset({horizontal ? ApplyRubberBand(dragStartOffset_.x - movement.x, maxOffset.x, viewSize.x) : 0,
             vertical ? ApplyRubberBand(dragStartOffset_.y + movement.y, maxOffset.y, viewSize.y) : 0});
  return true;
}

bool Scroll::OnWheel(Vec2 steps) {
  constexpr float unitsPerStep = 220;  // in canvas units
  if (!WantsDrag(steps)) return false;
  if (Input::Get().IsPressedByFinger(Owner())) return true;
  // Steps add up from the target: two quick steps end 440 units away, however far the first glide
  // has come.
  const Vec2 start = motion_ == Motion::Glide ? targetOffset_ : offset_;
  ScrollByWheelToOffset(start + Vec2{steps.x, -steps.y} * unitsPerStep);
  return true;
}

bool Scroll::HasJustMovedByItself() const { return GetWorld().time.real < positionNoticedAt_; }

double Scroll::DragSeconds() const { return GetWorld().time.real - dragStartTime_; }

void Scroll::ReleaseFinger() {
  finger_ = noFinger;
  motion_ = Motion::Fling;  // also moves content back that was stopped beyond its end
  // The drag state is cleared and Fling is set before the callbacks run, so OnReleased can replace
  // the fling with a glide.
  const bool wasDragged = std::exchange(isDragging_, false);
  OnReleased(wasDragged);
  if (wasDragged) dragEnded.Emit();
}

void Scroll::OnUpdate(float) {
  const float seconds = GetWorld().time.realFrameSeconds;  // menus also move while the game is paused
  if (seconds <= 0) return;
  if (isDragging_) {
    // Averages the speed over several frames; at 60 frames per second, each new value counts for a
    // third. A finger that rests before it is lifted lets the speed die down, so the content
    // doesn't slide on.
    speed_ = Lerp(speed_, (offset_ - lastOffset_) / seconds, std::min(1.f, seconds * 20));
    lastOffset_ = offset_;
    return;
  }
  if (motion_ == Motion::None) return;
  // A finger holds the content still but keeps the motion: afterwards a glide goes on, while a
  // fling has lost its speed and only returns from beyond the end.
  if (Input::Get().IsPressedByFinger(Owner())) return void(speed_ = {});

  Vec2 next = offset_;
  const bool isGliding = motion_ == Motion::Glide;
  if (isGliding) {
    // At 60 frames per second, each frame covers a sixth of the rest. The limit of 1 keeps a long
    // frame from shooting past the target.
    next = Lerp(offset_, targetOffset_, std::min(1.f, glideRate * seconds));
    if ((targetOffset_ - next).Length() < 0.5f) next = targetOffset_, motion_ = Motion::None;
  } else {
    next = offset_ + speed_ * seconds;
    speed_ *= std::exp(-friction * seconds);
    // Beyond the end, speed and distance both shrink quickly: after 1/60 second, about 82% of the
    // distance is left. Once both are small, the fling ends exactly inside.
    const Vec2 inside = Clamp(next), beyond = next - inside;
    if (beyond.x != 0) speed_.x *= std::exp(-20 * seconds);
    if (beyond.y != 0) speed_.y *= std::exp(-20 * seconds);
    next = inside + beyond * std::exp(-12 * seconds);
    if (speed_.Length() < 15 && beyond.Length() < 0.5f) next = inside, motion_ = Motion::None;
  }
  // A glide gets slow long before its end, so the player already sees what the view will show. If he turns the wheel
  // himself, he also expects the new position, and aims sooner.
  const float minFastSpeed = isGliding ? 400 : 100;  // units per second
  const double secondsToNoticePosition = isGliding && isMovedByWheel_ ? 0.2 : 0.4;
  if ((next - offset_).Length() > minFastSpeed * seconds)
    positionNoticedAt_ = GetWorld().time.real + secondsToNoticePosition;
  SetOffset(next);
  if (!hasArrived_ && (targetOffset_ - next).Length() <= arrivalDistance) {
    // Set before the call, because OnArrived may start the next glide, which resets it.
    hasArrived_ = true;
    OnArrived();
  }
}
