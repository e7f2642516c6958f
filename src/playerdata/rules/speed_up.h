// For some minutes everybody in the diner hurries. An advert pays for it, which was watched before; the first time is a
// lesson's gift.
#pragma once

void SpeedUpRestaurant();  // from now on, also if it ran already
