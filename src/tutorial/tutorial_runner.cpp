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
  if (Session::Current().GameStep != GameStep::OutGame || !menu || !menu->Owner().IsShown()) return;
  for (const MenuType page : {MenuType::Shop, MenuType::Collection, MenuType::Talent, MenuType::Dungeon})
    if (UIOutGame_MenuButton* button = menu->GetMenuButton(page)) {
      button->RefreshLock();
      button->RefreshNoti();
    }
  if (UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance()) page->SetHideUI(false);
}

void TutorialRunner::Begin(Routine (*steps)(TutorialRunner& tutorial)) {
  Session::Current().CurrentTutorial = type;
  RefreshUnlockedFeatures();
  expectedPopups_ = OpenPopupCount();
  UITutorial::Instance()->ActiveTutorial(true);
  Start(Run(steps));
}

Routine TutorialRunner::Run(Routine (*steps)(TutorialRunner& tutorial)) {
  co_await steps(*this);
  End();
}

void TutorialRunner::End() {
  if (IsDestroyed()) return;
  Session::Current().CurrentTutorial = TutorialType::None;
  Session::Current().IsTutorialHidden = false;
  if (!UserDataManager::IsClearTutorial(type) && TutorialManager::IsInstance())
    TutorialManager::Instance()->RepeatFullList();
  UIPopup_Tutorial::CloseIfOpen();
  UITutorial::Instance()->ActiveTutorial(false);
  for (const std::function<void()>& cleanup : std::exchange(cleanups_, {})) cleanup();
  ResumeBattle();
  RefreshUnlockedFeatures();
  Owner().Destroy();
}

void TutorialRunner::LogStep() { Analytics::LogDesignEvent(fmt::format("Tutorial:{}:{:02}", Name(type), ++step_)); }

void TutorialRunner::SetDone() {
  UserDataManager::AddClearTutorial(type);
  RefreshUnlockedFeatures();
}

// ---- highlights and texts ----

void TutorialRunner::SetExpectedHighlight(Object* widget) {
  highlighted_ = widget;
  hasHighlight_ = widget != nullptr;
  missingTime_ = 0;
  expectedPopups_ = OpenPopupCount();
  SetHidden(false);
}

// Without a line, the guide stays for another 0.1 seconds, because the next step often shows a text at once.
void TutorialRunner::ShowText(int line) {
  timeWithoutText_ = line > 0 ? -1 : 0;
  if (line <= 0) {
    if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->StopFollowingHighlight();
    return;
  }
  expectedPopups_ = OpenPopupCount();
  SetHidden(false);
  UIPopup_Tutorial::Open(type, line, nullptr);
}

void TutorialRunner::SetOverlay(TutorialOverlay overlay) {
  UITutorial& tutorialUI = *UITutorial::Instance();
  tutorialUI.ReleaseFocusUI();
  tutorialUI.ReleaseHand();
  tutorialUI.SetTutorialBG(overlay);
  SetExpectedHighlight(nullptr);
  ShowText(0);
}

void TutorialRunner::Highlight(Object* widget, int line) {
  SetExpectedHighlight(widget);
  hasHighlight_ = true;  // a missing widget also ends the tutorial
  UITutorial& tutorialUI = *UITutorial::Instance();
  tutorialUI.SetTutorialBG(TutorialOverlay::Dark);
  if (widget) {
    tutorialUI.SetFocusUI(*widget);
    tutorialUI.SetHandUI(*widget);
  }
  ShowText(line);
}

void TutorialRunner::PointAt(Object* widget, int line) {
  SetOverlay(TutorialOverlay::None);
  SetExpectedHighlight(widget);
  if (widget) UITutorial::Instance()->SetHandUI(*widget);
  ShowText(line);
}

Routine TutorialRunner::HighlightUntil(Object* widget, int line, bool (*until)()) {
  Highlight(widget, line);
  co_await Until(until);
  SetOverlay(TutorialOverlay::Dark);
}

void TutorialRunner::HighlightArea(Object& target, Vec2 offset, Vec2 size, int line, TutorialOverlay overlay) {
  SetExpectedHighlight(&target);
  UITutorial& tutorialUI = *UITutorial::Instance();
  tutorialUI.SetTutorialBG(overlay);
  tutorialUI.SetHandWorld(target, offset, size);
  ShowText(line);
}

Routine TutorialRunner::HighlightObjectUntilTapped(Object& target, Vec2 offset, Vec2 size, int line) {
  HighlightArea(target, offset, size, line, TutorialOverlay::Dark);
  const Future<bool> isTapped;
  const Subscription tapSubscription = UITutorial::Instance()->objectTapped.Listen([isTapped] { isTapped(true); });
  co_await isTapped;
  SetOverlay(TutorialOverlay::Dark);
}

Routine TutorialRunner::HighlightPickupUntilTapped(Object& target, int line) {
  HighlightArea(target, {}, {170, 170}, line, TutorialOverlay::Clear);
  const Future<bool> isTapped;
  const Subscription tapSubscription = UITutorial::Instance()->objectTapped.Listen([isTapped] { isTapped(true); });
  const Subscription overlaySubscription = UITutorial::Instance()->overlayTapped.Listen([isTapped] { isTapped(true); });
  co_await isTapped;
  SetOverlay(TutorialOverlay::Clear);
}

Routine TutorialRunner::HighlightUntilTapped(Object& button, int line) {
  const Future<bool> isTapped;
  Subscription tapSubscription;
  if (Button* part = button.Get<Button>()) tapSubscription = part->clicked.Listen([isTapped] { isTapped(true); });
  Highlight(&button, line);
  co_await isTapped;
}

Routine TutorialRunner::ShowTextUntilTapped(int line, Object* focus, TutorialOverlay overlay) {
  SetOverlay(overlay);
  if (focus) UITutorial::Instance()->SetFocusUI(*focus);
  timeWithoutText_ = -1;
  const Future<bool> isTextTapped;
  const std::function<void()> onTapped = [isTextTapped] { isTextTapped(true); };
  UIPopup_Tutorial::Open(type, line, onTapped);
  co_await isTextTapped;
  ShowText(0);
}

// ---- hiding, and ending if the highlighted object is missing ----

void TutorialRunner::LateFrame(float) {
  const float seconds = GetWorld().time.realFrameSeconds;
  if (timeWithoutText_ >= 0 && (timeWithoutText_ += seconds) > 0.1f) UIPopup_Tutorial::CloseIfOpen();
  const int popups = OpenPopupCount();
  expectedPopups_ = std::min(expectedPopups_, popups);
  SetHidden(popups > expectedPopups_);
  if (isHidden_ || !hasHighlight_ || (highlighted_ && highlighted_->IsShown())) return void(missingTime_ = 0);
  if ((missingTime_ += seconds) > 1) End();
}

void TutorialRunner::SetHidden(bool isHidden) {
  if (std::exchange(isHidden_, isHidden) == isHidden) return;
  Session::Current().IsTutorialHidden = isHidden;
  UITutorial::Instance()->SetHidden(isHidden);
  if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->Owner().SetActive(!isHidden);
}

// ---- the battle ----

void TutorialRunner::PauseBattle() {
  if (pausedBattle_ || !InGameStage::IsInstance()) return;
  pausedBattle_ = InGameStage::Instance();
  pausedBattle_->BeginChoice();
}

void TutorialRunner::ResumeBattle() {
  if (InGameStage* stage = std::exchange(pausedBattle_, nullptr).Get()) stage->EndChoice();
}
