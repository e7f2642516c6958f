/*
 * Runs one lesson from start to end. Begin enters its type in the session and starts Run, which
 * awaits the given steps and then calls End. The steps light widgets and show texts, and these
 * methods leave notes in shared fields: the widget to watch, the number of popups and the time
 * without text. LateFrame reads them to step aside for new popups, close an old text and call End
 * if the widget stays away. End clears the session, runs the undo callbacks and destroys the
 * owner.
 */
#include "tutorial/lesson.h"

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

void RefreshWhatIsOpen() {
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  // Callers come here after any change to the session or the saved lessons, also during a battle,
  // where there is no menu to refresh.
  if (Session::Current().GameStep != GameStep::OutGame || !menu || !menu->Owner().IsShown()) return;
  for (const MenuType page : {MenuType::Shop, MenuType::Collection, MenuType::Talent, MenuType::Dungeon})
    if (UIOutGame_MenuButton* button = menu->GetMenuButton(page)) {
      button->RefreshLock();
      button->RefreshNoti();
    }
  if (UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance()) page->SetHideUI(false);
}

void TutorialRunner::Begin(Routine (*steps)(TutorialRunner& lesson)) {
  // Has to come before the refresh and the first step, so that both already find the lesson in the
  // session.
  Session::Current().CurrentTutorial = type;
  RefreshWhatIsOpen();
  popups_ = OpenPopupCount();
  UITutorial::Instance()->ActiveTutorial(true);
  Start(Run(steps));
}

Routine TutorialRunner::Run(Routine (*steps)(TutorialRunner& lesson)) {
  co_await steps(*this);
  End();
}

void TutorialRunner::End() {
  // Run and LateFrame can both get here, and whichever comes second must not clean up again.
  if (IsGone()) return;
  Session::Current().CurrentTutorial = TutorialType::None;
  Session::Current().IsTutorialHidden = false;
  // A lesson that stopped before SetDone is still owed to the player.
  if (!UserDataManager::IsClearTutorial(type) && TutorialManager::IsInstance())
    TutorialManager::Instance()->LookAgain();
  UIPopup_Tutorial::CloseIfOpen();
  UITutorial::Instance()->ActiveTutorial(false);
  // The session shows no lesson any more at this point, so whatever the callbacks refresh returns
  // to its usual state.
  for (const std::function<void()>& undo : std::exchange(undo_, {})) undo();
  ResumeBattle();
  RefreshWhatIsOpen();
  Owner().Destroy();
}

// The counter goes up before it is printed: the first call logs 01, the third 03.
void TutorialRunner::Log() { Analytics::LogDesignEvent(fmt::format("Tutorial:{}:{:02}", Name(type), ++step_)); }

void TutorialRunner::SetDone() {
  UserDataManager::AddClearTutorial(type);
  RefreshWhatIsOpen();
}

// ---- what is seen ----

void TutorialRunner::Expect(Object* lit) {
  highlighted_ = lit;
  isLit_ = lit != nullptr;
  goneFor_ = 0;
  popups_ = OpenPopupCount();
  SetHidden(false);
}

// She stays for a moment, since the next step often speaks at once.
void TutorialRunner::ShowText(int line) {
  // Below zero the clock stands still; from 0 it runs, and LateFrame closes the text after more
  // than 0.1 seconds. A new text within that time stops it.
  timeWithoutText_ = line > 0 ? -1 : 0;
  if (line <= 0) {
    if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->StopFollowingHighlight();
    return;
  }
  popups_ = OpenPopupCount();
  SetHidden(false);
  UIPopup_Tutorial::Open(type, line, nullptr);
}

void TutorialRunner::SetOverlay(TutorialVeil veil) {
  UITutorial& overlay = *UITutorial::Instance();
  overlay.ReleaseFocusUI();
  overlay.ReleaseHand();
  overlay.SetTutorialBG(veil);
  Expect(nullptr);
  ShowText(0);
}

void TutorialRunner::Highlight(Object* widget, int line) {
  Expect(widget);
  // Has to follow Expect, which clears the flag for null.
  isLit_ = true;  // one that is missing ends the lesson, too
  UITutorial& overlay = *UITutorial::Instance();
  overlay.SetTutorialBG(TutorialVeil::Dark);
  if (widget) {
    overlay.SetFocusUI(*widget);
    overlay.SetHandUI(*widget);
  }
  ShowText(line);
}

