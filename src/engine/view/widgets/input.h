// Taps, drags and keys, from a mouse or a touch screen. The window (or a test) posts events. Once a frame they are sent
// on: first to the widgets under the pointer, from front to back, then to the listeners for the world.
//
// If a widget is hidden or covered while a finger presses it, that is no tap. So when two fingers are lifted together,
// and the first tap opens a popup, the second finger doesn't press a button behind the popup.
//
// The second tap of a double tap only counts for the widget that took the first. A widget that the first tap has opened
// or uncovered at the same place doesn't get it. So popups need no protection of their own against the tap that opened
// them.
#pragma once

#include <SDL2/SDL_keycode.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/geometry.h"
#include "engine/base/handle.h"
#include "engine/base/signal.h"

#define POINTER_PHASES(X) X(Down, 0) X(Move, 1) X(Up, 2) X(Cancel, 3)
ENUM(PointerPhase, uint8_t, POINTER_PHASES)

struct PointerEvent {
  PointerPhase phase = PointerPhase::Down;
  Vec2 position;   // in pixels, from the lower left
  int finger = 0;  // 0: the mouse, or the first finger
};
struct KeyEvent {
  int key = 0;  // SDLK_...
  bool control = false, shift = false;
  bool isRepeat = false;  // sent again because the key is held
};
struct WheelEvent {
  Vec2 position;  // as in PointerEvent
  Vec2 steps;     // positive to the right and upwards
};

class Object;
class TouchTarget;
class World;

class Input {
 public:
  static Input& Get();  // belongs to the current world; events for an earlier one are dropped

  // ---- for the window and for tests ----
  void Post(const PointerEvent& event) { pending_.push_back({Kind::Pointer, event, {}, {}}); }
  void Post(const KeyEvent& event) { pending_.push_back({Kind::Key, {}, event, {}}); }
  void Post(const WheelEvent& event) { pending_.push_back({Kind::Wheel, {}, {}, {}, event}); }
  void PostText(std::string typed) { pending_.push_back({Kind::Text, {}, {}, std::move(typed)}); }  // finished text
  void PostComposition(std::string part) { pending_.push_back({Kind::Composition, {}, {}, std::move(part)}); }
  void Tap(Vec2 pixel);  // down and up
  // Taps the middle of a widget, found by name or path. If several have this name, the frontmost. False if there is
  // none, or if something covers it.
  bool Tap(World& world, std::string_view widget);
  void CancelAll();  // ends all touches, because the window lost the input

  // ---- for the game ----
  Signal<const PointerEvent&> down;          // every finger that goes down, even if a widget takes it
  Signal<const PointerEvent&> worldPointer;  // touches that no widget took; one finger at a time
  Signal<> back;                             // Escape, or the phone's back key; sent once, even if it is held
  Signal<const KeyEvent&> key;               // keys that no text field took

  bool IsHeld(const Object& widget) const;  // a finger rests on it, or on something below it in the tree

  // The widget that gets keys and text, or null. While there is one, the window switches text input on.
  void SetFocus(TouchTarget* target);
  TouchTarget* Focus() const;
  // Adds the unfinished text of the input method to the text field, or removes it. Both happen whenever the player
  // touches something else, so that a button gets the text as it is displayed.
  void FinishComposition();
  void DropComposition();
  bool HasTakenComposition() { return std::exchange(hasTaken_, false); }  // the window then resets the input method

  // The system's clipboard, if there is a window.
  static std::string Clipboard();
  static void SetClipboard(const std::string& text);

 private:
  enum class Kind : uint8_t { Pointer, Key, Wheel, Text, Composition };
  struct Pending {
    Kind kind;
    PointerEvent pointer;
    KeyEvent key;
    std::string text;
    WheelEvent wheel;
  };
  struct Finger {
    void Hold(TouchTarget& touch);
    PointerEvent down, last;
    Handle<TouchTarget> taker;
    Vec2 hold;                                    // the point of the taker that it pressed
    std::vector<Handle<TouchTarget>> letThrough;  // widgets in front of the taker that let the finger through
    Handle<TouchTarget> focus;                    // the focus when the finger went down
    bool isCaptured = false;
    bool isOfWorld = false;
    bool isDragging = false;
    bool isIgnored = false;  // the second tap of a double tap that no widget may get
  };
  struct LastTap {
    Vec2 position;
    double time = -1;  // when it ended, in real seconds
    Handle<TouchTarget> taker;
    bool isOfWorld = false;
  };

  void Dispatch();
  void DispatchPointer(const PointerEvent& event);
  void FindTarget(Finger& finger) const;
  bool IsMeantForAnother(Vec2 position, const TouchTarget* touch) const;
  void Drag(Finger& finger, Vec2 way);
  void DispatchWheel(const WheelEvent& event);
  void Press(const KeyEvent& event);
  void DispatchText(const std::string& text, bool isComposing);
  static bool IsCovered(const Finger& finger, const TouchTarget& taker);
  void CancelLost();

  std::vector<Pending> pending_, current_;
  std::vector<Finger> fingers_;
  LastTap lastTap_;
  std::string composition_;  // the unfinished text of the input method
  std::string taken_;        // text that was taken from the input method, and which it may send once more
  bool hasTaken_ = false;
  Handle<TouchTarget> focus_;
  int world_ = 0;  // the id of the world's root
  Subscription frames_;
};
