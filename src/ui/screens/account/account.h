// Popups for signing in, for the player's account, and for deleting all his data.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "platform/sign_in.h"
#include "ui/frame/popup.h"
#include "ui/screens/account/save_choice.h"

std::string GetAccountName(const SignInService& service);  // the name that the popups show for the account

// Opens the dialog in which the player decides how adverts may use his data. If this device has no such dialog, opens
// the web page with the privacy policy.
void OpenPrivacyDialog();

// Opens the popup for signing in. When the player has signed in, this function also closes `popupToClose`.
void OpenLoginPopup(IUIPopup& popupToClose);

// The popup for signing in. `callback` is called with the LoginType of the chosen service, or with `guestLogin`.
class UIPopup_GameLogin : public UIPopup<UIPopup_GameLogin> {
 public:
  // At the first start of the game, the player can't close the popup without a choice.
  void OnEnter(int loginOccasion = LoginOccasion::later, std::function<void(int)> callback = {});
  bool EnableBackButton() override { return loginOccasion_ != LoginOccasion::firstStart; }

 private:
  void OnPlatformLogin() { Login(LoginType::platform); }
  void OnGoogleLogin() { Login(LoginType::google); }
  void OnFacebookLogin() { Login(LoginType::facebook); }
  void OnLoginGuest();
  void OnClick_Privacy();
  void OnClick_Terms();
  void Login(LoginType type);
  void CloseWithChoice(int choice);
  WIDGET(Object, buttonLoginGPG)
  WIDGET(Object, otherLoginButtons)
  WIDGET(Object, buttonLoginGoogle)
  WIDGET(Object, buttonLoginFacebook)
  WIDGET(Object, buttonLoginGuest)
  WIDGET(Object, closeButton)
  CLICKS(OnPlatformLogin, OnGoogleLogin, OnFacebookLogin, OnLoginGuest, OnClick_Privacy, OnClick_Terms)
  std::function<void(int)> onLoginChosen_;
  int loginOccasion_ = LoginOccasion::firstStart;
  bool isSigningIn_ = false;  // while this is true, further taps are ignored
};

// Shows the player's id and account. He can sign in, or delete his data.
class UIPopup_GameAccount : public UIPopup<UIPopup_GameAccount> {
 public:
  void OnEnter();

 private:
  void OnCopyUserID();
  void OnClick_DeleteAccount();
  void OnClick_Login() { OpenLoginPopup(*this); }
  WIDGET(Label, text_UserID)
  WIDGET(Object, State)
  WIDGET(Object, go_LoggedIn)
  WIDGET(Label, text_UserName)
  WIDGET(Label, text_Desc)
  WIDGET(Object, buttonLogin)
  WIDGET(Label, Delete)
  CLICKS(OnCopyUserID, OnClick_DeleteAccount, OnClick_Login)
};

// Shows what the player loses if he deletes his data.
class UIPopup_GameAccountDelete : public UIPopup<UIPopup_GameAccountDelete> {
 public:
  void OnEnter();

 private:
  void OnClick_Continue();
  WIDGET(Label, text_UserID)
  WIDGET(UIPopup_Item_UserDataInfo, m_userDataInfo)
  CLICKS(OnClick_Continue)
};

// Deletes all data of the player. To prevent a mistake, he must first type a random number that the popup shows.
class UIPopup_GameAccountDeleteConfirm : public UIPopup<UIPopup_GameAccountDeleteConfirm> {
 public:
  void OnEnter();

 private:
  void OnClick_Delete();
  Routine DeleteAllDataAndReload();
  WIDGET(Label, m_txt_Number)
  WIDGET(TextField, m_txt_Input)
  CLICKS(OnClick_Delete)
};
