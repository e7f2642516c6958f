// The dialogs that everybody uses: a question, a short message, a mark of waiting, and the news of a newer version.
#pragma once

#include <functional>

#include "ui/frame/popup.h"

// A question. Closed by the back key it answers nothing.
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

// A short message that closes by itself, or by a tap once it could be read. Another one takes its place, with a time of
// its own. The game doesn't wait for it: it doesn't count as open.
//
// It covers no popup that opens after it: if nobody had time to read it, it waits until that has closed. But while it
// waits, it follows nobody into the other half of the game.
class UIPopup_GeneralNotify : public UIPopup<UIPopup_GeneralNotify> {
 public:
  void OnEnter(std::string text, float height = 0.68f);  // 0 is the screen's lower edge, 1 the upper one
  void Close() override;
  bool WasRead() const { return time_ >= readTime; }
  bool IsWaiting() const { return !BG->Owner().IsActive(); }  // until what covers it has closed

  float enableCloseTime = 0.5f, readTime = 1.5f, autoCloseTime = 5;  // real seconds, as a pause may lie below
  FIELDS_AFTER(IUIPopup, enableCloseTime, readTime, autoCloseTime)

 protected:
  void Frame(float seconds) override;

 private:
  WIDGET(Box, BG)
  WIDGET(Label, text_Notify)
  float time_ = 0;    // for which these words were seen
  double since_ = 0;  // when it said them, in real seconds
};

// Covers the screen while the game waits for somebody's answer, but not forever, also in a pause.
class UIPopup_NormalLoading : public UIPopup<UIPopup_NormalLoading> {
 public:
  void OnEnter(int seconds = 30);

 protected:
  void Frame(float seconds) override;

 private:
  float timer_ = 0, waitTime_ = 0;  // real seconds
};

// There is a newer version of the game. It lies over the loading screen.
class UIPopup_UpdateNotify : public UIPopup<UIPopup_UpdateNotify> {
 public:
  void OnEnter(int updateState = 0);  // 1: the player has to update; 2 or 0: may go on without
  void SetCallback(std::function<void(int)> result) { resultCallback_ = std::move(result); }  // 1: goes on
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
