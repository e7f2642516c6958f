// Popups that show the mail address of the support team, and the player's ID, which the support team needs.
#pragma once

#include "ui/frame/popup.h"

std::string GetSupportAddress();
// Returns a "mailto:" link that opens a mail to the support team. The mail already contains a subject, the device, the
// version of the game and the player's ID.
std::string MakeSupportMailLink();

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

// Opens when the server has found out that the player has manipulated his save.
class UIPopup_CheaterLock : public UIPopup<UIPopup_CheaterLock, UIPopup_Support> {};

void CopyText(const std::string& text);  // copies `text` to the clipboard and shows a toast
