// Taps, drags and keys, from a mouse or from touch. The window (or a test) posts them; they are handed out at their place
// in the frame: first to the widgets under the pointer, from the front, then to whoever listens for the world.
#pragma once

#include <SDL2/SDL_keycode.h>

#include <deque>
#include <string>

#include "engine/geometry.h"
#include "engine/signal.h"

#define POINTER_PHASES(X) X(Down, 0) X(Move, 1) X(Up, 2) X(Cancel, 3)
ENUM(PointerPhase, uint8_t, POINTER_PHASES)

struct PointerEvent {
  PointerPhase phase = PointerPhase::Down;
  Vec2 position;         // in pixels, from the lower left
  int finger = 0;        // 0: the mouse, or the first finger
};
struct KeyEvent {
  int key = 0;           // SDLK_...
  bool control = false, shift = false;
};

class World;

class Input {
 public:
  static Input& Get();

  // ---- for the window and for tests ----
  void Post(const PointerEvent& event) { pending_.push_back({event, {}, {}, 0}); }
  void Post(const KeyEvent& event) { pending_.push_back({{}, event, {}, 1}); }
  void PostText(std::string typed) { pending_.push_back({{}, {}, std::move(typed), 2}); }      // finished by the input method
  void PostComposition(std::string part) { pending_.push_back({{}, {}, std::move(part), 3}); }  // still being composed
  void Tap(Vec2 pixel);                      // down and up
  bool Tap(World& world, std::string_view widget);  // the middle of a widget, by name or path; false if there is none

  // ---- for the game ----
  Signal<const PointerEvent&> worldPointer;  // what no widget took; first finger only
  Signal<> back;                             // Escape, or the phone's back key
  Signal<const KeyEvent&> key;               // what no text field took

  void Dispatch(World& world);               // called by the world's input phase

 private:
  struct Pending {
    PointerEvent pointer;
    KeyEvent key;
    std::string text;
    int kind;
  };
  std::deque<Pending> pending_;
};
