// Packages that are recommended at their moment. Each check decides by itself whether it applies, and then opens
// UIPopup_PackageRecommend. None interrupts a lesson.
//
// Those that nobody asked for are shy: after any offer they rest for a while, but for gifts, and none of them comes
// twice a day. What helps a player who lacks something comes whenever he needs it.
//
// Some packages are only on sale from such a moment on, also if something keeps the popup away.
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

// After recruits.
void CheckPackage_HeroRecruit_Bell();
void CheckPackage_HeroGrowth_NewHero(CharacterType hero);

// What came during lessons or right after another offer, or was closed by the game and not by the player. Of several
// one is shown, as after recruits.
void CheckPackage_Queued();
void QueueOpenOffer();  // the game is about to close it

// When something is missing.
void CheckPackage_Stone();
bool CheckPackage_DungeonPackage_Ticket(StageType dungeon);  // whether it is recommended
