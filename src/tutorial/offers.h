// Packages that the game offers in fitting situations. Each function checks whether its offer applies, and then opens
// UIPopup_PackageRecommend. Offers never interrupt a tutorial.
//
// Offers for something that the player lacks have no limit. Other offers are limited: each appears at most once a day,
// and none within 15 minutes of another offer, unless it is free.
//
// Some packages are only on sale after their check has applied for the first time, even if the popup couldn't open
// then.
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"

// Checked once per visit to the restaurant, after the tutorials.
void CheckPackage_Starter();
void CheckPackage_Growth();
void CheckPackage_RemoveAds();
void CheckPackage_HeroGrowth();  // after a lost battle
void CheckPackage_DungeonPackage_Stone();
void CheckPackage_DungeonPackage_Ingredient();
void CheckPackage_DungeonPackage_Gold();

// Called after recruits.
void CheckPackage_HeroRecruit_Bell();
void CheckPackage_HeroGrowth_NewHero(CharacterType hero);

// Shows an offer that was queued because a tutorial ran, another offer had just been shown, or the game closed its
// popup. If several are queued, it shows the offer with the highest number and drops the others.
void CheckPackage_Queued();
void QueueOpenOffer();  // called before the game closes an open offer

// Called when the player lacks something.
void CheckPackage_Stone();
bool CheckPackage_DungeonPackage_Ticket(StageType dungeon);  // returns whether an offer is open
