/*
 * Shows the switches for the settings and opens the popups and links behind the other buttons.
 * Each row finds its title, its reader and its setter in one table by its type, and writes changes
 * straight to the player's options.
 */
#include "ui/screens/profile/settings.h"

#include "foundation/runtime/app_version.h"
#include "platform/links.h"
#include "platform/notification_manager.h"
#include "platform/save_cloud.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"
#include "ui/screens/account/account.h"
#include "ui/screens/account/game_data.h"
#include "ui/screens/profile/support.h"

COMPONENT(UISettingRow)
POPUP(UIPopup_Setting)

namespace {
struct Option {
  const char* titleKey;
  bool (*isOn)(const UserOptionData&);
  void (UserOptionData::*set)(bool);
};
const Option& GetOption(SettingType type) {
  // The entries must follow the order of SettingType. The last one, Alarm, uses the notification
  // option and counts as on only if the permission is given as well.
  static const EnumArray<SettingType, Option> optionsByType(
      {{"Desc_BGM", [](const UserOptionData& userOptions) { return userOptions.BGM; }, &UserOptionData::SetBGM},
       {"Desc_SFX", [](const UserOptionData& userOptions) { return userOptions.SFX; }, &UserOptionData::SetSFX},
       {"Desc_Haptic", [](const UserOptionData& userOptions) { return userOptions.Haptic; },
        &UserOptionData::SetHaptic},
       {"Desc_Noti", [](const UserOptionData& userOptions) { return userOptions.Noti && userOptions.NotiPermission; },
        &UserOptionData::SetNoti}});
  return optionsByType[type];
}
}  // namespace

void UISettingRow::Refresh() {
  const Option& option = GetOption(type);
  const bool isOn = option.isOn(UserDataManager::UserOptionData);
  txt_Title->SetText(Translate(option.titleKey));
  EnableObject->SetActive(isOn);
  DisableObject->SetActive(!isOn);
}

void UISettingRow::OnClick_Button() {
  UserOptionData& userOptions = UserDataManager::UserOptionData;
  const Option& option = GetOption(type);
  // Switches from the state that the row shows. If notifications are wanted but not permitted, the
  // row shows off, so a tap calls SetNoti with true.
  const bool isOn = option.isOn(userOptions);
  (userOptions.*option.set)(!isOn);
  Refresh();
}

void UIPopup_Setting::Initialize() {
  // The permission is part of the state of the alarm row, so the rows are updated after each
  // check.
  if (NotificationManager::IsInstance())
    Listen(NotificationManager::Instance()->permissionChecked, [this] { Refresh(); });
}

void UIPopup_Setting::OnEnter() {
  textVersion->SetText("v" + std::string(appVersion) + Name(UserDataManager::Mode()));
  Refresh();
}

void UIPopup_Setting::Refresh() {
  for (UISettingRow* row : settings) row->Refresh();
}

void UIPopup_Setting::OnSaveLoad() { UIPopup_GameData::Open(); }
void UIPopup_Setting::OnAccountInfo() { UIPopup_GameAccount::Open(); }

void UIPopup_Setting::OnClick_Privacy() { OpenPrivacyDialog(); }

void UIPopup_Setting::OnClick_Support() {
  OpenLink(MakeSupportMailLink());
  UIPopup_ContactUs::Open();
  // The upload is skipped if there is no save cloud; the mail and the contact popup open either
  // way.
  if (UserDataSaveCloud::IsInstance()) UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::PlayerSupport);
}
