// The guide and what she says. Her words come letter by letter; a tap brings them all, and the next one leads on where
// somebody waits for it. She stands where she hides nothing that is lit, nor, if there is such a place, what one would
// like to watch.
//
// She is no open popup: nothing waits for her.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "ui/frame/popup.h"

class UIPopup_Tutorial : public UIPopup<UIPopup_Tutorial> {
 public:
  // With a callback a mark appears when all is said, and the next tap anywhere runs it.
  void OnEnter(TutorialType type, int step, std::function<void()> callback);
  void OnExit() override { Owner().SetActive(false); }  // at once: she may stand elsewhere already
  void StopFollowingHighlight() { isHushed_ = true; }   // all is said: her old words come to no new place
  int Step() const { return step_; }                    // whose words she says
  bool IsTyping() const { return isTyping_; }

  float typingInterval = 0.04f;  // real seconds a letter
  FIELDS_AFTER(IUIPopup, typingInterval)

 protected:
  void LateFrame(float seconds) override;

 private:
  void SetTutorial(TutorialType type, int step);
  void StartTyping(std::string text);
  void ShowLetters();
  void SkipTyping();
  void Stand();
  void OnClick();
  WIDGET(Object, btn_Close)
  WIDGETS(Box, Places)  // at the top, in the middle, at the bottom, above a bell in the shop
  WIDGET(Box, go_Guide)
  WIDGET(Label, txt_Speech)
  WIDGET(Object, go_Anchor)
  CLICKS(OnClick)

  std::string targetText_;
  size_t shown_ = 0;  // of it, in bytes
  float timer_ = 0;
  size_t place_ = 0;
  int step_ = 0;
  bool isTyping_ = false, isHushed_ = false;
  std::function<void()> touchCallback_;
};
