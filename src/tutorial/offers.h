// An offer is a popup (UIPopup_PackageRecommend) that shows a package to the player when he may need it. Each function
// checks whether its package fits now, and then opens the popup. Offers never interrupt a tutorial.
//
// If the player lacks something that he needs at the moment, the offer always appears. Other offers are limited: there
// is a cooldown between two offers, and a longer one until the same package is offered again. Free packages needn't
// wait for the first cooldown.
//
// Some packages are missing in the shop at first. They appear there as soon as their function finds that they fit, even
// if the popup can't open yet.
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"

// Called once per visit to the restaurant, after the checks for tutorials.
void CheckPackage_Starter();
void CheckPackage_Growth();
void CheckPackage_RemoveAds();
void CheckPackage_HeroGrowth();  // after a lost battle
void CheckPackage_DungeonPackage_Stone();
void CheckPackage_DungeonPackage_Ingredient();
void CheckPackage_DungeonPackage_Gold();

// Called after the player has received heroes, for example from a recruitment.
void CheckPackage_HeroRecruit_Bell();                      // offers a package if the player has no bells left
void CheckPackage_HeroGrowth_NewHero(CharacterType hero);  // offers a package with cards of a new hero

// Shows one of the postponed offers, and forgets the others.
void TryShowPostponedPackageOffer();
// Called before the game closes all popups. If an offer is open, it is shown again later.
void PostponeShownPackageOffer();

// Called when the player lacks stones, or tickets for a dungeon.
void CheckPackage_Stone();
bool TryOfferDungeonTickets(StageType dungeon);  // returns whether an offer is open now
