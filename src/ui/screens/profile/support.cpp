/*
 * Collects the data for a support mail and fills the support popups. MakeSupportMailLink puts the
 * device, the version and the player into one text and escapes it for the link. UIPopup_Support
 * holds the shared behaviour, and the two registered popups inherit it without adding code.
 */
#include "ui/screens/profile/support.h"

#include <sys/utsname.h>

#include "engine/view/widgets/input.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/values/text_format.h"
#include "net/norvane_service.h"
#include "platform/links.h"
#include "platform/sign_in.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

POPUP(UIPopup_ContactUs)
POPUP(UIPopup_CheaterLock)

std::string GetSupportAddress() { return Settings::Get().Value(GameSettings::supportMail); }

std::string MakeSupportMailLink() {
  utsname device{};
  // `device` starts zeroed, so its texts are empty rather than random if uname fails.
  uname(&device);
  const std::string version = "v." + std::string(appVersion) + "_" + Name(UserDataManager::Mode());
  const std::string operatingSystem = std::string(device.sysname) + " " + device.release;
  // The mail contains the name of the account, but not its ID, because the ID is as secret as a password.
  const std::string& accountName = SignInService::Get(LoginType::platform).account.name;
  // The values are matched by position: {4} is the player ID, and {5}, printed as "Platform ID",
  // is the account name.
  const std::string mailBody = FormatText(
      "{0}\r\n\r\n----------\r\n\r\nDevice Model : {1}\r\nDevice OS : {2}\r\nApp Version : {3}\r\nUser ID : {4}\r\n"
      "Platform ID : {5}\r\n\r\n----------",
      Translate("Desc_SupportMail"), device.machine, operatingSystem, version, NorvaneService::GetPlayerId(),
      accountName);
  // Subject and body must be escaped, because a raw "&" or line break in them would cut the link
  // apart.
  return "mailto:" + GetSupportAddress() + "?subject=" + EscapeLink(Translate("Title_SupportMail")) +
         "&body=" + EscapeLink(mailBody);
}

void CopyText(const std::string& text) {
  Input::SetClipboard(text);
  ShowToast(Translate("Desc_SuccessCopy"));
}

void UIPopup_Support::Initialize() {
  txt_UserID->SetText(NorvaneService::GetPlayerId());
  txt_Email->SetText(GetSupportAddress());
}
void UIPopup_Support::OnClick_CopyUserIDToClipboard() { CopyText(NorvaneService::GetPlayerId()); }
void UIPopup_Support::OnClick_CopyEmailToClipboard() { CopyText(GetSupportAddress()); }
