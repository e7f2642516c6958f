#include "shop/daily_shop.h"

#include <fmt/format.h>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/numbers.h"
#include "net/network.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"

namespace {
UserShopData& Shop() { return UserDataManager::UserShopData; }

void ReplaceOffers(bool byAdvert) {
  Shop().UseResetCount(byAdvert);
  Shop().ResetDailyShopInfo();
  Analytics::LogDesignEvent(byAdvert ? "Ads:RV:RestDailyShop" : "Shop:DailyShop:Reset");
}
}  // namespace

bool BuyDailyOffer(int no) {
  const DailyShopData* currentOffer = Shop().GetDailyShopInfo(no);
  const TableDailyShopData* row =
      currentOffer ? Table_Shop::Instance()->GetTableDailyShopData(no, currentOffer->ItemNo) : nullptr;
  if (!row || currentOffer->SoldOut || !UserResourceManager::CanGrant(row->RewardType)) return false;
  const DailyShopData offer = *currentOffer;  // a copy, because SoldOutDailyShopItem changes the original
  const std::string eventName = fmt::format("S_Day_{}_{}", offer.No, offer.ItemNo);
  if (!UserDataManager::UserResourceData.UseCurrency(row->PriceType, offer.PriceValue, eventName) ||
      !Shop().SoldOutDailyShopItem(no))
    return false;

  const BigInteger amount = offer.RewardValue;
  RewardLists rewards;
  if (Function::IsHeroCard(row->RewardType) || Function::IsRelicCard(row->RewardType))
    rewards[row->RewardType].assign(size_t(amount.ToInt()), offer.SubRewardID);
  else
    rewards[row->RewardType] = {amount};
  UserResourceManager::SetRewardReceivedPopup(rewards, eventName, {}, true);
  Analytics::LogDesignEvent(fmt::format("Shop:DailyShop:{}_{}", offer.No, offer.ItemNo));
  return true;
}

void ReplaceDailyOffers(bool byAdvert) {
  if (byAdvert) {
    if (Shop().ResetCount_Ads > 0)
      AdsManager::Instance()->ShowRewardVideo([](bool isWatched) {
        if (isWatched && Shop().ResetCount_Ads > 0) ReplaceOffers(true);
      });
    return;
  }
  const GameConfigManager& config = *GameConfigManager::Instance();
  const CurrencyType priceType = config.DailyShopResetCount_CurrenyType;
  if (Shop().ResetCount_Currency < 1 || (priceType == CurrencyType::Crystal && !Network::RequireConnection())) return;
  if (!UserDataManager::UserResourceData.UseCurrency(priceType, config.DailyShopResetCount_Currency_Value,
                                                     "S_Day_Reset"))
    return;
  ReplaceOffers(false);
  if (priceType == CurrencyType::Crystal) Hooks::Get().CheckSaveInterval(false, true);
}
