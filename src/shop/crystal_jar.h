// The crystal jar fills with crystals in battles. The player buys these crystals in two steps: step 1 when the jar is
// half full, step 2 when it is full. After step 2, the jar disappears from the shop until a new jar begins.
#pragma once

#include <cstddef>

struct TableShopPriceData;

constexpr int CrystalJarSteps = 2;
// In the following functions, `step` is 1 or 2.

// Returns the row for this step in the shop's table. The player can buy the step when the jar contains as many crystals
// as the row's `Reward`.
const TableShopPriceData* GetCrystalJarProduct(int step);
float GetCrystalJarFillRatio();   // 0: empty; 0.5: half full, enough for step 1; 1 or more: full, enough for step 2
size_t GetCrystalJarFillStage();  // 0: empty, 1: less than half full, 2: half full, 3: full
bool CanBuyCrystalJar(int step);  // each step can be bought once; step 2 only after step 1
bool BuyCrystalJar(int step);     // returns false and changes nothing if the step can't be bought now
