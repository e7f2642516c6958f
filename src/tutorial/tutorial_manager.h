// Leads the player through his first days: finds the moment for each lesson and each offer, and runs one at a time.
//
// Three ordered lists of checks stand in tutorial_manager.cpp. The full one runs when the player comes into the
// restaurant or has risen a level, the short one when he looks at another page or something new lies there; the third
// is looked at all the time while he fights. A check decides by itself whether it applies, and then begins one lesson,
// makes one offer, or only notes something. The next one waits until no lesson runs and no popup is open.
//
// Many lessons can only begin on the main page. If he looked elsewhere when their turn came, or broke one off, the full
// list runs again as soon as he is there.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/runtime/singleton.h"

class InGameStage;
class TutorialRunner;

class TutorialManager : public SceneSingleton<TutorialManager> {
 public:
  static TutorialType CurrentType();  // the lesson that runs, or None
  static bool IsBusy();               // one runs, or a popup is open

  void Initialize() override;
  void CheckOnEnterOutGamePage(bool onStart);  // runs the full list, or the short one unless another runs
  bool TutorialSequnce() const { return sequence_.IsRunning(); }
  bool HasBroughtNews() const { return hasBroughtNews_; }  // since the player came in: a lesson, a new branch

  // For checks: begins a lesson. Its steps end with it.
  void StartTutorial(TutorialType type, Routine (*steps)(TutorialRunner& lesson));
  void ClearTutorial();                        // breaks it off; it comes again unless it is marked already
  void Clear();                                // the same, and ends the lists: a half is left, or a battle is over
  void LookAgain() { isFullListDue_ = true; }  // one was broken off
  void DelayNext();                            // what a lesson has brought is seen before the next thing comes

  void OnBattleStarted(InGameStage& stage);  // one begins

 protected:
  void LateFrame(float seconds) override;

 private:
  Routine SequenceOnEnterOutGamePage(bool onStart);
  Handle<TutorialRunner> lesson_;
  RoutineHandle sequence_;
  bool restartSequence_ = false;  // with the full list
  bool areTutorialsChecked_ = false;
  bool isFullListDue_ = false;  // on the main page
  size_t nextOffer_ = 0;        // of this visit
  bool hasBroughtNews_ = false;
  double delayedUntil_ = 0;  // real seconds
  Subscription battle_[2];
};
