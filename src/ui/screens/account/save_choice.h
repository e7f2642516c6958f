// Two saves side by side: whose each is, what it owns and when it was played last. Both ways on are named by what they
// do, and asked about once more if the other diner would be lost. Whoever opened the popup closes it.
#pragma once

#include "platform/account.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/profile_face.h"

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
  bool EnableBackButton() override { return choice_.mayClose; }

 private:
  void OnSelectLocal();
  void OnSelectServer();
  void Choose(int chosen, const std::string& question);
  WIDGET(Object, closeButton)
  WIDGET(Object, localEmpty)
  WIDGET(Object, Diner)  // of this device, in the street
  WIDGET(UIPopup_Item_UserDataInfo, localDataInfo)
  WIDGET(UIPopup_Item_UserDataInfo, serverDataInfo)
  WIDGETS(Object, go_Newest)
  WIDGET(Label, Keep)
  WIDGET(Label, Speech)
  CLICKS(OnSelectLocal, OnSelectServer)
  SaveChoice choice_;
};

// An account that the player has signed in with has a diner already.
class UIPopup_GameDataSelect : public UIPopup<UIPopup_GameDataSelect, SaveChoicePopup> {};
// He has gone on elsewhere.
class UIPopup_DeviceChange : public UIPopup<UIPopup_DeviceChange, SaveChoicePopup> {};
// He wants a copy back.
class UIPopup_GameDataLoad : public UIPopup<UIPopup_GameDataLoad, SaveChoicePopup> {};
