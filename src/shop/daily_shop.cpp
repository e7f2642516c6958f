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

void Change(bool byAdvert) {
  Shop().UseResetCount(byAdvert);
  Shop().ResetDailyShopInfo();
  Analytics::LogDesignEvent(byAdvert ? "Ads:RV:RestDailyShop" : "Shop:DailyShop:Reset");
}
}  // namespace

bool BuyDailyOffer(int no) {
  const DailyShopData* found = Shop().GetDailyShopInfo(no);
  const TableDailyShopData* row = found ? Table_Shop::Instance()->GetTableDailyShopData(no, found->ItemNo) : nullptr;
  if (!row || found->SoldOut || !UserResourceManager::CanGrant(row->RewardType)) return false;
  const DailyShopData offer = *found;
  const std::string tag = fmt::format("S_Day_{}_{}", offer.No, offer.ItemNo);
  if (!UserDataManager::UserResourceData.UseCurrency(row->PriceType, offer.PriceValue, tag) ||
      !Shop().SoldOutDailyShopItem(no))
    return false;

  const BigInteger amount = offer.RewardValue;
  RewardLists rewards;
  if (Function::IsHeroCard(row->RewardType) || Function::IsRelicCard(row->RewardType))
    rewards[row->RewardType].assign(size_t(amount.ToInt()), offer.SubRewardID);
  else
    rewards[row->RewardType] = {amount};
  UserResourceManager::SetRewardReceivedPopup(rewards, tag, {}, true);
  Analytics::LogDesignEvent(fmt::format("Shop:DailyShop:{}_{}", offer.No, offer.ItemNo));
  return true;
}

void ChangeDailyOffers(bool byAdvert) {
  if (byAdvert) {
    if (Shop().ResetCount_Ads > 0)
      AdsManager::Instance()->ShowRewardVideo([](bool isWatched) {
        if (isWatched && Shop().ResetCount_Ads > 0) Change(true);
      });
    return;
  }
  const GameConfigManager& config = *GameConfigManager::Instance();
  const CurrencyType price = config.DailyShopResetCount_CurrenyType;
  if (Shop().ResetCount_Currency < 1 || (price == CurrencyType::Crystal && !Network::Require())) return;
  if (!UserDataManager::UserResourceData.UseCurrency(price, config.DailyShopResetCount_Currency_Value, "S_Day_Reset"))
    return;
  Change(false);
  if (price == CurrencyType::Crystal) Hooks::Get().CheckSaveInterval(false, true);
}
