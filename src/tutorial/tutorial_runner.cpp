/*
 * Carries out one tutorial, from marking it as current in the session to cleaning up after it.
 * Begin starts the routine with the steps, and each step sets the highlight, the overlay and the
 * guide's text, then waits on a future or a condition. Meanwhile OnLateUpdate watches the open
 * popups and the highlighted object, and hides or ends the tutorial. Finished and cancelled
 * tutorials both go through End, which tells them apart by whether SaveAsDone was called. The
 * runner then destroys its own object, so a repeated tutorial needs a new runner.
 */
#include "tutorial/tutorial_runner.h"

#include <fmt/format.h>

#include "battle/stage/in_game_stage.h"
#include "engine/world/world.h"
#include "foundation/runtime/session.h"
#include "platform/analytics.h"
#include "playerdata/owned/user_data_manager.h"
#include "tutorial/tutorial_manager.h"
#include "tutorial/ui_popup_tutorial.h"
#include "ui/screens/home/main_page.h"

COMPONENT(TutorialRunner)

void RefreshUnlockedFeatures() {
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  const bool isInRestaurant = Session::Current().GameStep == GameStep::OutGame;
  // Leaves early outside the restaurant or while the menu isn't shown, so tutorials in a battle
  // can call this too.
  if (!isInRestaurant || !menu || !menu->Owner().IsShown()) return;
  for (const MenuType page : {MenuType::Shop, MenuType::Collection, MenuType::Talent, MenuType::Dungeon})
    if (UIOutGame_MenuButton* button = menu->GetMenuButton(page)) {
      button->RefreshLock();
      button->RefreshNoti();
    }
  constexpr bool isHidden = false;
  if (UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance()) page->SetHideUI(isHidden);
}

void TutorialRunner::Begin(Routine (*runSteps)(TutorialRunner& tutorial)) {
  Session::Current().CurrentTutorial = type;
  RefreshUnlockedFeatures();
  // Popups that are already open belong to the situation in which the tutorial starts, so they
  // mustn't hide it.
  expectedPopupCount_ = OpenPopupCount();
  UITutorial::Instance()->ActiveTutorial(true);
  Start(RunStepsAndEnd(runSteps));
}

Routine TutorialRunner::RunStepsAndEnd(Routine (*runSteps)(TutorialRunner& tutorial)) {
  co_await runSteps(*this);
  End();
}

// After the last step, RunStepsAndEnd calls this as well. The test of IsDestroyed makes a second
// call harmless once the object has been destroyed.
void TutorialRunner::End() {
  if (IsDestroyed()) return;
  Session::Current().CurrentTutorial = TutorialType::None;
  Session::Current().IsTutorialHidden = false;
  // Asks the saved data rather than the routine, so a tutorial that stops after SaveAsDone counts
  // as done and isn't repeated.
  const bool wasCancelled = !UserDataManager::IsClearTutorial(type);
  if (wasCancelled && TutorialManager::IsInstance()) TutorialManager::Instance()->RunAllChecksOnMainPage();
  UIPopup_Tutorial::CloseIfOpen();
  UITutorial::Instance()->ActiveTutorial(false);
  // The list is emptied before the functions run, so a cleanup that calls AddCleanup or End can't
  // change the vector during the loop.
  for (const std::function<void()>& cleanup : std::exchange(cleanups_, {})) cleanup();
  ResumeBattle();
  RefreshUnlockedFeatures();
  Owner().Destroy();
}

// The counter is raised before it is formatted, so the first call sends a name that ends in :01.
// It belongs to the runner and starts again at 01 if the tutorial is repeated.
void TutorialRunner::LogProgress() {
  Analytics::LogDesignEvent(fmt::format("Tutorial:{}:{:02}", Name(type), ++progressLogCount_));
}

void TutorialRunner::SaveAsDone() {
  UserDataManager::AddClearTutorial(type);
  RefreshUnlockedFeatures();
}

// ---- highlights and texts ----

