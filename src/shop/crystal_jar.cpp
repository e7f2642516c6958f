#include "shop/crystal_jar.h"

#include <fmt/format.h>

#include <algorithm>

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "shop/packages.h"

const TableShopPriceData* GetCrystalJarProduct(int step) {
  return Table_Shop::Instance()->GetTableShopPriceData(fmt::format("zimo_aos_shop_crystaljar_{:02}", step));
}

float GetCrystalJarFill() {
  const TableShopPriceData *first = GetCrystalJarProduct(1), *second = GetCrystalJarProduct(2);
  if (!first || !second) return 0;
  const float amount = UserDataManager::UserResourceData.GetCurrency(CurrencyType::CrystalJar).ToFloat();
  const float half = std::max(first->Reward.ToFloat(), 1.f), full = std::max(second->Reward.ToFloat(), half + 1);
  return amount < half ? amount / half * 0.5f : 0.5f + (amount - half) / (full - half) * 0.5f;
}

size_t GetCrystalJarSpriteIndex() {
  const float fill = GetCrystalJarFill();
  return fill <= 0 ? 0 : fill < 0.5f ? 1 : fill < 1 ? 2 : 3;
}

namespace {
InAppProduct ProductOf(int step) {
  return step == 1 ? InAppProduct::Shop_CrystalJar_01 : InAppProduct::Shop_CrystalJar_02;
}
}  // namespace

bool CanBuyCrystalJar(int step) {
  const UserShopData& shop = UserDataManager::UserShopData;
  return shop.ActiveCrystalJarState > 0 && step == shop.CrystalJar + 1 && step <= CrystalJarSteps &&
         GetCrystalJarFill() >= float(step) / CrystalJarSteps;
}

bool BuyCrystalJar(int step) {
  if (!CanBuyCrystalJar(step)) return false;
  // It counts once it is paid: when it is handed out, there may be another jar already.
  UserShopData& shop = UserDataManager::UserShopData;
  shop.SetCrstalJarStep(step);
  if (step == CrystalJarSteps) shop.SetActiveCrystalJar(false);
  Changed(PlayerTopic::CrystalJar).Emit();
  PurchaseInApp(ProductOf(step));
  return true;
}
