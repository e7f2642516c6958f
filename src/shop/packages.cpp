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
#include "playerdata/saving/player_changes.h"
#include "shop/purchases.h"
#include "tables/character.h"

COMPONENT(InAppManager)

using enum CurrencyType;

namespace {
const Table_Shop& Catalogue() { return *Table_Shop::Instance(); }
UserShopData& Shop() { return UserDataManager::UserShopData; }
UserResourceData& Owned() { return UserDataManager::UserResourceData; }

// What lasts is sold once. The first of its currencies tells whether the player has it.
std::vector<CurrencyType> GetPermanentItems(const TableShopPackageData& package) {
  std::vector<CurrencyType> lasting = package.RewardDictionary.Keys();
  std::erase_if(lasting, [](CurrencyType type) { return !Function::IsPermanent(type); });
  return lasting;
}

// How many can still be bought ever, however often it refills.
int CountEver(const TableShopPackageData& package) {
  if (const auto lasting = GetPermanentItems(package); !lasting.empty())
    return !Owned().IsObtainCurrency(lasting.front());
  return package.TotalBuyCount > 0 ? package.TotalBuyCount - Shop().GetBuyPackageCount(package.ShopID) : INT_MAX;
}

// A pass that was bought before but got lost comes back without a notice. False if there is none.
bool RestorePermanentItems(const TableShopPackageData& package) {
  bool isAny = false;
  if (Shop().GetBuyPackageCount(package.ShopID) > 0)
    for (const CurrencyType type : GetPermanentItems(package))
      if (!Owned().IsObtainCurrency(type)) Owned().AddCurrency(type, 1), isAny = true;
  return isAny;
}

// Several of a kind come as one large package: their cards and coins are handled once.
void GrantPackage(const TableShopPackageData& package, int count) {
  RewardLists rewards = GetPackageRewards(package);
  for (const CurrencyType type : GetPermanentItems(package))
    if (Owned().IsObtainCurrency(type)) rewards.erase(type);  // of a second one the rest counts
  for (auto& [type, entries] : rewards) {
    const std::vector<BigInteger> one = entries;
    if (Function::IsAmount(type))
      for (BigInteger& amount : entries) amount *= count;
    else
      for (int i = 1; i < count; ++i) entries.insert(entries.end(), one.begin(), one.end());
  }
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "S_Pkg_" + package.ShopID, {}, true);
  for (int i = 0; i < count; ++i) Shop().BuyPackage(package.ShopID);
  if (package.Period > 0 && package.RewardDictionary.contains(Hero) && Shop().GetRemainPackageCount(package.ShopID) < 1)
    UserDataManager::RemoveShopRefillTime(package.ShopID);  // it is over
}

bool IsInAppProduct(const std::string& shopID) {
  const TableShopPackageData* package = Catalogue().GetTableShopPackageData(shopID);
  const TableShopPriceData* price = package ? nullptr : Catalogue().GetTableShopPriceData(shopID);
  return package ? package->PriceType == InApp : price && price->PriceType == InApp;
}

// All packages of a kind, or one of what else is sold. False if there is none, or if it can't be had now.
bool DeliverNext(InAppProduct product) {
  const std::string& shopID = Catalogue().GetShopID(product);
  const int owed = Shop().GetInAppPurchaseCount(product);
  if (owed < 1 || shopID.empty()) return false;
  const TableShopPackageData* package = Catalogue().GetTableShopPackageData(shopID);
  const TableShopPriceData* price = package ? nullptr : Catalogue().GetTableShopPriceData(shopID);
  if (!package && !price) {
    const std::string error = "Purchase Process OnReward Shop Error :" + shopID;
    LogManager::DebugLogError(error);
    Analytics::LogErrorEvent(error);
    return false;
  }
  if (package && Session::Current().GameStep != GameStep::OutGame) return false;

  const int count = package && GetPermanentItems(*package).empty() ? owed : 1;
  Shop().UseInAppPurchaseCount(product, count);
  const bool isFromStore = IsInAppProduct(shopID);
  if (package && RestorePermanentItems(*package)) return Changed(PlayerTopic::Packages).Emit(), true;
  const bool isJar = product == InAppProduct::Shop_CrystalJar_01 || product == InAppProduct::Shop_CrystalJar_02;
  if (package)
    GrantPackage(*package, count);
  else
    GrantProduct(*price);
  if (isFromStore && !isJar) QuestManager::SendUserEventAction(UserEventType::Purchase_InApp, count);
  if (package || isFromStore) Analytics::LogDesignEvent("Shop:" + shopID);
  Hooks::Get().CheckSaveInterval(false, true);
  return true;
}
}  // namespace

void InAppManager::Initialize() {
  Listen(Changed(PlayerTopic::Packages), [this] { hasPendingPurchases_ = true; });
}

// What came by mail, say. Elsewhere it waits for the restaurant, which asks for it when it opens.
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
  InAppManager& self = *Instance();
  self.delivery_.Stop();
  return self.delivery_ = self.Start(self.DeliverPurchases());
}

Routine InAppManager::DeliverPurchases() {
  const auto isFree = [] {
    const Session& session = Session::Current();
    return !session.IsLoading && session.GameStep != GameStep::None && !IsPopupOpen("UIPopup_RewardReceived");
  };
  for (const InAppProduct product : Shop().GetInAppPurchaseKeyList()) do {
      if (!isFree()) co_await Until(isFree);
    } while (DeliverNext(product));
}

int GetRemainingPurchases(const std::string& shopID) {
  const TableShopPackageData* package = Catalogue().GetTableShopPackageData(shopID);
  const InAppProduct product = Catalogue().GetInAppProduct_ShopID(shopID);
  if (!package || product == InAppProduct::None) return 0;
  if (package->Period > 0 && UserDataManager::GetShopRefillTime(shopID) <= TimeManager::GetCurrentTime(true)) return 0;
  const int ever = CountEver(*package);
  const int count = GetPermanentItems(*package).empty() ? std::min(ever, Shop().GetRemainPackageCount(shopID)) : ever;
  return std::max(0, count - Shop().GetInAppPurchaseCount(product));  // these are paid and on their way
}

bool IsRestocked(const TableShopPackageData& package) {
  return package.Refills() &&
         CountEver(package) > Shop().GetInAppPurchaseCount(Catalogue().GetInAppProduct_ShopID(package.ShopID));
}

bool BuyPackage(const std::string& shopID) {
  if (GetRemainingPurchases(shopID) < 1 || !Network::Require()) return false;
  const TableShopPackageData& package = *Catalogue().GetTableShopPackageData(shopID);
  if (!std::ranges::all_of(GetPackageRewards(package).Keys(), UserResourceManager::CanGrant)) return false;
  if (const BigInteger* hero = package.RewardDictionary.Find(Hero);
      hero && !Table_Character::Instance()->GetCharacterData(CharacterType(hero->ToInt())))
    return false;  // nobody would come
  const bool isPaid = package.PriceType == InApp || package.PriceType == Free ||
                      Owned().UseCurrency(package.PriceType, package.Price, "S_Pkg_" + shopID);
  if (!isPaid) return false;
  if (package.Refills()) UserDataManager::StartShopCooldown(shopID, package.Cooltime);
  PurchaseInApp(Catalogue().GetInAppProduct_ShopID(shopID));
  return true;
}

void PurchaseInApp(InAppProduct product) {
  if (IsInAppProduct(Catalogue().GetShopID(product))) UserDataManager::UserStatData.SetBuyInApp();
  Shop().AddInAppPurchase(product, 1, false);
  InAppManager::PurchaseEndProcess();
}
