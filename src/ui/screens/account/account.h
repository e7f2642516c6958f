// Popups for signing in, for the player's account, and for deleting all his data.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "platform/sign_in.h"
#include "ui/frame/popup.h"
#include "ui/screens/account/save_choice.h"

std::string AccountName(const SignInService& account);  // the name of the account, as the player knows it

// Opens the dialog in which the player decides how adverts may use his data or, if there is none, the privacy page.
void OpenPrivacyDialog();

// Opens the popup for signing in. `popup`, from which the player came, is closed when he has signed in.
void OpenLogin(IUIPopup& popup);

// The popup for signing in. It shows the services that this device supports. `callback` gets the LoginType of the
// chosen service, or 4 for a guest.
class UIPopup_GameLogin : public UIPopup<UIPopup_GameLogin> {
 public:
  // `type` 0: at the first start, where the player has to choose; 1: later, where he can close the popup.
  void OnEnter(int type = 1, std::function<void(int)> callback = {});
  bool EnableBackButton() override { return type_ != 0; }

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
  WIDGET(Object, Others)
  WIDGET(Object, buttonLoginGoogle)
  WIDGET(Object, buttonLoginFacebook)
  WIDGET(Object, buttonLoginGuest)
  WIDGET(Object, closeButton)
  CLICKS(OnPlatformLogin, OnGoogleLogin, OnFacebookLogin, OnLoginGuest, OnClick_Privacy, OnClick_Terms)
  std::function<void(int)> callbackLogin_;
  int type_ = 0;
  bool isSigningIn_ = false;  // the player is signing in, and further taps are ignored
};

// Shows the player's id and account. He can sign in, or delete his data.
class UIPopup_GameAccount : public UIPopup<UIPopup_GameAccount> {
 public:
  void OnEnter();

 private:
  void OnCopyUserID();
  void OnClick_DeleteAccount();
  void OnClick_Login() { OpenLogin(*this); }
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

// Deletes all data after the player has typed a random number, so that this can't happen by mistake.
class UIPopup_GameAccountDeleteConfirm : public UIPopup<UIPopup_GameAccountDeleteConfirm> {
 public:
  void OnEnter();

 private:
  void OnClick_Delete();
  Routine Delete();
  WIDGET(Label, m_txt_Number)
  WIDGET(TextField, m_txt_Input)
  CLICKS(OnClick_Delete)
};
