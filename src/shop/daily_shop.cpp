/*
 * Sells single offers and replaces the whole set, against currency or an advert. Both functions
 * check the offer or the remaining resets before they take a payment. A purchase marks the offer
 * as sold before it hands out the reward, and both ways of replacing the offers end in
 * UseResetAndReplaceOffers. For an advert, that happens later, in the callback of the video.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "tables/game_config_manager.h"

namespace {
UserShopData& Shop() { return UserDataManager::UserShopData; }

void UseResetAndReplaceOffers(bool byAdvert) {
  Shop().UseResetCount(byAdvert);
  Shop().ResetDailyShopInfo();
  Analytics::LogDesignEvent(byAdvert ? "Ads:RV:RestDailyShop" : "Shop:DailyShop:Reset");
}
}  // namespace

bool BuyDailyOffer(int no) {
  const DailyShopData* currentOffer = Shop().GetDailyShopInfo(no);
  const TableDailyShopData* row =
      currentOffer ? Table_Shop::Instance()->GetTableDailyShopData(no, currentOffer->ItemNo) : nullptr;
  // If there is no offer, row is null too, so the first test covers both pointers.
  if (!row || currentOffer->SoldOut || !Function::IsGrantableCurrency(row->RewardType)) return false;
  const DailyShopData offer = *currentOffer;  // a copy, because SoldOutDailyShopItem changes the original
  const std::string eventName = fmt::format("S_Day_{}_{}", offer.No, offer.ItemNo);
  const bool isPaid = UserDataManager::UserResourceData.UseCurrency(row->PriceType, offer.PriceValue, eventName);
  if (!isPaid || !Shop().SoldOutDailyShopItem(no)) return false;

  const BigInteger amount = offer.RewardValue;
  RewardLists rewards;
  const bool isCard = Function::IsHeroCard(row->RewardType) || Function::IsRelicCard(row->RewardType);
  if (isCard) {
    const int heroOrRelicId = offer.SubRewardID;
    // Cards are listed singly: 3 cards of hero 12 become {12, 12, 12}, while a currency is one
    // entry with its amount.
    rewards[row->RewardType].assign(size_t(amount.ToInt()), heroOrRelicId);
  } else {
    rewards[row->RewardType] = {amount};
  }
  // With alsoGrant, this call hands out the reward as well, which nothing else here does.
  UserResourceManager::SetRewardReceivedPopup(rewards, eventName, {}, alsoGrant);
  Analytics::LogDesignEvent(fmt::format("Shop:DailyShop:{}_{}", offer.No, offer.ItemNo));
  return true;
}

void PayAndReplaceDailyOffers(bool byAdvert) {
  if (byAdvert) {
    const auto hasAdvertsLeft = [] { return Shop().ResetCount_Ads > 0; };
    if (hasAdvertsLeft())
      AdsManager::Instance()->ShowRewardVideo([hasAdvertsLeft, byAdvert](bool isWatched) {
        // The count is checked again, because it may have changed while the video was running.
        if (isWatched && hasAdvertsLeft()) UseResetAndReplaceOffers(byAdvert);
      });
    return;
  }
  const GameConfigManager& config = *GameConfigManager::Instance();
  const CurrencyType priceType = config.DailyShopResetCount_CurrenyType;
  const BigInteger price = config.DailyShopResetCount_Currency_Value;
  const bool costsCrystals = priceType == CurrencyType::Crystal;
  const bool hasPaidResetsLeft = Shop().ResetCount_Currency > 0;
  if (!hasPaidResetsLeft || (costsCrystals && !Network::RequireConnection())) return;
  const bool isPaid = UserDataManager::UserResourceData.UseCurrency(priceType, price, "S_Day_Reset");
  if (!isPaid) return;
  UseResetAndReplaceOffers(byAdvert);
  // Comes last, so that the upload holds both the payment and the new offers.
  if (costsCrystals) UploadSaveAtOnce();
}
