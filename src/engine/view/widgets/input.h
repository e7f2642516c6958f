// Sends taps, drags and keys to the widgets. The window or a test posts the events. Once in each frame, Input sends
// them to the widgets under the pointer, from front to back, and then to the listeners for the world.
//
// If a widget is hidden or covered while a finger presses it, the press doesn't count as a tap. For example, two
// fingers press two buttons, and the first finger opens a popup. Then the second finger can't tap the button behind the
// popup.
//
// The second tap of a double tap is only sent to the widget that got the first tap. If the first tap opens a popup, the
// second tap doesn't press a button of the popup.
//
// Fingers often miss a small button. If a finger lands on a background close beside such a button, it taps this button,
// unless the button ignores early taps or its list is moving.
//
// When a finger moves, a list around the pressed widget can capture the finger. The widget then isn't tapped.
#pragma once

#include <SDL2/SDL_keycode.h>

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/geometry.h"
#include "engine/base/handle.h"
#include "engine/base/signal.h"

#define POINTER_PHASES(X) X(Down, 0) X(Move, 1) X(Up, 2) X(Cancel, 3)
ENUM(PointerPhase, uint8_t, POINTER_PHASES)

inline constexpr int noFinger = -1;  // a value for PointerEvent::finger if no finger touches a widget

struct PointerEvent {
  PointerPhase phase = PointerPhase::Down;
  Vec2 position;   // in pixels, from the lower left
  int finger = 0;  // 0: the mouse, or the first finger
};
struct KeyEvent {
  int key = 0;  // SDLK_...
  bool control = false, shift = false;
  bool isRepeat = false;  // sent again because the key is still pressed
};
struct WheelEvent {
  Vec2 position;  // as in PointerEvent
  Vec2 steps;     // steps of the wheel, positive to the right and upwards
};

class Object;
class TouchTarget;
class World;

class Input {
 public:
  static Input& Get();  // belongs to the current world; events for an earlier world are dropped

  // ---- for the window and for tests ----
  void Post(const PointerEvent& event) { pendingEvents_.push_back({EventKind::Pointer, event, {}, {}}); }
  void Post(const KeyEvent& event) { pendingEvents_.push_back({EventKind::Key, {}, event, {}}); }
  void Post(const WheelEvent& event) { pendingEvents_.push_back({EventKind::Wheel, {}, {}, {}, event}); }
  // PostText is for finished text, PostTextBeingComposed for text that the input method is still composing.
  void PostText(std::string typed) { pendingEvents_.push_back({EventKind::Text, {}, {}, std::move(typed)}); }
  void PostTextBeingComposed(std::string unfinished) {
    pendingEvents_.push_back({EventKind::TextBeingComposed, {}, {}, std::move(unfinished)});
  }
  void Tap(Vec2 pixel);  // posts a Down and an Up event
  // Taps the centre of the frontmost widget with this name or path. Returns false if there is none, or if another
  // widget covers its centre.
  bool Tap(World& world, std::string_view widget);
  void CancelAllTouches();  // ends all touches, because the window has lost the input

  // ---- for the game ----
  // A finger that moves less than this is still tapping, in canvas units. Many fingers tremble while they tap.
  static constexpr float minDragDistance = 28;
  Signal<const PointerEvent&> down;                   // sent for every finger that goes down, also on a widget
  Signal<const PointerEvent&> pointerOutsideWidgets;  // touches that no widget has captured; only one finger at a time
  Signal<> backPressed;                // Escape, or the phone's back key; sent once, even if the key is held
  Signal<const KeyEvent&> keyPressed;  // keys that no text field has used

  bool IsPressedByFinger(const Object& widget) const;  // whether a finger presses the widget or one of its children
  // Returns when the finger has begun to tap again and again near the same place, in real seconds. If it has tapped
  // there only once, returns the time of this tap.
  double GetStartOfRepeatedTaps(int finger) { return repeatedTaps_[finger].startTime; }

  // The widget that gets keys and text, or null. While a widget has the focus, the window enables text input.
  void SetFocus(TouchTarget* target);
  TouchTarget* Focus() const;
  // Adds the unfinished text of the input method to the text field.
  void CommitTextBeingComposed();
  void DropTextBeingComposed();  // removes the unfinished text of the input method
  // Returns whether the window must reset the input method. Returns true only once per reset.
  bool ConsumeInputMethodReset() { return std::exchange(needsInputMethodReset_, false); }

  // The system's clipboard. Without a window, the text is only stored in the game.
  static std::string GetClipboardText();
  static void SetClipboard(const std::string& text);

 private:
  enum class EventKind : uint8_t { Pointer, Key, Wheel, Text, TextBeingComposed };
  struct PendingEvent {
    EventKind kind;
    PointerEvent pointer;
    KeyEvent key;
    std::string text;
    WheelEvent wheel;
  };
  struct Finger {
    void CaptureBy(TouchTarget& target);
    PointerEvent downEvent, lastEvent;
    Handle<TouchTarget> capturedBy;
    // A target that is under the finger, but must not get the tap: either the target is hidden behind a picture, or
    // this is the second tap of a double tap. If the finger drags, the list around the target still captures it.
    Handle<TouchTarget> untappedTarget;
    Vec2 pressedPoint;  // the pressed point of capturedBy, in the widget's own units
    // The targets in front of capturedBy that haven't captured the finger.
    std::vector<Handle<TouchTarget>> refusingTargets;
    Handle<TouchTarget> focus;  // the target that had the focus when the finger went down
    bool isCapturedByWorld = false;
    bool isDragging = false;     // whether the finger has moved too far for a tap
    bool hasDragTarget = false;  // whether a target that wants the drag has captured the finger
    bool isIgnored = false;  // whether this is the second tap of a double tap whose first tap was for another target
  };
  struct LastTap {
    Vec2 position;
    double time = 0;  // end of the tap, in real seconds
    Handle<TouchTarget> capturedBy;
    bool isCapturedByWorld = false;
  };

  // The latest taps of a finger without a pause between them.
  struct RepeatedTaps {
    double startTime = 0, lastTime = -1;  // real seconds
    Vec2 lastPoint;                       // in canvas units
  };

  void DispatchPendingEvents();
  void DispatchPointerAndUpdateFingers(const PointerEvent& event);
  void UpdateRepeatedTaps(const PointerEvent& downEvent);
  void FindTarget(Finger& finger) const;
  bool IsTooSoonAfterTapOnOtherTarget(const PointerEvent& downEvent, const TouchTarget* target,
                                      double maxSeconds = 0.4) const;
  void GiveFingerToDragTarget(Finger& finger, Vec2 dragOffset);
  void DispatchWheel(const WheelEvent& event);
  void DispatchKey(const KeyEvent& event);
  void DispatchText(const std::string& text, bool isComposing);
  static bool IsCovered(const Finger& finger, const TouchTarget& capturingTarget);
  void CancelInvalidTouches();

  std::vector<PendingEvent> pendingEvents_, currentEvents_;
  std::vector<Finger> fingers_;
  std::map<int, LastTap> lastTaps_;           // by the number of the finger
  std::map<int, RepeatedTaps> repeatedTaps_;  // by the number of the finger
  std::string textBeingComposed_;             // the unfinished text of the input method
  // The last text that CommitTextBeingComposed or DropTextBeingComposed has handled. If the input method sends this
  // text once more, it is ignored.
  std::string alreadyHandledText_;
  bool needsInputMethodReset_ = false;
  Handle<TouchTarget> focus_;
  int worldId_ = 0;  // the id of the world's root object
  Subscription inputSubscription_;
};
