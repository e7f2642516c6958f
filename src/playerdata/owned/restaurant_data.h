// The player's restaurants. Each chapter has a restaurant with its own facilities, and its own gold on the tables.
// Functions without a chapter parameter use the selected chapter.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/geometry.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserRestaurantData : SaveData {
  using Facilities = OrderedMap<FacilityType, OrderedMap<int, ObscuredInteger>>;  // levels by type and number

  float RestaurantTime = 0;                         // play time in the restaurant since the last LogRestaurantTime
  std::vector<CurrencyType> NewOpenFoodRecipeList;  // dishes with a badge, because the player hasn't looked at them yet
  std::vector<CurrencyType> NewOpenFoodRecipePopupList;  // dishes that no popup has announced yet
  OrderedMap<int, Facilities> OpenFacilityDictionary;
  OrderedMap<int, OrderedMap<int, BigInteger>> TableTipDictionary;
  // The player has already received the gold for all sales before this local time. After an absence, he gets the gold
  // for the later sales.
  std::optional<ObscuredInteger> LastManageTime;
  // The time zone of LastManageTime, in seconds ahead of UTC. Old saves have no value.
  std::optional<int> LastManageZone;
  // These three maps are only in old saves. AfterLoad converts them.
  OrderedMap<int, int> LastManageTimeDictionary;
  OrderedMap<std::string, ObscuredInteger> IngredientDictionary;
  OrderedMap<int, OrderedMap<std::string, ObscuredInteger>> FoodLevelDictionary;
  FIELDS(RestaurantTime, NewOpenFoodRecipeList, NewOpenFoodRecipePopupList, OpenFacilityDictionary, TableTipDictionary,
         LastManageTimeDictionary, LastManageTime, LastManageZone, IngredientDictionary, FoodLevelDictionary)
  void Initialize();
  void AfterLoad();

  // ---- facilities ----
  Facilities& GetOpenFacilityList(int restaurantNo);  // adds the restaurant if it is missing
  // Stores the level of one facility in the restaurant of the selected chapter.
  void AddOpenFacilityList(FacilityType facilityType, int facilityNo, int level);
  int GetOpenFacilityLevel(int chapterNo, FacilityType facilityType, int facilityNo) const;  // 0: not built
  int GetOpenFacilityLevel(FacilityType facilityType, int facilityNo) const;

  // ---- tips ----
  void AddTableGold(int facilityNo, const BigInteger& gold);
  BigInteger GetTableGold(int facilityNo) const;
  // Gives the player the gold on the table with the number `facilityNo`. The gold's icons fly from `startPosition` to
  // the currency display.
  void CollectTableGold(int facilityNo, Vec2 startPosition = {});

  // ---- time ----
  void SetLastManageTime();       // sets the current time; called when the tables have the gold for all sales
  int GetOfflineSeconds() const;  // returns the seconds since LastManageTime
  bool IsRestaurantSpeedUp() const;
  // Adds play time for LogRestaurantTime. Doesn't change the restaurant.
  void AddRestaurantTime(float seconds);
  void LogRestaurantTime();  // logs RestaurantTime, and resets it to 0

  // ---- new dishes: they have badges in the menus, and a popup announces them once ----
  void OpenRestaurantFood(CurrencyType foodID);  // marks the dish as new, but doesn't grant it
  bool IsNewFood() const { return !NewOpenFoodRecipeList.empty(); }
  bool IsNewFood(CurrencyType foodID) const;
  const std::vector<CurrencyType>& GetNewFoodList() const { return NewOpenFoodRecipeList; }
  void ClearNewFoodList();
  bool IsNewFoodPopup() const { return !NewOpenFoodRecipePopupList.empty(); }
  const std::vector<CurrencyType>& GetNewFoodListPopup() const { return NewOpenFoodRecipePopupList; }
  void ClearNewFoodListPopup();

 private:
  int64_t GetLastManageTime() const;  // converts LastManageTime to the current time zone
};
