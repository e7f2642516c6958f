// Popups in which the player chooses between the save on this device and another save. The code that opens such a popup
// must also close it.
#pragma once

#include "platform/login_manager.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/profile_picture.h"

class UIPopup_Item_UserDataInfo : public UIPart {
 public:
  void Set(const UserDataServer& data);

 private:
  WIDGET(UIProfilePicture, Face)
  WIDGET(Label, text_Name)
  WIDGET(Label, text_Lv)
  WIDGET(Image, img_Exp)
  WIDGET(Label, text_Exp)
  WIDGET(Label, text_Energy)
  WIDGET(Label, text_Jewel)
  WIDGET(Label, text_Crystal)
  WIDGET(Label, text_SaveTime)
};

class SaveChoicePopup : public IUIPopup {
 public:
  void OnEnter(SaveChoice choice);
  bool EnableBackButton() override { return choice_.canClose; }

 private:
  void OnSelectLocal();
  void OnSelectServer();
  void ConfirmChoice(int chosenIndex, const std::string& question);  // asks the player before the choice is used
  WIDGET(Object, closeButton)
  WIDGET(Object, localEmpty)
  WIDGET(Object, localDinerPicture)
  WIDGET(UIPopup_Item_UserDataInfo, localDataInfo)
  WIDGET(UIPopup_Item_UserDataInfo, serverDataInfo)
  WIDGETS(Object, go_Newest)
  WIDGET(Label, keepLocalButton)
  WIDGET(Label, Speech)
  CLICKS(OnSelectLocal, OnSelectServer)
  SaveChoice choice_;
};

// Opens when the player has signed in with an account that already has a save.
class UIPopup_GameDataSelect : public UIPopup<UIPopup_GameDataSelect, SaveChoicePopup> {};
// Opens when the player has continued his game on another device.
class UIPopup_DeviceChange : public UIPopup<UIPopup_DeviceChange, SaveChoicePopup> {};
// Opens when the player taps "load" in UIPopup_GameData.
class UIPopup_GameDataLoad : public UIPopup<UIPopup_GameDataLoad, SaveChoicePopup> {};
