// The crystal jar fills in battle. Half full it can be bought for the first time, full for the second; then it is gone
// until the next one.
#pragma once

#include <cstddef>

struct TableShopPriceData;

constexpr int CrystalJarSteps = 2;
const TableShopPriceData* GetCrystalJarProduct(int step);  // 1 or 2; its reward is what the jar holds at that step
float GetCrystalJarFill();                                 // 0.5: as much as step 1 needs; 1 and more: step 2
size_t GetCrystalJarSpriteIndex();                         // empty, begun, half full or full: 0 to 3
bool CanBuyCrystalJar(int step);                           // each once, in their order
bool BuyCrystalJar(int step);                              // false: nothing was paid
