// The facilities of the restaurant and their spots.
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

void OutGameInteractController::AddInteractObjects(const FacilityObject& facility) {
  std::vector<InteractObject*>& spots = spots_[facility.facilityType];
  for (InteractObject* spot : facility.Spots()) AddIfMissing(spots, spot);
}

int OutGameInteractController::GetInteractObjectCount(FacilityType type) const {
  const auto entry = spots_.find(type);
  return entry == spots_.end() ? 0 : int(entry->second.size());
}

int OutGameInteractController::GetBlankInteractObjectCount(FacilityType type) const {
  const auto entry = spots_.find(type);
  if (entry == spots_.end()) return 0;
  return int(
      std::count_if(entry->second.begin(), entry->second.end(), [](auto* spot) { return spot->IsBlank(false); }));
}

InteractObject* OutGameInteractController::GetBlankInteractObject(FacilityType type, bool isStaff) const {
  const auto entry = spots_.find(type);
  if (entry == spots_.end()) return nullptr;
  std::vector<InteractObject*> freeSpots;
  for (InteractObject* spot : entry->second)
    if (spot->IsBlank(isStaff)) freeSpots.push_back(spot);
  return freeSpots.empty() ? nullptr : GetRandom().Pick(freeSpots);
}

void OutGameUpgradeController::UpgradeFacility(FacilityObject& facility) {
  OutGameStage& stage = *OutGameStage::Instance();
  if (facility.facilityType == FacilityType::Table) stage.Customer.GenerateCustomer();
  if (facility.facilityType == FacilityType::FirePit) stage.Staff.GenerateStaff(&facility);
}

// ---- facilities ----

void OutGameFacilityController::Initialize(OutGameStage& stage) {
  facilities_ = stage.Owner().GetAllInTree<FacilityObject>(true);
  for (FacilityObject* facility : facilities_) {
    if (facility->facilityNo >= 0 && GetFacilityObject(facility->facilityType, facility->facilityNo) != facility)
      LogError("There are two facilities of the type {} with the number {}", Name(facility->facilityType),
               facility->facilityNo);
    facility->Initialize();
  }
  const UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  for (FacilityObject* facility : facilities_)
    if (facility->facilityNo >= 0 &&
        restaurantData.GetOpenFacilityLevel(facility->facilityType, facility->facilityNo) > 0)
      facility->Open();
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
  for (FacilityObject* facility : facilities_)
    if (facility->facilityType == type && facility->State && facility->facilityNo >= 0)
      builtFacilities.push_back(facility);
  return builtFacilities;
}

void OutGameFacilityController::CheckConditionFacility(FacilityType type) {
  const UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  for (FacilityObject* facility : facilities_) {
    if (facility->facilityType != type || facility->facilityNo < 0) continue;
    const auto* row = Table_Restaurant::Instance()->GetFacilityData(type, facility->facilityNo, 1);
    const bool hasNoCondition = facility->State || !row || row->ConditionNo <= 0 || row->ConditionLv <= 0;
    facility->CheckArea(hasNoCondition ||
                        restaurantData.GetOpenFacilityLevel(type, row->ConditionNo) >= row->ConditionLv);
  }
}

void OutGameFacilityController::UpgradeFacility(FacilityObject& facility) {
  UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  const FacilityType type = facility.facilityType;
  const int level = restaurantData.GetOpenFacilityLevel(type, facility.facilityNo) + 1;
  const auto* row = Table_Restaurant::Instance()->GetFacilityData(type, facility.facilityNo, level);
  if (!row || !facility.OpenArea || !row->IsEnableUpgrade()) return;
  restaurantData.AddOpenFacilityList(type, facility.facilityNo, level);
  CheckConditionFacility(type);
  Analytics::LogDesignEvent(
      fmt::format("FacilityUpgrade:{}:{}:{:02}", UserDataManager::SelectedChapterNo(), facility.facilityNo, level));
  QuestManager::SendUserEventAction(level == 1 ? UserEventType::FacilityBuild : UserEventType::FacilityUpgrade, 1);
  facility.Upgrade();
}
