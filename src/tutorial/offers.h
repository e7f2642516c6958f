// Packages that are recommended at their moment. Each check decides by itself whether it applies, and then opens
// UIPopup_PackageRecommend. None interrupts a lesson.
#pragma once

// In the full list, after all lessons.
void CheckPackage_Starter();
void CheckPackage_Growth();
void CheckPackage_RemoveAds();
void CheckPackage_HeroGrowth();
void CheckPackage_DungeonPackage_Stone();
void CheckPackage_DungeonPackage_Ingredient();
void CheckPackage_DungeonPackage_Gold();
