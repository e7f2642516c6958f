/*
 * Leads the player through signing in, the account page and the deletion of all data.
 * UIPopup_GameLogin reports the chosen login as a number through its callback; OpenLoginPopup uses
 * this to have the account checked for a conflict between saves. Deletion goes through
 * UIPopup_GameAccountDelete, a typed number and a last question before DeleteAllDataAndReload
 * runs. Callbacks that come later hold a popup by Handle and test it, because it may have closed
 * meanwhile.
 */
#include "ui/screens/account/account.h"

#include <algorithm>
#include <utility>

#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/values/player_names.h"
#include "foundation/values/text_format.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "platform/ads_manager.h"
#include "platform/links.h"
#include "tables/language.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/error_shake.h"
#include "ui/screens/profile/support.h"

POPUP(UIPopup_GameLogin)
POPUP(UIPopup_GameAccount)
POPUP(UIPopup_GameAccountDelete)
POPUP(UIPopup_GameAccountDeleteConfirm)

namespace {
void ShowTranslatedToast(const char* key) { ShowToast(Translate(key)); }

void OpenPage(const Setting<const char*>& setting) {
  const std::string page = Settings::Get().Value(setting);
  // If the link can't be opened, the player at least sees the address.
  if (!OpenLink(page)) ShowToast(page);
}

// Logs the service with which the player has signed in. `loginMethod` is the number of a LoginType, or guestLogin.
void LogLogin(int loginMethod, int loginOccasion) {
  // Indexed by loginMethod, so the order must match the numbers of LoginType and guestLogin. A new
  // login needs its name at the same place.
  constexpr const char* names[] = {"GooglePlayGame", "GoogleLoginManager", "AppleLoginManager", "Facebook", "Guest"};
  NorvaneService::Instance()->SendLog(
      std::string(names[loginMethod]) + " Login Success " + std::to_string(loginOccasion), 0);
}
}  // namespace

void OpenPrivacyDialog() {
  // The page opens when there is no ads manager or when PromptForConsent returns false.
  if (!AdsManager::IsInstance() || !AdsManager::Instance()->PromptForConsent()) OpenPage(GameSettings::privacyPage);
}

std::string GetAccountName(const SignInService& service) {
  return service.loginType == LoginType::platform ? FormatText(Translate("Label_GamesAccount"), service.account.name)
                                                  : service.account.name;
}

void OpenLoginPopup(IUIPopup& popupToClose) {
  const std::function<void(int)> onSignedIn = [popupToClose = Handle(popupToClose)](int loginChoice) {
    if (popupToClose) popupToClose->ForceClose();
    UIPopup_NormalLoading::Open();
    // The number is a LoginType here, never guestLogin, because the popup is opened below with
    // LoginOccasion::later, which hides the guest button.
    PlatformLoginManager::Instance()->CheckAccountLogin(LoginType(loginChoice), [](SaveConflictResult result) {
      // The loading popup stays open here, as the game reloads anyway; the other results close it
      // first.
      if (result == SaveConflictResult::OtherSaveLoaded) return SceneChanger::Get().ReloadGame();
      UIPopup_NormalLoading::CloseIfOpen();
      switch (result) {
        case SaveConflictResult::Refused:
        // The argument tells a server that didn't respond from one that refused.
        case SaveConflictResult::NoResponse: return Network::ShowError(result == SaveConflictResult::NoResponse);
        case SaveConflictResult::Done:
        case SaveConflictResult::OtherSaveLoaded:
        case SaveConflictResult::Postponed: break;
      }
    });
  };
  UIPopup_GameLogin::Open(LoginOccasion::later, onSignedIn);
}

// ---- signing in ----

void UIPopup_GameLogin::OnEnter(int loginOccasion, std::function<void(int)> callback) {
  onLoginChosen_ = std::move(callback);
  loginOccasion_ = loginOccasion;
  isSigningIn_ = false;
  const NorvaneServiceInfo& settings = *NorvaneServiceInfo::Instance();
  // A service counts as supported if it has a login function. Google and Facebook must also be
  // switched on in the settings.
  const auto isSupported = [](LoginType login) { return bool(SignInService::Get(login).loginFunction); };
  buttonLoginGPG->SetActive(isSupported(LoginType::platform));
  const bool hasGoogle = isSupported(LoginType::google) && settings.UseGoogleLogin;
  const bool hasFacebook = isSupported(LoginType::facebook) && settings.UseFacebookLogin;
  otherLoginButtons->SetActive(hasGoogle || hasFacebook);
  buttonLoginGoogle->SetActive(hasGoogle);
  buttonLoginFacebook->SetActive(hasFacebook);
  // Guest login and the close button exclude each other: at the first start the player must choose
  // something, and later he can simply leave.
  buttonLoginGuest->SetActive(loginOccasion == LoginOccasion::firstStart);
  closeButton->SetActive(loginOccasion != LoginOccasion::firstStart);
}

void UIPopup_GameLogin::Login(LoginType type) {
  if (!Network::RequireConnection() || isSigningIn_) return;
  const bool isSignedIn = type == LoginType::platform && SignInService::Get(type).IsLogin();
  // The platform may have signed the player in already; then his choice is reported at once,
  // without a new login and without a log entry.
  if (isSignedIn) return CloseWithChoice(int(type));
  // Set before Login, so that a second tap can't start another login while this one runs. The
  // callback clears it on success and on failure, so the player can try again.
  isSigningIn_ = true;
  constexpr bool isSilent = false;
  SignInService::Get(type).Login(isSilent, [self = Handle(*this), type](bool isLogin) {
    if (!self) return;
    self->isSigningIn_ = false;
    if (!isLogin) return ShowTranslatedToast("Desc_Error");
    LogLogin(int(type), self->loginOccasion_);
    self->CloseWithChoice(int(type));
  });
}

