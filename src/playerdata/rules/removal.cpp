/*
 * Carries out the server's commands to take currencies, hero cards, relics or shop purchases away
 * from the player. Execute first rejects what it can't handle, then records the command's index
 * and saves, and only then removes anything. Purchases take the longest path: undelivered ones are
 * cancelled first, and only the rest are undone reward by reward. A pass inside a package also
 * takes back the rewards claimed with it, which are found through its RewardTrack.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "tables/shop.h"

namespace {
using enum CurrencyType;

UserResourceData& PlayerResources() { return UserDataManager::UserResourceData; }

// The meaning of the number depends on the type: it is a level for RiftStone and an amount for the
// others. One-time unlocks ignore it and are reset. Only the ordinary currencies at the end are
// logged.
void RemoveCurrencyOrRiftStone(CurrencyType type, int amountOrStoneLevel) {
  if (Function::IsOneTimeUnlock(type)) return PlayerResources().ResetCurrency(type);
  if (type == RiftStone) return UserDataManager::UserRiftData.RemoveRiftStone(amountOrStoneLevel);
  if (type == RiftPoint) return UserDataManager::UserRiftData.RemoveRiftPoint(amountOrStoneLevel);
  const BigInteger balanceBefore = PlayerResources().GetRealCurrency(type);
  PlayerResources().RemoveCurrency(type, amountOrStoneLevel);
  // The balance is read again instead of being calculated, so the log shows what was really
  // removed.
  GameCallbacks::Get().SendResLog(type, "M_Remove", balanceBefore, PlayerResources().GetRealCurrency(type));
}

// Removes a pass, and the rewards that the player has claimed with it.
void RevokePass(const RewardTrack& track) {
  // This loop must run before the claim records are reset below, because IsClaimed reads those
  // records. It stops at the first step that the player hasn't reached, and leaves the free
  // rewards alone.
  for (int step = track.GetFirstStep(); step <= track.GetLastStep() && track.IsReached(step); ++step)
    for (const int rewardNo : {1, 2}) {
      constexpr bool isPassReward = true;
      const RewardTrack::TrackReward reward = track.GetTrackReward(step, rewardNo, isPassReward);
      const bool isClaimed = reward.type != None && track.IsClaimed(step, rewardNo);
      if (isClaimed) PlayerResources().RemoveCurrency(reward.type, reward.amount);
    }
  PlayerResources().ResetCurrency(track.GetPassType());
  if (track.GetPassType() == LevelUpPass01)
    UserDataManager::UserShopData.ResetLevelPassReceivedReward();
  else
    UserDataManager::UserInfinityData.ResetReceivedPassReward();
  UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Pass);
}

void RevokePackageRewards(const TableShopPackageData& package, int packageCount) {
  for (const auto& [type, amountsOrIDs] : GetPackageRewards(package)) switch (type) {
      case Hero: {  // each entry is one card of the same hero
        const CharacterType hero{amountsOrIDs.front().ToInt()};
        // The number of entries is the number of cards, so 5 entries in 2 packages remove 10
        // cards.
        const BigInteger cardCount = BigInteger(int(amountsOrIDs.size())) * packageCount;
        UserDataManager::UserHeroData.RemoveHeroCard(hero, cardCount.ToInt());
        break;
      }
      case RemoveAds:
      // These are unlocks without an amount, so one reset is enough for any number of packages.
      case InGameSpeedX3: PlayerResources().ResetCurrency(type); break;
      case LevelUpPass01: RevokePass(RewardTrack::OfLevelPass()); break;
      case InfinityTowerPass01: RevokePass(RewardTrack::OfTowerPass()); break;
      default:
        // Each entry is an amount of its own. Entries of 100 and 50 in 3 packages remove 300 and
        // then 150.
        for (const BigInteger& amount : amountsOrIDs) PlayerResources().RemoveCurrency(type, amount * packageCount);
    }
}

// Takes back `count` purchases of a package, beginning with purchases that the game hasn't delivered yet.
void RevokePackages(InAppProduct product, int count) {
  UserShopData& shop = UserDataManager::UserShopData;
  const std::string& shopID = Table_Shop::Instance()->GetShopID(product);
  const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID);
  // With 2 undelivered purchases and a count of 3, 2 are cancelled here and 1 is treated as
  // delivered. A negative purchase count is treated as 0.
  const int undeliveredCount = std::min(std::max(shop.GetInAppPurchaseCount(product), 0), count);
  if (undeliveredCount > 0) shop.UseInAppPurchaseCount(product, undeliveredCount);
  // When the server sends a package, AddInAppPurchase lets the player buy this package once more. Normally, the
  // delivery calls BuyPackage to take this back. Undelivered packages won't be delivered any more, so BuyPackage is
  // called here.
  for (int i = 0; package && i < undeliveredCount; ++i) shop.BuyPackage(shopID);
  const int deliveredCount = count - undeliveredCount;
  // Products without a package row have no rewards to look up, so only their undelivered purchases
  // are taken back.
  if (!package || deliveredCount == 0) return;
  if (!package->Refill) {
    shop.ResetRemainPackageCount(shopID);
    shop.ResetBuyPackageCount(shopID);
  }
  RevokePackageRewards(*package, deliveredCount);
}
}  // namespace

bool Removal::Execute(const MailRemoveInfo& command) {
  if (command.ItemType < MailItemType::Currency || command.ItemType > MailItemType::ShopProduct) return false;
  // Both checks come before the index is recorded, so a rejected command isn't marked as done and
  // can still be executed later.
  if (!Claims::SupportsAllItems({{command.ItemType, command.ItemNo, command.Amount}})) return false;
  UserMailData& mailbox = UserDataManager::UserMailData;
  // AddIfMissing both tests and records the index. A repeated command returns true, because it
  // counts as handled.
  const bool wasExecutedBefore = !AddIfMissing(mailbox.DoneOrderList, command.Index);
  if (wasExecutedBefore) return true;
  // Saved before anything is removed. If the game stops in between, the command isn't executed a
  // second time after the next start.
  mailbox.Save(atOnce);
  // One-time unlocks are reset whatever the amount is, so a command for them is valid even with an
  // amount of 0. Other commands with an amount below 1 end here as done.
  const bool isPermanent =
      command.ItemType == MailItemType::Currency && Function::IsOneTimeUnlock(CurrencyType(command.ItemNo));
  if (command.Amount < 1 && !isPermanent) return true;
  switch (command.ItemType) {
    case MailItemType::Currency: RemoveCurrencyOrRiftStone(CurrencyType(command.ItemNo), command.Amount); break;
    case MailItemType::Hero:
      UserDataManager::UserHeroData.RemoveHeroCard(CharacterType(command.ItemNo), command.Amount);
      break;
    case MailItemType::Relic: UserDataManager::UserRelicData.RemoveRelicCount(command.ItemNo, command.Amount); break;
    default: RevokePackages(InAppProduct(command.ItemNo), command.Amount);
  }
  return true;
}
