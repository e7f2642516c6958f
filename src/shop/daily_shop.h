// The daily market: six offers, each for one purchase. All six can be drawn anew a few times a day.
#pragma once

bool BuyDailyOffer(int no);  // 1 to 6; false: nothing was paid

// For an advert, or for money. Does nothing when there is no such change left today.
void ChangeDailyOffers(bool byAdvert);
