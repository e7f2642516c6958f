// Rewarded videos. This build has no advertisers: a video is a short wait, and the reward is always earned.
#pragma once

#include <functional>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"

class AdsManager : public SceneSingleton<AdsManager> {
 public:
  // Tells once whether the player has earned the reward: at once for owners of `RemoveAds`, otherwise after the video.
  // One video plays at a time, and covers the screen; who asks for another one meanwhile hears false at once.
  //
  // Until the answer comes the screen that asked may have closed and the offer may be over: the callback captures ids
  // or handles, looks again, and grants in the data what was earned.
  void ShowRewardVideo(std::function<void(bool)> callback);

  Signal<bool> ReadyRewardedAd;      // buttons that offer a video follow it
  bool ReadyRewardedAdVideo = true;  // what was told last

  float seconds = 1;      // a video's length; it also plays while the game is paused
  bool isWatched = true;  // what it is answered with, for tests
  FIELDS(seconds, isWatched)

 private:
  Routine Play(std::function<void(bool)> callback);
  RoutineHandle playing_;
};
