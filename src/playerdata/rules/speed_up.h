// Makes the restaurant faster for some minutes. The player gets this speed-up for watching an advert.
#pragma once

void SpeedUpRestaurant();  // if a speed-up is already running, restarts its time
