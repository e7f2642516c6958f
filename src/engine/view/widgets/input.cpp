#include "engine/view/widgets/input.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <cmath>
#include <typeinfo>

#include "engine/view/widgets/scroll.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

Input& Input::Get() {
  static Input input;
  const bool isNewWorld = World::Exists() && input.worldId_ != World::Current().Root().Id();
  if (isNewWorld) {
    World& world = World::Current();
    input.worldId_ = world.Root().Id();
    input.pendingEvents_.clear();
    input.fingers_.clear();
    input.lastTaps_.clear();
    input.repeatedTaps_.clear();
    input.focus_ = nullptr;
    input.DropTextBeingComposed();
    input.inputSubscription_ = world.inputPhaseStarted.Listen([] { Get().DispatchPendingEvents(); });
  }
  return input;
}

void Input::Tap(Vec2 pixel) {
  Post(PointerEvent{PointerPhase::Down, pixel});
  Post(PointerEvent{PointerPhase::Up, pixel});
}

namespace {
// Searches the object tree of `parent` for the frontmost visible object with this name or path.
Object* FindShownDescendant(const Object& parent, std::string_view nameOrPath) {
  const size_t slash = nameOrPath.find('/');
  const std::vector<Object*>& children = parent.Children();
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if (!(*child)->IsShown()) continue;
    if (Object* found = FindShownDescendant(**child, nameOrPath)) return found;
    if ((*child)->Name() != nameOrPath.substr(0, slash)) continue;
    if (slash == std::string_view::npos) return *child;
    if (Object* found = FindShownDescendant(**child, nameOrPath.substr(slash + 1))) return found;
  }
  return nullptr;
}
}  // namespace

bool Input::Tap(World&, std::string_view widgetName) {
  const std::vector<Canvas*>& canvases = Canvas::All();
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas) {
    const Object* widget = FindShownDescendant((*canvas)->Owner(), widgetName);
    const Box* box = widget ? Box::Find(*widget) : nullptr;
    if (!box) continue;
    const Vec2 pixel = box->ToScreen(box->Area().Center());
    for (const TouchTarget* target : TouchTarget::FindAllAt(pixel)) {
      const bool belongsToWidget =
          target->Owner().IsSameOrDescendantOf(*widget) || widget->IsSameOrDescendantOf(target->Owner());
      if (belongsToWidget) return Tap(pixel), true;
      if (!PassThrough::LetsTapsThrough(*target)) return false;
    }
    return false;
  }
  return false;
}

void Input::CancelAllTouches() {
  // Fingers that went down in this frame aren't in `fingers_` yet.
  for (size_t i = 0, count = pendingEvents_.size(); i < count; ++i) {
    PointerEvent event = pendingEvents_[i].pointer;
    if (pendingEvents_[i].kind != EventKind::Pointer || event.phase != PointerPhase::Down) continue;
    event.phase = PointerPhase::Cancel;
    Post(event);
  }
  while (!fingers_.empty()) {
    PointerEvent event = fingers_.back().lastEvent;
    event.phase = PointerPhase::Cancel;
    DispatchPointerAndUpdateFingers(event);
  }
}

bool Input::IsPressedByFinger(const Object& widget) const {
  return std::ranges::any_of(fingers_, [&](const Finger& finger) {
    return finger.capturedBy && finger.capturedBy->Owner().IsSameOrDescendantOf(widget);
  });
}

// ---- fingers ----

void Input::Finger::CaptureBy(TouchTarget& target) {
  capturedBy = target;
  pressedPoint = target.GetBox().FromScreen(downEvent.position);
}

void Input::DispatchPendingEvents() {
  CancelInvalidTouches();
  currentEvents_.swap(pendingEvents_);  // Events that are posted during this loop are handled in the next frame.
  for (size_t i = 0; i < currentEvents_.size(); ++i) {
    const PendingEvent& pendingEvent = currentEvents_[i];
    if (pendingEvent.kind == EventKind::Pointer)
      DispatchPointerAndUpdateFingers(pendingEvent.pointer);
    else if (pendingEvent.kind == EventKind::Key)
      DispatchKey(pendingEvent.key);
    else if (pendingEvent.kind == EventKind::Wheel)
      DispatchWheel(pendingEvent.wheel);
    else
      DispatchText(pendingEvent.text, pendingEvent.kind == EventKind::TextBeingComposed);
    CancelInvalidTouches();
  }
  currentEvents_.clear();
}

