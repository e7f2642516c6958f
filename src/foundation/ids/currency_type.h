// The ids of all currencies, items, prices and rewards. Saves and tables contain these names and values, so neither may
// change. The value of a dish is the value of its ingredient + 10000000. The members that end with _Start and _End only
// mark the limits of a group; they are no items.
#pragma once

#include "engine/base/fields.h"

// clang-format off
// FOOD_CHAPTER lists the eight dishes (or ingredients, or recipes) of a chapter, FOOD_NUMBERS those of all chapters.
#define FOOD_CHAPTER(X, kind, base, c) \
  X(kind##_##c##001, base + c##001) X(kind##_##c##002, base + c##002) X(kind##_##c##003, base + c##003) \
  X(kind##_##c##004, base + c##004) X(kind##_##c##005, base + c##005) X(kind##_##c##006, base + c##006) \
  X(kind##_##c##007, base + c##007) X(kind##_##c##008, base + c##008)
#define FOOD_NUMBERS(X, kind, base) \
  FOOD_CHAPTER(X, kind, base, 1) FOOD_CHAPTER(X, kind, base, 2) FOOD_CHAPTER(X, kind, base, 3) \
  FOOD_CHAPTER(X, kind, base, 4) FOOD_CHAPTER(X, kind, base, 5)

#define CURRENCIES(X) \
  X(None, 0) X(Gold, 1) X(Gem, 2) X(Energy, 3) X(EnergyMax, 4) X(Hero, 5) X(Relic, 6) X(HeroStone, 7) \
  X(Ingredient, 8) X(Exp, 9) X(Crystal, 10) \
  X(HeroStone_Normal, 30) X(HeroStone_Electric, 31) X(HeroStone_Water, 32) X(HeroStone_Fire, 33) \
  X(HeroStone_Grass, 34) X(HeroStone_Unknown, 39) \
  X(HeroSoulStone_Normal, 40) X(HeroSoulStone_Rare, 41) X(HeroSoulStone_Epic, 42) X(HeroSoulStone_Legend, 43) \
  X(HeroPiece_Legend, 48) \
  X(HeroTicket_Silver, 50) X(HeroTicket_Gold, 51) X(HeroTicket_Crystal, 52) X(RelicTicket_Silver, 60) \
  X(RelicTicket_Gold, 61) X(DungeonTicket_Gold, 62) X(DungeonTicket_Ingredient, 63) X(DungeonTicket_Stone, 64) \
  X(DungeonTicket_Rift, 65) X(DungeonTicket_InfinityTower, 66) \
  X(InGameItem_Revive, 80) X(InGameItem_Heal, 81) X(InGameItem_Berserk, 82) \
  X(Ad, 100) X(InApp, 101) X(Free, 103) X(AdsCooltime, 104) X(ETC, 105) X(RemoveAds, 106) X(Box, 107) \
  X(LevelUpPass01, 108) X(InGameSpeedX3, 109) X(CrystalJar, 110) X(Recipe, 111) X(InfinityTowerPass01, 112) \
  X(ProfileFrame, 113) X(ProfileNameEffect, 114) \
  X(DailyQuestPoint, 500) X(ChapterPoint, 501) X(RiftStone, 502) X(RiftPoint, 503) \
  X(GoldPouch, 1000) X(GemPouch, 1001) \
  X(Hero_Silver, 10000) X(Hero_Gold, 10001) X(Hero_Special, 10002) X(Hero_Special2, 10003) X(Relic_Silver, 10100) \
  X(Relic_Gold, 10101) X(Hero_Card_Normal, 10200) X(Hero_Card_Rare, 10201) X(Hero_Card_Epic, 10202) \
  X(Hero_Card_Legend, 10203) X(Relic_Card_Normal, 10300) X(Relic_Card_Rare, 10301) X(Relic_Card_Epic, 10302) \
  X(Relic_Card_Legend, 10303) X(Hero_Card_Count, 11000) \
  X(Ingd_Start, 10000000) FOOD_NUMBERS(X, Ingd, 10000000) X(Ingd_End, 10005009) \
  X(Food_Start, 20000000) FOOD_NUMBERS(X, Food, 20000000) X(Food_End, 20005009) \
  X(Recipe_Start, 30000000) FOOD_NUMBERS(X, Recipe, 30000000) X(Recipe_End, 30005009)
// clang-format on

ENUM(CurrencyType, int, CURRENCIES)
