#include "playerdata/rules/removal.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/reward_track.h"
#include "playerdata/saving/hooks.h"
#include "tables/shop.h"

namespace {
using enum CurrencyType;

UserResourceData& Resources() { return UserDataManager::UserResourceData; }

void RemoveAmount(CurrencyType type, int amount) {
  if (Function::IsPermanent(type)) return Resources().ResetCurrency(type);
  if (type == RiftStone) return UserDataManager::UserRiftData.RemoveRiftStone(amount);
  if (type == RiftPoint) return UserDataManager::UserRiftData.RemoveRiftPoint(amount);
  const BigInteger before = Resources().GetRealCurrency(type);
  Resources().RemoveCurrency(type, amount);
  Hooks::Get().SendResLog(type, "M_Remove", before, Resources().GetRealCurrency(type));
}

// With all that was claimed for it.
void RevokePass(const RewardTrack& track) {
  for (int step = track.First(); step <= track.Last() && track.IsReached(step); ++step)
    for (const int no : {1, 2}) {
      const RewardTrack::TrackReward gift = track.GetTrackReward(step, no, true);
      if (gift.type != None && track.IsClaimed(step, no)) Resources().RemoveCurrency(gift.type, gift.amount);
    }
  Resources().ResetCurrency(track.Pass());
  if (track.Pass() == LevelUpPass01)
    UserDataManager::UserShopData.ResetLevelPassReceivedReward();
  else
    UserDataManager::UserInfinityData.ResetReceivedPassReward();
  UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Pass);
}

void TakeBack(const TableShopPackageData& package, int packages) {
  for (const auto& [type, entries] : GetPackageRewards(package)) switch (type) {
      case Hero:
        UserDataManager::UserHeroData.RemoveHeroCard(CharacterType(entries.front().ToInt()),
                                                     (BigInteger(int(entries.size())) * packages).ToInt());
        break;
      case RemoveAds:
      case InGameSpeedX3: Resources().ResetCurrency(type); break;
      case LevelUpPass01: RevokePass(RewardTrack::Level()); break;
      case InfinityTowerPass01: RevokePass(RewardTrack::Tower()); break;
      default:
        for (const BigInteger& amount : entries) Resources().RemoveCurrency(type, amount * packages);
    }
}

// Those that weren't handed out yet go first. They count as if they had been, or he could buy as many more. They are
// gifts, which leave what he can buy as it was: what he has paid comes at once.
void RemovePackages(InAppProduct product, int count) {
  UserShopData& shop = UserDataManager::UserShopData;
  const std::string& shopID = Table_Shop::Instance()->GetShopID(product);
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  const int waiting = std::min(std::max(shop.GetInAppPurchaseCount(product), 0), count);
  if (waiting > 0) shop.UseInAppPurchaseCount(product, waiting);
  for (int i = 0; package && i < waiting; ++i) shop.BuyPackage(shopID);
  if (!package || count == waiting) return;
  if (!package->Refill) {
    shop.ResetRemainPackageCount(shopID);
    shop.ResetBuyPackageCount(shopID);
  }
  TakeBack(*package, count - waiting);
}
}  // namespace

bool Removal::Execute(const MailRemoveInfo& order) {
  if (order.ItemType < MailItemType::Currency || order.ItemType > MailItemType::ShopProduct) return false;
  if (!Claims::SupportsAll({{order.ItemType, order.ItemNo, order.Amount}})) return false;
  UserMailData& box = UserDataManager::UserMailData;
  if (!AddNew(box.DoneOrderList, order.Index)) return true;
  box.Save(true);
  const bool isWhole = order.ItemType == MailItemType::Currency && Function::IsPermanent(CurrencyType(order.ItemNo));
  if (order.Amount < 1 && !isWhole) return true;
  switch (order.ItemType) {
    case MailItemType::Currency: RemoveAmount(CurrencyType(order.ItemNo), order.Amount); break;
    case MailItemType::Hero:
      UserDataManager::UserHeroData.RemoveHeroCard(CharacterType(order.ItemNo), order.Amount);
      break;
    case MailItemType::Relic: UserDataManager::UserRelicData.RemoveRelicCount(order.ItemNo, order.Amount); break;
    default: RemovePackages(InAppProduct(order.ItemNo), order.Amount);
  }
  return true;
}
