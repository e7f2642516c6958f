// The layer that is in front of the game during a tutorial. It contains a hand that points at the highlighted widget or
// object, and an overlay that blocks all other taps. TutorialRunner controls this layer.
#pragma once

#include <vector>

#include "engine/view/widgets/scroll.h"
#include "ui/frame/ui_manager.h"

#define TUTORIAL_OVERLAYS(X) X(None, 0) X(Dark, 1) X(Clear, 2)
ENUM(TutorialOverlay, uint8_t, TUTORIAL_OVERLAYS)  // Dark and Clear block taps; Clear is transparent

class UITutorial : public UIRoot<UITutorial> {
 public:
  void Initialize() override;
  void ActiveTutorial(bool active);  // shows this layer, or hides it and removes the highlight
  void SetTutorialBG(TutorialOverlay overlay);
  void SetHidden(bool isHidden);  // hides this layer while an unexpected popup is open
  Signal<> objectTapped;          // the highlighted object of the world was tapped
  Signal<> overlayTapped;         // the overlay was tapped

  // Highlights a widget in front of the overlay. Only one widget can be highlighted at a time.
  void SetFocusUI(Object& widget);
  void ReleaseFocusUI();
  void SetHandUI(Object& widget);  // points the hand at a widget
  // Points the hand at an object of the world. `worldOffset` is in units of the world, `highlightSize` in units of the
  // canvas.
  void SetHandWorld(Object& target, Vec2 worldOffset, Vec2 highlightSize);
  void ReleaseHand();

  // Returns the area that the hand and its target cover, in units of the canvas. Empty if the hand is hidden.
  Rect GetHandAndTargetArea() const;

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  struct RaisedCanvas {
    Handle<Canvas> canvas;
    int previousOrder;
    bool wasEnabled;
  };
  void FadeOutOverlay() const;
  void RaiseWidgetAndLockScroll();
  void LowerWidgetAndUnlockScroll();
  Rect GetTargetArea() const;  // like GetHandAndTargetArea, but without the hand
  void MoveHandToTarget();
  void UpdateOverlayHole() const;
  WIDGET(Object, go_Content)
  WIDGET(Object, go_Background_Black)
  WIDGETS(Image, Shades)
  WIDGET(Button, btn)
  Button& OverlayButton() const { return *btn; }  // blocks taps outside of the highlight
  WIDGET(Button, rt_Background_FocusField)
  WIDGET(Object, Marks)
  Object& HandAndFrame() const { return *Marks; }
  WIDGET(Box, Light)
  WIDGET(Box, Ring)
  WIDGET(Box, go_TutorialHand)
  std::vector<RaisedCanvas> raisedCanvases_;
  float secondsUntilWidgetLowered_ = 0;  // real seconds until a widget returns behind the overlay after ReleaseFocusUI
  int popupCountWhenRaised_ = 0;         // how many popups were open when the widget was raised
  Handle<Scroll> disabledScroll_;        // the list that contains the highlighted widget; it must not scroll
  Handle<Object> raisedWidget_;          // set by SetFocusUI
  Handle<Object> handTarget_;            // the widget or object at which the hand points
  bool isTargetInWorld_ = false;         // true after SetHandWorld, which also sets the next two members
  Vec2 targetWorldOffset_, targetSize_;
};
