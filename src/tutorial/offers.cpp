#include "tutorial/offers.h"

void CheckPackage_Starter() {}
void CheckPackage_Growth() {}
void CheckPackage_RemoveAds() {}
void CheckPackage_HeroGrowth() {}
void CheckPackage_DungeonPackage_Stone() {}
void CheckPackage_DungeonPackage_Ingredient() {}
void CheckPackage_DungeonPackage_Gold() {}
