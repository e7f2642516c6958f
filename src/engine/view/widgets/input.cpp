#include "engine/view/widgets/input.h"

#include <SDL2/SDL.h>

#include <cmath>

#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

Input& Input::Get() {
  static Input input;
  if (World::Exists() && input.worldId_ != World::Current().Root().Id()) {
    World& world = World::Current();
    input.worldId_ = world.Root().Id();
    input.pendingEvents_.clear();
    input.fingers_.clear();
    input.lastTap_ = {};
    input.focus_ = nullptr;
    input.DropComposition();
    input.inputSubscription_ = world.input.Listen([] { Get().Dispatch(); });
  }
  return input;
}

void Input::Tap(Vec2 pixel) {
  Post(PointerEvent{PointerPhase::Down, pixel});
  Post(PointerEvent{PointerPhase::Up, pixel});
}

namespace {
// Finds the frontmost visible object with a name or path.
Object* FindShown(const Object& parent, std::string_view path) {
  const size_t slash = path.find('/');
  const std::vector<Object*>& children = parent.Children();
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if (!(*child)->IsShown()) continue;
    if (Object* found = FindShown(**child, path)) return found;
    if ((*child)->Name() != path.substr(0, slash)) continue;
    if (slash == std::string_view::npos) return *child;
    if (Object* found = FindShown(**child, path.substr(slash + 1))) return found;
  }
  return nullptr;
}
}  // namespace

bool Input::Tap(World&, std::string_view widget) {
  const std::vector<Canvas*>& canvases = Canvas::All();
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas) {
    const Object* object = FindShown((*canvas)->Owner(), widget);
    const Box* box = object ? Box::Find(*object) : nullptr;
    if (!box) continue;
    const Vec2 pixel = box->ToScreen(box->Area().Center());
    for (const TouchTarget* target : TouchTarget::AllAt(pixel)) {
      if (target->Owner().IsSameOrBelow(*object) || object->IsSameOrBelow(target->Owner())) return Tap(pixel), true;
      if (!dynamic_cast<const PassThrough*>(target)) return false;
    }
    return false;
  }
  return false;
}

void Input::CancelAll() {
  while (!fingers_.empty()) {
    PointerEvent event = fingers_.back().last;
    event.phase = PointerPhase::Cancel;
    DispatchPointer(event);
  }
}

bool Input::IsHeld(const Object& widget) const {
  return std::ranges::any_of(fingers_, [&](const Finger& finger) {
    return finger.capturedBy && finger.capturedBy->Owner().IsSameOrBelow(widget);
  });
}

// ---- fingers ----

void Input::Finger::CaptureBy(TouchTarget& target) {
  capturedBy = target;
  pressedPoint = target.GetBox().FromScreen(down.position);
}

void Input::Dispatch() {
  CancelInvalidTouches();
  currentEvents_.swap(pendingEvents_);  // Events that are posted during this loop are handled in the next frame.
  for (size_t i = 0; i < currentEvents_.size(); ++i) {
    const PendingEvent& pendingEvent = currentEvents_[i];
    if (pendingEvent.kind == EventKind::Pointer)
      DispatchPointer(pendingEvent.pointer);
    else if (pendingEvent.kind == EventKind::Key)
      DispatchKey(pendingEvent.key);
    else if (pendingEvent.kind == EventKind::Wheel)
      DispatchWheel(pendingEvent.wheel);
    else
      DispatchText(pendingEvent.text, pendingEvent.kind == EventKind::Composition);
    CancelInvalidTouches();
  }
  currentEvents_.clear();
}

// Whether another widget is now in front of the pressed point, also if the pressed widget has moved since then.
bool Input::IsCovered(const Finger& finger, const TouchTarget& capturedBy) {
  for (const TouchTarget* target : TouchTarget::AllAt(capturedBy.GetBox().ToScreen(finger.pressedPoint))) {
    if (target->Owner().IsSameOrBelow(capturedBy.Owner())) return false;
    const auto& passed = finger.passedTargets;
    if (dynamic_cast<const PassThrough*>(target) || std::find(passed.begin(), passed.end(), target) != passed.end())
      continue;
    return target->GetBox().IsDrawnInFrontOf(capturedBy.GetBox());
  }
  return false;
}

