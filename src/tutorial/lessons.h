// The moments at which something can be taught. Each function checks one moment, and begins its lesson if it has come.
// Their code stands in the files that are named below; tutorial_manager.cpp says when each is called.
#pragma once

// ---- in a battle: battle_lessons.cpp ----
void CheckTutorial_FirstStage_Direct();
void CheckTutorial_TouchToGetExp();
void CheckTutorial_Evolution();
void CheckTutorial_FocusLevelUp();
void CheckTutorial_RecipeGet();
void CheckTutorial_AutoCollect();

// ---- the restaurant: restaurant_lessons.cpp ----
void CheckTutorial_Review();
void CheckTutorial_RestaurantWelcome();
void CheckTutorial_Facility_FirePit();
void CheckTutorial_Facility_Table();
void CheckTutorial_IngredientRunOut();
void CheckTutorial_Tip();
void CheckTutorial_OutGameSpeedUp();

// ---- heroes: hero_lessons.cpp ----
void CheckTutorial_HeroRecruit();
void CheckTutorial_HeroEquip();
void CheckTutorial_HeroRecruit_Special();

// ---- what opens later: feature_lessons.cpp; the last three: dungeon_lessons.cpp ----
void CheckTutorial_OpenAttendance();
void CheckTutorial_Talent();
void CheckTutorial_StageSweep();  // when the list of stages opens
void CheckTutorial_OpenChapter();
void CheckTutorial_OpenSpecialItem();
void CheckTutorial_OpenDungeon();
void CheckTutorial_OpenRift();
void CheckTutorial_OpenInfinityTower();
