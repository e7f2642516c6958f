// What a bot does between battles: it claims rewards, buys offers, recruits heroes and builds the restaurant. It uses
// the same functions as the game's screens.
#pragma once

void ClaimRewards();     // of mails, quests, attendance, achievements and passes
void BuyOffers();        // also uses all tickets
void BuildRestaurant();  // buys all available upgrades of tables and fire pits; the restaurant must be open
void ClaimTips();        // the restaurant must be open
