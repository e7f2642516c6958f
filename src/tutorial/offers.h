// Packages that are recommended at their moment. Each check decides by itself whether it applies, and then opens
// UIPopup_PackageRecommend. None interrupts a lesson.
//
// Some packages are only on sale from such a moment on, also if something else keeps the popup away.
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"

// Once a visit of the restaurant, after all lessons.
void CheckPackage_Starter();
void CheckPackage_Growth();
void CheckPackage_RemoveAds();
void CheckPackage_HeroGrowth();  // after a lost battle
void CheckPackage_DungeonPackage_Stone();
void CheckPackage_DungeonPackage_Ingredient();
void CheckPackage_DungeonPackage_Gold();

// When something is missing, or somebody came.
void CheckPackage_HeroRecruit_Bell();
void CheckPackage_Stone();
bool CheckPackage_DungeonPackage_Ticket(StageType dungeon);  // whether it is recommended
void CheckPackage_HeroGrowth_NewHero(CharacterType hero);