// Ends a touch if its widget was hidden or covered, or if the widget's canvas no longer takes taps.
void Input::CancelInvalidTouches() {
  for (size_t i = 0; i < fingers_.size(); ++i) {
    TouchTarget* capturedBy = fingers_[i].capturedBy.Get();
    if (!capturedBy) continue;
    const Canvas* canvas = capturedBy->GetBox().GetCanvas();
    if (capturedBy->Owner().IsShown() && canvas && canvas->takesInput && !IsCovered(fingers_[i], *capturedBy)) continue;
    PointerEvent event = fingers_[i].last;
    event.phase = PointerPhase::Cancel;
    fingers_[i].capturedBy = nullptr;
    capturedBy->OnPointer(event);
  }
}

// Whether this is the second tap of a double tap whose first tap was for another target. `target` is null if the second
// tap is for the world. The two taps may be up to `maxDistance` units apart.
bool Input::IsSecondTapForAnother(Vec2 position, const TouchTarget* target) const {
  constexpr float maxDistance = 60;
  if (lastTap_.time < 0 || (target ? lastTap_.capturedBy == target : lastTap_.isCapturedByWorld)) return false;
  const Button* button = dynamic_cast<const Button*>(target);
  const double maxSeconds = button && button->hasTapDelay ? 0.5 : 0.3;  // seconds
  return World::Current().time.real - lastTap_.time <= maxSeconds &&
         (Canvas::FromScreen(position) - Canvas::FromScreen(lastTap_.position)).Length() <= maxDistance;
}

// Sends a Down event to the targets under the finger until one of them captures the finger. If none does, the world
// captures it, unless the world already has another finger.
void Input::FindTarget(Finger& finger) const {
  const Vec2 position = finger.down.position;
  std::vector<Handle<TouchTarget>> targets;
  for (TouchTarget* target : TouchTarget::AllAt(position)) targets.push_back(target);
  for (const Handle<TouchTarget>& target : targets) {
    if (!target || !target->Owner().IsShown()) continue;
    if (IsSecondTapForAnother(position, target.Get())) {
      if (dynamic_cast<const PassThrough*>(target.Get())) continue;
      finger.isCaptured = finger.isIgnored = true;
      return;
    }
    if (!target->OnPointer(finger.down)) {
      finger.passedTargets.push_back(target);
      continue;
    }
    finger.isCaptured = true;
    if (target) finger.CaptureBy(*target);
    return;
  }
  finger.isIgnored = IsSecondTapForAnother(position, nullptr);
  finger.isCapturedByWorld = !finger.isIgnored && std::none_of(fingers_.begin(), fingers_.end(),
                                                               [](const Finger& f) { return f.isCapturedByWorld; });
}

void Input::DispatchPointer(const PointerEvent& event) {
  const auto findFinger = [&] {
    return std::find_if(fingers_.begin(), fingers_.end(),
                        [&](const Finger& f) { return f.down.finger == event.finger; });
  };
  auto finger = findFinger();
  if (event.phase == PointerPhase::Down) {
    if (finger != fingers_.end()) return;
    down.Emit(event);
    Finger newFinger{.down = event, .last = event, .focus = focus_};
    FindTarget(newFinger);
    fingers_.push_back(newFinger);
    if (newFinger.isCapturedByWorld) worldPointer.Emit(event);
    return;
  }

  if (finger == fingers_.end()) return;
  finger->last = event;
  if (event.phase == PointerPhase::Move) {
    constexpr float minDragDistance = 20;  // a shorter movement is still a tap
    const Vec2 offset = Canvas::FromScreen(event.position) - Canvas::FromScreen(finger->down.position);
    if (!finger->isDragging && offset.Length() > minDragDistance) {
      finger->isDragging = true;
      StartDrag(*finger, offset);
      finger = findFinger();
      if (finger == fingers_.end()) return;
    }
  }
  const Finger state = *finger;
  if (event.phase != PointerPhase::Move) fingers_.erase(finger);
  const bool isUp = event.phase == PointerPhase::Up && !state.isIgnored;
  const bool isOutsideTextField = isUp && state.focus && state.focus == focus_ && !(state.capturedBy == state.focus);
  if (isOutsideTextField) FinishComposition();
  if (isUp && !state.isDragging)
    lastTap_ = {state.down.position, World::Current().time.real, state.capturedBy, state.isCapturedByWorld};
  if (TouchTarget* capturedBy = state.capturedBy.Get()) capturedBy->OnPointer(event);
  if (state.isCapturedByWorld) worldPointer.Emit(event);
  // Typing ends after a tap outside of the text field. The focus is only removed now, so that the tapped button still
  // finds the text as it was typed.
  if (isOutsideTextField && state.focus == focus_) SetFocus(nullptr);
}

