#include "platform/ads_manager.h"

#include "foundation/runtime/popups.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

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
