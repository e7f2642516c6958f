// Popups in which the player chooses between two saves. Each save is shown with its name, level, currencies and time.
// If a choice would delete a save, the player has to confirm it. The code that opens such a popup has to close it.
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
  void ConfirmChoice(int chosen, const std::string& question);
  WIDGET(Object, closeButton)
  WIDGET(Object, localEmpty)
  WIDGET(Object, Diner)  // the picture of the diner on this device
  WIDGET(UIPopup_Item_UserDataInfo, localDataInfo)
  WIDGET(UIPopup_Item_UserDataInfo, serverDataInfo)
  WIDGETS(Object, go_Newest)
  WIDGET(Label, Keep)
  WIDGET(Label, Speech)
  CLICKS(OnSelectLocal, OnSelectServer)
  SaveChoice choice_;
};

// Opens when the player has signed in with an account that already has a save.
class UIPopup_GameDataSelect : public UIPopup<UIPopup_GameDataSelect, SaveChoicePopup> {};
// Opens when the player has continued his game on another device.
class UIPopup_DeviceChange : public UIPopup<UIPopup_DeviceChange, SaveChoicePopup> {};
// Opens when the player loads a save by hand.
class UIPopup_GameDataLoad : public UIPopup<UIPopup_GameDataLoad, SaveChoicePopup> {};
