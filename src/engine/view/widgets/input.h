// Taps, drags and keys, from a mouse or from touch. The window (or a test) posts them; they are handed out at their
// place in the frame: first to the widgets under the pointer, from the front, then to whoever listens for the world.
//
// A press on what is hidden or covered before the finger is lifted is no tap: of two fingers that are lifted together,
// the second doesn't press what lies behind the popup that the first has opened.
//
// The second tap of a double tap counts only for what took the first: what that one opened or uncovered at the same
// place doesn't hear it. So nobody needs to defend a popup against the tap that opened it.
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
  bool isRepeat = false;  // it is being held
};
struct WheelEvent {
  Vec2 position;  // as of a pointer
  Vec2 notches;   // to the right and upwards, where more of what lies there is to be seen
};

class Object;
class Touch;
class World;

class Input {
 public:
  static Input& Get();  // serves the current world; taps meant for an earlier one are forgotten

  // ---- for the window and for tests ----
  void Post(const PointerEvent& event) { pending_.push_back({Kind::Pointer, event, {}, {}}); }
  void Post(const KeyEvent& event) { pending_.push_back({Kind::Key, {}, event, {}}); }
  void Post(const WheelEvent& event) { pending_.push_back({Kind::Wheel, {}, {}, {}, event}); }
  void PostText(std::string typed) { pending_.push_back({Kind::Text, {}, {}, std::move(typed)}); }  // finished letters
  void PostComposition(std::string part) { pending_.push_back({Kind::Composition, {}, {}, std::move(part)}); }
  void Tap(Vec2 pixel);  // down and up
  // The middle of a widget, by name or path; the frontmost of that name. False if there is none, or if it can't be
  // tapped because something covers it.
  bool Tap(World& world, std::string_view widget);
  void CancelAll();  // every finger, because the window lost them

  // ---- for the game ----
  Signal<const PointerEvent&> down;          // every finger that goes down, whoever takes it then
  Signal<const PointerEvent&> worldPointer;  // what no widget took; one finger at a time
  Signal<> back;                             // Escape, or the phone's back key; once, however long it is held
  Signal<const KeyEvent&> key;               // what no text field took

  bool IsHeld(const Object& widget) const;  // a finger rests on it, or on what lies there

  // Who hears keys and text, or null. While there is one, the window lets the player type, beside its box.
  void SetFocus(Touch* target);
  Touch* Focus() const;
  // What an input method still composes becomes part of the text, or is forgotten. It happens whenever the player goes
  // elsewhere, so that a button finds the text as it is seen.
  void FinishComposition();
  void DropComposition();
  bool HasTakenComposition() { return std::exchange(hasTaken_, false); }  // the window then tells the input method

  // Shared with other programs where there is a window.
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
    void Hold(Touch& touch);
    PointerEvent down, last;
    Handle<Touch> taker;
    Vec2 hold;                              // which point of the taker it pressed
    std::vector<Handle<Touch>> letThrough;  // stood in front of it, and didn't want the finger
    Handle<Touch> focus;                    // who had it when the finger went down
    bool isTaken = false;
    bool isOfWorld = false;
    bool isDragging = false;
    bool isIgnored = false;  // the second tap of a double tap that nobody may have
  };
  struct LastTap {
    Vec2 position;
    double time = -1;  // when it ended, in real seconds
    Handle<Touch> taker;
    bool isOfWorld = false;
  };

  void Dispatch();
  void Hand(const PointerEvent& event);
  void Offer(Finger& finger) const;
  bool IsMeantForAnother(Vec2 position, const Touch* touch) const;
  void Drag(Finger& finger, Vec2 way);
  void Turn(const WheelEvent& event);
  void Press(const KeyEvent& event);
  void Write(const std::string& text, bool isComposing);
  static bool IsCovered(const Finger& finger, const Touch& taker);
  void CancelLost();

  std::vector<Pending> pending_, current_;
  std::vector<Finger> fingers_;
  LastTap lastTap_;
  std::string composition_;  // what an input method has not finished yet
  std::string taken_;        // what was taken from it, and what it may still send by itself
  bool hasTaken_ = false;
  Handle<Touch> focus_;
  int world_ = 0;  // the id of its root
  Subscription frames_;
};
