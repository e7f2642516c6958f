// Common dialogs: a yes/no question, a short message (toast), a waiting screen, and a popup that offers an update of
// the game.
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
  void CloseWithAnswer(bool isConfirmed);
  WIDGET(Label, text_Message)
  CLICKS(Yes_OnClick, No_OnClick)
  std::function<void(bool)> onAnswered_;
};

// A short message, also called a toast. The toast closes after `secondsUntilAutoClose`, or later if its text takes
// longer to read. After `minVisibleSeconds`, a tap closes it, too. A new toast replaces the old one and is shown for
// its full time. A toast isn't in the list of open popups, so the game continues.
//
// A popup that opens in front of the toast hides it. When the popup closes, the toast appears again, unless the player
// had enough time to read it. If the player changes between restaurant and battle, a hidden toast is closed.
class UIPopup_GeneralNotify : public UIPopup<UIPopup_GeneralNotify> {
 public:
  void OnEnter(std::string text, float anchorY = 0.68f);  // 0: lower edge of the screen, 1: upper edge
  // Does nothing until the toast was visible for `minVisibleSeconds`.
  void Close() override;
  static void CloseIfShowing(std::string_view text);  // closes the toast only if it shows this text
  bool WasVisibleLongEnoughToRead() const { return visibleSeconds_ >= neededReadSeconds_; }
  bool IsHiddenByPopup() const { return !BG->Owner().IsActive(); }

  // These times are in real seconds, because the game may be paused while the toast is visible. `readTime` is the time
  // that the player needs to read even the shortest text.
  float minVisibleSeconds = 0.5f, readTime = 1.5f, secondsUntilAutoClose = 5;
  FIELDS_AFTER(IUIPopup, minVisibleSeconds, readTime, secondsUntilAutoClose)

 protected:
  void OnUpdate(float seconds) override;

 private:
  WIDGET(Box, BG)
  WIDGET(Label, text_Notify)
  float visibleSeconds_ = 0;     // real seconds for which this text was visible
  float neededReadSeconds_ = 0;  // depends on the length of the text
  double openedAt_ = 0;          // the time when this text was set, in real seconds
};

// Covers the screen while the game waits for a server or another service. The popup closes after at most `maxSeconds`
// real seconds. Real seconds also pass while the game is paused.
class UIPopup_NormalLoading : public UIPopup<UIPopup_NormalLoading> {
 public:
  void OnEnter(int maxSeconds = 30);

 protected:
  void OnUpdate(float seconds) override;

 private:
  float visibleSeconds_ = 0, maxSeconds_ = 0;  // real seconds
};

// Tells the player that there is a newer version of the game. The popup is in front of the loading screen.
class UIPopup_UpdateNotify : public UIPopup<UIPopup_UpdateNotify> {
 public:
  void OnEnter(int updateState = 0);  // 1: the player must update; 0 or 2: he may continue without the update
  // If the player continues without the update, `callback` is called with 1. Otherwise it isn't called.
  void SetCallback(std::function<void(int)> callback) { onResult_ = std::move(callback); }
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
  std::function<void(int)> onResult_;
};
