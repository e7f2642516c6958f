/*
 * Answers each request for a rewarded video at most once. LoadRewardedAd fetches a video ahead of
 * time, tells the buttons through ReadyRewardedAd and tries again after a failure. ShowRewardVideo
 * either answers at once or creates a Video, which its events carry with them. The network, the
 * built-in advert and the timeout all report to OnAdEvent, which passes the end of a video on to
 * EndVideo. There the callback is taken out of the Video, so events that come late or twice find
 * nothing left to answer.
 */
#include "platform/ads_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/runtime/app_version.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/popups.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"

COMPONENT(AdsManager)

namespace {
// The assignment runs during static initialization, so the lambda can't capture a manager and
// looks it up at each call. Without an instance the report is dropped.
const bool isCallbackSet = (
    GameCallbacks::Get().ReadyRewardedAd =
        [](bool isReady) {
          if (AdsManager::IsInstance()) AdsManager::Instance()->ReadyRewardedAd.Emit(isReady);
        },
    true);

void LogAdEvent(const char* action, const std::string& network, const std::string& placement) {
  Analytics::Log({"ad", action, {{"type", "RewardedVideo"}, {"network", network}, {"placement", placement}}});
}

// Saves at once, so that the player can't restart the game to get a better random reward.
void GrantAdvertRewardAndSave(const std::function<void(bool isRewardEarned)>& onVideoEnd) {
  // The reward and the quest event come before the save, so that it can include them.
  constexpr bool isRewardEarned = true, saveAtOnce = true;
  onVideoEnd(isRewardEarned);
  QuestManager::SendUserEventAction(UserEventType::Ads, 1);
  UserDataManager::UserStatData.Save(saveAtOnce);
}

void ReportAdvertRevenue(const AdEvent& event) {
  const std::string& platform = AdNetwork::Get().platform;
  const std::string revenue = fmt::to_string(event.revenue);
  // An impression that earned nothing is still reported below, but not as revenue.
  if (event.revenue > 0)
    Analytics::SendEvent("ad_revenue", {{"platform", platform}, {"currency", "USD"}, {"revenue", revenue}});
  Analytics::SendAdvertRevenueEvent("ad_impression", {{"ad_platform", platform},
                                                      {"ad_source", event.network},
                                                      {"ad_unit_name", event.unit},
                                                      {"ad_format", event.format},
                                                      {"value", revenue},
                                                      {"currency", "USD"}});
}
}  // namespace

void AdsManager::Initialize() {
  // Nothing may have been emitted yet, so the first value is asked for directly. After that the
  // listener follows the signal, including what GameCallbacks emits.
  ReadyRewardedAdVideo = IsRewardedAdReady();
  Listen(ReadyRewardedAd, [this](bool isReady) { ReadyRewardedAdVideo = isReady; });
}

void AdsManager::LoadComplete() {
  LoadRewardedAd();
  SceneSingleton::LoadComplete();
}

bool AdsManager::PromptForConsent() const {
  return AdNetwork::Get().showConsentDialog && AdNetwork::Get().showConsentDialog();
}

// ---- loading videos ----

void AdsManager::LoadRewardedAd() {
  // For owners of `RemoveAds` the buttons are always ready, and no video is loaded.
  const bool canSkipVideos = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds);
  const bool isReady = canSkipVideos || IsRewardedAdReady();
  ReadyRewardedAd.Emit(isReady);
  if (isReady) return;
  // The answer may come after the manager is gone, so it holds a handle, which is then null.
  AdNetwork::Get().load([manager = Handle(this)](const std::string& error) {
    if (!manager) return;
    if (error.empty()) {
      manager->failedLoadCount_ = 0;
      manager->isVideoLoaded_ = true;
      return manager->ReadyRewardedAd.Emit(manager->isVideoLoaded_);
    }
    LogManager::DebugLogWarning("OnRewardedAdLoadFailedEvent: " + error);
    LogAdEvent("FailedShow", "no_network", AdNetwork::Get().unit);
    constexpr float maxDelaySeconds = 64;
    // The wait doubles with each failure in a row: 2, 4, 8, 16, 32 and then 64 seconds from the
    // sixth on. A loaded video resets the count.
    const float delaySeconds = std::min(std::exp2(float(++manager->failedLoadCount_)), maxDelaySeconds);
    // LoadRewardedAd is also called from elsewhere, so a retry may already be waiting. Stopping it
    // keeps a single one pending.
    manager->loadingRetry_.Stop();
    manager->loadingRetry_ = manager->Start(manager->RetryLoading(delaySeconds));
  });
}

Routine AdsManager::RetryLoading(float delaySeconds) {
  co_await RealSeconds(delaySeconds);
  LoadRewardedAd();
}

// ---- showing videos ----

