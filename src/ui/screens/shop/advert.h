// The game's own adverts: short videos that the player watches for a reward. Each advert shows the next video of the
// list.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/view/clip.h"
#include "ui/frame/popup.h"

// The game is paused while the video plays. If the player wants to leave, the popup first asks whether he wants to lose
// the reward. After it has closed, it calls the callback with `true` if the reward was earned. The reward also counts
// as earned if the game itself closes the popup.
class UIPopup_Advert : public UIPopup<UIPopup_Advert> {
 public:
  void OnEnter(float seconds, std::function<void(bool)> callback);
  void Close() override;
  void OnExit() override;
  void Destroy() override;

  std::vector<std::string> videos;  // layouts, each with a ClipPlayer that plays the video
  FIELDS_AFTER(IUIPopup, videos)

 protected:
  void Frame(float seconds) override;

 private:
  void ShowDishInVideo(Object& video);
  void SetPromptVisible(bool isVisible);
  void OnClick_Leave();
  void OnClick_Stay() { SetPromptVisible(false); }
  WIDGET(Object, Video)
  WIDGET(Image, Fill)
  WIDGET(Label, txt_Time)
  WIDGET(Object, Leave)
  WIDGET(Object, Question)
  CLICKS(OnClick_Leave, OnClick_Stay)

  std::function<void(bool)> callback_;
  Handle<ClipPlayer> player_;
  float elapsedTime_ = 0, duration_ = 0;  // real seconds
  float previousTimeScale_ = 1;           // restored when the popup closes
  bool wasPrompted_ = false, isPromptOpen_ = false, hasLeft_ = false;
};
