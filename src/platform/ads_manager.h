// Rewarded videos: those of an advertising network (ad_network.h), or films in which the diner praises itself.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "platform/ad_network.h"

class AdsManager : public SceneSingleton<AdsManager> {
 public:
  // Tells exactly once whether the player has earned the reward: at once for owners of `RemoveAds`, otherwise after the
  // video. One plays at a time, and covers the screen; who asks for another one meanwhile hears false at once, as does
  // everybody without a connection.
  //
  // Until the answer comes, the screen that asked may have closed, and the offer may be over. So the callback must
  // capture ids or handles and no pointers, check the offer again, and grant the reward in the player's data.
  void ShowRewardVideo(std::function<void(bool)> callback);
  bool IsRewardedAdReady() const { return isReady_ || !AdNetwork::Get().load; }
  void LoadRewardedAd();          // sees to it that there is a video, or soon will be
  bool PromptForConsent() const;  // again, how adverts may use what they know of the player; false if nobody asks that

  Signal<bool> ReadyRewardedAd;       // buttons that offer a video follow it
  bool ReadyRewardedAdVideo = false;  // what was told last

  void LoadComplete() override;

  float seconds = 10;     // how long a film of our own takes; it also plays while the game is paused
  bool isWatched = true;  // how it ends where there is no screen to show it, for tests
  float patience = 30;    // real seconds for a network to begin
  FIELDS(seconds, isWatched, patience)

 protected:
  void Initialize() override;

 private:
  struct Video {  // its news is told to whoever asked for it, whatever plays by then
    std::function<void(bool)> callback;
    bool isDisplayed = false;
  };
  void ShowOwnVideo(std::function<void(const AdEvent&)> tell);
  Routine Unseen(std::function<void(bool)> ended);
  Routine GiveUp(std::shared_ptr<Video> video);
  Routine Retry(float seconds);
  void OnAdEvent(const std::shared_ptr<Video>& video, const AdEvent& news);
  void Answer(const std::shared_ptr<Video>& video, bool isEarned);

  std::shared_ptr<Video> playing_;  // until it is answered
  int rewardRetryCount_ = 0;        // failures since the last video came
  RoutineHandle retry_;
  bool isReady_ = false;
};