void TutorialRunner::Point(Object* widget, int line) {
  // Takes away the old focus and veil. Unlike in Highlight, a missing widget isn't watched here,
  // so it doesn't end the lesson.
  SetOverlay(TutorialVeil::None);
  Expect(widget);
  if (widget) UITutorial::Instance()->SetHandUI(*widget);
  ShowText(line);
}

Routine TutorialRunner::HighlightUntil(Object* widget, int line, bool (*until)()) {
  Highlight(widget, line);
  co_await Until(until);
  // Also stops watching the widget, which often disappears with the page or popup it has just led
  // away from.
  SetOverlay(TutorialVeil::Dark);
}

void TutorialRunner::HighlightArea(Object& thing, Vec2 offset, Vec2 size, int line, TutorialVeil veil) {
  Expect(&thing);
  UITutorial& overlay = *UITutorial::Instance();
  overlay.SetTutorialBG(veil);
  overlay.SetHandWorld(thing, offset, size);
  ShowText(line);
}

Routine TutorialRunner::Show(Object& thing, Vec2 offset, Vec2 size, int line) {
  HighlightArea(thing, offset, size, line, TutorialVeil::Dark);
  const Future<bool> touched;
  const Subscription there = UITutorial::Instance()->touched.Listen([touched] { touched(true); });
  co_await touched;
  SetOverlay(TutorialVeil::Dark);
}

Routine TutorialRunner::ShowPickup(Object& thing, int line) {
  HighlightArea(thing, {}, {170, 170}, line, TutorialVeil::Clear);
  const Future<bool> touched;
  const Subscription there = UITutorial::Instance()->touched.Listen([touched] { touched(true); });
  // A tap beside the pickup counts as well, while Show insists on the thing itself.
  const Subscription elsewhere = UITutorial::Instance()->touchedElsewhere.Listen([touched] { touched(true); });
  co_await touched;
  SetOverlay(TutorialVeil::Clear);
}

Routine TutorialRunner::HighlightUntilTapped(Object& button, int line) {
  const Future<bool> tapped;
  Subscription listening;
  if (Button* part = button.Get<Button>()) listening = part->clicked.Listen([tapped] { tapped(true); });
  // The highlight is left on after the tap, so this suits a last step, where End clears it.
  Highlight(&button, line);
  co_await tapped;
}

Routine TutorialRunner::ShowTextUntilTapped(int line, Object* about, TutorialVeil veil) {
  SetOverlay(veil);
  if (about) UITutorial::Instance()->SetFocusUI(*about);
  // SetOverlay has just started the clock through ShowText(0). Left running, it would close the
  // text opened below after 0.1 seconds.
  timeWithoutText_ = -1;
  const Future<bool> heard;
  const std::function<void()> callback = [heard] { heard(true); };
  UIPopup_Tutorial::Open(type, line, callback);
  co_await heard;
  ShowText(0);
}

// ---- never stuck ----

void TutorialRunner::LateFrame(float) {
  const float seconds = GetWorld().time.realFrame;
  if (timeWithoutText_ >= 0 && (timeWithoutText_ += seconds) > 0.1f) UIPopup_Tutorial::CloseIfOpen();
  const int popups = OpenPopupCount();
  // The base only sinks here. If it was 2 and one popup closes, it becomes 1, and the next popup
  // to open hides the lesson again. Each new step takes a fresh count.
  popups_ = std::min(popups_, popups);
  SetHidden(popups > popups_);
  // Time under another popup doesn't count, and a widget that comes back within a second starts
  // from 0 again.
  if (isHidden_ || !isLit_ || (highlighted_ && highlighted_->IsShown())) return void(goneFor_ = 0);
  if ((goneFor_ += seconds) > 1) End();
}

void TutorialRunner::SetHidden(bool aside) {
  // LateFrame asks for this in each frame, so only a change goes through.
  if (std::exchange(isHidden_, aside) == aside) return;
  Session::Current().IsTutorialHidden = aside;
  UITutorial::Instance()->SetHidden(aside);
  if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->Owner().SetActive(!aside);
}

// ---- the battle ----

void TutorialRunner::PauseBattle() {
  // One BeginChoice is matched by one EndChoice, so a second pause while the stage is held does
  // nothing.
  if (held_ || !InGameStage::IsInstance()) return;
  held_ = InGameStage::Instance();
  held_->BeginChoice();
}

void TutorialRunner::ResumeBattle() {
  // Emptying held_ first makes a second call harmless; End calls this even if the battle wasn't
  // paused. Get gives null if the stage has gone in the meantime.
  if (InGameStage* stage = std::exchange(held_, nullptr).Get()) stage->EndChoice();
}
