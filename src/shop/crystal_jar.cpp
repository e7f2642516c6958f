/*
 * Works out how full the jar is and sells its crystals in two steps. The fill stage and the check
 * before a purchase both rest on GetCrystalJarFillRatio, and BuyCrystalJar repeats that check
 * itself before it changes anything. The last step also deactivates the jar.
 */
#include "shop/crystal_jar.h"

#include <algorithm>

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/packages.h"

float GetCrystalJarFillRatio() {
  const Table_Shop& table = *Table_Shop::Instance();
  const TableShopPriceData *halfJar = table.GetCrystalJarProduct(halfJarStep),
                           *fullJar = table.GetCrystalJarProduct(fullJarStep);
  if (!halfJar || !fullJar) return 0;
  const float crystals = UserDataManager::UserResourceData.GetCurrency(CurrencyType::CrystalJar).ToFloat();
  const float halfAmount = std::max(halfJar->Reward.ToFloat(), 1.f);
  // The lower limits keep the divisors below from being zero when the table holds 0 or equal
  // amounts.
  const float fullAmount = std::max(fullJar->Reward.ToFloat(), halfAmount + 1);
  const float lowerHalfRatio = crystals / halfAmount;
  const float upperHalfRatio = (crystals - halfAmount) / (fullAmount - halfAmount);
  // Each half of the scale has its own slope. With 100 and 300 crystals for the two steps, 200
  // crystals give 0.5 + 0.5 * 0.5 = 0.75.
  return crystals < halfAmount ? lowerHalfRatio * 0.5f : 0.5f + upperHalfRatio * 0.5f;
}

size_t GetCrystalJarFillStage() {
  const float fillRatio = GetCrystalJarFillRatio();
  return fillRatio <= 0 ? 0 : fillRatio < 0.5f ? 1 : fillRatio < 1 ? 2 : 3;
}

namespace {
InAppProduct GetInAppProduct(int step) {
  return step == halfJarStep ? InAppProduct::Shop_CrystalJar_01 : InAppProduct::Shop_CrystalJar_02;
}
}  // namespace

bool CanBuyCrystalJar(int step) {
  const UserShopData& shop = UserDataManager::UserShopData;
  const bool isJarActive = shop.ActiveCrystalJarState != UserShopData::jarIsOnCooldown;
  const int lastBoughtStep = shop.CrystalJar;
  // A step can be neither repeated nor skipped, since it must directly follow the last one bought.
  const bool isNextStep = step == lastBoughtStep + 1 && step <= fullJarStep;
  const float requiredFillRatio = float(step) / fullJarStep;
  return isJarActive && isNextStep && GetCrystalJarFillRatio() >= requiredFillRatio;
}

bool BuyCrystalJar(int step) {
  if (!CanBuyCrystalJar(step)) return false;
  // Saves the purchase of this step first, because a new jar may begin before the crystals are delivered.
  UserShopData& shop = UserDataManager::UserShopData;
  shop.SetCrstalJarStep(step);
  const bool isLastStep = step == fullJarStep;
  if (isLastStep) shop.SetActiveCrystalJar(false);
  // Is emitted after the step and the jar's state have been set, so that listeners find both
  // updated.
  PlayerDataChanged(PlayerTopic::CrystalJar).Emit();
  AddAndDeliverPurchase(GetInAppProduct(step));
  return true;
}
