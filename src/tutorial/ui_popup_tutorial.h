// The guide explains the tutorials to the player. Her text appears letter by letter. The first tap shows the whole
// text, the second tap continues the tutorial. The guide moves to a position at which she doesn't cover the highlighted
// object, and if possible, no other things that the player may want to see.
//
// OpenPopupCount doesn't count this popup. So other code doesn't wait until it is closed.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "ui/frame/popup.h"

class UIPopup_Tutorial : public UIPopup<UIPopup_Tutorial> {
 public:
  // Shows text number `textNo` of the tutorial `type`. When the whole text is visible, a tap calls `onTapped`.
  void OnEnter(TutorialType type, int textNo, std::function<void()> onTapped);
  // Hides the guide without an animation, because she may appear again at once.
  void OnExit() override { Owner().SetActive(false); }
  void StopFollowingHighlight() { isPositionFixed_ = true; }  // from now on, the guide stays at her current position
  int Step() const { return textNo_; }                        // the number of the text that is shown
  bool IsTyping() const { return isTyping_; }

  float typingInterval = 0.04f;  // real seconds per letter
  FIELDS_AFTER(IUIPopup, typingInterval)

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void SetTutorial(TutorialType type, int textNo);
  void StartTyping(std::string text);
  void ShowTypedText();
  void SkipTyping();
  void MoveGuideAwayFromHighlight();
  using UIPart::OnClick;  // or else the function below would hide it
  void OnClick();
  WIDGET(Object, btn_Close)
  WIDGETS(Box, Places)  // top, middle, bottom, and above a bell in the shop
  WIDGET(Box, go_Guide)
  WIDGET(Label, txt_Speech)
  WIDGET(Object, go_Anchor)
  CLICKS(OnClick)

  std::string targetText_;
  size_t shownBytes_ = 0;  // how many bytes of targetText_ are visible
  float secondsSinceLetter_ = 0;
  size_t guidePlaceIndex_ = 0;
  int textNo_ = 0;
  bool isTyping_ = false, isPositionFixed_ = false;
  std::function<void()> onTapped_;
};
