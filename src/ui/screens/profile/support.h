// How players reach the game's makers: with their id, which is on every one of these popups.
#pragma once

#include "ui/frame/popup.h"

std::string SupportAddress();
std::string SupportMail();  // the link to a mail that has been begun, with what one needs to know

class UIPopup_Support : public IUIPopup {
 public:
  void Initialize() override;

 private:
  void OnClick_CopyUserIDToClipboard();
  void OnClick_CopyEmailToClipboard();
  WIDGET(Label, txt_UserID)
  WIDGET(Label, txt_Email)
  CLICKS(OnClick_CopyUserIDToClipboard, OnClick_CopyEmailToClipboard)
};

class UIPopup_ContactUs : public UIPopup<UIPopup_ContactUs, UIPopup_Support> {};

// The server has found that something is wrong with the save.
class UIPopup_CheaterLock : public UIPopup<UIPopup_CheaterLock, UIPopup_Support> {};

void CopyText(const std::string& text);  // to the clipboard, and says so
