// Starts the tutorials and offers, one at a time.
//
// tutorial_manager.cpp contains ordered lists of checks. The full list runs when the player enters the restaurant or
// gains a level. The short list runs when he opens another page or something new appears. A third list is checked all
// the time during a battle. Each check decides itself whether it applies. Then it starts a tutorial, opens an offer, or
// only saves something. The next check waits until no tutorial runs and no popup is open.
//
// Many tutorials can only start on the main page. If the player was on another page when one was checked, or if a
// tutorial was cancelled, the full list runs again as soon as he is on the main page.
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
  void CheckOnEnterOutGamePage(bool onStart);  // runs the full list, or the short list if no list is running
  bool TutorialSequnce() const { return sequence_.IsRunning(); }
  // Whether a tutorial or a popup other than an offer was shown during this visit to the restaurant.
  bool HasShownNewFeature() const { return hasShownNewFeature_; }

  // Called by the checks. Starts a tutorial, unless another one is running.
  void StartTutorial(TutorialType type, Routine (*steps)(TutorialRunner& tutorial));
  void ClearTutorial();  // cancels the running tutorial; it starts again later unless it is done
  void Clear();          // also stops the checks; called when the restaurant is left or a battle ends
  void RepeatFullList() { isFullListDue_ = true; }  // called when a tutorial was cancelled
  void DelayNext();  // delays the next check, so that the player can see what the tutorial has changed

  void OnBattleStarted(InGameStage& stage);

 protected:
  void LateFrame(float seconds) override;

 private:
  Routine SequenceOnEnterOutGamePage(bool onStart);
  Handle<TutorialRunner> runner_;
  RoutineHandle sequence_;
  bool mustRestartSequence_ = false;  // then runs the full list
  // Whether all tutorials of the running list were checked, and only offers remain.
  bool areTutorialsChecked_ = false;
  bool isFullListDue_ = false;  // the full list must run as soon as the player is on the main page
  size_t nextOffer_ = 0;        // index in offerList; starts at 0 with each visit to the restaurant
  bool hasShownNewFeature_ = false;
  double delayedUntil_ = 0;  // real seconds
  Subscription battleSubscriptions_[2];
};
