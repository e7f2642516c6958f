#include "engine/view/widgets/input.h"

#include <SDL2/SDL.h>

#include <cmath>

#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

Input& Input::Get() {
  static Input input;
  if (World::Exists() && input.world_ != World::Current().Root().Id()) {
    World& world = World::Current();
    input.world_ = world.Root().Id();
    input.pending_.clear();
    input.fingers_.clear();
    input.lastTap_ = {};
    input.focus_ = nullptr;
    input.DropComposition();
    input.frames_ = world.input.Listen([] { Get().Dispatch(); });
  }
  return input;
}

void Input::Tap(Vec2 pixel) {
  Post(PointerEvent{PointerPhase::Down, pixel});
  Post(PointerEvent{PointerPhase::Up, pixel});
}

namespace {
// The frontmost shown object of a name or path.
Object* FindShown(const Object& below, std::string_view path) {
  const size_t slash = path.find('/');
  const std::vector<Object*>& children = below.Children();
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
    for (const TouchTarget* touch : TouchTarget::AllAt(pixel)) {
      if (touch->Owner().IsBelow(*object) || object->IsBelow(touch->Owner())) return Tap(pixel), true;
      if (!dynamic_cast<const PassThrough*>(touch)) return false;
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
  return std::ranges::any_of(
      fingers_, [&](const Finger& finger) { return finger.taker && finger.taker->Owner().IsBelow(widget); });
}

// ---- fingers ----

void Input::Finger::Hold(TouchTarget& touch) {
  taker = touch;
  hold = touch.GetBox().FromScreen(down.position);
}

void Input::Dispatch() {
  CancelLost();
  current_.swap(pending_);  // what is posted meanwhile waits for the next frame
  for (size_t i = 0; i < current_.size(); ++i) {
    const Pending& next = current_[i];
    if (next.kind == Kind::Pointer)
      DispatchPointer(next.pointer);
    else if (next.kind == Kind::Key)
      Press(next.key);
    else if (next.kind == Kind::Wheel)
      DispatchWheel(next.wheel);
    else
      DispatchText(next.text, next.kind == Kind::Composition);
    CancelLost();
  }
  current_.clear();
}

// Whether something came in front of what the finger pressed, wherever that has moved meanwhile.
bool Input::IsCovered(const Finger& finger, const TouchTarget& taker) {
  for (const TouchTarget* touch : TouchTarget::AllAt(taker.GetBox().ToScreen(finger.hold))) {
    if (touch->Owner().IsBelow(taker.Owner())) return false;
    const auto& through = finger.letThrough;
    if (dynamic_cast<const PassThrough*>(touch) || std::find(through.begin(), through.end(), touch) != through.end())
      continue;
    return touch->GetBox().IsInFrontOf(taker.GetBox());
  }
  return false;
}

// A press ends when its widget is hidden or covered, or when its canvas no longer takes taps.
void Input::CancelLost() {
  for (size_t i = 0; i < fingers_.size(); ++i) {
    TouchTarget* taker = fingers_[i].taker.Get();
    if (!taker) continue;
    const Canvas* canvas = taker->GetBox().GetCanvas();
    if (taker->Owner().IsShown() && canvas && canvas->takesInput && !IsCovered(fingers_[i], *taker)) continue;
    PointerEvent event = fingers_[i].last;
    event.phase = PointerPhase::Cancel;
    fingers_[i].taker = nullptr;
    taker->OnPointer(event);
  }
}

// Whether the tap is the second of two, and the first was not for this widget, or for the world if there is none.
// Fingers are thick: none comes down twice on exactly the same spot.
bool Input::IsMeantForAnother(Vec2 position, const TouchTarget* touch) const {
  constexpr float samePlace = 60;
  if (lastTap_.time < 0 || (touch ? lastTap_.taker == touch : lastTap_.isOfWorld)) return false;
  const Button* button = dynamic_cast<const Button*>(touch);
  const double longest = button && button->pays ? 0.5 : 0.3;  // seconds
  return World::Current().time.real - lastTap_.time <= longest &&
         (Canvas::FromScreen(position) - Canvas::FromScreen(lastTap_.position)).Length() <= samePlace;
}

// To the widgets under it, and else to the world, which follows one finger at a time.
void Input::FindTarget(Finger& finger) const {
  const Vec2 position = finger.down.position;
  std::vector<Handle<TouchTarget>> under;
  for (TouchTarget* touch : TouchTarget::AllAt(position)) under.push_back(touch);
  for (const Handle<TouchTarget>& touch : under) {
    if (!touch || !touch->Owner().IsShown()) continue;
    if (IsMeantForAnother(position, touch.Get())) {
      if (dynamic_cast<const PassThrough*>(touch.Get())) continue;
      finger.isCaptured = finger.isIgnored = true;
      return;
    }
    if (!touch->OnPointer(finger.down)) {
      finger.letThrough.push_back(touch);
      continue;
    }
    finger.isCaptured = true;
    if (touch) finger.Hold(*touch);
    return;
  }
  finger.isIgnored = IsMeantForAnother(position, nullptr);
  finger.isOfWorld =
      !finger.isIgnored && std::none_of(fingers_.begin(), fingers_.end(), [](const Finger& f) { return f.isOfWorld; });
}

void Input::DispatchPointer(const PointerEvent& event) {
  const auto find = [&] {
    return std::find_if(fingers_.begin(), fingers_.end(),
                        [&](const Finger& f) { return f.down.finger == event.finger; });
  };
  auto finger = find();
  if (event.phase == PointerPhase::Down) {
    if (finger != fingers_.end()) return;
    down.Emit(event);
    Finger added{.down = event, .last = event, .focus = focus_};
    FindTarget(added);
    fingers_.push_back(added);
    if (added.isOfWorld) worldPointer.Emit(event);
    return;
  }

  if (finger == fingers_.end()) return;
  finger->last = event;
  if (event.phase == PointerPhase::Move) {
    constexpr float dragLength = 20;  // what moved less is still a tap
    const Vec2 way = Canvas::FromScreen(event.position) - Canvas::FromScreen(finger->down.position);
    if (!finger->isDragging && way.Length() > dragLength) {
      finger->isDragging = true;
      Drag(*finger, way);
      finger = find();
      if (finger == fingers_.end()) return;
    }
  }
  const Finger now = *finger;
  if (event.phase != PointerPhase::Move) fingers_.erase(finger);
  const bool isUp = event.phase == PointerPhase::Up && !now.isIgnored;
  const bool leavesText = isUp && now.focus && now.focus == focus_ && !(now.taker == now.focus);
  if (leavesText) FinishComposition();
  if (isUp && !now.isDragging) lastTap_ = {now.down.position, World::Current().time.real, now.taker, now.isOfWorld};
  if (TouchTarget* taker = now.taker.Get()) taker->OnPointer(event);
  if (now.isOfWorld) worldPointer.Emit(event);
  // Typing ends after a tap elsewhere, so that a button still finds the text as it was typed.
  if (leavesText && now.focus == focus_) SetFocus(nullptr);
}

// The nearest one that wants the drag gets it, upwards from whoever has the finger.
void Input::Drag(Finger& finger, Vec2 way) {
  TouchTarget* taker = finger.taker.Get();
  if (!taker) return;
  for (const Object* object = &taker->Owner(); object; object = object->Parent()) {
    const Box* box = Box::Find(*object);
    if (!box) continue;
    for (TouchTarget* touch : box->GetParts().touches) {
      if (!touch->WantsDrag(way)) continue;
      if (touch == taker) return;
      finger.Hold(*touch);
      PointerEvent event = finger.down;
      event.phase = PointerPhase::Cancel;
      const Handle<TouchTarget> next = touch;
      taker->OnPointer(event);
      event.phase = PointerPhase::Down;
      if (next) next->OnPointer(event);
      return;
    }
  }
}

namespace {
// The frontmost widget that stops taps there, or null.
const Object* FindFront(Vec2 pixel) {
  for (const TouchTarget* touch : TouchTarget::AllAt(pixel))
    if (!dynamic_cast<const PassThrough*>(touch)) return &touch->Owner();
  return nullptr;
}
}  // namespace

// The nearest list that runs that way, upwards from the frontmost widget. A list that only runs across follows the same
// wheel if no other does. Wide windows have their lists in the middle, and the wheel also turns them from beside.
void Input::DispatchWheel(const WheelEvent& event) {
  constexpr float columnWidth = 1080;
  const Vec2 point = Canvas::FromScreen(event.position);
  const bool isBeside = std::abs(point.x) > columnWidth / 2;
  const Object* const fronts[] = {FindFront(event.position),
                                  isBeside ? FindFront(Canvas::ToScreen({0, point.y})) : nullptr};
  for (const Vec2 way : {event.steps, Vec2{-event.steps.y, -event.steps.x}})
    for (const Object* front : fronts)
      for (const Object* object = front; object; object = object->Parent())
        if (const Box* box = Box::Find(*object))
          for (TouchTarget* touch : box->GetParts().touches)
            if (touch->OnWheel(way)) return;
}

// ---- keys ----

void Input::Press(const KeyEvent& event) {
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
  if (old) old->FocusLost();
}

// ---- text ----

// An input method that has to stop sends what it was composing, too, often only when the player types again: it is the
// first that comes then, before anything new is composed.
void Input::DispatchText(const std::string& text, bool isComposing) {
  if (isComposing && text.empty() && composition_.empty()) return;
  if (const std::string taken = std::exchange(taken_, {}); !isComposing && !taken.empty() && text == taken) return;
  TouchTarget* focus = Focus();
  if (!focus) return;
  composition_ = isComposing ? text : std::string();
  focus->OnText(text, isComposing);
}

void Input::DropComposition() {
  if (composition_.empty()) return;
  taken_ = std::exchange(composition_, {});
  hasTaken_ = true;
}

void Input::FinishComposition() {
  const std::string typed = composition_;
  DropComposition();
  if (TouchTarget* focus = Focus(); focus && !typed.empty()) focus->OnText(typed, false);
}

namespace {
std::string& OwnClipboard() {
  static std::string text;
  return text;
}
}  // namespace

std::string Input::Clipboard() {
  if (!SDL_WasInit(SDL_INIT_VIDEO)) return OwnClipboard();
  char* shared = SDL_GetClipboardText();
  std::string text = shared ? shared : "";
  SDL_free(shared);
  return text;
}

void Input::SetClipboard(const std::string& text) {
  OwnClipboard() = text;
  if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}
