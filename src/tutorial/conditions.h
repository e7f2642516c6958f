// Helper functions for tutorials and offers.
#pragma once

#include "foundation/runtime/popups.h"
#include "playerdata/owned/user_data_manager.h"
#include "tutorial/tutorial_manager.h"
#include "tutorial/tutorial_runner.h"
#include "ui/frame/popup.h"
#include "ui/screens/home/menu.h"

inline bool IsTutorialDone(TutorialType type) { return UserDataManager::IsClearTutorial(type); }
// `runSteps` is a plain function pointer, so a lambda with captures doesn't fit. The steps get
// their state through the runner.
inline void StartTutorial(TutorialType type, Routine (*runSteps)(TutorialRunner& tutorial)) {
  TutorialManager::Instance()->StartTutorial(type, runSteps);
}

template <class Popup>
bool IsOpen() {
  return Popup::GetActive();
}
template <class Popup>
bool IsClosed() {
  return !Popup::GetActive();
}

// The page is a template argument, so that IsOnPage<page> takes no parameters and can be passed as
// a condition to HighlightUntil.
template <MenuType page>
bool IsOnPage() {
  return UIOutGame_NavigatorController::Instance()->CurrentMenuType() == page;
}
// Returns the main menu's button for this page, or null.
inline Object* MenuButton(MenuType page) {
  // The navigator must exist here. Only a missing button is handled.
  UIOutGame_MenuButton* button = UIOutGame_NavigatorController::Instance()->GetMenuButton(page);
  return button ? &button->Owner() : nullptr;
}
