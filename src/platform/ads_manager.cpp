#include "platform/ads_manager.h"

#include "foundation/popups.h"
#include "playerdata/hooks.h"
#include "playerdata/quest_manager.h"
#include "playerdata/resource_data.h"
#include "playerdata/shop_data.h"
#include "playerdata/stat_data.h"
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
  if (UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds)) {
    callback(true);
    return QuestManager::SendUserEventAction(UserEventType::Ads, 1);
  }
  if (playing_.IsRunning()) return callback(false);
  playing_ = Start(Play(std::move(callback)));
}

Routine AdsManager::Play(std::function<void(bool)> callback) {
  OpenPopup("UIPopup_NormalLoading");
  co_await RealSeconds(seconds);
  ClosePopup("UIPopup_NormalLoading");
  playing_ = {};  // what it pays for may lead to the next one
  callback(isWatched);
  if (!isWatched) co_return;
  QuestManager::SendUserEventAction(UserEventType::Ads, 1);
  UserDataManager::UserShopData.AddAdsCount();
  UserDataManager::UserStatData.AddShowRVCount();
}