void AdsManager::ShowRewardVideo(std::function<void(bool isRewardEarned)> onVideoEnd) {
  constexpr bool isRewardEarned = true;
  if (IsDevelopmentBuild()) return onVideoEnd(isRewardEarned);
  // Comes before the checks below, so these players get the reward without a connection too.
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds))
    return GrantAdvertRewardAndSave(onVideoEnd);
  if (playingVideo_ || !Network::RequireConnection()) return onVideoEnd(!isRewardEarned);
  if (!IsRewardedAdReady()) {
    LoadRewardedAd();
    return onVideoEnd(!isRewardEarned);
  }
  // The events hold this Video, not `playingVideo_`, so a late one can't be taken for an event of
  // the next video.
  const auto video = playingVideo_ = std::make_shared<Video>(std::move(onVideoEnd));
  const auto onEvent = [manager = Handle(this), video](const AdEvent& event) {
    if (manager) manager->OnAdEvent(video, event);
  };
  // A loaded video can be shown once. Cleared here, so that LoadRewardedAd fetches a new one when
  // this one ends.
  isVideoLoaded_ = false;
  const bool hasAdNetwork = bool(AdNetwork::Get().show);
  if (!hasAdNetwork) return ShowBuiltInAdvert(onEvent);
  OpenPopup("UIPopup_NormalLoading");
  Start(EndVideoAfterTimeout(video));
  AdNetwork::Get().show(onEvent);
}

void AdsManager::ShowBuiltInAdvert(std::function<void(const AdEvent&)> onAdEvent) {
  onAdEvent({AdEvent::Displayed});
  // Rewarded must come before Hidden: Hidden ends the video without a reward, and a Rewarded after
  // it would find no callback.
  const std::function<void(bool isWatched)> onEnd = [onAdEvent = std::move(onAdEvent)](bool isWatched) {
    if (isWatched) onAdEvent({AdEvent::Rewarded});
    onAdEvent({AdEvent::Hidden});
  };
  OpenPopup<UIPopup_Advert>(builtInAdvertSeconds, onEnd);
  if (!IsPopupOpen("UIPopup_Advert")) Start(EndBuiltInAdvertWithoutPopup(onEnd));
}

// Ends the game's own video if there is no popup that can show it, for example in tests.
Routine AdsManager::EndBuiltInAdvertWithoutPopup(std::function<void(bool isWatched)> onEnd) {
  co_await RealSeconds(std::min(builtInAdvertSeconds, 1.f));
  onEnd(isBuiltInAdvertWatched);
}

// Ends a video that takes too long to start or to play.
Routine AdsManager::EndVideoAfterTimeout(std::shared_ptr<Video> video) {
  // With the default of 30, a video that hasn't been displayed ends after 30 seconds, and one that
  // has after 330. The Hidden event made here gives no reward, but lets the player go on and loads
  // the next video.
  co_await RealSeconds(networkTimeout);
  const float maxPlayingSeconds = 10 * networkTimeout;
  if (video->isDisplayed) co_await RealSeconds(maxPlayingSeconds);
  const bool isStillPlaying = bool(video->onVideoEnd);
  const AdEvent videoEnded{AdEvent::Hidden};
  if (isStillPlaying) OnAdEvent(video, videoEnded);
}

void AdsManager::OnAdEvent(const std::shared_ptr<Video>& video, const AdEvent& event) {
  constexpr bool isRewardEarned = true;
  switch (event.type) {
    case AdEvent::Displayed: video->isDisplayed = true; return LogAdEvent("Show", event.network, event.unit);
    case AdEvent::Clicked: return LogAdEvent("Clicked", event.network, event.unit);
    case AdEvent::Paid: return ReportAdvertRevenue(event);
    case AdEvent::Rewarded:
      EndVideo(video, isRewardEarned);
      return LogAdEvent("RewardReceived", event.network, event.unit);
    case AdEvent::DisplayFailed:
      LogAdEvent("FailedShow", event.network, event.unit);
      if (NorvaneService::IsInstance())
        NorvaneService::Instance()->SendLog("OnRewardedAdFailedToDisplay", NorvaneService::infoLog);
      [[fallthrough]];
    case AdEvent::Hidden: LoadRewardedAd(); EndVideo(video, !isRewardEarned);
  }
}

void AdsManager::EndVideo(const std::shared_ptr<Video>& video, bool isRewardEarned) {
  // A late event of an earlier video must neither clear the current one nor close its loading
  // popup.
  if (playingVideo_ == video) {
    playingVideo_ = nullptr;  // cleared before `onVideoEnd` is called, because it may show the next video
    ClosePopup("UIPopup_NormalLoading");
  }
  // Emptied before the call, so that the callback can't run twice. After Rewarded and then Hidden,
  // the player has his reward and the second call returns below.
  const auto onVideoEnd = std::exchange(video->onVideoEnd, nullptr);
  if (!onVideoEnd) return;
  if (!isRewardEarned) return onVideoEnd(isRewardEarned);
  GrantAdvertRewardAndSave(onVideoEnd);
  // Counts only videos that were played: the shortcut for `RemoveAds` in ShowRewardVideo doesn't
  // come through here.
  UserDataManager::UserShopData.AddAdsCount();
  UserDataManager::UserStatData.AddShowRVCount();
}