void TutorialRunner::SetHighlightedObject(Object* object) {
  highlightedObject_ = object;
  needsHighlight_ = object != nullptr;
  secondsWithoutHighlight_ = 0;
  // Each new step accepts the popups that are open at its start, because the step before may have
  // made the player open one.
  expectedPopupCount_ = OpenPopupCount();
  SetHidden(false);
}

// Shows a text of the guide. If `text` is noGuideText, OnLateUpdate hides the guide a little later.
void TutorialRunner::ShowText(GuideText text) {
  const bool hasText = text != noGuideText;
  // Zero starts the countdown in OnLateUpdate. The guide stays for another 0.1 seconds, which
  // gives the next step time to supply its text before the popup is closed.
  secondsWithoutText_ = hasText ? timerStopped : 0;
  if (!hasText) {
    if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->StopFollowingHighlight();
    return;
  }
  expectedPopupCount_ = OpenPopupCount();
  SetHidden(false);
  UIPopup_Tutorial::Open(type, text, nullptr);
}

void TutorialRunner::ClearHighlightAndSetOverlay(TutorialOverlay overlay) {
  UITutorial& tutorialUI = *UITutorial::Instance();
  tutorialUI.ReleaseFocusUI();
  tutorialUI.ReleaseHand();
  tutorialUI.SetTutorialBG(overlay);
  SetHighlightedObject(nullptr);
  ShowText(noGuideText);
}

void TutorialRunner::Highlight(Object* widget, GuideText text) {
  SetHighlightedObject(widget);
  needsHighlight_ = true;  // also if `widget` is null, so that the tutorial ends after a second
  UITutorial& tutorialUI = *UITutorial::Instance();
  tutorialUI.SetTutorialBG(TutorialOverlay::Dark);
  if (widget) {
    tutorialUI.SetFocusUI(*widget);
    tutorialUI.SetHandUI(*widget);
  }
  ShowText(text);
}

// Unlike Highlight, this lets the tutorial go on if `widget` is null, because SetHighlightedObject
// then leaves needsHighlight_ false.
void TutorialRunner::PointHandAt(Object* widget, GuideText text) {
  ClearHighlightAndSetOverlay(TutorialOverlay::None);
  SetHighlightedObject(widget);
  if (widget) UITutorial::Instance()->SetHandUI(*widget);
  ShowText(text);
}

// A tap alone doesn't finish this step; `isStepDone` must become true, for instance when the right
// page is open. The dark overlay stays on afterwards to bridge the gap to the next step.
Routine TutorialRunner::HighlightUntil(Object* widget, GuideText text, bool (*isStepDone)()) {
  Highlight(widget, text);
  co_await Until(isStepDone);
  ClearHighlightAndSetOverlay(TutorialOverlay::Dark);
}

void TutorialRunner::HighlightWorldObject(Object& target, Vec2 worldOffset, Vec2 highlightSize, GuideText text,
                                          TutorialOverlay overlay) {
  SetHighlightedObject(&target);
  UITutorial& tutorialUI = *UITutorial::Instance();
  tutorialUI.SetTutorialBG(overlay);
  tutorialUI.SetHandWorld(target, worldOffset, highlightSize);
  ShowText(text);
}

Routine TutorialRunner::HighlightWorldObjectUntilTapped(Object& target, Vec2 worldOffset, Vec2 highlightSize,
                                                        GuideText text) {
  HighlightWorldObject(target, worldOffset, highlightSize, text, TutorialOverlay::Dark);
  // The listener holds a copy of the future, and completing that copy wakes this routine. The
  // subscription is a local variable, so it lasts as long as the wait.
  const Future<bool> firstTap;
  const Subscription tapSubscription = UITutorial::Instance()->objectTapped.Listen([firstTap] { firstTap(true); });
  co_await firstTap;
  ClearHighlightAndSetOverlay(TutorialOverlay::Dark);
}

