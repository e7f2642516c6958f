// Packages, passes, and whatever else the phone's store sells. This build has no store: what it would sell is free. It
// has pauses, so that nobody can take it without end.
//
// What was paid, or came by mail, is first noted in the save. It is handed out as soon as no other notice is open. If
// the game was killed before that, it comes when the player enters the restaurant the next time. The note is removed in
// the same frame that brings the goods, so a save always holds one of the two, and never both.
#pragma once

#include <string>

#include "foundation/runtime/singleton.h"
#include "tables/shop.h"

class InAppManager : public SceneSingleton<InAppManager> {
 public:
  void Initialize() override;
  // Hands out all that is owed, one product after another; over when the last notice was closed. In battle packages
  // wait.
  static RoutineHandle PurchaseEndProcess();

 protected:
  void Frame(float seconds) override;

 private:
  Routine DeliverPurchases();
  RoutineHandle delivery_;
  bool hasPendingPurchases_ = false;  // something may have been added since the last frame
};

bool BuyPackage(const std::string& shopID);             // false: nothing was paid
int GetRemainingPurchases(const std::string& shopID);   // how often it can be bought now
bool IsRestocked(const TableShopPackageData& package);  // sold out, there will be new ones
void PurchaseInApp(InAppProduct product);