// Looks for a target that wants the drag, from the target that has captured the finger up through its parents. The
// first one captures the finger.
void Input::StartDrag(Finger& finger, Vec2 offset) {
  TouchTarget* capturedBy = finger.capturedBy.Get();
  if (!capturedBy) return;
  for (const Object* object = &capturedBy->Owner(); object; object = object->Parent()) {
    const Box* box = Box::Find(*object);
    if (!box) continue;
    for (TouchTarget* target : box->GetParts().touchTargets) {
      if (!target->WantsDrag(offset)) continue;
      if (target == capturedBy) return;
      finger.CaptureBy(*target);
      PointerEvent event = finger.down;
      event.phase = PointerPhase::Cancel;
      const Handle<TouchTarget> newTarget = target;
      capturedBy->OnPointer(event);
      event.phase = PointerPhase::Down;
      if (newTarget) newTarget->OnPointer(event);
      return;
    }
  }
}

namespace {
// Returns the frontmost widget that doesn't let taps through, or null.
const Object* FindFrontWidget(Vec2 pixel) {
  for (const TouchTarget* target : TouchTarget::AllAt(pixel))
    if (!dynamic_cast<const PassThrough*>(target)) return &target->Owner();
  return nullptr;
}
}  // namespace

// Sends a turn of the mouse wheel to the frontmost widget under the pointer, then to its parents, until one uses it. If
// none does, tries again with the two axes swapped, so that a vertical wheel also scrolls horizontal lists. In wide
// windows, a pointer beside the column in the centre also scrolls the lists of the column.
void Input::DispatchWheel(const WheelEvent& event) {
  constexpr float columnWidth = 1080;
  const Vec2 point = Canvas::FromScreen(event.position);
  const bool isBeside = std::abs(point.x) > columnWidth / 2;
  const Object* const fronts[] = {FindFrontWidget(event.position),
                                  isBeside ? FindFrontWidget(Canvas::ToScreen({0, point.y})) : nullptr};
  for (const Vec2 steps : {event.steps, Vec2{-event.steps.y, -event.steps.x}})
    for (const Object* front : fronts)
      for (const Object* object = front; object; object = object->Parent())
        if (const Box* box = Box::Find(*object))
          for (TouchTarget* target : box->GetParts().touchTargets)
            if (target->OnWheel(steps)) return;
}

// ---- keys ----

void Input::DispatchKey(const KeyEvent& event) {
  const bool isBack = event.key == SDLK_ESCAPE || event.key == SDLK_AC_BACK;
  if (isBack && event.isRepeat) return;
  TouchTarget* focus = Focus();
  if (focus && focus->OnKey(event)) return;
  if (isBack)
    back.Emit();
  else
    key.Emit(event);
}

TouchTarget* Input::Focus() const { return focus_.Get(); }

void Input::SetFocus(TouchTarget* target) {
  if (Focus() == target) return;
  FinishComposition();
  const Handle<TouchTarget> old = std::exchange(focus_, target);
  if (old) old->OnFocusLost();
}

// ---- text ----

// After DropComposition, the input method may still send the dropped text, often only when the player types again. It
// is then the first finished text, and is ignored.
void Input::DispatchText(const std::string& text, bool isComposing) {
  if (isComposing && text.empty() && composition_.empty()) return;
  if (const std::string droppedText = std::exchange(droppedText_, {});
      !isComposing && !droppedText.empty() && text == droppedText)
    return;
  TouchTarget* focus = Focus();
  if (!focus) return;
  composition_ = isComposing ? text : std::string();
  focus->OnText(text, isComposing);
}

void Input::DropComposition() {
  if (composition_.empty()) return;
  droppedText_ = std::exchange(composition_, {});
  needsInputMethodReset_ = true;
}

void Input::FinishComposition() {
  const std::string typed = composition_;
  DropComposition();
  if (TouchTarget* focus = Focus(); focus && !typed.empty()) focus->OnText(typed, false);
}

namespace {
std::string& GetLocalClipboard() {
  static std::string text;
  return text;
}
}  // namespace

std::string Input::Clipboard() {
  if (!SDL_WasInit(SDL_INIT_VIDEO)) return GetLocalClipboard();
  char* systemText = SDL_GetClipboardText();
  std::string text = systemText ? systemText : "";
  SDL_free(systemText);
  return text;
}

void Input::SetClipboard(const std::string& text) {
  GetLocalClipboard() = text;
  if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}