// Whether another widget now covers the point that the finger has pressed.
bool Input::IsCovered(const Finger& finger, const TouchTarget& capturingTarget) {
  for (const TouchTarget* target : TouchTarget::FindAllAt(capturingTarget.GetBox().ToScreen(finger.pressedPoint))) {
    if (target->Owner().IsSameOrDescendantOf(capturingTarget.Owner())) return false;
    const auto& refusing = finger.refusingTargets;
    const bool hasRefusedFinger = std::find(refusing.begin(), refusing.end(), target) != refusing.end();
    const bool ignoresFinger = hasRefusedFinger || PassThrough::LetsTapsThrough(*target);
    if (!ignoresFinger) return target->GetBox().IsDrawnInFrontOf(capturingTarget.GetBox());
  }
  return false;
}

// Ends the touches of widgets that were hidden or covered, or whose canvas no longer takes input.
void Input::CancelInvalidTouches() {
  for (size_t i = 0; i < fingers_.size(); ++i) {
    TouchTarget* capturingTarget = fingers_[i].capturedBy.Get();
    if (!capturingTarget) continue;
    const Canvas* canvas = capturingTarget->GetBox().GetCanvas();
    const bool isValid =
        capturingTarget->Owner().IsShown() && canvas && canvas->takesInput && !IsCovered(fingers_[i], *capturingTarget);
    if (isValid) continue;
    PointerEvent event = fingers_[i].lastEvent;
    event.phase = PointerPhase::Cancel;
    fingers_[i].capturedBy = nullptr;
    capturingTarget->OnPointer(event);
  }
}

// Whether this tap follows a tap on another target within `maxSeconds`. `target` is null if the tap hits the world.
bool Input::IsTooSoonAfterTapOnOtherTarget(const PointerEvent& downEvent, const TouchTarget* target,
                                           double maxSeconds) const {
  const auto fingerAndTap = lastTaps_.find(downEvent.finger);
  if (fingerAndTap == lastTaps_.end()) return false;
  const LastTap& lastTap = fingerAndTap->second;
  const bool hasSameTarget = target ? lastTap.capturedBy == target : lastTap.isCapturedByWorld;
  if (hasSameTarget) return false;
  const Button* button = dynamic_cast<const Button*>(target);
  // Buttons that ignore early taps also ignore the second tap of a slow double tap. Other buttons accept it sooner,
  // because a player may quickly tap the next button that appears at the same place.
  if (button && button->ignoresEarlyTaps) maxSeconds = std::max(maxSeconds, double(button->delay) + 0.3);
  constexpr float maxDistance = 60;
  const double secondsSinceLastTap = World::Current().time.real - lastTap.time;
  const float distanceFromLastTap =
      (Canvas::FromScreen(downEvent.position) - Canvas::FromScreen(lastTap.position)).Length();
  return secondsSinceLastTap <= maxSeconds && distanceFromLastTap <= maxDistance;
}

