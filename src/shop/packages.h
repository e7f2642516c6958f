// Packages, passes, and whatever else the phone's store sells. This build has no store: what it would sell is free, and
// its pauses keep it from being an endless well.
//
// What was paid, or came by mail, is noted first, and handed out as soon as no other notice is open; whatever a killed
// game still owes comes when the restaurant is entered the next time. The note goes in the frame that brings the goods,
// so a save holds one or the other.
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
  Routine HandOut();
  RoutineHandle handingOut_;
  bool isDue_ = false;  // something may have been added since the last frame
};

bool BuyPackage(const std::string& shopID);           // false: nothing was paid
int CountPackageLeft(const std::string& shopID);      // how often it can be bought now
bool ComesBack(const TableShopPackageData& package);  // sold out, there will be new ones
void BuyInStore(InAppProduct product);
