// The game's own adverts: short videos that the player watches for a reward.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/view/clip.h"
#include "ui/frame/popup.h"

// Pauses the game and plays the next video. If the player wants to leave early, he has to confirm this.
class UIPopup_Advert : public UIPopup<UIPopup_Advert> {
 public:
  // `isRewardEarned` is false if the player has left before the end of the video.
  void OnEnter(float seconds, std::function<void(bool isRewardEarned)> onClosed);
  void Close() override;  // asks first whether the player wants to leave, so the popup may stay open
  void OnExit() override;
  void Destroy() override;

  std::vector<std::string> videoLayouts;  // each layout has an UnscaledTimeAnimation that plays its scenes
  FIELDS_AFTER(IUIPopup, videoLayouts)

 protected:
  void OnUpdate(float seconds) override;

 private:
  void ShowDishInVideo(Object& video);
  void SetLeavePromptVisible(bool isVisible);
  void OnClick_Leave();
  void OnClick_Stay() { SetLeavePromptVisible(false); }
  WIDGET(Object, Video)
  WIDGET(Image, Fill)
  WIDGET(Label, txt_Time)
  WIDGET(Object, Leave)
  WIDGET(Object, Question)
  CLICKS(OnClick_Leave, OnClick_Stay)

  std::function<void(bool isRewardEarned)> onClosed_;
  Handle<ClipPlayer> videoPlayer_;
  float elapsedSeconds_ = 0, advertSeconds_ = 0;  // real seconds
  float previousTimeScale_ = 1;                   // restored when the popup closes
  bool isLeavePromptOpen_ = false;                // the question whether the player really wants to leave
  bool hasShownLeavePrompt_ = false, hasLeftEarly_ = false;
};
