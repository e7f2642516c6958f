// The speed-up of the restaurant: guests and staff are faster for some minutes. The player pays by watching an advert,
// and the tutorial gives the first speed-up for free.
#pragma once

void SpeedUpRestaurant();  // starts the full time, also if a speed-up is already running
