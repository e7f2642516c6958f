#include "platform/ads_manager.h"

#include <fmt/format.h>

#include <algorithm>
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
#include "playerdata/saving/hooks.h"

COMPONENT(AdsManager)

namespace {
const bool isHookSet = (
    Hooks::Get().ReadyRewardedAd =
        [](bool ready) {
          if (AdsManager::IsInstance()) AdsManager::Instance()->ReadyRewardedAd.Emit(ready);
        },
    true);

void LogAdEvent(const char* action, const std::string& network, const std::string& unit) {
  Analytics::Log({"ad", action, {{"type", "RewardedVideo"}, {"network", network}, {"placement", unit}}});
}

// Grants the reward of a video and saves at once, so that the player can't close the game and repeat a random reward.
void GrantReward(const std::function<void(bool)>& callback) {
  callback(true);
  QuestManager::SendUserEventAction(UserEventType::Ads, 1);
  UserDataManager::UserStatData.Save(true);
}

void ReportRevenue(const AdEvent& event) {
  const std::string& platform = AdNetwork::Get().platform;
  const std::string revenue = fmt::to_string(event.revenue);
  if (event.revenue > 0)
    Analytics::SendEvent("ad_revenue", {{"platform", platform}, {"currency", "USD"}, {"revenue", revenue}});
  Analytics::SendAppEvent("ad_impression", {{"ad_platform", platform},
                                            {"ad_source", event.network},
                                            {"ad_unit_name", event.unit},
                                            {"ad_format", event.format},
                                            {"value", revenue},
                                            {"currency", "USD"}});
}
}  // namespace

void AdsManager::Initialize() {
  ReadyRewardedAdVideo = IsRewardedAdReady();
  Listen(ReadyRewardedAd, [this](bool ready) { ReadyRewardedAdVideo = ready; });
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
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds) || IsRewardedAdReady())
    return ReadyRewardedAd.Emit(true);
  ReadyRewardedAd.Emit(false);
  AdNetwork::Get().load([manager = Handle(this)](const std::string& error) {
    if (!manager) return;
    if (error.empty()) {
      manager->rewardRetryCount_ = 0;
      manager->isVideoLoaded_ = true;
      return manager->ReadyRewardedAd.Emit(true);
    }
    LogManager::DebugLogWarning("OnRewardedAdLoadFailedEvent: " + error);
    LogAdEvent("FailedShow", "no_network", AdNetwork::Get().unit);
    manager->retry_.Stop();
    manager->retry_ = manager->Start(manager->Retry(float(1 << std::min(++manager->rewardRetryCount_, 6))));
  });
}

Routine AdsManager::Retry(float seconds) {
  co_await RealSeconds(seconds);
  LoadRewardedAd();
}

// ---- showing videos ----

void AdsManager::ShowRewardVideo(std::function<void(bool)> callback) {
  if (IsDevelopmentBuild()) return callback(true);
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds)) return GrantReward(callback);
  if (playingVideo_ || !Network::RequireConnection()) return callback(false);
  if (!IsRewardedAdReady()) {
    LoadRewardedAd();
    return callback(false);
  }
  const auto video = playingVideo_ = std::make_shared<Video>(std::move(callback));
  const auto onEvent = [manager = Handle(this), video](const AdEvent& event) {
    if (manager) manager->OnAdEvent(video, event);
  };
  isVideoLoaded_ = false;
  if (!AdNetwork::Get().show) return ShowOwnVideo(onEvent);
  OpenPopup("UIPopup_NormalLoading");
  Start(EndAfterTimeout(video));
  AdNetwork::Get().show(onEvent);
}

void AdsManager::ShowOwnVideo(std::function<void(const AdEvent&)> onEvent) {
  onEvent({AdEvent::Displayed});
  const std::function<void(bool)> onEnd = [onEvent = std::move(onEvent)](bool isFinished) {
    if (isFinished) onEvent({AdEvent::Rewarded});
    onEvent({AdEvent::Hidden});
  };
  OpenPopup("UIPopup_Advert", ownVideoSeconds, onEnd);
  if (!IsPopupOpen("UIPopup_Advert")) Start(FinishWithoutPopup(onEnd));
}

// Replaces the popup where none can be opened, as in tests.
Routine AdsManager::FinishWithoutPopup(std::function<void(bool)> onEnd) {
  co_await RealSeconds(std::min(ownVideoSeconds, 1.f));
  onEnd(isOwnVideoWatched);
}

// Ends a video that the network doesn't start within `patience` seconds, or that is still playing after ten times as
// long.
Routine AdsManager::EndAfterTimeout(std::shared_ptr<Video> video) {
  co_await RealSeconds(networkTimeout);
  if (video->isDisplayed) co_await RealSeconds(10 * networkTimeout);
  if (video->callback) OnAdEvent(video, {AdEvent::Hidden});
}

void AdsManager::OnAdEvent(const std::shared_ptr<Video>& video, const AdEvent& event) {
  switch (event.event) {
    case AdEvent::Displayed: video->isDisplayed = true; return LogAdEvent("Show", event.network, event.unit);
    case AdEvent::Clicked: return LogAdEvent("Clicked", event.network, event.unit);
    case AdEvent::Paid: return ReportRevenue(event);
    case AdEvent::Rewarded: EndVideo(video, true); return LogAdEvent("RewardReceived", event.network, event.unit);
    case AdEvent::DisplayFailed:
      LogAdEvent("FailedShow", event.network, event.unit);
      if (NorvaneService::IsInstance()) NorvaneService::Instance()->SendLog("OnRewardedAdFailedToDisplay", 0);
      [[fallthrough]];
    case AdEvent::Hidden: LoadRewardedAd(); EndVideo(video, false);
  }
}

void AdsManager::EndVideo(const std::shared_ptr<Video>& video, bool isEarned) {
  if (playingVideo_ == video) {
    playingVideo_ = nullptr;  // cleared before the callback, because it may show the next video
    ClosePopup("UIPopup_NormalLoading");
  }
  const auto callback = std::exchange(video->callback, nullptr);
  if (!callback) return;
  if (!isEarned) return callback(false);
  GrantReward(callback);
  UserDataManager::UserShopData.AddAdsCount();
  UserDataManager::UserStatData.AddShowRVCount();
}
