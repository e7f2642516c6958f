// Starts the tutorials and offers, one at a time.
//
// A check is a function that tests whether a certain tutorial or offer can start now, and then starts it. The checks
// are listed in tutorial_manager.cpp:
//   allChecks            called when the player enters the restaurant or gains a level
//   packageOfferChecks   called after allChecks
//   pageChecks           called when the player opens another page, or when something new appears in the restaurant
//   battleChecks         called in each frame of a battle
// After a check has started a tutorial or offer, the next check is called when the tutorial has ended and no popup is
// open.
//
// Many tutorials can only start on the main page. If the player was on another page during allChecks, or if a tutorial
// was cancelled, allChecks runs again as soon as the player is on the main page.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/runtime/singleton.h"

class InGameStage;
class TutorialRunner;

class TutorialManager : public SceneSingleton<TutorialManager> {
 public:
  static TutorialType CurrentType();  // the running tutorial, or None
  static bool IsBusy();               // whether a tutorial runs or a popup is open

  void Initialize() override;
  // Runs allChecks and packageOfferChecks if `onStart` is true, or pageChecks if it is false. Skips pageChecks while
  // other checks are running.
  void CheckOnEnterOutGamePage(bool onStart);
  bool TutorialSequnce() const { return tutorialAndOfferChecks_.IsRunning(); }
  // Returns whether the player has seen a tutorial or a new feature since he entered the restaurant.
  bool HasShownNewFeature() const { return hasShownNewFeature_; }

  // Starts a tutorial if no other tutorial is running.
  void StartTutorial(TutorialType type, Routine (*runSteps)(TutorialRunner& tutorial));
  void ClearTutorial();  // cancels the running tutorial, which can start again later
  void Clear();  // called when the player leaves the restaurant or a battle ends: stops the checks and the tutorial
  // Called when a tutorial was cancelled. Runs allChecks again as soon as the player is on the main page.
  void RunAllChecksOnMainPage() { mustRunAllChecksOnMainPage_ = true; }
  void DelayNextTutorialCheck();  // gives the player some time to see what the last tutorial has changed

  void OnBattleStarted(InGameStage& stage);

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  Routine SequenceOnEnterOutGamePage(bool onStart);
  Handle<TutorialRunner> runningTutorial_;
  RoutineHandle tutorialAndOfferChecks_;
  bool mustRestartWithAllChecks_ = false;  // whether the running checks must stop, and allChecks must start
  bool areTutorialChecksDone_ = false;     // whether only checks for offers are left to run
  bool mustRunAllChecksOnMainPage_ = false;
  size_t nextPackageOfferCheckIndex_ = 0;  // index in packageOfferChecks; 0 when the player enters the restaurant
  bool hasShownNewFeature_ = false;
  double nextCheckTime_ = 0;  // in real seconds; no check is called earlier
  Subscription battleSubscriptions_[2];
};