namespace {
// Whether this target only protects or moves what is behind or in it, so that a tap on it does nothing.
bool IsBackground(const TouchTarget& target) {
  return typeid(target) == typeid(TouchTarget) || dynamic_cast<const Scroll*>(&target);
}

// Fingers often land a little beside a small button. If `background` does nothing with a tap, returns a small button
// near the pixel, or null if there is none. Leaves out large buttons, because a player who means them hits them. Also
// leaves out buttons that ignore early taps, because a player must not buy something that he hasn't touched.
Button* FindButtonBeside(const TouchTarget& background, Vec2 pixel) {
  if (!IsBackground(background)) return nullptr;
  const auto getScroll = [](const TouchTarget& target) { return target.Owner().GetInSelfOrParents<Scroll>(); };
  const Scroll* scroll = getScroll(background);
  if (scroll && scroll->HasJustMovedByItself()) return nullptr;  // the player only wants to stop the list
  constexpr float maxLengthOfShorterSide = 130;                  // of a small button, in canvas units
  const Vec2 point = Canvas::FromScreen(pixel);
  for (const float distance : {Button::maxDistanceOutside / 2, Button::maxDistanceOutside})
    for (const Vec2 direction : {Vec2{0, 1}, {0, -1}, {1, 0}, {-1, 0}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}) {
      const std::vector<TouchTarget*> targets = TouchTarget::FindAllAt(Canvas::ToScreen(point + direction * distance));
      const auto front = std::ranges::find_if_not(targets, [](auto* t) { return PassThrough::LetsTapsThrough(*t); });
      Button* button = front == targets.end() ? nullptr : dynamic_cast<Button*>(*front);
      if (!button || !button->IsEnabled() || button->ignoresEarlyTaps) continue;
      const Vec2 size = button->GetBox().CanvasArea().Size();
      if (std::min(size.x, size.y) > maxLengthOfShorterSide) continue;
      const bool isInFront = button->Owner().IsSameOrDescendantOf(background.Owner()) ||
                             button->GetBox().IsDrawnInFrontOf(background.GetBox());
      // If the finger drags, the list under it must still follow.
      if (isInFront && getScroll(*button) == scroll) return button;
    }
  return nullptr;
}
}  // namespace

// Sends a Down event to each target under the finger, until a target captures the finger. If no target does, the world
// captures the finger. A target or world that is hidden behind the picture of a PassThrough doesn't get the tap.
void Input::FindTarget(Finger& finger) const {
  const Vec2 position = finger.downEvent.position;
  std::vector<Handle<TouchTarget>> targets;
  for (TouchTarget* target : TouchTarget::FindAllAt(position)) targets.push_back(target);
  bool isBehindPicture = false;
  for (Handle<TouchTarget> target : targets) {
    if (!target || !target->Owner().IsShown()) continue;
    constexpr double maxDoubleTapSeconds = 0.6;  // of a slow double tap
    if (Button* button = FindButtonBeside(*target, position);
        button && !IsTooSoonAfterTapOnOtherTarget(finger.downEvent, button, maxDoubleTapSeconds))
      target = button;
    const bool isPassThrough = dynamic_cast<const PassThrough*>(target.Get());
    if (isPassThrough && !PassThrough::LetsTapsThrough(*target)) isBehindPicture = true;
    const bool isTooSoon = IsTooSoonAfterTapOnOtherTarget(finger.downEvent, target.Get());
    if (isPassThrough && isTooSoon) continue;
    if (isTooSoon || (isBehindPicture && !isPassThrough)) {
      finger.isIgnored = isTooSoon;
      finger.untappedTarget = target;
      return;
    }
    if (!target->OnPointer(finger.downEvent)) {
      finger.refusingTargets.push_back(target);
      continue;
    }
    if (target) finger.CaptureBy(*target);
    return;
  }
  finger.isIgnored = IsTooSoonAfterTapOnOtherTarget(finger.downEvent, nullptr);
  const bool isWorldPressed = std::ranges::any_of(fingers_, [](const Finger& f) { return f.isCapturedByWorld; });
  finger.isCapturedByWorld = !finger.isIgnored && !isBehindPicture && !isWorldPressed;
}

void Input::UpdateRepeatedTaps(const PointerEvent& downEvent) {
  constexpr double minPause = 0.45;   // seconds
  constexpr float maxDistance = 200;  // in canvas units, because fingers don't hit the same place again
  const double now = World::Current().time.real;
  const Vec2 point = Canvas::FromScreen(downEvent.position);
  RepeatedTaps& taps = repeatedTaps_[downEvent.finger];
  const bool isRepeated = now - taps.lastTime < minPause && (point - taps.lastPoint).Length() <= maxDistance;
  taps = {isRepeated ? taps.startTime : now, now, point};
}

