// The crystal jar collects crystals in battles. The player can buy it when it is half full, and again when it is full.
// Then it disappears until a new jar begins.
#pragma once

#include <cstddef>

struct TableShopPriceData;

constexpr int CrystalJarSteps = 2;
// `step` is 1 or 2; the product's Reward is the number of crystals in the jar at that step.
const TableShopPriceData* GetCrystalJarProduct(int step);
float GetCrystalJarFillRatio();     // 0.5: full enough for step 1; 1 or more: for step 2
size_t GetCrystalJarSpriteIndex();  // 0: empty, 1: less than half full, 2: half full, 3: full
bool CanBuyCrystalJar(int step);    // each step can be bought once; step 2 only after step 1
bool BuyCrystalJar(int step);       // false: the player hasn't bought it
