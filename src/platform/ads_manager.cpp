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
const bool hooked = (
    Hooks::Get().ReadyRewardedAd =
        [](bool ready) {
          if (AdsManager::IsInstance()) AdsManager::Instance()->ReadyRewardedAd.Emit(ready);
        },
    true);

void Report(const char* action, const std::string& network, const std::string& unit) {
  Analytics::Log({"ad", action, {{"type", "RewardedVideo"}, {"network", network}, {"placement", unit}}});
}

// What was drawn for an advert is on the disk when the frame ends, or whoever ends the program would draw again.
void Reward(const std::function<void(bool)>& callback) {
  callback(true);
  QuestManager::SendUserEventAction(UserEventType::Ads, 1);
  UserDataManager::UserStatData.Save(true);
}

void ReportRevenue(const AdEvent& news) {
  const std::string& platform = AdNetwork::Get().platform;
  const std::string revenue = fmt::to_string(news.revenue);
  if (news.revenue > 0)
    Analytics::SendEvent("ad_revenue", {{"platform", platform}, {"currency", "USD"}, {"revenue", revenue}});
  Analytics::SendAppEvent("ad_impression", {{"ad_platform", platform},
                                            {"ad_source", news.network},
                                            {"ad_unit_name", news.unit},
                                            {"ad_format", news.format},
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

bool AdsManager::PromptForConsent() const { return AdNetwork::Get().askConsent && AdNetwork::Get().askConsent(); }

// ---- a video for the next time ----

void AdsManager::LoadRewardedAd() {
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds) || IsRewardedAdReady())
    return ReadyRewardedAd.Emit(true);
  ReadyRewardedAd.Emit(false);
  AdNetwork::Get().load([self = Handle(this)](const std::string& error) {
    if (!self) return;
    if (error.empty()) {
      self->rewardRetryCount_ = 0;
      self->isReady_ = true;
      return self->ReadyRewardedAd.Emit(true);
    }
    LogManager::DebugLogWarning("OnRewardedAdLoadFailedEvent: " + error);
    Report("FailedShow", "no_network", AdNetwork::Get().unit);
    self->retry_.Stop();
    self->retry_ = self->Start(self->Retry(float(1 << std::min(++self->rewardRetryCount_, 6))));
  });
}

Routine AdsManager::Retry(float seconds) {
  co_await RealSeconds(seconds);
  LoadRewardedAd();
}

// ---- a video now ----

void AdsManager::ShowRewardVideo(std::function<void(bool)> callback) {
  if (IsDevelopmentBuild()) return callback(true);
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds)) return Reward(callback);
  if (playing_ || !Network::Require()) return callback(false);
  if (!IsRewardedAdReady()) {
    LoadRewardedAd();
    return callback(false);
  }
  const auto video = playing_ = std::make_shared<Video>(std::move(callback));
  const auto tell = [self = Handle(this), video](const AdEvent& news) {
    if (self) self->OnAdEvent(video, news);
  };
  isReady_ = false;
  if (!AdNetwork::Get().show) return ShowOwnVideo(tell);
  OpenPopup("UIPopup_NormalLoading");
  Start(GiveUp(video));
  AdNetwork::Get().show(tell);
}

void AdsManager::ShowOwnVideo(std::function<void(const AdEvent&)> tell) {
  tell({AdEvent::Displayed});
  const std::function<void(bool)> ended = [tell = std::move(tell)](bool isSeen) {
    if (isSeen) tell({AdEvent::Rewarded});
    tell({AdEvent::Hidden});
  };
  OpenPopup("UIPopup_Advert", seconds, ended);
  if (!IsPopupOpen("UIPopup_Advert")) Start(Unseen(ended));
}

Routine AdsManager::Unseen(std::function<void(bool)> ended) {
  co_await RealSeconds(std::min(seconds, 1.f));
  ended(isWatched);
}

// Of a network that never begins, or that forgets to tell of the end: no video lasts that long.
Routine AdsManager::GiveUp(std::shared_ptr<Video> video) {
  co_await RealSeconds(patience);
  if (video->isDisplayed) co_await RealSeconds(10 * patience);
  if (video->callback) OnAdEvent(video, {AdEvent::Hidden});
}

void AdsManager::OnAdEvent(const std::shared_ptr<Video>& video, const AdEvent& news) {
  switch (news.event) {
    case AdEvent::Displayed: video->isDisplayed = true; return Report("Show", news.network, news.unit);
    case AdEvent::Clicked: return Report("Clicked", news.network, news.unit);
    case AdEvent::Paid: return ReportRevenue(news);
    case AdEvent::Rewarded: Answer(video, true); return Report("RewardReceived", news.network, news.unit);
    case AdEvent::DisplayFailed:
      Report("FailedShow", news.network, news.unit);
      if (NorvaneService::IsInstance()) NorvaneService::Instance()->SendLog("OnRewardedAdFailedToDisplay", 0);
      [[fallthrough]];
    case AdEvent::Hidden: LoadRewardedAd(); Answer(video, false);
  }
}

void AdsManager::Answer(const std::shared_ptr<Video>& video, bool isEarned) {
  if (playing_ == video) {
    playing_ = nullptr;  // what it pays for may lead to the next one
    ClosePopup("UIPopup_NormalLoading");
  }
  const auto callback = std::exchange(video->callback, nullptr);
  if (!callback) return;
  if (!isEarned) return callback(false);
  Reward(callback);
  UserDataManager::UserShopData.AddAdsCount();
  UserDataManager::UserStatData.AddShowRVCount();
}