void Input::DispatchPointerAndUpdateFingers(const PointerEvent& event) {
  const auto findFinger = [&] {
    return std::find_if(fingers_.begin(), fingers_.end(),
                        [&](const Finger& f) { return f.downEvent.finger == event.finger; });
  };
  auto finger = findFinger();
  if (event.phase == PointerPhase::Down) {
    if (finger != fingers_.end()) return;
    down.Emit(event);
    UpdateRepeatedTaps(event);
    Finger newFinger{.downEvent = event, .lastEvent = event, .focus = focus_};
    FindTarget(newFinger);
    fingers_.push_back(newFinger);
    if (newFinger.isCapturedByWorld) pointerOutsideWidgets.Emit(event);
    return;
  }

  if (finger == fingers_.end()) return;
  finger->lastEvent = event;
  if (event.phase == PointerPhase::Move) {
    const Vec2 offset = Canvas::FromScreen(event.position) - Canvas::FromScreen(finger->downEvent.position);
    // A quick drag can begin in a wrong direction. So each movement is checked until a target wants the drag.
    if (!finger->hasDragTarget && offset.Length() > minDragDistance) {
      finger->isDragging = true;
      GiveFingerToDragTarget(*finger, offset);
      finger = findFinger();
      if (finger == fingers_.end()) return;
    }
  }
  const Finger state = *finger;
  if (event.phase != PointerPhase::Move) fingers_.erase(finger);
  const bool isUp = event.phase == PointerPhase::Up && !state.isIgnored;
  const bool isOutsideTextField = isUp && state.focus && state.focus == focus_ && !(state.capturedBy == state.focus);
  if (isOutsideTextField) CommitTextBeingComposed();
  const bool isTap = isUp && (!state.isDragging || dynamic_cast<const Button*>(state.capturedBy.Get()));
  if (isTap)
    lastTaps_[event.finger] = {state.downEvent.position, World::Current().time.real, state.capturedBy,
                               state.isCapturedByWorld};
  if (TouchTarget* capturedBy = state.capturedBy.Get()) capturedBy->OnPointer(event);
  if (state.isCapturedByWorld) pointerOutsideWidgets.Emit(event);
  // A tap outside of the text field ends the typing. If the tap hits a button, the button can use the text first.
  if (isOutsideTextField && state.focus == focus_) SetFocus(nullptr);
}

// Finds the first target that wants to handle the drag, and sends it the finger's events from now on. Asks the target
// that receives these events now, and then the targets on its parents. If the pressed target must not get the tap, asks
// only the lists around this target.
void Input::GiveFingerToDragTarget(Finger& finger, Vec2 dragOffset) {
  const Handle<TouchTarget> previousTarget = finger.capturedBy;
  const TouchTarget* pressedTarget = previousTarget ? previousTarget.Get() : finger.untappedTarget.Get();
  if (!pressedTarget) return;
  for (const Object* object = &pressedTarget->Owner(); object; object = object->Parent()) {
    const Box* box = Box::Find(*object);
    if (!box) continue;
    for (TouchTarget* target : box->GetWidgetComponents().touchTargets) {
      if (!target->WantsDrag(dragOffset)) continue;
      if (finger.untappedTarget && !dynamic_cast<const Scroll*>(target)) continue;
      finger.hasDragTarget = true;
      if (target == previousTarget.Get()) return;
      finger.CaptureBy(*target);
      PointerEvent event = finger.downEvent;
      const Handle<TouchTarget> newTarget = target;
      event.phase = PointerPhase::Cancel;
      if (previousTarget) previousTarget->OnPointer(event);
      event.phase = PointerPhase::Down;
      if (newTarget) newTarget->OnPointer(event);
      return;
    }
  }
}

