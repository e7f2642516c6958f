#include "shop/packages.h"

#include <algorithm>
#include <climits>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "net/network.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/purchases.h"
#include "tables/character.h"

COMPONENT(InAppManager)

using enum CurrencyType;

namespace {
const Table_Shop& ShopTable() { return *Table_Shop::Instance(); }
UserShopData& ShopData() { return UserDataManager::UserShopData; }
UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }

// Returns the permanent items of a package, such as passes. A package with such items can be bought once: if the player
// owns the first of them, it is sold out.
std::vector<CurrencyType> GetPermanentItems(const TableShopPackageData& package) {
  std::vector<CurrencyType> permanentItems = package.RewardDictionary.Keys();
  std::erase_if(permanentItems, [](CurrencyType type) { return !Function::IsPermanent(type); });
  return permanentItems;
}

// Returns how often the package can still be bought in total, including its future restocks.
int GetTotalRemainingPurchases(const TableShopPackageData& package) {
  if (const auto permanentItems = GetPermanentItems(package); !permanentItems.empty())
    return !ResourceData().IsObtainCurrency(permanentItems.front());
  return package.TotalBuyCount > 0 ? package.TotalBuyCount - ShopData().GetBuyPackageCount(package.ShopID) : INT_MAX;
}

// Grants permanent items again that were bought before but are missing in the save. Shows no reward popup. Returns
// whether an item was missing.
bool RestorePermanentItems(const TableShopPackageData& package) {
  bool isRestored = false;
  if (ShopData().GetBuyPackageCount(package.ShopID) > 0)
    for (const CurrencyType type : GetPermanentItems(package))
      if (!ResourceData().IsObtainCurrency(type)) ResourceData().AddCurrency(type, 1), isRestored = true;
  return isRestored;
}

// Grants several equal packages as one large package, so that the player gets one reward popup.
void GrantPackage(const TableShopPackageData& package, int count) {
  RewardLists rewards = GetPackageRewards(package);
  for (const CurrencyType type : GetPermanentItems(package))
    // The player already has the permanent items, and gets only the others.
    if (ResourceData().IsObtainCurrency(type)) rewards.erase(type);
  for (auto& [type, entries] : rewards) {
    const std::vector<BigInteger> singlePackage = entries;
    if (Function::HasAmount(type))
      for (BigInteger& amount : entries) amount *= count;
    else
      for (int i = 1; i < count; ++i) entries.insert(entries.end(), singlePackage.begin(), singlePackage.end());
  }
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "S_Pkg_" + package.ShopID, {}, true);
  for (int i = 0; i < count; ++i) ShopData().BuyPackage(package.ShopID);
  if (package.Period > 0 && package.RewardDictionary.contains(Hero) &&
      ShopData().GetRemainPackageCount(package.ShopID) < 1)
    UserDataManager::RemoveShopRefillTime(package.ShopID);  // the offer is over, so its time is removed
}

bool IsInAppProduct(const std::string& shopID) {
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  const TableShopPriceData* price = package ? nullptr : ShopTable().GetTableShopPriceData(shopID);
  return package ? package->PriceType == InApp : price && price->PriceType == InApp;
}

// Delivers all pending purchases of a package. Delivers only one if the package contains permanent items, or if the
// product isn't a package. Returns false if nothing is pending, or if it can't be delivered now.
bool DeliverNext(InAppProduct product) {
  const std::string& shopID = ShopTable().GetShopID(product);
  const int pendingCount = ShopData().GetInAppPurchaseCount(product);
  if (pendingCount < 1 || shopID.empty()) return false;
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  const TableShopPriceData* price = package ? nullptr : ShopTable().GetTableShopPriceData(shopID);
  if (!package && !price) {
    const std::string error = "Purchase Process OnReward Shop Error :" + shopID;
    LogManager::DebugLogError(error);
    Analytics::LogErrorEvent(error);
    return false;
  }
  if (package && Session::Current().GameStep != GameStep::OutGame) return false;

  const int count = package && GetPermanentItems(*package).empty() ? pendingCount : 1;
  ShopData().UseInAppPurchaseCount(product, count);
  const bool isInApp = IsInAppProduct(shopID);
  if (package && RestorePermanentItems(*package)) return PlayerDataChanged(PlayerTopic::Packages).Emit(), true;
  const bool isCrystalJar = product == InAppProduct::Shop_CrystalJar_01 || product == InAppProduct::Shop_CrystalJar_02;
  if (package)
    GrantPackage(*package, count);
  else
    GrantProduct(*price);
  if (isInApp && !isCrystalJar) QuestManager::SendUserEventAction(UserEventType::Purchase_InApp, count);
  if (package || isInApp) Analytics::LogDesignEvent("Shop:" + shopID);
  Hooks::Get().CheckSaveInterval(false, true);
  return true;
}
}  // namespace

