#include "platform/ads_manager.h"

#include "playerdata/hooks.h"
#include "playerdata/resource_data.h"
#include "playerdata/user_data_manager.h"

COMPONENT(AdsManager)

static const bool hooked = (
    Hooks::Get().ReadyRewardedAd =
        [](bool ready) {
          if (!AdsManager::IsInstance()) return;
          AdsManager& ads = *AdsManager::Instance();
          ads.ReadyRewardedAdVideo = ready;
          ads.ReadyRewardedAd(ready);
        },
    true);

void AdsManager::ShowRewardVideo(std::function<void(bool)> callback) {
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds)) return callback(true);
  Start(Play(std::move(callback)));
}

Routine AdsManager::Play(std::function<void(bool)> callback) {
  co_await RealSeconds(seconds);
  callback(isWatched);
}
