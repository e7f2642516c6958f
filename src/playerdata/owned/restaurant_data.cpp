/*
 * Keeps the restaurants' saved state and passes its effects on to currencies, quests and
 * analytics. Table gold collects here until CollectTableGold moves it into the player's currencies
 * through UserResourceManager. AfterLoad converts old saves and has to run before the time
 * functions are used, because GetLastManageTime reads LastManageTime without checking that it is
 * set. That time is stored as local time together with its zone offset, so that travelling to
 * another time zone doesn't change the length of an absence.
 */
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
#include "playerdata/saving/game_callbacks.h"

namespace {
int LocalNow() { return TimeManager::GetCurrentTime(inLocalTime); }
}  // namespace

void UserRestaurantData::Initialize() {
  LastManageTime = LocalNow();
  LastManageZone = TimeManager::GetZoneOffset();
}

// Old saves store dishes and ingredients in UserRestaurantData. Moves them to UserResourceData.
void UserRestaurantData::AfterLoad() {
  UserResourceData& resources = UserDataManager::UserResourceData;

  // In old saves, the dishes of chapter 3 have other names: Food_2001 is now Food_3001, and so on.
  if (auto* dishes = FoodLevelDictionary.Find(3))
    for (int dish = 2001; dish <= 2008; ++dish) {
      const std::string oldName = "Food_" + std::to_string(dish), newName = "Food_" + std::to_string(dish + 1000);
      const ObscuredInteger* level = dishes->Find(oldName);
      // TryAdd doesn't overwrite, so a level that is already stored under the new name is kept.
      // After a successful move the old name is erased, and the next load finds nothing to rename.
      if (!level || !dishes->TryAdd(newName, *level)) continue;
      dishes->erase(oldName);
      Save(soon);
    }
  for (const auto& [chapter, dishes] : FoodLevelDictionary)
    for (const auto& [name, level] : dishes) {
      const CurrencyType food = EnumUtil<CurrencyType>::Parse(name).value_or(CurrencyType::None);
      // Owning a dish is stored as an amount other than 0, so 1 is enough and the old level isn't
      // carried over. FoodLevelDictionary isn't emptied, so this runs again at later loads; the
      // check for 0 keeps the dish from being added twice.
      if (Function::IsFood(food) && resources.GetCurrency(food) == 0) resources.AddCurrency(food, 1);
    }
  // The loop goes over the keys, not over the dictionary itself, because its body erases entries.
  for (const std::string& name : IngredientDictionary.Keys()) {
    const CurrencyType ingredient = EnumUtil<CurrencyType>::Parse(name).value_or(CurrencyType::None);
    if (!Function::IsIngredient(ingredient)) continue;
    resources.AddCurrency(ingredient, IngredientDictionary[name].Value());
    // The entry has to go once its amount is added, or the next load would add the ingredients
    // again.
    IngredientDictionary.erase(name);
    Save(soon);
  }
  if (!LastManageTime) {
    // The earliest of the old times is used, so that no later sales are missed: 500 and 300 give
    // 300. An empty dictionary gives 0, for which GetOfflineSeconds reports no absence.
    const auto earliest =
        std::ranges::min_element(LastManageTimeDictionary, {}, [](const auto& entry) { return entry.second; });
    LastManageTime = earliest == LastManageTimeDictionary.end() ? 0 : earliest->second;
    Save(soon);
  }
  // With a saved time in the future, GetOfflineSeconds would return 0 until the clock has caught
  // up, so counting restarts from now. This check needs the value that the block above fills in.
  const bool wasClockSetBack = GetLastManageTime() > LocalNow();
  if (wasClockSetBack) SetLastManageTime();
}

// ---- facilities ----

UserRestaurantData::Facilities& UserRestaurantData::GetOpenFacilityList(int restaurantNo) {
  // TryAdd reports whether the restaurant was missing, so reading an existing one doesn't cause a
  // save.
  if (OpenFacilityDictionary.TryAdd(restaurantNo, {})) Save(soon);
  return OpenFacilityDictionary[restaurantNo];
}

void UserRestaurantData::AddOpenFacilityList(FacilityType facilityType, int facilityNo, int level) {
  if (facilityNo < 0) return;
  // The chained operator[] adds the chapter, the facility type and the facility if they are
  // missing.
  OpenFacilityDictionary[UserDataManager::SelectedChapterNo()][facilityType][facilityNo] = level;
  Save(soon);
  if (facilityType == FacilityType::Table) QuestManager::SendUserEventAction(UserEventType::Table, level);
  if (facilityType == FacilityType::FirePit) QuestManager::SendUserEventAction(UserEventType::Firepit, level);
}

