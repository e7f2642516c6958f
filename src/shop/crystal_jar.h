// The crystal jar fills with crystals in battles. The player buys these crystals in two steps: halfJarStep when the jar
// is half full, and fullJarStep when it is full. After the second step, the jar disappears from the shop until a new
// jar begins.
#pragma once

#include <cstddef>

#include "tables/shop.h"

float GetCrystalJarFillRatio();   // 0: empty; 0.5: half full; 1 or more: full
size_t GetCrystalJarFillStage();  // 0: empty, 1: less than half full, 2: half full, 3: full
bool CanBuyCrystalJar(int step);  // each step can be bought once; fullJarStep only after halfJarStep
bool BuyCrystalJar(int step);     // returns false and changes nothing if the step can't be bought now
