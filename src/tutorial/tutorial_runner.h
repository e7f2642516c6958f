// A running tutorial. Its steps are one routine, which waits for the functions below. They show a text or highlight
// something until the player has done what the step needs. Meanwhile only the highlighted widget or object can be
// tapped.
//
//   static Routine RunRecruitTutorial(TutorialRunner& tutorial) {
//     co_await tutorial.HighlightUntil(MenuButton(MenuType::Shop), 1, IsOn<MenuType::Shop>);
//     ...
//     tutorial.SetDone();
//   }
//
// End() stops the routine and restores everything that the tutorial has changed: the highlight, the battle's pause, and
// what was registered with AddCleanup. So the steps needn't check whether the tutorial is still running.
//
// A tutorial can't block the player: it is hidden while an unexpected popup is open, and ends if the highlighted object
// has been missing for a second. Unless SetDone() was called, it starts again later.
#pragma once

#include <functional>
#include <vector>

#include "engine/view/visual.h"
#include "foundation/ids/tutorial_type.h"
#include "tutorial/ui_tutorial.h"

class InGameStage;

class TutorialRunner : public Component {
 public:
  TutorialType type = TutorialType::None;
  void Begin(Routine (*steps)(TutorialRunner& tutorial));
  void End();  // may be called at any step

  // ---- steps to wait for; `line` is the number of the guide's text in UIPopup_Tutorial, or 0 for no text ----
  Routine ShowTextUntilTapped(int line, Object* focus = nullptr, TutorialOverlay overlay = TutorialOverlay::Dark);
  Routine HighlightUntil(Object* widget, int line, bool (*until)());  // until the function `until` returns true
  Routine HighlightUntilTapped(Object& button, int line);
  Routine HighlightObjectUntilTapped(Object& target, Vec2 offset, Vec2 size, int line);  // for an object of the world
  Routine HighlightPickupUntilTapped(Object& target, int line);  // for a drop in a battle: a tap anywhere continues

  // ---- parts of steps ----
  void LogStep();  // logs that the next step was reached
  void SetDone();  // saves that the tutorial is done, and unlocks its feature
  void ShowText(int line);
  void Highlight(Object* widget, int line);
  void PointAt(Object* widget, int line);    // without an overlay
  void SetOverlay(TutorialOverlay overlay);  // also removes the highlight and the text
  void PauseBattle();
  void ResumeBattle();
  // `cleanup` is called when the tutorial ends.
  void AddCleanup(std::function<void()> cleanup) { cleanups_.push_back(std::move(cleanup)); }

 protected:
  void LateFrame(float seconds) override;

 private:
  Routine Run(Routine (*steps)(TutorialRunner& tutorial));
  void SetExpectedHighlight(Object* widget);
  void HighlightArea(Object& target, Vec2 offset, Vec2 size, int line, TutorialOverlay overlay);
  void SetHidden(bool isHidden);
  Handle<Object> highlighted_;
  bool hasHighlight_ = false;
  float missingTime_ = 0;   // for how many real seconds the highlighted object has been missing
  int expectedPopups_ = 0;  // the number of open popups that the present step expects
  bool isHidden_ = false;
  int step_ = 0;
  float timeWithoutText_ = -1;  // for how many real seconds the guide has had no text; negative while she has one
  Handle<InGameStage> pausedBattle_;
  std::vector<std::function<void()>> cleanups_;
};

// Updates the locks and badges in the restaurant's menu, because a tutorial may have unlocked features.
void RefreshUnlockedFeatures();
