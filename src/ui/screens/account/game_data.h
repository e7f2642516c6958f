// The player saves his game by hand, and gets it back: from a file on this computer, and from the server if there is
// one.
#pragma once

#include "ui/frame/popup.h"

class UIPopup_GameData : public UIPopup<UIPopup_GameData> {
 public:
  void OnEnter() { UpdateUI(); }

 protected:
  void Frame(float) override { SetSaveTimeText(); }

 private:
  void OnSave() { Start(Save()); }
  void OnLoad() { Start(Load()); }
  void OnGameAccount();
  void UpdateUI();
  void SetSaveTimeText();  // one has to wait a while between two saves
  Routine Save();
  Routine Load();
  WIDGET(Object, stateFile)  // one of three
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