Routine TutorialRunner::HighlightPickupUntilTapped(Object& target, GuideText text) {
  constexpr Vec2 noOffset, tapAreaSize{170, 170};
  HighlightWorldObject(target, noOffset, tapAreaSize, text, TutorialOverlay::Clear);
  const Future<bool> firstTap;
  const Subscription tapSubscription = UITutorial::Instance()->objectTapped.Listen([firstTap] { firstTap(true); });
  // Both listeners complete the same future, so a tap on the drop and a tap beside it have the
  // same effect.
  const Subscription overlaySubscription = UITutorial::Instance()->overlayTapped.Listen([firstTap] { firstTap(true); });
  co_await firstTap;
  ClearHighlightAndSetOverlay(TutorialOverlay::Clear);
}

// Leaves the highlight in place after the tap, unlike the other waiting steps. The next step has
// to replace or clear it.
Routine TutorialRunner::HighlightButtonAndWaitForTap(Object& button, GuideText text) {
  const Future<bool> firstTap;
  Subscription tapSubscription;
  if (Button* component = button.Get<Button>())
    tapSubscription = component->clicked.Listen([firstTap] { firstTap(true); });
  Highlight(&button, text);
  co_await firstTap;
}

Routine TutorialRunner::ShowTextUntilTapped(GuideText text, Object* highlightedWidget, TutorialOverlay overlay) {
  ClearHighlightAndSetOverlay(overlay);
  if (highlightedWidget) UITutorial::Instance()->SetFocusUI(*highlightedWidget);
  // ClearHighlightAndSetOverlay has just started the countdown that closes the guide. It must be
  // stopped here, because the text is opened directly instead of through ShowText, which passes no
  // tap callback.
  secondsWithoutText_ = timerStopped;
  const Future<bool> textTap;
  const std::function<void()> onTapped = [textTap] { textTap(true); };
  UIPopup_Tutorial::Open(type, text, onTapped);
  co_await textTap;
  ShowText(noGuideText);
}

// ---- hiding, and ending if the highlighted object is missing ----

void TutorialRunner::OnLateUpdate(float) {
  constexpr float maxSecondsWithoutText = 0.1f, maxSecondsWithoutHighlight = 1;
  const float seconds = GetWorld().time.realFrameSeconds;
  const bool hasText = secondsWithoutText_ == timerStopped;
  if (!hasText) {
    secondsWithoutText_ += seconds;
    if (secondsWithoutText_ > maxSecondsWithoutText) UIPopup_Tutorial::CloseIfOpen();
  }
  const int openPopupCount = OpenPopupCount();
  // The expected number follows popups that close. If 2 were expected and one closes, the limit
  // drops to 1, so a popup that opens later makes 2 again and hides the tutorial.
  expectedPopupCount_ = std::min(expectedPopupCount_, openPopupCount);
  const bool isUnexpectedPopupOpen = openPopupCount > expectedPopupCount_;
  SetHidden(isUnexpectedPopupOpen);
  const bool isHighlightShown = highlightedObject_ && highlightedObject_->IsShown();
  // Uses isHidden_ as SetHidden has just updated it. While a popup hides the tutorial, nothing
  // counts as missing and the timer goes back to 0.
  const bool isHighlightMissing = needsHighlight_ && !isHidden_ && !isHighlightShown;
  secondsWithoutHighlight_ = isHighlightMissing ? secondsWithoutHighlight_ + seconds : 0;
  if (secondsWithoutHighlight_ > maxSecondsWithoutHighlight) End();
}

void TutorialRunner::SetHidden(bool isHidden) {
  if (isHidden_ == isHidden) return;
  isHidden_ = isHidden;
  Session::Current().IsTutorialHidden = isHidden;
  UITutorial::Instance()->SetHidden(isHidden);
  if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->Owner().SetActive(!isHidden);
}

// ---- the battle ----

void TutorialRunner::PauseBattle() {
  // A second call does nothing while a battle is already paused, so one ResumeBattle is enough.
  if (pausedBattle_ || !InGameStage::IsInstance()) return;
  pausedBattle_ = InGameStage::Instance();
  pausedBattle_->PauseUntilPlayerReacts();
}

void TutorialRunner::ResumeBattle() {
  // The handle is cleared before the battle resumes, so End can call this again after a step has
  // already done so. Get returns null if the stage no longer exists.
  if (InGameStage* stage = std::exchange(pausedBattle_, nullptr).Get()) stage->ResumeAfterPlayerReacted();
}
