// Sells packages, passes, and all other in-app products. This build has no app store, so in-app products are free.
// Instead, a cooldown limits how often the player can take each product.
//
// When the player buys a product or gets it by mail, the product is first saved as a pending purchase. InAppManager
// delivers pending purchases as soon as no other reward popup is open. If the player closes the game before the
// delivery, he gets the product when he enters the restaurant the next time.
#pragma once

#include <string>

#include "foundation/runtime/singleton.h"
#include "tables/shop.h"

class InAppManager : public SceneSingleton<InAppManager> {
 public:
  void Initialize() override;
  // Delivers all pending purchases. The routine ends when the player has closed the last reward popup.
  static RoutineHandle PurchaseEndProcess();

 protected:
  void OnUpdate(float seconds) override;

 private:
  Routine DeliverPurchases();
  RoutineHandle deliveryRoutine_;
  bool mayHaveNewPurchases_ = false;  // whether a pending purchase may have been added since the last delivery
};

bool BuyPackage(const std::string& shopID);            // false: the player can't pay, or the package isn't available
int GetRemainingPurchases(const std::string& shopID);  // how many times the player can buy the package now
bool WillBeRestocked(const TableShopPackageData& package);  // whether the player can buy it again after its cooldown
void AddAndDeliverPurchase(InAppProduct product);  // adds a pending purchase without a payment, and starts the delivery
