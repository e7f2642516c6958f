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

COMPONENT(Lesson)

void RefreshWhatIsOpen() {
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  if (Session::Current().GameStep != GameStep::OutGame || !menu || !menu->Owner().IsShown()) return;
  for (const MenuType page : {MenuType::Shop, MenuType::Collection, MenuType::Talent, MenuType::Dungeon})
    if (UIOutGame_MenuButton* button = menu->GetMenuButton(page)) {
      button->RefreshLock();
      button->RefreshNoti();
    }
  if (UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance()) page->SetHideUI(false);
}

void Lesson::Begin(Routine (*steps)(Lesson& lesson)) {
  Session::Current().CurrentTutorial = type;
  RefreshWhatIsOpen();
  popups_ = OpenPopupCount();
  UITutorial::Instance()->ActiveTutorial(true);
  Start(Run(steps));
}

Routine Lesson::Run(Routine (*steps)(Lesson& lesson)) {
  co_await steps(*this);
  End();
}

void Lesson::End() {
  if (IsGone()) return;
  Session::Current().CurrentTutorial = TutorialType::None;
  Session::Current().IsLessonAside = false;
  if (!UserDataManager::IsClearTutorial(type) && TutorialManager::IsInstance())
    TutorialManager::Instance()->LookAgain();
  UIPopup_Tutorial::CloseIfOpen();
  UITutorial::Instance()->ActiveTutorial(false);
  for (const std::function<void()>& undo : std::exchange(undo_, {})) undo();
  FreeBattle();
  RefreshWhatIsOpen();
  Owner().Destroy();
}

void Lesson::Log() { Analytics::LogDesignEvent(fmt::format("Tutorial:{}:{:02}", Name(type), ++step_)); }

void Lesson::Mark() {
  UserDataManager::AddClearTutorial(type);
  RefreshWhatIsOpen();
}

// ---- what is seen ----

void Lesson::Expect(Object* lit) {
  lit_ = lit;
  isLit_ = lit != nullptr;
  goneFor_ = 0;
  popups_ = OpenPopupCount();
  StepAside(false);
}

// She stays for a moment, since the next step often speaks at once.
void Lesson::Say(int line) {
  silentFor_ = line > 0 ? -1 : 0;
  if (line <= 0) {
    if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->Hush();
    return;
  }
  popups_ = OpenPopupCount();
  StepAside(false);
  UIPopup_Tutorial::Open(type, line, nullptr);
}

void Lesson::Veil(TutorialVeil veil) {
  UITutorial& overlay = *UITutorial::Instance();
  overlay.ReleaseFocusUI();
  overlay.ReleaseHand();
  overlay.SetTutorialBG(veil);
  Expect(nullptr);
  Say(0);
}

void Lesson::Light(Object* widget, int line) {
  Expect(widget);
  isLit_ = true;  // one that is missing ends the lesson, too
  UITutorial& overlay = *UITutorial::Instance();
  overlay.SetTutorialBG(TutorialVeil::Dark);
  if (widget) {
    overlay.SetFocusUI(*widget);
    overlay.SetHandUI(*widget);
  }
  Say(line);
}

void Lesson::Point(Object* widget, int line) {
  Veil(TutorialVeil::None);
  Expect(widget);
  if (widget) UITutorial::Instance()->SetHandUI(*widget);
  Say(line);
}

Routine Lesson::Lead(Object* widget, int line, bool (*until)()) {
  Light(widget, line);
  co_await Until(until);
  Veil(TutorialVeil::Dark);
}

void Lesson::LightPlace(Object& thing, Vec2 offset, Vec2 size, int line, TutorialVeil veil) {
  Expect(&thing);
  UITutorial& overlay = *UITutorial::Instance();
  overlay.SetTutorialBG(veil);
  overlay.SetHandWorld(thing, offset, size);
  Say(line);
}

Routine Lesson::Show(Object& thing, Vec2 offset, Vec2 size, int line) {
  LightPlace(thing, offset, size, line, TutorialVeil::Dark);
  const Answer<bool> touched;
  const Subscription there = UITutorial::Instance()->touched.Listen([touched] { touched(true); });
  co_await touched;
  Veil(TutorialVeil::Dark);
}

Routine Lesson::ShowPickup(Object& thing, int line) {
  LightPlace(thing, {}, {170, 170}, line, TutorialVeil::Clear);
  const Answer<bool> touched;
  const Subscription there = UITutorial::Instance()->touched.Listen([touched] { touched(true); });
  const Subscription elsewhere = UITutorial::Instance()->touchedElsewhere.Listen([touched] { touched(true); });
  co_await touched;
  Veil(TutorialVeil::Clear);
}

Routine Lesson::LeadToTap(Object& button, int line) {
  const Answer<bool> tapped;
  Subscription listening;
  if (Button* part = button.Get<Button>()) listening = part->clicked.Listen([tapped] { tapped(true); });
  Light(&button, line);
  co_await tapped;
}

Routine Lesson::Tell(int line, Object* about, TutorialVeil veil) {
  Veil(veil);
  if (about) UITutorial::Instance()->SetFocusUI(*about);
  silentFor_ = -1;
  const Answer<bool> heard;
  const std::function<void()> callback = [heard] { heard(true); };
  UIPopup_Tutorial::Open(type, line, callback);
  co_await heard;
  Say(0);
}

// ---- never stuck ----

void Lesson::LateFrame(float) {
  const float seconds = GetWorld().time.realFrame;
  if (silentFor_ >= 0 && (silentFor_ += seconds) > 0.1f) UIPopup_Tutorial::CloseIfOpen();
  const int popups = OpenPopupCount();
  popups_ = std::min(popups_, popups);
  StepAside(popups > popups_);
  if (isAside_ || !isLit_ || (lit_ && lit_->IsShown())) return void(goneFor_ = 0);
  if ((goneFor_ += seconds) > 1) End();
}

void Lesson::StepAside(bool aside) {
  if (std::exchange(isAside_, aside) == aside) return;
  Session::Current().IsLessonAside = aside;
  UITutorial::Instance()->SetAside(aside);
  if (UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance()) guide->Owner().SetActive(!aside);
}

// ---- the battle ----

void Lesson::HoldBattle() {
  if (held_ || !InGameStage::IsInstance()) return;
  held_ = InGameStage::Instance();
  held_->Ask();
}

void Lesson::FreeBattle() {
  if (InGameStage* stage = std::exchange(held_, nullptr).Get()) stage->Answered();
}
