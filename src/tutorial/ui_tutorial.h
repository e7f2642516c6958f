// What lies over the game while it teaches: a veil that shields everything but what is lit, and a hand that points
// there. Only lit widgets can be tapped. It decides nothing; lessons lead it.
#pragma once

#include <vector>

#include "engine/view/widgets/scroll.h"
#include "ui/frame/ui_manager.h"

#define TUTORIAL_VEILS(X) X(None, 0) X(Dark, 1) X(Clear, 2)
ENUM(TutorialVeil, uint8_t, TUTORIAL_VEILS)  // a clear one lets everything be seen

class UITutorial : public UIRoot<UITutorial> {
 public:
  void Initialize() override;
  void ActiveTutorial(bool active);  // false also lets go of all that was lit
  void SetTutorialBG(TutorialVeil veil);
  void SetHidden(bool aside);  // hidden for a while, with all that is lit back in its place
  Signal<> touched;            // the place of the world that is lit
  Signal<> touchedElsewhere;   // the veil

  // Lifts a widget with all below it above the veil, and lets go of the one before.
  void SetFocusUI(Object& widget);
  void ReleaseFocusUI();
  void SetHandUI(Object& widget);
  // A place of the world: how far it is from the thing, and the size in units of the canvas that can be tapped.
  void SetHandWorld(Object& thing, Vec2 offset, Vec2 size);
  void ReleaseHand();

  Rect HighlightedArea() const;  // what is lit, and the hand, in units of the canvas; empty if nothing is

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
  Rect Pointed() const;  // without the hand
  void Place();
  void UpdateOverlay() const;
  WIDGET(Object, go_Content)
  WIDGET(Object, go_Background_Black)
  WIDGETS(Image, Shades)
  WIDGET(Button, btn)  // shields all that isn't lit
  WIDGET(Button, rt_Background_FocusField)
  WIDGET(Object, Marks)
  WIDGET(Box, Light)
  WIDGET(Box, Ring)
  WIDGET(Box, go_TutorialHand)
  std::vector<RaisedCanvas> lifted_;
  float staysLit_ = 0;   // real seconds, once it was let go
  int popups_ = 0;       // that were open when it was lifted
  Handle<Scroll> held_;  // what is lit doesn't scroll away
  Handle<Object> focus_, target_;
  Vec2 offset_, size_;
  bool handIsWorld_ = false;
};