void UIPopup_GameLogin::OnLoginGuest() {
  // A guest needs no connection, but he can't slip in while another login is still running.
  if (isSigningIn_) return;
  UIPopup_GeneralConfirm::Open(Translate("Desc_LoginGuestDesc"), [self = Handle(*this)](bool isConfirmed) {
    if (!isConfirmed || !self) return;
    LogLogin(guestLogin, self->loginOccasion_);
    self->CloseWithChoice(guestLogin);
  });
}

void UIPopup_GameLogin::CloseWithChoice(int loginChoice) {
  // The callback is moved out before Close, so that calling it needs nothing of a popup that has
  // closed. It comes last because it may open other popups or reload the game.
  const auto onLoginChosen = std::move(onLoginChosen_);
  Close();
  if (onLoginChosen) onLoginChosen(loginChoice);
}

void UIPopup_GameLogin::OnClick_Privacy() { OpenPrivacyDialog(); }
void UIPopup_GameLogin::OnClick_Terms() { OpenPage(GameSettings::termsPage); }

// ---- the account ----

void UIPopup_GameAccount::OnEnter() {
  const bool areAccountsAvailable = PlatformLoginManager::AreAccountsAvailable();
  const SignInService* linkedService = PlatformLoginManager::GetLinkedSignInService();
  text_UserID->SetText(NorvaneService::GetPlayerId());
  State->SetActive(areAccountsAvailable);
  go_LoggedIn->SetActive(linkedService);
  text_UserName->SetText(linkedService ? GetAccountName(*linkedService) : Translate("Label_SignedOut"));
  // Three cases: no accounts on this device, signed in, or accounts available but none linked.
  // Only in the last case does the login button show.
  text_Desc->SetTranslationKey(!areAccountsAvailable ? "Desc_NoAccount"
                               : linkedService       ? "Desc_LoggedIn"
                                                     : "Desc_LoginDesc");
  buttonLogin->SetActive(areAccountsAvailable && !linkedService);
  Delete->SetTranslationKey(areAccountsAvailable ? "Title_GameAccountDelete" : "Title_GameDelete");
}

void UIPopup_GameAccount::OnCopyUserID() { CopyText(NorvaneService::GetPlayerId()); }
void UIPopup_GameAccount::OnClick_DeleteAccount() { UIPopup_GameAccountDelete::Open(); }

// ---- deleting all data ----

void UIPopup_GameAccountDelete::OnEnter() {
  text_UserID->SetText(NorvaneService::GetPlayerId());
  m_userDataInfo->Set(UserDataServer::DescribeLocalSave());
}
void UIPopup_GameAccountDelete::OnClick_Continue() { UIPopup_GameAccountDeleteConfirm::Open(); }

void UIPopup_GameAccountDeleteConfirm::OnEnter() {
  // Both bounds have six digits, so the number never starts with a zero.
  constexpr int minConfirmationNumber = 100000, maxConfirmationNumber = 999999;
  m_txt_Number->SetText(std::to_string(GetWorld().random.Int(minConfirmationNumber, maxConfirmationNumber)));
  m_txt_Input->SetText("");
  m_txt_Input->filter = RemoveForbiddenNameCharacters;
}

void UIPopup_GameAccountDeleteConfirm::OnClick_Delete() {
  // The number is kept nowhere but in the label, so the label's text must stay exactly what the
  // player is to type. A wrong entry puts him back into the field and shakes the number.
  if (m_txt_Input->Text() != m_txt_Number->text) {
    m_txt_Input->StartTyping();
    return PlayErrorShake(m_txt_Number->Owner());
  }
  UIPopup_GeneralConfirm::Open(Translate("Desc_AccountDelete3"), [self = Handle(*this)](bool isConfirmed) {
    // The routine is started on this popup, and only if it is still there when the player
    // confirms.
    if (isConfirmed && self) self->Start(self->DeleteAllDataAndReload());
  });
}

Routine UIPopup_GameAccountDeleteConfirm::DeleteAllDataAndReload() {
  constexpr float minLoadingTime = 1;  // seconds; otherwise the player wouldn't see the loading screen
  constexpr int maxLoadingTime = 60;   // seconds
  // Without accounts the deletion goes on offline; with them a connection is needed, and the
  // routine ends before the loading popup opens.
  if (PlatformLoginManager::AreAccountsAvailable() && !Network::RequireConnection()) co_return;
  UIPopup_NormalLoading::Open(maxLoadingTime);
  const double startSeconds = GetWorld().time.real;
  Future<Outcome> futureOutcome;
  PlatformLoginManager::Instance()->DeleteAccount(futureOutcome);
  // Waits here until DeleteAccount has delivered its outcome. On failure the popup stays open for
  // another try, and the game isn't reloaded.
  if (const Outcome outcome = co_await futureOutcome; outcome != Outcome::Done) {
    UIPopup_NormalLoading::CloseIfOpen();
    Network::ShowError(outcome == Outcome::NoResponse);
    co_return;
  }
  const float loadingTime = float(GetWorld().time.real - startSeconds);
  // Fills the loading time up to a second: after 0.3 seconds it waits 0.7 more, and after 4
  // seconds still 0.1.
  co_await RealSeconds(std::max(0.1f, minLoadingTime - loadingTime));
  SceneChanger::Get().ReloadGame();
}
