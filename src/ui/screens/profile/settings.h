// The popup with the game's settings, and with buttons for the account, the privacy policy and support.
#pragma once

#include "ui/frame/popup.h"

#define SETTING_TYPES(X) X(BGM, 0) X(SFX, 1) X(Haptic, 2) X(Alarm, 3)
ENUM(SettingType, int, SETTING_TYPES)

// A row with a setting that is on or off. A tap on the row switches the setting.
class UISettingRow : public UIPart {
 public:
  SettingType type = SettingType::BGM;
  FIELDS(type)
  void Refresh();

 private:
  void OnClick_Button();
  WIDGET(Label, txt_Title)
  WIDGET(Object, EnableObject)
  WIDGET(Object, DisableObject)
  CLICKS(OnClick_Button)
};

class UIPopup_Setting : public UIPopup<UIPopup_Setting> {
 public:
  void Initialize() override;
  void OnEnter();
  void Refresh();

 private:
  void OnSaveLoad();
  void OnAccountInfo();
  void OnClick_Privacy();
  // Opens a mail to the support team. If there is a save server, uploads the save to it.
  void OnClick_Support();
  WIDGETS(UISettingRow, settings)
  WIDGET(Label, textVersion)
  CLICKS(OnSaveLoad, OnAccountInfo, OnClick_Privacy, OnClick_Support)
};