int UserRestaurantData::GetOpenFacilityLevel(int chapterNo, FacilityType facilityType, int facilityNo) const {
  // In a const method, operator[] can't add entries. A missing chapter, type or number simply
  // results in level 0.
  return OpenFacilityDictionary[chapterNo][facilityType][facilityNo];
}
int UserRestaurantData::GetOpenFacilityLevel(FacilityType facilityType, int facilityNo) const {
  return GetOpenFacilityLevel(UserDataManager::SelectedChapterNo(), facilityType, facilityNo);
}

// ---- tips ----

void UserRestaurantData::AddTableGold(int facilityNo, const BigInteger& gold) {
  TableTipDictionary[UserDataManager::SelectedChapterNo()][facilityNo] += gold;
  Save(soon);
}
BigInteger UserRestaurantData::GetTableGold(int facilityNo) const {
  return TableTipDictionary[UserDataManager::SelectedChapterNo()][facilityNo];
}

void UserRestaurantData::CollectTableGold(int facilityNo, Vec2 startPosition) {
  // Uses Find, because operator[] would add entries for tables that have no gold.
  auto* tipsByTable = TableTipDictionary.Find(UserDataManager::SelectedChapterNo());
  BigInteger* tip = tipsByTable ? tipsByTable->Find(facilityNo) : nullptr;
  if (!tip) return;
  // The table is emptied before the gold is granted, so a second tap finds 0 and stops at the
  // check below.
  const BigInteger gold = std::exchange(*tip, BigInteger());
  Save(soon);
  if (gold <= 0) return;
  UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType::Gold, gold, startPosition);
  QuestManager::SendUserEventAction(UserEventType::TipRevenue, gold);
}

// ---- time ----

void UserRestaurantData::SetLastManageTime() {
  const int now = LocalNow(), zoneOffset = TimeManager::GetZoneOffset();
  // The zone is compared too, since the same local time in another zone is a different moment.
  const bool isUnchanged = LastManageTime && *LastManageTime == now && LastManageZone == zoneOffset;
  if (isUnchanged) return;
  LastManageTime = now;
  LastManageZone = zoneOffset;
  Save(soon);
}
int64_t UserRestaurantData::GetLastManageTime() const {
  const int zoneOffset = TimeManager::GetZoneOffset();
  // For example, 10000 saved at an offset of 3600 becomes 13600 at an offset of 7200; both are
  // 6400 in UTC. Without a saved zone, the current offset cancels out and the time stays
  // unchanged. The 64-bit sum can't overflow.
  return int64_t(*LastManageTime) + zoneOffset - LastManageZone.value_or(zoneOffset);
}
int UserRestaurantData::GetOfflineSeconds() const {
  // AfterLoad stores 0 if an old save has no time. Counting from 0 would turn this into an
  // enormous absence.
  if (!LastManageTime || *LastManageTime < 1) return 0;
  // A clock that is behind the saved time gives 0 instead of a negative absence, and a difference
  // that doesn't fit into an int is capped.
  return int(std::clamp<int64_t>(LocalNow() - GetLastManageTime(), 0, INT32_MAX));
}
bool UserRestaurantData::IsRestaurantSpeedUp() const {
  // The end time is compared in UTC, unlike LastManageTime, and the last second still counts.
  return UserDataManager::RestaurantSpeedUpEndTime() >= TimeManager::GetCurrentTime(inUtc);
}

void UserRestaurantData::AddRestaurantTime(float seconds) {
  RestaurantTime += seconds;
  Save(soon);
}
void UserRestaurantData::LogRestaurantTime() {
  const std::string chapter = std::to_string(UserDataManager::SelectedChapterNo());
  const std::string level = std::to_string(UserDataManager::Level());
  const float seconds = std::exchange(RestaurantTime, 0.f);
  // The event name contains the chapter and the player's level, for example
  // "Restaurant:PlayTime:2:15" for chapter 2 and level 15.
  GameCallbacks::Get().LogDesignEvent("Restaurant:PlayTime:" + chapter + ":" + level, seconds);
  Save(soon);
}

// ---- new dishes ----

void UserRestaurantData::OpenRestaurantFood(CurrencyType foodID) {
  // A dish with an amount other than 0 is already owned, so it gets no badge or popup.
  const bool isAlreadyLearnt = UserDataManager::UserResourceData.GetCurrency(foodID) != 0;
  if (isAlreadyLearnt) return;
  // The two lists are cleared separately, so closing the popup leaves the badge in place.
  // AddIfMissing keeps repeated calls from listing a dish twice.
  AddIfMissing(NewOpenFoodRecipeList, foodID);
  AddIfMissing(NewOpenFoodRecipePopupList, foodID);
  Save(soon);
}
bool UserRestaurantData::IsNewFood(CurrencyType foodID) const { return Contains(NewOpenFoodRecipeList, foodID); }
void UserRestaurantData::ClearNewFoodList() {
  NewOpenFoodRecipeList.clear();
  Save(soon);
}
void UserRestaurantData::ClearNewFoodListPopup() {
  NewOpenFoodRecipePopupList.clear();
  Save(soon);
}
