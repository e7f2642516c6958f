// The layer in front of the game during a tutorial: an overlay that blocks all taps outside of the highlighted widget
// or object, and a hand that points there. TutorialRunner controls it.
#pragma once

#include <vector>

#include "engine/view/widgets/scroll.h"
#include "ui/frame/ui_manager.h"

#define TUTORIAL_OVERLAYS(X) X(None, 0) X(Dark, 1) X(Clear, 2)
ENUM(TutorialOverlay, uint8_t, TUTORIAL_OVERLAYS)  // Clear is transparent, but blocks taps, too

class UITutorial : public UIRoot<UITutorial> {
 public:
  void Initialize() override;
  void ActiveTutorial(bool active);  // false also removes the highlight
  void SetTutorialBG(TutorialOverlay overlay);
  void SetHidden(bool isHidden);  // hides everything for a while, and restores the highlighted widget
  Signal<> objectTapped;          // the highlighted object of the world was tapped
  Signal<> overlayTapped;         // the overlay was tapped

  // Raises a widget with its children above the overlay. Restores the widget that was raised before.
  void SetFocusUI(Object& widget);
  void ReleaseFocusUI();
  void SetHandUI(Object& widget);
  // Points at an object of the world. The target's center is `offset` away from the object, in units of the world.
  // `size` is the area that can be tapped, in units of the canvas.
  void SetHandWorld(Object& target, Vec2 offset, Vec2 size);
  void ReleaseHand();

  Rect HighlightedArea() const;  // the area of the target and the hand, in units of the canvas; empty without a target

 protected:
  void LateFrame(float seconds) override;

 private:
  struct RaisedCanvas {
    Handle<Canvas> canvas;
    int order;
    bool isEnabled;
  };
  void FadeOutOverlay() const;
  void RaiseCanvas();
  void RestoreCanvas();
  Rect GetTargetArea() const;  // the area without the hand
  void UpdatePositions();
  void UpdateOverlay() const;
  WIDGET(Object, go_Content)
  WIDGET(Object, go_Background_Black)
  WIDGETS(Image, Shades)
  WIDGET(Button, btn)  // blocks taps outside of the highlight
  WIDGET(Button, rt_Background_FocusField)
  WIDGET(Object, Marks)
  WIDGET(Box, Light)
  WIDGET(Box, Ring)
  WIDGET(Box, go_TutorialHand)
  std::vector<RaisedCanvas> raisedCanvases_;
  float restoreDelay_ = 0;         // real seconds until a released widget is restored
  int popupsAtRaise_ = 0;          // the number of open popups when the widget was raised
  Handle<Scroll> disabledScroll_;  // disabled, so that the highlighted widget doesn't scroll away
  Handle<Object> focus_, target_;
  Vec2 offset_, size_;
  bool isTargetInWorld_ = false;
};
