// The tutorials, and the offers that are shown only once. Saves contain these values, so they must not change.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define TUTORIALS(X) \
  X(None, -1) X(Tutorial_FirstStage_Direct, 0) X(Tutorial_FirstIngredient, 1) X(Tutorial_TouchToGetExp, 2) \
  X(Tutorial_Evolution, 3) X(Tutorial_RecipeGet, 4) X(Tutorial_FacilityOpen_FirePit, 5) \
  X(Tutorial_FacilityOpen_Table, 6) X(Tutorial_GetTip, 7) X(Tutorial_AutoCollect, 8) X(Tutorial_StageStart, 9) \
  X(Tutorial_SpeedUp_OutGame, 11) X(Tutorial_RecruitHero, 12) X(Tutorial_UpgradeHero, 13) \
  X(Tutorial_Restaurant_Welcome, 14) X(Tutorial_Talent, 15) X(Tutorial_Dungeon, 16) X(Tutorial_ChapterOpen, 17) \
  X(Tutorial_CollectRelic, 18) X(Tutorial_UpgradeRelic, 19) X(Tutorial_FocusLevelUpSelect, 20) \
  X(Tutorial_Attendance, 21) X(Tutorial_IngredientRunout, 22) X(Tutorial_StageSweep, 23) \
  X(Tutorial_RecruitHero_Special, 24) X(Tutorial_SpecialItem, 25) X(Tutorial_HeroEquip, 26) X(Tutorial_Rift, 27) \
  X(Tutorial_InfinityTower, 28) X(Package, 100000) X(Package_DungeonOpen_Gold, 100002) \
  X(Package_DungeonOpen_Stone, 100003) X(Package_DungeonOpen_Ingredient, 100004) X(Package_Starter, 100005) \
  X(Review, 200000)
// clang-format on

ENUM(TutorialType, int, TUTORIALS)
