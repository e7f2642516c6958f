#include "ui/kit/amounts/entry.h"

#include <fmt/format.h>

#include "foundation/runtime/session.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

namespace {
bool HasCurrency(const EntryPrice& price) {
  return UserDataManager::UserResourceData.CheckCurrencyBalance(price.type, price.amount);
}
bool HasAdvert(const EntryPrice& price) {
  return price.dungeon != StageType::Normal && UserDataManager::GetDungeonAdsCount(price.dungeon) > 0;
}
}  // namespace

bool CanEnter(const EntryPrice& price) { return HasCurrency(price) || HasAdvert(price); }

void PayEntry(const EntryPrice& price, std::function<void(bool)> paid) {
  if (HasCurrency(price) || !HasAdvert(price)) {
    if (UserDataManager::UserResourceData.UseCurrency(price.type, price.amount, price.tag)) paid(false);
    return;
  }
  AdsManager::Instance()->ShowRewardVideo([price, paid = std::move(paid)](bool isWatched) {
    if (!isWatched || !HasAdvert(price) || Session::Current().IsLoading) return;
    UserDataManager::UseDungeonAdsCount(price.dungeon);
    paid(true);
  });
}

void EnterBattle(const BattleCall& call, const EntryPrice& price) {
  if (Session::Current().IsLoading) return;
  PayEntry(price, [call](bool byAdvert) {
    if (byAdvert) Analytics::Instance()->LogDesignEvent("Ads:RV:" + Name(call.stageType));
    if (call.stageType == StageType::Normal) UserDataManager::SetSelectedStageNo(call.stageNo);
    Travel::Get().ToBattle(call);
    if (call.stageType == StageType::Normal)
      Hooks::Get().SendStageLog(fmt::format("{}_{}", call.chapterNo, call.stageNo), Name(call.stageType), "start");
  });
}
