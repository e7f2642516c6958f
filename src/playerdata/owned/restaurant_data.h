// The restaurants, one for each chapter: their facilities, the tips on the tables, and the time until which sales were
// counted. Functions without a chapter parameter use the selected chapter.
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

  float RestaurantTime = 0;                         // seconds of play since LogRestaurantTime was called
  std::vector<CurrencyType> NewOpenFoodRecipeList;  // dishes with a badge, because the player hasn't looked at them yet
  std::vector<CurrencyType> NewOpenFoodRecipePopupList;  // dishes that no popup has announced yet
  OrderedMap<int, Facilities> OpenFacilityDictionary;
  OrderedMap<int, OrderedMap<int, BigInteger>> TableTipDictionary;
  // Only in old saves, like IngredientDictionary and FoodLevelDictionary.
  OrderedMap<int, int> LastManageTimeDictionary;
  std::optional<ObscuredInteger> LastManageTime;
  // The time zone of LastManageTime, in seconds ahead of UTC. A change of the time zone must not count as offline time.
  // Old saves lack it.
  std::optional<int> LastManageZone;
  OrderedMap<std::string, ObscuredInteger> IngredientDictionary;
  OrderedMap<int, OrderedMap<std::string, ObscuredInteger>> FoodLevelDictionary;
  FIELDS(RestaurantTime, NewOpenFoodRecipeList, NewOpenFoodRecipePopupList, OpenFacilityDictionary, TableTipDictionary,
         LastManageTimeDictionary, LastManageTime, LastManageZone, IngredientDictionary, FoodLevelDictionary)
  void Initialize();
  void AfterLoad();

  // ---- facilities ----
  Facilities& GetOpenFacilityList(int restaurantNo);  // adds the restaurant if it is missing
  void AddOpenFacilityList(FacilityType facilityType, int facilityNo, int lv);
  int GetOpenFacilityLevel(int chapterNo, FacilityType facilityType, int facilityNo) const;  // 0: not built
  int GetOpenFacilityLevel(FacilityType facilityType, int facilityNo) const;

  // ---- tips ----
  void AddTableGold(int facilityNo, const BigInteger& gold);
  BigInteger GetTableGold(int facilityNo) const;
  // The gold flies to its counter, starting at `start` on the canvas.
  void CollectTableGold(int facilityNo, Vec2 start = {});

  // ---- time ----
  void SetLastManageTime();       // called when all sales until now were paid: sets LastManageTime to the present time
  int GetOfflineSeconds() const;  // since LastManageTime
  bool IsRestaurantSpeedUp() const;
  void AddRestaurantTime(float time);
  void LogRestaurantTime();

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
  int64_t GetLastManageTime() const;  // LastManageTime in the present time zone
};
