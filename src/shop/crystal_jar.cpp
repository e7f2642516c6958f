#include "shop/crystal_jar.h"

#include <fmt/format.h>

#include <algorithm>

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/packages.h"

const TableShopPriceData* GetCrystalJarProduct(int step) {
  return Table_Shop::Instance()->GetTableShopPriceData(fmt::format("zimo_aos_shop_crystaljar_{:02}", step));
}

float GetCrystalJarFillRatio() {
  const TableShopPriceData *halfJar = GetCrystalJarProduct(1), *fullJar = GetCrystalJarProduct(2);
  if (!halfJar || !fullJar) return 0;
  const float amount = UserDataManager::UserResourceData.GetCurrency(CurrencyType::CrystalJar).ToFloat();
  const float halfAmount = std::max(halfJar->Reward.ToFloat(), 1.f),
              fullAmount = std::max(fullJar->Reward.ToFloat(), halfAmount + 1);
  return amount < halfAmount ? amount / halfAmount * 0.5f
                             : 0.5f + (amount - halfAmount) / (fullAmount - halfAmount) * 0.5f;
}

size_t GetCrystalJarSpriteIndex() {
  const float fill = GetCrystalJarFillRatio();
  return fill <= 0 ? 0 : fill < 0.5f ? 1 : fill < 1 ? 2 : 3;
}

namespace {
InAppProduct GetInAppProduct(int step) {
  return step == 1 ? InAppProduct::Shop_CrystalJar_01 : InAppProduct::Shop_CrystalJar_02;
}
}  // namespace

bool CanBuyCrystalJar(int step) {
  const UserShopData& shop = UserDataManager::UserShopData;
  return shop.ActiveCrystalJarState > 0 && step == shop.CrystalJar + 1 && step <= CrystalJarSteps &&
         GetCrystalJarFillRatio() >= float(step) / CrystalJarSteps;
}

bool BuyCrystalJar(int step) {
  if (!CanBuyCrystalJar(step)) return false;
  // The step is saved at the payment, not at the delivery, because a new jar may have begun by then.
  UserShopData& shop = UserDataManager::UserShopData;
  shop.SetCrstalJarStep(step);
  if (step == CrystalJarSteps) shop.SetActiveCrystalJar(false);
  PlayerDataChanged(PlayerTopic::CrystalJar).Emit();
  PurchaseInApp(GetInAppProduct(step));
  return true;
}
