// UserEventType contains the player's actions that quests and achievements count. QuestType contains the types of
// quests and achievements. The column QuestType of Table_Quest.json contains a UserEventType, not a QuestType.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define QUEST_TYPES(X) \
  X(DailyQuest, 0) X(Common, 1) X(Chapter, 2) X(ChapterProgress, 3) X(Stage, 4)
// This enumeration and UserEventType use the same small numbers for different things, so a number
// read as the wrong one still looks valid. In the quest table's column, 1 is Login, whereas here
// it is Common; 2 is GamePlay there and Chapter here; 3 is Sweep there and ChapterProgress here.
// Zero differs as well: it is None among the events but DailyQuest here, so a zeroed QuestType
// isn't an empty one. The numbers are written out in the list, so moving an entry doesn't change
// its value.
ENUM(QuestType, int, QUEST_TYPES)

#define USER_EVENTS(X) \
  X(None, 0) X(Login, 1) X(GamePlay, 2) X(Sweep, 3) X(UseGem, 1000) X(UseGold, 1001) X(UseCrystal, 1002) \
  X(HeroSpawn, 5000) X(HeroEvolution, 5001) X(MonsterKill, 5100) X(StageClear, 6000) X(RemainHP50, 6001) \
  X(RemainHP100, 6002) X(HeroRecruit, 10000) X(HeroUpgrade, 10001) X(RelicPurchase, 12000) X(RelicUpgrade, 12001) \
  X(SellDish, 15001) X(CustomerVisit, 15002) X(FacilityUpgrade, 15400) X(FacilityBuild, 15401) X(Firepit, 15450) \
  X(Table, 15451) X(Deco1, 15452) X(Deco2, 15453) X(TipRevenue, 15500) X(FoodRevenue, 15501) \
  X(RestaurantRevenue, 15502) X(GetIngredient, 16000) X(GetRecipe, 16001) X(Ads, 19000) X(Purchase_InApp, 19001) \
  X(FoodRecipe, 20000) \
  X(FoodUpgrade_1001, 1001001) X(FoodUpgrade_1002, 1001002) X(FoodUpgrade_1003, 1001003) \
  X(FoodUpgrade_1004, 1001004) X(FoodUpgrade_1005, 1001005) X(FoodUpgrade_1006, 1001006) \
  X(FoodUpgrade_1007, 1001007) X(FoodUpgrade_1008, 1001008) X(FoodUpgrade_1009, 1001009) \
  X(FoodUpgrade_1010, 1001010) X(FoodUpgrade_2001, 2001001) X(FoodUpgrade_2002, 2001002) \
  X(FoodUpgrade_2003, 2001003) X(FoodUpgrade_2004, 2001004) X(FoodUpgrade_2005, 2001005) \
  X(FoodUpgrade_2006, 2001006) X(FoodUpgrade_2007, 2001007) X(FoodUpgrade_2008, 2001008) \
  X(FoodUpgrade_3001, 3001001) X(FoodUpgrade_3002, 3001002) X(FoodUpgrade_3003, 3001003) \
  X(FoodUpgrade_3004, 3001004) X(FoodUpgrade_3005, 3001005) X(FoodUpgrade_3006, 3001006) \
  X(FoodUpgrade_3007, 3001007) X(FoodUpgrade_3008, 3001008)
ENUM(UserEventType, int, USER_EVENTS)
// clang-format on
