// The daily shop has six offers. The player can buy each offer once. A few times a day, he can replace all six offers
// with new ones.
#pragma once

// Buys the offer with the number `no`, from 1 to 6. Returns false if the player can't pay or the offer isn't available.
bool BuyDailyOffer(int no);

// Replaces all six offers. The player can do this only a few times per day. If `byAdvert` is true, he watches an advert
// instead of paying.
void PayAndReplaceDailyOffers(bool byAdvert);
