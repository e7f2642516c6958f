// The restaurants, one a chapter: what is built, the tips on the tables, and when the player last looked after them.
// Operations that name no chapter mean the selected one.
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
  using Facilities = OrderedMap<FacilityType, OrderedMap<int, ObscuredInteger>>;  // levels by number

  float RestaurantTime = 0;                              // seconds of play since the last report
  std::vector<CurrencyType> NewOpenFoodRecipeList;       // not looked at yet
  std::vector<CurrencyType> NewOpenFoodRecipePopupList;  // not announced yet
  OrderedMap<int, Facilities> OpenFacilityDictionary;
  OrderedMap<int, OrderedMap<int, BigInteger>> TableTipDictionary;
  OrderedMap<int, int> LastManageTimeDictionary;  // of old saves, as are the last two
  std::optional<ObscuredInteger> LastManageTime;
  std::optional<int> LastManageZone;  // of the local time then: a journey is no time away. Old saves lack it
  OrderedMap<std::string, ObscuredInteger> IngredientDictionary;
  OrderedMap<int, OrderedMap<std::string, ObscuredInteger>> FoodLevelDictionary;
  FIELDS(RestaurantTime, NewOpenFoodRecipeList, NewOpenFoodRecipePopupList, OpenFacilityDictionary, TableTipDictionary,
         LastManageTimeDictionary, LastManageTime, LastManageZone, IngredientDictionary, FoodLevelDictionary)
  void Initialize();
  void AfterLoad();

  // ---- facilities ----
  Facilities& GetOpenFacilityList(int restaurantNo);  // nothing uses it yet
  void AddOpenFacilityList(FacilityType facilityType, int facilityNo, int lv);
  int GetOpenFacilityLevel(int chapterNo, FacilityType facilityType, int facilityNo) const;  // 0: not built
  int GetOpenFacilityLevel(FacilityType facilityType, int facilityNo) const;

  // ---- tips ----
  void AddTableGold(int facilityNo, const BigInteger& gold);
  BigInteger GetTableGold(int facilityNo) const;
  void CollectTableGold(int facilityNo, Vec2 start = {});  // it flies to its counter, from a place on the canvas

  // ---- time ----
  void SetLastManageTime();       // to now: until here all that was sold has been paid
  int GetOfflineSeconds() const;  // seconds since
  bool IsRestaurantSpeedUp() const;
  void AddRestaurantTime(float time);
  void LogRestaurantTime();

  // ---- new dishes: marked in the menus, and announced once ----
  void OpenRestaurantFood(CurrencyType foodID);  // does not grant it
  bool IsNewFood() const { return !NewOpenFoodRecipeList.empty(); }
  bool IsNewFood(CurrencyType foodID) const;
  const std::vector<CurrencyType>& GetNewFoodList() const { return NewOpenFoodRecipeList; }
  void ClearNewFoodList();
  bool IsNewFoodPopup() const { return !NewOpenFoodRecipePopupList.empty(); }
  const std::vector<CurrencyType>& GetNewFoodListPopup() const { return NewOpenFoodRecipePopupList; }
  void ClearNewFoodListPopup();

 private:
  int64_t LastManaged() const;  // as the present zone's clock shows it
};
