// The popup with the buttons "save" and "load". The game is saved to a file on this device, and also to the server for
// saves if there is one.
#pragma once

#include "ui/frame/popup.h"

class UIPopup_GameData : public UIPopup<UIPopup_GameData> {
 public:
  void OnEnter() { UpdateUI(); }

 protected:
  void OnUpdate(float) override { SetSaveTimeText(); }

 private:
  void OnSave();
  void OnLoad() { Start(Load()); }
  void OnGameAccount();
  void UpdateUI();
  void SetSaveTimeText();  // updates the time until the player can save again
  Routine Save();
  Routine Load();
  WIDGET(Object, stateNoAccounts)  // only one of these three is visible
  WIDGET(Object, stateLogin)
  WIDGET(Object, stateLogout)
  WIDGET(Label, text_PlatfromUserName)
  WIDGET(Object, saveTimeInfo)
  WIDGET(Label, text_SaveTime)
  WIDGET(Object, buttonSave)
  WIDGET(Object, buttonSaveWait)
  WIDGET(Label, text_SaveTimeRemain)
  CLICKS(OnSave, OnLoad, OnGameAccount)
};
