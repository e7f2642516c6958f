#include "engine/view/widgets/input.h"

#include <SDL2/SDL.h>

#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

Input& Input::Get() {
  static Input input;
  if (World::Exists() && input.world_ != World::Current().Root().Id()) {
    World& world = World::Current();
    input.world_ = world.Root().Id();
    input.pending_.clear();
    input.fingers_.clear();
    input.focus_ = nullptr;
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
    const Box* box = object ? Box::Of(*object) : nullptr;
    if (!box) continue;
    const Vec2 pixel = box->ToScreen(box->Area().Center());
    for (const Touch* touch : Touch::Under(pixel)) {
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
    Hand(event);
  }
}

// ---- fingers ----

void Input::Dispatch() {
  CancelHidden();
  current_.swap(pending_);  // what is posted meanwhile waits for the next frame
  for (size_t i = 0; i < current_.size(); ++i) {
    const Pending& next = current_[i];
    if (next.kind == Kind::Pointer)
      Hand(next.pointer);
    else if (next.kind == Kind::Key)
      Press(next.key);
    else if (Touch* focus = Focus())
      focus->OnText(next.text, next.kind == Kind::Composition);
    CancelHidden();
  }
  current_.clear();
}

// A press ends when its widget is hidden, or when its canvas no longer takes taps.
void Input::CancelHidden() {
  for (size_t i = 0; i < fingers_.size(); ++i) {
    Touch* taker = fingers_[i].taker.Get();
    if (!taker) continue;
    const Canvas* canvas = taker->GetBox().GetCanvas();
    if (taker->Owner().IsShown() && canvas && canvas->takesInput) continue;
    PointerEvent event = fingers_[i].last;
    event.phase = PointerPhase::Cancel;
    fingers_[i].taker = nullptr;
    taker->OnPointer(event);
  }
}

void Input::Hand(const PointerEvent& event) {
  const auto find = [&] {
    return std::find_if(fingers_.begin(), fingers_.end(),
                        [&](const Finger& f) { return f.down.finger == event.finger; });
  };
  auto finger = find();
  if (event.phase == PointerPhase::Down) {
    if (finger != fingers_.end()) return;
    down(event);
    Finger added{event, event, {}, focus_, false, false, false};
    std::vector<Handle<Touch>> under;
    for (Touch* touch : Touch::Under(event.position)) under.push_back(touch);
    for (const Handle<Touch>& touch : under)
      if (touch && touch->Owner().IsShown() && touch->OnPointer(event)) {
        added.isTaken = true;
        added.taker = touch;
        break;
      }
    // The world follows one finger at a time.
    added.isOfWorld =
        !added.isTaken && std::none_of(fingers_.begin(), fingers_.end(), [](const Finger& f) { return f.isOfWorld; });
    fingers_.push_back(added);
    if (added.isOfWorld) worldPointer(event);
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
  if (Touch* taker = now.taker.Get()) taker->OnPointer(event);
  if (now.isOfWorld) worldPointer(event);
  // Typing ends after a tap elsewhere, so that a button still finds the text as it was typed.
  if (event.phase == PointerPhase::Up && now.focus && now.focus == focus_ && !(now.taker == now.focus))
    SetFocus(nullptr);
}

// The nearest one that wants the drag gets it, upwards from whoever has the finger.
void Input::Drag(Finger& finger, Vec2 way) {
  Touch* taker = finger.taker.Get();
  if (!taker) return;
  for (const Object* object = &taker->Owner(); object; object = object->Parent()) {
    const Box* box = Box::Of(*object);
    if (!box) continue;
    for (Touch* touch : box->GetParts().touches) {
      if (!touch->WantsDrag(way)) continue;
      if (touch == taker) return;
      finger.taker = touch;
      PointerEvent event = finger.down;
      event.phase = PointerPhase::Cancel;
      const Handle<Touch> next = touch;
      taker->OnPointer(event);
      event.phase = PointerPhase::Down;
      if (next) next->OnPointer(event);
      return;
    }
  }
}

// ---- keys ----

void Input::Press(const KeyEvent& event) {
  Touch* focus = Focus();
  if (focus && focus->OnKey(event)) return;
  if (event.key == SDLK_ESCAPE || event.key == SDLK_AC_BACK)
    back();
  else
    key(event);
}

Touch* Input::Focus() const { return focus_.Get(); }

void Input::SetFocus(Touch* target) {
  Touch* old = Focus();
  focus_ = target;
  if (old && old != target) old->FocusLost();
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
