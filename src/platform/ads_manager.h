// Shows rewarded videos of an advertising network (ad_network.h), or the game's own videos if there is none.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "platform/ad_network.h"

class AdsManager : public SceneSingleton<AdsManager> {
 public:
  // Shows a video, and then calls `onVideoEnd` once. If `isRewardEarned` is true, `onVideoEnd` must grant the reward.
  // Players who own `RemoveAds` get the reward at once, without a video. If there is no connection, or if another video
  // is playing, `isRewardEarned` is false.
  //
  // While the video plays, the screen that offered it may be closed, and the offer may expire. So `onVideoEnd` must
  // capture ids or handles instead of pointers, and check the offer again.
  void ShowRewardVideo(std::function<void(bool isRewardEarned)> onVideoEnd);
  bool IsRewardedAdReady() const { return isVideoLoaded_ || !AdNetwork::Get().load; }
  void LoadRewardedAd();          // starts to load a video, unless one is ready
  bool PromptForConsent() const;  // opens the dialog about personal data in adverts; false if the network has none

  Signal<bool> ReadyRewardedAd;       // sends whether a video is ready, to all buttons that offer videos
  bool ReadyRewardedAdVideo = false;  // the last value of ReadyRewardedAd

  void LoadComplete() override;

  float builtInAdvertSeconds = 10;     // duration of the game's own video in real seconds
  bool isBuiltInAdvertWatched = true;  // for tests: whether the player earns the reward if no popup can show the video
  float networkTimeout = 30;           // real seconds in which a network must start a video
  FIELDS(builtInAdvertSeconds, isBuiltInAdvertWatched, networkTimeout)

 protected:
  void Initialize() override;

 private:
  // A video that was requested by ShowRewardVideo. Its events may arrive while the next video is playing.
  struct Video {
    std::function<void(bool isRewardEarned)> onVideoEnd;  // empty after it was called
    bool isDisplayed = false;
  };
  void ShowBuiltInAdvert(std::function<void(const AdEvent&)> onEvent);
  Routine EndBuiltInAdvertWithoutPopup(std::function<void(bool isWatched)> onEnd);
  Routine EndVideoAfterTimeout(std::shared_ptr<Video> video);
  Routine RetryLoading(float delaySeconds);
  void OnAdEvent(const std::shared_ptr<Video>& video, const AdEvent& event);
  void EndVideo(const std::shared_ptr<Video>& video, bool isRewardEarned);

  std::shared_ptr<Video> playingVideo_;  // null if no video is playing
  int failedLoadCount_ = 0;              // since the last video was loaded
  RoutineHandle loadingRetry_;
  bool isVideoLoaded_ = false;
};