void InAppManager::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Packages), [this] { hasPendingPurchases_ = true; });
}

// Delivers purchases that were added since the last frame, for example by mail. Outside the restaurant they wait until
// OutGameManager opens it and calls PurchaseEndProcess.
void InAppManager::Frame(float) {
  if (!hasPendingPurchases_ || delivery_.IsRunning()) return;
  hasPendingPurchases_ = false;
  if (Session::Current().IsInDiner()) PurchaseEndProcess();
}

RoutineHandle InAppManager::PurchaseEndProcess() {
  if (!IsInstance()) {
    LogManager::DebugLogWarning("InAppManager instance is null when calling PurchaseEndProcess");
    return {};
  }
  InAppManager& manager = *Instance();
  manager.delivery_.Stop();
  return manager.delivery_ = manager.Start(manager.DeliverPurchases());
}

Routine InAppManager::DeliverPurchases() {
  const auto canShowReward = [] {
    const Session& session = Session::Current();
    return !session.IsLoading && session.GameStep != GameStep::None && !IsPopupOpen("UIPopup_RewardReceived");
  };
  for (const InAppProduct product : ShopData().GetInAppPurchaseKeyList()) do {
      if (!canShowReward()) co_await Until(canShowReward);
    } while (DeliverNext(product));
}

int GetRemainingPurchases(const std::string& shopID) {
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  const InAppProduct product = ShopTable().GetInAppProduct_ShopID(shopID);
  if (!package || product == InAppProduct::None) return 0;
  if (package->Period > 0 && UserDataManager::GetShopRefillTime(shopID) <= TimeManager::GetCurrentTime(true)) return 0;
  const int totalCount = GetTotalRemainingPurchases(*package);
  const int count =
      GetPermanentItems(*package).empty() ? std::min(totalCount, ShopData().GetRemainPackageCount(shopID)) : totalCount;
  // Subtracts the purchases that are paid but not delivered yet.
  return std::max(0, count - ShopData().GetInAppPurchaseCount(product));
}

bool WillBeRestocked(const TableShopPackageData& package) {
  return package.Refills() && GetTotalRemainingPurchases(package) >
                                  ShopData().GetInAppPurchaseCount(ShopTable().GetInAppProduct_ShopID(package.ShopID));
}

bool BuyPackage(const std::string& shopID) {
  if (GetRemainingPurchases(shopID) < 1 || !Network::RequireConnection()) return false;
  const TableShopPackageData& package = *ShopTable().GetTableShopPackageData(shopID);
  if (!std::ranges::all_of(GetPackageRewards(package).Keys(), UserResourceManager::CanGrant)) return false;
  if (const BigInteger* hero = package.RewardDictionary.Find(Hero);
      hero && !Table_Character::Instance()->GetCharacterData(CharacterType(hero->ToInt())))
    return false;  // the package contains a hero that this version doesn't have
  const bool isPaid = package.PriceType == InApp || package.PriceType == Free ||
                      ResourceData().UseCurrency(package.PriceType, package.Price, "S_Pkg_" + shopID);
  if (!isPaid) return false;
  if (package.Refills()) UserDataManager::StartShopCooldown(shopID, package.Cooltime);
  PurchaseInApp(ShopTable().GetInAppProduct_ShopID(shopID));
  return true;
}

void PurchaseInApp(InAppProduct product) {
  if (IsInAppProduct(ShopTable().GetShopID(product))) UserDataManager::UserStatData.SetBuyInApp();
  ShopData().AddInAppPurchase(product, 1, false);
  InAppManager::PurchaseEndProcess();
}