namespace {
// Returns the frontmost widget that isn't a PassThrough, or null.
const Object* FindFrontWidgetAt(Vec2 pixel) {
  for (const TouchTarget* target : TouchTarget::FindAllAt(pixel))
    if (!dynamic_cast<const PassThrough*>(target)) return &target->Owner();
  return nullptr;
}

// A PassThrough reacts to the wheel, but the widgets behind it still get the event.
void NotifyPassThroughsInFront(Vec2 pixel, Vec2 wheelSteps) {
  std::vector<Handle<TouchTarget>> targets;
  for (TouchTarget* target : TouchTarget::FindAllAt(pixel)) {
    if (!dynamic_cast<const PassThrough*>(target)) break;
    targets.push_back(target);
  }
  for (const Handle<TouchTarget>& target : targets)
    if (target) target->OnWheel(wheelSteps);
}
}  // namespace

// Sends the event to the frontmost widget under the pointer, then to its parents, until a widget uses the event. If no
// widget uses the event, tries again with exchanged axes, so that a vertical wheel also scrolls horizontal lists. In a
// wide window, the game's screens fill only a column in the middle. The wheel also works beside this column.
void Input::DispatchWheel(const WheelEvent& event) {
  NotifyPassThroughsInFront(event.position, event.steps);
  constexpr float portraitWidth = 1080;
  const Vec2 point = Canvas::FromScreen(event.position);
  const bool isBesidePortraitArea = std::abs(point.x) > portraitWidth / 2;
  const Object* const widgetAtPointer = FindFrontWidgetAt(event.position);
  const Object* const widgetAtSameHeight =
      isBesidePortraitArea ? FindFrontWidgetAt(Canvas::ToScreen({0, point.y})) : nullptr;
  const Vec2 stepsOnOtherAxis{-event.steps.y, -event.steps.x};
  for (const Vec2 steps : {event.steps, stepsOnOtherAxis})
    for (const Object* frontWidget : {widgetAtPointer, widgetAtSameHeight})
      for (const Object* object = frontWidget; object; object = object->Parent())
        if (const Box* box = Box::Find(*object))
          for (TouchTarget* target : box->GetWidgetComponents().touchTargets)
            if (target->OnWheel(steps)) return;
}

// ---- keys ----

void Input::DispatchKey(const KeyEvent& event) {
  const bool isBackKey = event.key == SDLK_ESCAPE || event.key == SDLK_AC_BACK;
  if (isBackKey && event.isRepeat) return;
  TouchTarget* focus = Focus();
  if (focus && focus->OnKey(event)) return;
  if (isBackKey)
    backPressed.Emit();
  else
    keyPressed.Emit(event);
}

TouchTarget* Input::Focus() const { return focus_.Get(); }

void Input::SetFocus(TouchTarget* target) {
  if (Focus() == target) return;
  CommitTextBeingComposed();
  const Handle<TouchTarget> previousFocus = std::exchange(focus_, target);
  if (previousFocus) previousFocus->OnFocusLost();
}

// ---- text ----

// Sends text to the widget that has the focus. The input method may send a text again that CommitTextBeingComposed or
// DropTextBeingComposed has already handled. This repeated text is ignored.
void Input::DispatchText(const std::string& text, bool isComposing) {
  if (isComposing && text.empty() && textBeingComposed_.empty()) return;
  const std::string alreadyHandledText = std::exchange(alreadyHandledText_, {});
  const bool isRepeatedText = !isComposing && !alreadyHandledText.empty() && text == alreadyHandledText;
  if (isRepeatedText) return;
  TouchTarget* focus = Focus();
  if (!focus) return;
  textBeingComposed_ = isComposing ? text : std::string();
  focus->OnText(text, isComposing);
}

void Input::DropTextBeingComposed() {
  if (textBeingComposed_.empty()) return;
  alreadyHandledText_ = std::exchange(textBeingComposed_, {});
  needsInputMethodReset_ = true;
}

void Input::CommitTextBeingComposed() {
  constexpr bool isComposing = false;
  const std::string committedText = textBeingComposed_;
  DropTextBeingComposed();
  if (TouchTarget* focus = Focus(); focus && !committedText.empty()) focus->OnText(committedText, isComposing);
}

namespace {
std::string& GetLocalClipboard() {
  static std::string text;
  return text;
}
}  // namespace

std::string Input::GetClipboardText() {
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
