// Implements the spots for guests and cooks, and those controllers of OutGameStage that manage facilities.
#include <fmt/format.h>

#include <algorithm>

#include "engine/base/log.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_stage.h"
#include "tables/restaurant.h"

// Creates the list of a type with its first facility. Adding a facility again doesn't duplicate
// its spots, so the counts stay right.
void OutGameInteractController::AddInteractObjects(const FacilityObject& facility) {
  std::vector<InteractObject*>& spots = spotsByType_[facility.facilityType];
  for (InteractObject* spot : facility.Spots()) AddIfMissing(spots, spot);
}

// Counts occupied spots too. A type that was never added has 0.
int OutGameInteractController::GetInteractObjectCount(FacilityType type) const {
  const auto spotsOfType = spotsByType_.find(type);
  return spotsOfType == spotsByType_.end() ? 0 : int(spotsOfType->second.size());
}

// Counts the spots that are free for a guest. Whether a spot is free depends on who asks, so this
// number needn't hold for cooks.
int OutGameInteractController::GetBlankInteractObjectCount(FacilityType type) const {
  const auto spotsOfType = spotsByType_.find(type);
  if (spotsOfType == spotsByType_.end()) return 0;
  return int(std::count_if(spotsOfType->second.begin(), spotsOfType->second.end(),
                           [](auto* spot) { return spot->IsBlank(forCustomer); }));
}

// Picks at random among the spots that are free for the given role. Returns null if there are
// none, which callers must expect. The spot isn't reserved here: that happens when the caller sets
// it as a target.
InteractObject* OutGameInteractController::GetBlankInteractObject(FacilityType type, bool isStaff) const {
  const auto spotsOfType = spotsByType_.find(type);
  if (spotsOfType == spotsByType_.end()) return nullptr;
  std::vector<InteractObject*> freeSpots;
  for (InteractObject* spot : spotsOfType->second)
    if (spot->IsBlank(isStaff)) freeSpots.push_back(spot);
  return freeSpots.empty() ? nullptr : GetRandom().Pick(freeSpots);
}

void OutGameUpgradeController::UpgradeFacility(FacilityObject& facility) {
  OutGameStage& stage = *OutGameStage::Instance();
  const bool isTable = facility.facilityType == FacilityType::Table;
  const bool isFirePit = facility.facilityType == FacilityType::FirePit;
  // Each table upgrade brings one more guest, and each fire pit upgrade one more cook for that
  // pit. Other types add nobody.
  if (isTable) stage.Customer.GenerateCustomer();
  if (isFirePit) stage.Staff.GenerateStaff(&facility);
}

// ---- facilities ----

void OutGameFacilityController::Initialize(OutGameStage& stage) {
  // Works in three passes: all facilities are initialized, then those with a saved level are
  // opened, and only then are the areas checked, because that check depends on which facilities
  // are already built.
  facilities_ = stage.Owner().GetAllInTree<FacilityObject>(includeHidden);
  for (FacilityObject* facility : facilities_) {
    // The search returns the first match, so a second facility with the same type and number finds
    // a different object than itself. It is logged but still initialized, and later lookups by
    // number keep returning the first one.
    const FacilityObject* firstFacilityWithNumber = GetFacilityObject(facility->facilityType, facility->facilityNo);
    if (facility->facilityNo >= 0 && firstFacilityWithNumber != facility)
      LogError("There are two facilities of the type {} with the number {}", Name(facility->facilityType),
               facility->facilityNo);
    facility->Initialize();
  }
  const UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  for (FacilityObject* facility : facilities_) {
    const bool hasNumber = facility->facilityNo >= 0;
    // A negative number marks a facility without a saved level, so it is never opened from the
    // save.
    if (!hasNumber) continue;
    const int savedLevel = restaurantData.GetOpenFacilityLevel(facility->facilityType, facility->facilityNo);
    if (savedLevel > 0) facility->Open();
  }
  for (const FacilityType type : {FacilityType::Table, FacilityType::FirePit}) CheckConditionFacility(type);
}

void OutGameFacilityController::Clear() {
  for (FacilityObject* facility : facilities_) facility->Clear();
  facilities_.clear();
}

FacilityObject* OutGameFacilityController::GetFacilityObject(FacilityType type, int no) const {
  for (FacilityObject* facility : facilities_)
    if (facility->facilityType == type && facility->facilityNo == no) return facility;
  return nullptr;
}

std::vector<FacilityObject*> OutGameFacilityController::GetOpenFacilityObject(FacilityType type) const {
  std::vector<FacilityObject*> builtFacilities;
  // Leaves out facilities without a number, even if they are open.
  for (FacilityObject* facility : facilities_)
    if (facility->facilityType == type && facility->State && facility->facilityNo >= 0)
      builtFacilities.push_back(facility);
  return builtFacilities;
}

// Decides which areas of a type are open. The condition of a facility refers to another one of the
// same type, so this must run again after each change of a level.
void OutGameFacilityController::CheckConditionFacility(FacilityType type) {
  const UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  for (FacilityObject* facility : facilities_) {
    if (facility->facilityType != type || facility->facilityNo < 0) continue;
    const auto* levelData = Table_Restaurant::Instance()->GetFacilityData(type, facility->facilityNo, 1);
    // The condition stands in the row of level 1. With `ConditionNo` 2 and `ConditionLv` 3, the
    // area opens once facility 2 has level 3. If either value is 0 or the row is missing, there is
    // no condition.
    const bool hasCondition = levelData && levelData->ConditionNo > 0 && levelData->ConditionLv > 0;
    const bool isConditionMet =
        !hasCondition || restaurantData.GetOpenFacilityLevel(type, levelData->ConditionNo) >= levelData->ConditionLv;
    const bool isBuilt = facility->State;
    // A built facility keeps its area open, whatever its condition says now.
    const bool isAreaOpen = isBuilt || isConditionMet;
    facility->CheckArea(isAreaOpen);
  }
}

void OutGameFacilityController::UpgradeFacility(FacilityObject& facility) {
  UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  const FacilityType type = facility.facilityType;
  // The saved level decides, not the object in the scene. Beyond the highest level there is no
  // row, so the upgrade ends without a change.
  const int newLevel = restaurantData.GetOpenFacilityLevel(type, facility.facilityNo) + 1;
  const auto* newLevelData = Table_Restaurant::Instance()->GetFacilityData(type, facility.facilityNo, newLevel);
  const bool canUpgrade = newLevelData && facility.OpenArea && newLevelData->IsEnableUpgrade();
  if (!canUpgrade) return;
  // The new level must be saved before the conditions are checked, since they read it from the
  // saved data and may open the next area.
  restaurantData.AddOpenFacilityList(type, facility.facilityNo, newLevel);
  CheckConditionFacility(type);
  // Level 3 of facility 4 in chapter 2 is logged as "FacilityUpgrade:2:4:03".
  Analytics::LogDesignEvent(
      fmt::format("FacilityUpgrade:{}:{}:{:02}", UserDataManager::SelectedChapterNo(), facility.facilityNo, newLevel));
  // Reaching level 1 counts as building for quests, and any higher level as an upgrade.
  const bool isNewlyBuilt = newLevel == 1;
  QuestManager::SendUserEventAction(isNewlyBuilt ? UserEventType::FacilityBuild : UserEventType::FacilityUpgrade, 1);
  facility.Upgrade();
}
