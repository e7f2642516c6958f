// The places of the restaurant: which there are, which are free, what can be built.
#include <fmt/format.h>

#include <algorithm>

#include "engine/base/log.h"
#include "foundation/values/chance.h"
#include "foundation/values/lists.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_stage.h"
#include "tables/restaurant.h"

// Keeps the lists of spots and facilities, and decides what is open, what can be built and what an
// upgrade sets off. Spots are grouped by the type of their facility, so a search for a free one
// looks at a single group. The saved levels link the rest: Initialize opens what they contain,
// UpgradeFacility raises them, and CheckConditionFacility reads them to see which areas have
// become available.
void OutGameInteractController::AddInteractObjects(const FacilityObject& facility) {
  std::vector<InteractObject*>& spots = spots_[facility.facilityType];
  for (InteractObject* spot : facility.Spots()) AddNew(spots, spot);
}

int OutGameInteractController::GetInteractObjectCount(FacilityType type) const {
  const auto found = spots_.find(type);
  return found == spots_.end() ? 0 : int(found->second.size());
}

int OutGameInteractController::GetBlankInteractObjectCount(FacilityType type) const {
  const auto found = spots_.find(type);
  if (found == spots_.end()) return 0;
  // Asks on behalf of a guest, so a seat reserved only by a cook still counts as free.
  return int(
      std::count_if(found->second.begin(), found->second.end(), [](auto* spot) { return spot->IsBlank(false); }));
}

InteractObject* OutGameInteractController::GetBlankInteractObject(FacilityType type, bool isStaff) const {
  const auto found = spots_.find(type);
  if (found == spots_.end()) return nullptr;
  std::vector<InteractObject*> blank;
  for (InteractObject* spot : found->second)
    if (spot->IsBlank(isStaff)) blank.push_back(spot);
  // Picks among the free spots only, so the choice takes one step however many are taken; nullptr
  // means that none is free.
  return blank.empty() ? nullptr : GetRandom().Pick(blank);
}

void OutGameUpgradeController::UpgradeFacility(FacilityObject& facility) {
  OutGameStage& stage = *OutGameStage::Instance();
  // Facilities of other types bring nobody.
  if (facility.facilityType == FacilityType::Table) stage.Customer.GenerateCustomer();
  if (facility.facilityType == FacilityType::FirePit) stage.Staff.GenerateStaff(&facility);
}

// ---- what stands ----

void OutGameFacilityController::Initialize(OutGameStage& stage) {
  facilities_ = stage.Owner().All<FacilityObject>(true);
  for (FacilityObject* facility : facilities_) {
    // GetFacilityObject returns the first match, so the second of two equal facilities finds the
    // other one and is reported. Negative numbers are exempt and may repeat.
    if (facility->facilityNo >= 0 && GetFacilityObject(facility->facilityType, facility->facilityNo) != facility)
      LogError("Two facilities are {} {}", Name(facility->facilityType), facility->facilityNo);
    facility->Initialize();
  }
  // Opening is a second pass, so every facility has been initialized before the first one opens.
  const UserRestaurantData& saved = UserDataManager::UserRestaurantData;
  for (FacilityObject* facility : facilities_)
    if (facility->facilityNo >= 0 && saved.GetOpenFacilityLevel(facility->facilityType, facility->facilityNo) > 0)
      facility->Open();
  // Comes after the opening, because a facility that is already open passes whatever its condition
  // says.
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
  // Facilities with a negative number are left out even if they are open.
  std::vector<FacilityObject*> open;
  for (FacilityObject* facility : facilities_)
    if (facility->facilityType == type && facility->State && facility->facilityNo >= 0) open.push_back(facility);
  return open;
}

void OutGameFacilityController::CheckConditionFacility(FacilityType type) {
  const UserRestaurantData& saved = UserDataManager::UserRestaurantData;
  for (FacilityObject* facility : facilities_) {
    if (facility->facilityType != type || facility->facilityNo < 0) continue;
    // The condition stands in the row for level 1. With ConditionNo 2 and ConditionLv 3, the area
    // becomes available once number 2 of the same type has reached level 3.
    const auto* row = Table_Restaurant::Instance()->GetFacilityData(type, facility->facilityNo, 1);
    const bool isFree = facility->State || !row || row->ConditionNo <= 0 || row->ConditionLv <= 0;
    // A missing row makes isFree true, so `row` is not read here when it is null.
    facility->CheckArea(isFree || saved.GetOpenFacilityLevel(type, row->ConditionNo) >= row->ConditionLv);
  }
}

void OutGameFacilityController::UpgradeFacility(FacilityObject& facility) {
  UserRestaurantData& saved = UserDataManager::UserRestaurantData;
  const FacilityType type = facility.facilityType;
  // Something not yet built has level 0, so its first upgrade asks for the row of level 1.
  const int level = saved.GetOpenFacilityLevel(type, facility.facilityNo) + 1;
  const auto* row = Table_Restaurant::Instance()->GetFacilityData(type, facility.facilityNo, level);
  // Nothing is saved or reported if there is no further level, the area is closed or the row does
  // not allow the upgrade.
  if (!row || !facility.OpenArea || !row->IsEnableUpgrade()) return;
  saved.AddOpenFacilityList(type, facility.facilityNo, level);
  // Needs the level saved just above. One type is enough, because conditions refer to facilities
  // of the same type.
  CheckConditionFacility(type);
  Analytics::LogDesignEvent(
      fmt::format("FacilityUpgrade:{}:{}:{:02}", UserDataManager::SelectedChapterNo(), facility.facilityNo, level));
  QuestManager::SendUserEventAction(level == 1 ? UserEventType::FacilityBuild : UserEventType::FacilityUpgrade, 1);
  facility.Upgrade();
}
