// Who plays here, by which account others of his devices find him, and how all of it ends.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "platform/sign_in.h"
#include "ui/frame/popup.h"
#include "ui/screens/account/save_choice.h"

std::string AccountName(const SignIn& account);  // as the player may know it

void OpenPrivacy();  // what he may decide about adverts, where he is asked for it; else the page about his data

// Lets the player sign in from another popup, which closes as soon as he has.
void SignInFrom(IUIPopup& popup);

// The ways to sign in that this device has. Answers with a LoginType, or with 4 for a guest.
class UIPopup_GameLogin : public UIPopup<UIPopup_GameLogin> {
 public:
  void OnEnter(int type = 1, std::function<void(int)> callback = {});  // 0: at the start, where one has to choose
  bool EnableBackButton() override { return type_ != 0; }

 private:
  void OnPlatformLogin() { Login(LoginType::platform); }
  void OnGoogleLogin() { Login(LoginType::google); }
  void OnFacebookLogin() { Login(LoginType::facebook); }
  void OnLoginGuest();
  void OnClick_Privacy();
  void OnClick_Terms();
  void Login(LoginType type);
  void Choose(int choice);
  WIDGET(Object, buttonLoginGPG)
  WIDGET(Object, Others)
  WIDGET(Object, buttonLoginGoogle)
  WIDGET(Object, buttonLoginFacebook)
  WIDGET(Object, buttonLoginGuest)
  WIDGET(Object, closeButton)
  CLICKS(OnPlatformLogin, OnGoogleLogin, OnFacebookLogin, OnLoginGuest, OnClick_Privacy, OnClick_Terms)
  std::function<void(int)> callbackLogin_;
  int type_ = 0;
  bool request_ = false;  // a sign-in is under way
};

class UIPopup_GameAccount : public UIPopup<UIPopup_GameAccount> {
 public:
  void OnEnter();

 private:
  void OnCopyUserID();
  void OnClick_DeleteAccount();
  void OnClick_Login() { SignInFrom(*this); }
  WIDGET(Label, text_UserID)
  WIDGET(Object, State)
  WIDGET(Object, go_LoggedIn)
  WIDGET(Label, text_UserName)
  WIDGET(Label, text_Desc)
  WIDGET(Object, buttonLogin)
  WIDGET(Label, Delete)
  CLICKS(OnCopyUserID, OnClick_DeleteAccount, OnClick_Login)
};

// What would be lost.
class UIPopup_GameAccountDelete : public UIPopup<UIPopup_GameAccountDelete> {
 public:
  void OnEnter();

 private:
  void OnClick_Continue();
  WIDGET(Label, text_UserID)
  WIDGET(UIPopup_Item_UserDataInfo, m_userDataInfo)
  CLICKS(OnClick_Continue)
};

// Only who has typed a number can delete everything.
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
