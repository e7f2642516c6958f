// Each function starts its tutorial if the conditions are met. TutorialManager calls these functions.
#pragma once

// ---- battle ----
void CheckTutorial_FirstStage_Direct();
void CheckTutorial_TouchToGetExp();
void CheckTutorial_Evolution();
void CheckTutorial_FocusLevelUp();
void CheckTutorial_RecipeGet();
void CheckTutorial_AutoCollect();

// ---- restaurant ----
void CheckTutorial_Review();
void CheckTutorial_RestaurantWelcome();
void CheckTutorial_Facility_FirePit();
void CheckTutorial_Facility_Table();
void CheckTutorial_IngredientRunOut();
void CheckTutorial_Tip();
void CheckTutorial_OutGameSpeedUp();

// ---- heroes ----
void CheckTutorial_HeroRecruit();
void CheckTutorial_HeroEquip();
void CheckTutorial_HeroRecruit_Special();

// ---- features that are unlocked later ----
void CheckTutorial_OpenAttendance();
void CheckTutorial_Talent();
void CheckTutorial_StageSweep();  // called when the list of stages opens
void CheckTutorial_OpenChapter();
void CheckTutorial_OpenSpecialItem();
void CheckTutorial_OpenDungeon();
void CheckTutorial_OpenRift();
void CheckTutorial_OpenInfinityTower();
