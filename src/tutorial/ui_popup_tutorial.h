// The guide of the tutorials, and her text. The text appears letter by letter. A tap shows all of it, and the next tap
// calls the callback, if there is one. The guide doesn't cover the highlighted object or, if possible, anything that
// the player may want to see.
//
// This popup doesn't count as an open popup, so nothing waits until it closes.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "ui/frame/popup.h"

class UIPopup_Tutorial : public UIPopup<UIPopup_Tutorial> {
 public:
  // With a callback, a sign appears when the whole text is shown, and the next tap anywhere calls the callback.
  void OnEnter(TutorialType type, int step, std::function<void()> callback);
  // Closes without an animation, because the next text may appear at another position.
  void OnExit() override { Owner().SetActive(false); }
  void StopFollowingHighlight() { isPositionFixed_ = true; }  // called when the text is no longer needed
  int Step() const { return step_; }                          // the step whose text is shown
  bool IsTyping() const { return isTyping_; }

  float typingInterval = 0.04f;  // real seconds per letter
  FIELDS_AFTER(IUIPopup, typingInterval)

 protected:
  void LateFrame(float seconds) override;

 private:
  void SetTutorial(TutorialType type, int step);
  void StartTyping(std::string text);
  void UpdateText();
  void SkipTyping();
  void UpdatePosition();
  void OnClick();
  WIDGET(Object, btn_Close)
  WIDGETS(Box, Places)  // top, middle, bottom, and above a bell in the shop
  WIDGET(Box, go_Guide)
  WIDGET(Label, txt_Speech)
  WIDGET(Object, go_Anchor)
  CLICKS(OnClick)

  std::string targetText_;
  size_t shownBytes_ = 0;  // how many bytes of targetText_ are visible
  float timeSinceLetter_ = 0;
  size_t positionIndex_ = 0;
  int step_ = 0;
  bool isTyping_ = false, isPositionFixed_ = false;
  std::function<void()> touchCallback_;
};
