// Common dialogs: a question, a short message, a waiting screen, and the notice of a newer version.
#pragma once

#include <functional>

#include "ui/frame/popup.h"

// A question. If it is closed with the back key, the callback isn't called.
class UIPopup_GeneralConfirm : public UIPopup<UIPopup_GeneralConfirm> {
 public:
  void OnEnter(std::string text = {}, std::function<void(bool)> callback = {});

 private:
  void Yes_OnClick() { Answer(true); }
  void No_OnClick() { Answer(false); }
  void Answer(bool yes);
  WIDGET(Label, text_Message)
  CLICKS(Yes_OnClick, No_OnClick)
  std::function<void(bool)> callback_;
};

// A short message. It closes by itself, or by a tap when there was time to read it. A new message replaces the old one
// and has its full time. The game doesn't wait for it: it doesn't count as an open popup.
//
// If a popup opens above it before it could be read, it waits and is shown again when that has closed. It is dropped if
// the player changes to the other half of the game meanwhile.
class UIPopup_GeneralNotify : public UIPopup<UIPopup_GeneralNotify> {
 public:
  void OnEnter(std::string text, float height = 0.68f);  // position: 0 is the screen's lower edge, 1 the upper one
  void Close() override;
  static void CloseIfShowing(std::string_view text);  // does nothing if it shows another text
  bool WasRead() const { return time_ >= readTime; }
  bool IsWaiting() const { return !BG->Owner().IsActive(); }  // until the popup above it has closed

  float enableCloseTime = 0.5f, readTime = 1.5f, autoCloseTime = 5;  // real seconds, as the game may be paused
  FIELDS_AFTER(IUIPopup, enableCloseTime, readTime, autoCloseTime)

 protected:
  void Frame(float seconds) override;

 private:
  WIDGET(Box, BG)
  WIDGET(Label, text_Notify)
  float time_ = 0;    // how long this text was visible
  double since_ = 0;  // when this text was set, in real seconds
};

// Covers the screen while the game waits for a server or another service. Closes after `seconds` at the latest, also
// during a pause.
class UIPopup_NormalLoading : public UIPopup<UIPopup_NormalLoading> {
 public:
  void OnEnter(int seconds = 30);

 protected:
  void Frame(float seconds) override;

 private:
  float timer_ = 0, waitTime_ = 0;  // real seconds
};

// Tells the player that there is a newer version of the game. It is above the loading screen.
class UIPopup_UpdateNotify : public UIPopup<UIPopup_UpdateNotify> {
 public:
  void OnEnter(int updateState = 0);  // 1: the player must update; 2 or 0: he may go on without
  void SetCallback(std::function<void(int)> result) { resultCallback_ = std::move(result); }  // 1: the game goes on
  bool EnableBackButton() override { return false; }

  std::string storeAddress;  // the game's page in the store
  FIELDS_AFTER(IUIPopup, storeAddress)

 private:
  void OnClickUpdate();  // stays open
  void OnClickUpdateLater();
  WIDGET(Object, buttonStore)
  WIDGET(Object, buttonPlay)
  WIDGET(Label, txt_Desc)
  CLICKS(OnClickUpdate, OnClickUpdateLater)
  std::function<void(int)> resultCallback_;
};
