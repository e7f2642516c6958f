// Common dialogs: a yes/no question, a short message (toast), a waiting screen, and the message that there is a newer
// version.
#pragma once

#include <functional>

#include "ui/frame/popup.h"

// Asks a yes/no question, and calls `callback` with the answer. If the player closes the popup with the back key,
// `callback` isn't called.
class UIPopup_GeneralConfirm : public UIPopup<UIPopup_GeneralConfirm> {
 public:
  void OnEnter(std::string text = {}, std::function<void(bool)> callback = {});

 private:
  void Yes_OnClick() { CloseWithAnswer(true); }
  void No_OnClick() { CloseWithAnswer(false); }
  void CloseWithAnswer(bool yes);
  WIDGET(Label, text_Message)
  CLICKS(Yes_OnClick, No_OnClick)
  std::function<void(bool)> callback_;
};

// A short message, also called a toast. It closes after `autoCloseTime`, or by a tap after `enableCloseTime`. A new
// message replaces the old one and is shown for its full time. A toast doesn't count as an open popup, so the game goes
// on.
//
// If a popup opens before the toast was visible for `readTime`, the toast is hidden and appears again when the popup
// has closed. It is dropped if the player changes between restaurant and battle in the meantime.
class UIPopup_GeneralNotify : public UIPopup<UIPopup_GeneralNotify> {
 public:
  void OnEnter(std::string text, float height = 0.68f);  // `height` on the screen: 0 is the lower edge, 1 the upper one
  void Close() override;
  static void CloseIfShowing(std::string_view text);  // does nothing if the toast shows another text
  bool WasRead() const { return visibleTime_ >= readTime; }
  bool IsWaiting() const { return !BG->Owner().IsActive(); }  // hidden until the popup in front has closed

  float enableCloseTime = 0.5f, readTime = 1.5f, autoCloseTime = 5;  // real seconds, because the game may be paused
  FIELDS_AFTER(IUIPopup, enableCloseTime, readTime, autoCloseTime)

 protected:
  void Frame(float seconds) override;

 private:
  WIDGET(Box, BG)
  WIDGET(Label, text_Notify)
  float visibleTime_ = 0;  // real seconds for which this text was visible
  double openedAt_ = 0;    // the time when this text was set, in real seconds
};

// Covers the screen while the game waits for a server or another service. It closes after `seconds` real seconds at the
// latest, also in a paused game.
class UIPopup_NormalLoading : public UIPopup<UIPopup_NormalLoading> {
 public:
  void OnEnter(int seconds = 30);

 protected:
  void Frame(float seconds) override;

 private:
  float timer_ = 0, waitTime_ = 0;  // real seconds
};

// Tells the player that there is a newer version of the game. The popup is in front of the loading screen.
class UIPopup_UpdateNotify : public UIPopup<UIPopup_UpdateNotify> {
 public:
  void OnEnter(int updateState = 0);  // 1: the player must update; 0 or 2: he may continue without the update
  void SetCallback(std::function<void(int)> callback) { resultCallback_ = std::move(callback); }  // gets 1 to continue
  bool EnableBackButton() override { return false; }

  std::string storeAddress;  // the link to the game's page in the app store
  FIELDS_AFTER(IUIPopup, storeAddress)

 private:
  void OnClickUpdate();  // opens the app store; the popup stays open
  void OnClickUpdateLater();
  WIDGET(Object, buttonStore)
  WIDGET(Object, buttonPlay)
  WIDGET(Label, txt_Desc)
  CLICKS(OnClickUpdate, OnClickUpdateLater)
  std::function<void(int)> resultCallback_;
};
