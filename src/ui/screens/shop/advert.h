// A short film in which the diner praises itself, for a reward: one film after the other, and in some of them one dish
// after the other.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/view/clip.h"
#include "ui/frame/popup.h"

// It is alone on the screen, and the game stands still below it. Whoever wants to leave is told once that it will earn
// him nothing; the film waits for his answer. However it closes, the callback then hears whether it was earned: a
// film that the game itself breaks off is as good as seen.
class UIPopup_Advert : public UIPopup<UIPopup_Advert> {
 public:
  void OnEnter(float seconds, std::function<void(bool)> callback);
  void Close() override;
  void OnExit() override;
  void Destroy() override;

  std::vector<std::string> videos;  // layouts, each with the clip that plays it
  FIELDS_AFTER(IUIPopup, videos)

 protected:
  void Frame(float seconds) override;

 private:
  void ServeDish(Object& film);
  void SetPromptVisible(bool isAsking);
  void OnClick_Leave();
  void OnClick_Stay() { SetPromptVisible(false); }
  WIDGET(Object, Film)
  WIDGET(Image, Fill)
  WIDGET(Label, txt_Time)
  WIDGET(Object, Leave)
  WIDGET(Object, Question)
  CLICKS(OnClick_Leave, OnClick_Stay)

  std::function<void(bool)> callback_;
  Handle<ClipPlayer> player_;
  float time_ = 0, length_ = 0;  // real seconds
  float scale_ = 1;              // of the game's time, for afterwards
  bool wasPrompted_ = false, isPromptOpen_ = false, hasLeft_ = false;
};
