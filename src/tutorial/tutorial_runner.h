// A running tutorial. A tutorial is written as one routine, which calls the functions below step by step. Each of them
// shows a text or highlights a widget, and waits until the player has tapped there. During this time, the player can't
// tap anything else.
//
//   static Routine RunRecruitTutorial(TutorialRunner& tutorial) {
//     co_await tutorial.HighlightUntil(MenuButton(MenuType::Shop), GuideText(1), IsOnPage<MenuType::Shop>);
//     ...
//     tutorial.SaveAsDone();
//   }
//
// End() stops the routine. It also removes the highlight, resumes a paused battle, and calls the functions that were
// registered with AddCleanup. So the routine needn't check whether the tutorial is still running.
//
// A tutorial can't block the player. While an unexpected popup is open, the tutorial is hidden. If the highlighted
// object has been missing for a second, the tutorial ends. If SaveAsDone() wasn't called until then, the tutorial
// starts again later.
#pragma once

#include <functional>
#include <vector>

#include "engine/view/visual.h"
#include "foundation/ids/tutorial_type.h"
#include "tutorial/ui_tutorial.h"

class InGameStage;

// The number of a text that the guide says. The guide is the character who explains the tutorials. All texts are listed
// in ui_popup_tutorial.cpp.
using GuideText = int;
constexpr GuideText noGuideText = 0;

class TutorialRunner : public Component {
 public:
  TutorialType type = TutorialType::None;
  void Begin(Routine (*runSteps)(TutorialRunner& tutorial));
  void End();  // may be called at any step

  // ---- steps that wait for the player ----
  Routine ShowTextUntilTapped(GuideText text, Object* highlightedWidget = nullptr,
                              TutorialOverlay overlay = TutorialOverlay::Dark);
  Routine HighlightUntil(Object* widget, GuideText text, bool (*isStepDone)());
  Routine HighlightButtonAndWaitForTap(Object& button, GuideText text);
  // Highlights an object of the restaurant. The player can tap the area that `worldOffset` and `highlightSize` define.
  Routine HighlightWorldObjectUntilTapped(Object& target, Vec2 worldOffset, Vec2 highlightSize, GuideText text);
  // Highlights a drop in a battle, and waits for a tap anywhere on the screen.
  Routine HighlightPickupUntilTapped(Object& target, GuideText text);

  // ---- functions that don't wait ----
  void LogProgress();  // sends to Analytics that the player has reached the next step
  void SaveAsDone();   // saves that the tutorial is done, and unlocks its feature
  void ShowText(GuideText text);
  void Highlight(Object* widget, GuideText text);
  void PointHandAt(Object* widget, GuideText text);  // shows only the hand, so that the player can tap everywhere
  void ClearHighlightAndSetOverlay(TutorialOverlay overlay);  // also removes the text
  void PauseBattle();
  void ResumeBattle();
  // Registers a function that is called when the tutorial ends, even if the tutorial is cancelled.
  void AddCleanup(std::function<void()> cleanup) { cleanups_.push_back(std::move(cleanup)); }

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  Routine RunStepsAndEnd(Routine (*runSteps)(TutorialRunner& tutorial));
  void SetHighlightedObject(Object* object);
  void HighlightWorldObject(Object& target, Vec2 worldOffset, Vec2 highlightSize, GuideText text,
                            TutorialOverlay overlay);
  void SetHidden(bool isHidden);
  Handle<Object> highlightedObject_;
  bool needsHighlight_ = false;        // whether the tutorial ends if `highlightedObject_` is missing for a second
  float secondsWithoutHighlight_ = 0;  // for how many real seconds `highlightedObject_` has been missing
  int expectedPopupCount_ = 0;         // how many popups are open in the current step; more popups hide the tutorial
  bool isHidden_ = false;
  int progressLogCount_ = 0;
  static constexpr float timerStopped = -1;
  // For how many real seconds the guide has had no text, or `timerStopped` while there is a text.
  float secondsWithoutText_ = timerStopped;
  Handle<InGameStage> pausedBattle_;
  std::vector<std::function<void()>> cleanups_;
};

// Updates the locks and badges in the restaurant's menu. Must be called after a tutorial has unlocked a feature.
void RefreshUnlockedFeatures();
