#include "playerdata/owned/restaurant_data.h"

#include <algorithm>
#include <utility>

#include "foundation/ids/currency_kinds.h"
#include "foundation/ids/enum_util.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

void UserRestaurantData::Initialize() {
  LastManageTime = TimeManager::GetCurrentTime(false);
  LastManageZone = TimeManager::GetZoneOffset();
}

// Converts old saves, which stored dishes and ingredients here instead of in UserResourceData.
void UserRestaurantData::AfterLoad() {
  UserResourceData& resources = UserDataManager::UserResourceData;

  // Old saves name the dishes of the third chapter like those of the second.
  if (auto* dishes = FoodLevelDictionary.Find(3))
    for (int dish = 2001; dish <= 2008; ++dish) {
      const std::string oldName = "Food_" + std::to_string(dish);
      const ObscuredInteger* level = dishes->Find(oldName);
      if (!level || !dishes->TryAdd("Food_" + std::to_string(dish + 1000), *level)) continue;
      dishes->erase(oldName);
      Save(false);
    }
  for (const auto& [chapter, dishes] : FoodLevelDictionary)
    for (const auto& [name, level] : dishes) {
      const CurrencyType food = EnumUtil<CurrencyType>::Parse(name).value_or(CurrencyType::None);
      if (Function::IsFood(food) && resources.GetCurrency(food) == 0) resources.AddCurrency(food, 1);
    }
  for (const std::string& name : IngredientDictionary.Keys()) {
    const CurrencyType ingredient = EnumUtil<CurrencyType>::Parse(name).value_or(CurrencyType::None);
    if (!Function::IsIngredient(ingredient)) continue;
    resources.AddCurrency(ingredient, IngredientDictionary[name].Value());
    IngredientDictionary.erase(name);
    Save(false);
  }
  if (!LastManageTime) {
    const auto first =
        std::ranges::min_element(LastManageTimeDictionary, {}, [](const auto& time) { return time.second; });
    LastManageTime = first == LastManageTimeDictionary.end() ? 0 : first->second;
    Save(false);
  }
  if (GetLastManageTime() > TimeManager::GetCurrentTime(false)) SetLastManageTime();  // the clock was set back
}

// ---- facilities ----

UserRestaurantData::Facilities& UserRestaurantData::GetOpenFacilityList(int restaurantNo) {
  if (OpenFacilityDictionary.TryAdd(restaurantNo, {})) Save(false);
  return OpenFacilityDictionary[restaurantNo];
}

void UserRestaurantData::AddOpenFacilityList(FacilityType facilityType, int facilityNo, int lv) {
  if (facilityNo < 0) return;
  OpenFacilityDictionary[UserDataManager::SelectedChapterNo()][facilityType][facilityNo] = lv;
  Save(false);
  if (facilityType == FacilityType::Table) QuestManager::SendUserEventAction(UserEventType::Table, lv);
  if (facilityType == FacilityType::FirePit) QuestManager::SendUserEventAction(UserEventType::Firepit, lv);
}

int UserRestaurantData::GetOpenFacilityLevel(int chapterNo, FacilityType facilityType, int facilityNo) const {
  return OpenFacilityDictionary[chapterNo][facilityType][facilityNo];
}
int UserRestaurantData::GetOpenFacilityLevel(FacilityType facilityType, int facilityNo) const {
  return GetOpenFacilityLevel(UserDataManager::SelectedChapterNo(), facilityType, facilityNo);
}

// ---- tips ----

void UserRestaurantData::AddTableGold(int facilityNo, const BigInteger& gold) {
  TableTipDictionary[UserDataManager::SelectedChapterNo()][facilityNo] += gold;
  Save(false);
}
BigInteger UserRestaurantData::GetTableGold(int facilityNo) const {
  return TableTipDictionary[UserDataManager::SelectedChapterNo()][facilityNo];
}

void UserRestaurantData::CollectTableGold(int facilityNo, Vec2 start) {
  auto* tables = TableTipDictionary.Find(UserDataManager::SelectedChapterNo());
  BigInteger* tip = tables ? tables->Find(facilityNo) : nullptr;
  if (!tip) return;
  const BigInteger gold = std::exchange(*tip, BigInteger());
  Save(false);
  if (gold <= 0) return;
  UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType::Gold, gold, start);
  QuestManager::SendUserEventAction(UserEventType::TipRevenue, gold);  // it was counted as revenue when the guest paid
}

// ---- time ----

void UserRestaurantData::SetLastManageTime() {
  const int now = TimeManager::GetCurrentTime(false), timeZone = TimeManager::GetZoneOffset();
  if (LastManageTime && *LastManageTime == now && LastManageZone == timeZone) return;
  LastManageTime = now;
  LastManageZone = timeZone;
  Save(false);
}
int64_t UserRestaurantData::GetLastManageTime() const {
  const int timeZone = TimeManager::GetZoneOffset();
  return int64_t(*LastManageTime) + timeZone - LastManageZone.value_or(timeZone);
}
int UserRestaurantData::GetOfflineSeconds() const {
  if (!LastManageTime || *LastManageTime < 1) return 0;
  return int(std::clamp<int64_t>(TimeManager::GetCurrentTime(false) - GetLastManageTime(), 0, INT32_MAX));
}
bool UserRestaurantData::IsRestaurantSpeedUp() const {
  return UserDataManager::RestaurantSpeedUpEndTime() >= TimeManager::GetCurrentTime(true);
}

void UserRestaurantData::AddRestaurantTime(float time) {
  RestaurantTime += time;
  Save(false);
}
void UserRestaurantData::LogRestaurantTime() {
  Hooks::Get().LogDesignEvent("Restaurant:PlayTime:" + std::to_string(UserDataManager::SelectedChapterNo()) + ":" +
                                  std::to_string(UserDataManager::Level()),
                              std::exchange(RestaurantTime, 0.f));
  Save(false);
}

// ---- new dishes ----

void UserRestaurantData::OpenRestaurantFood(CurrencyType foodID) {
  if (UserDataManager::UserResourceData.GetCurrency(foodID) != 0) return;
  AddIfMissing(NewOpenFoodRecipeList, foodID);
  AddIfMissing(NewOpenFoodRecipePopupList, foodID);
  Save(false);
}
bool UserRestaurantData::IsNewFood(CurrencyType foodID) const { return Contains(NewOpenFoodRecipeList, foodID); }
void UserRestaurantData::ClearNewFoodList() {
  NewOpenFoodRecipeList.clear();
  Save(false);
}
void UserRestaurantData::ClearNewFoodListPopup() {
  NewOpenFoodRecipePopupList.clear();
  Save(false);
}
