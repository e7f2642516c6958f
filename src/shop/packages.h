// Sells packages, passes, and all other in-app products. This build has no app store, so in-app products are free.
// Cooldowns limit how often the player can take them.
//
// When a product is bought or arrives by mail, it is first saved as a pending purchase. InAppManager delivers it as
// soon as no other reward popup is open. If the game is closed before that, the product is delivered when the player
// enters the restaurant the next time. The delivery removes the pending purchase in the same frame in which it grants
// the product, so that a save contains either the purchase or the product, but never both.
#pragma once

#include <string>

#include "foundation/runtime/singleton.h"
#include "tables/shop.h"

class InAppManager : public SceneSingleton<InAppManager> {
 public:
  void Initialize() override;
  // Delivers all pending purchases, one product after another. The routine ends when the reward popup of the last one
  // is closed. During a battle, packages are not delivered.
  static RoutineHandle PurchaseEndProcess();

 protected:
  void Frame(float seconds) override;

 private:
  Routine DeliverPurchases();
  RoutineHandle delivery_;
  bool hasPendingPurchases_ = false;  // a purchase may have been added since the last frame
};

bool BuyPackage(const std::string& shopID);            // false: the player couldn't pay, or the package isn't available
int GetRemainingPurchases(const std::string& shopID);  // how often it can be bought now
bool WillBeRestocked(const TableShopPackageData& package);  // whether it can be bought again after its next restock
void PurchaseInApp(InAppProduct product);  // adds a pending purchase without a payment, and delivers it
