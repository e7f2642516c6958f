// Shows rewarded videos of an advertising network (ad_network.h), or the game's own videos if there is none.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "platform/ad_network.h"

class AdsManager : public SceneSingleton<AdsManager> {
 public:
  // Shows a video, and then calls `callback` once with whether the player has earned the reward. Owners of `RemoveAds`
  // get the reward at once, without a video. Without a connection, or while another video is playing, `callback` gets
  // false at once.
  //
  // Before the callback, the screen that called this function may have closed, and the offer may have expired. So the
  // callback must capture ids or handles instead of pointers, check the offer again, and grant the reward in the
  // player's data.
  void ShowRewardVideo(std::function<void(bool)> callback);
  bool IsRewardedAdReady() const { return isVideoLoaded_ || !AdNetwork::Get().load; }
  void LoadRewardedAd();          // starts to load a video, unless one is ready
  bool PromptForConsent() const;  // opens the dialog about personal data in adverts; false if the network has none

  Signal<bool> ReadyRewardedAd;       // whether a video is ready; buttons that offer a video listen to it
  bool ReadyRewardedAdVideo = false;  // the last value of ReadyRewardedAd

  void LoadComplete() override;

  float ownVideoSeconds = 10;     // duration of the game's own video in real seconds
  bool isOwnVideoWatched = true;  // for tests: whether the player earns the reward if no popup can show the video
  float networkTimeout = 30;      // real seconds until a video of a network must have started
  FIELDS(ownVideoSeconds, isOwnVideoWatched, networkTimeout)

 protected:
  void Initialize() override;

 private:
  // A requested video. Later events of the network are still assigned to it when the next video is playing.
  struct Video {
    std::function<void(bool)> callback;
    bool isDisplayed = false;
  };
  void ShowOwnVideo(std::function<void(const AdEvent&)> onEvent);
  Routine FinishWithoutPopup(std::function<void(bool)> onEnd);
  Routine EndAfterTimeout(std::shared_ptr<Video> video);
  Routine Retry(float seconds);
  void OnAdEvent(const std::shared_ptr<Video>& video, const AdEvent& event);
  void EndVideo(const std::shared_ptr<Video>& video, bool isEarned);

  std::shared_ptr<Video> playingVideo_;  // null after its callback was called
  int rewardRetryCount_ = 0;             // failed attempts since the last video was loaded
  RoutineHandle retry_;
  bool isVideoLoaded_ = false;
};
