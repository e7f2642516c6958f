// The daily market: six offers. Each can be bought once. The player can replace all six by new ones a few times a day.
#pragma once

bool BuyDailyOffer(int no);  // `no` is 1 to 6; false: the player couldn't pay, or the offer isn't available

// Replaces all six offers, after an advert or for the price in GameConfigManager. Does nothing if the player has
// already used today's limit.
void ReplaceDailyOffers(bool byAdvert);
