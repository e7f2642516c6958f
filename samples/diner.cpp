/*
 * Shows the restaurants, first alone through BuildDiner and then with the menus through
 * BuildDinerGame. The samples for popups change the player's food data after the game has been
 * built, and then open a popup or tap a facility. The first number given to both builders is the
 * chapter.
 */
#include "players/diner.h"

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_stage.h"
#include "samples/sample.h"
#include "ui/screens/restaurant/food_popups.h"

// The restaurant of each chapter: on the first day, half complete, and complete.
#define DINER(chapter)                                                         \
  SAMPLE(Diner##chapter##First) { BuildDiner(world, {chapter, 1, 1, 1, 25}); } \
  SAMPLE(Diner##chapter##Half) { BuildDiner(world, {chapter, 5, 3, 3, 200}); } \
  SAMPLE(Diner##chapter##Full) { BuildDiner(world, {chapter, 10, 5, 6, 800}); }
// Each use makes three samples. For chapter 1 they are called Diner1First, Diner1Half and
// Diner1Full.
DINER(1)
DINER(2)
DINER(3)
DINER(4)
DINER(5)

// ---- with the menus ----

SAMPLE(DinerPage) { BuildDinerGame(world, {1, 10, 5, 6, 800}); }
SAMPLE(DinerPageHalf) { BuildDinerGame(world, {2, 5, 3, 3, 90, 3600}); }
// The other restaurants after a night in which everything was sold.
SAMPLE(DinerPageMorning1) { BuildDinerGame(world, {1, 1, 1, 1, 90, 40000}); }
// The mornings differ in how far each restaurant is built, while the last two numbers stay the
// same for all of them.
SAMPLE(DinerPageMorning3) { BuildDinerGame(world, {3, 10, 5, 6, 90, 40000}); }
SAMPLE(DinerPageMorning4) { BuildDinerGame(world, {4, 7, 4, 5, 90, 40000}); }
SAMPLE(DinerPageMorning5) { BuildDinerGame(world, {5, 3, 2, 3, 90, 40000}); }

// Sends the signal of a tap without a touch on the screen. The restaurant must have been built, as
// its stage is dereferenced. If it has no such facility, nothing happens and the sample shows the
// plain page.
static void TapFacility(FacilityType type, int no) {
  OutGameStage& stage = *OutGameStage::Instance();
  if (FacilityObject* facility = stage.Facility.GetFacilityObject(type, no))
    stage.Events.facilityTapped.Emit(*facility);
}
SAMPLE(Kitchen) {
  BuildDinerGame(world, {1, 9, 4, 5, 400});
  TapFacility(FacilityType::Table, 6);
}
SAMPLE(KitchenLocked) {
  BuildDinerGame(world, {3, 5, 3, 4, 400});
  TapFacility(FacilityType::FirePit, 4);
}
SAMPLE(Dishes) {
  BuildDinerGame(world, {2, 3, 3, 3, 84});
  // Two dishes are reset and another is marked as new, so the list shows dishes in different
  // states. All this precedes Open, which builds the list from the data.
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::Food_2007);
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::Food_2008);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipeList = {CurrencyType::Food_2005};
  UIPopup_FoodList::Open();
}
SAMPLE(Dish) {
  BuildDinerGame(world, {2, 3, 3, 3, 84});
  // The list is opened first, so that the dish's popup lies over it as it does in the game.
  UIPopup_FoodList::Open();
  UIPopup_FoodInfo::Open(CurrencyType::Food_2002);
}
SAMPLE(NewDishes) {
  BuildDinerGame(world, {1, 3, 3, 3, 84});
  using enum CurrencyType;
  // This is a different list from the one in Dishes: it holds the dishes that the popup has yet to
  // announce. It is filled before the popup opens.
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {Food_1007, Food_1002, Food_1004, Food_1005};
  UIPopup_NewFood::Open();
}
