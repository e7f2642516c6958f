// Implements the controllers of OutGameStage that manage ingredients and cooks.
#include <algorithm>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/customer.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/staff.h"
#include "tables/restaurant.h"

// ---- ingredients ----

BigInteger OutGameIngredientController::GetUnreservedCount(CurrencyType ingredient) const {
  const auto reservation = reservedCounts_.find(ingredient);
  const int reservedCount = reservation == reservedCounts_.end() ? 0 : reservation->second;
  const BigInteger ownedCount = UserDataManager::UserResourceData.GetCurrency(ingredient);
  // If more is reserved than owned, for example 3 of 2, the result is 0 and not -1.
  return std::max<BigInteger>(ownedCount - reservedCount, 0);
}

CurrencyType OutGameIngredientController::GetCraftableRandomFoods() const {
  std::vector<CurrencyType> cookableFoods;
  // Each food that has a recipe and an unreserved ingredient is listed once, so all have the same
  // chance. None tells the callers that nothing can be cooked now.
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList()) {
    const CurrencyType ingredient = Function::GetIngredient(food);
    const bool hasRecipe = UserDataManager::UserResourceData.GetCurrency(food) > 0;
    const bool hasIngredient = ingredient != CurrencyType::None && GetUnreservedCount(ingredient) > 0;
    if (hasRecipe && hasIngredient) cookableFoods.push_back(food);
  }
  return cookableFoods.empty() ? CurrencyType::None : GetRandom().Pick(cookableFoods);
}

void OutGameIngredientController::RemovePreoccupation(CurrencyType ingredient) {
  const auto entry = reservedCounts_.find(ingredient);
  // The count stops at 0, so releasing an ingredient that isn't reserved changes nothing and can't
  // raise the available number above what is owned.
  if (entry != reservedCounts_.end() && entry->second > 0) --entry->second;
}

void OutGameIngredientController::UpdateSoldOut() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  // Looks at owned ingredients only. Reservations and recipes don't matter here, so this can be
  // false while GetCraftableRandomFoods finds nothing.
  const bool hasIngredient = std::any_of(resources.CurrencyDictionary.begin(), resources.CurrencyDictionary.end(),
                                         [&resources](const auto& entry) {
                                           const CurrencyType type = entry.first;
                                           return Function::IsIngredient(type) && resources.GetCurrency(type) > 0;
                                         });
  isSoldOut_ = !hasIngredient;
}

// ---- cooks ----

void OutGameStaffController::Initialize(OutGameStage& stage) {
  stage_ = &stage;
  pool_.SetParent(stage.Owner());
  pool_.Add(Template::Load("templates/restaurants/staff"));
  // Comes last because it creates the missing cooks, which needs the stage and the template.
  SwapStaff();
}

void OutGameStaffController::Clear() {
  // These lists point to seats and to cooks of the pool, so they are emptied before the pool.
  seatsWaitingToOrder_.clear();
  idleStaff_.clear();
  staff_.clear();
  pool_.Clear();
}

void OutGameStaffController::GenerateStaff(const FacilityObject* newFirePit) {
  const int firePitCount = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit);
  // Allows one cook per fire pit. Each call adds at most one, for the first deck slot that has a
  // hero but no cook yet.
  if (StaffCount() >= firePitCount) return;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) {
    const bool isSlotTaken = staff_.contains(slot);
    if (hero == CharacterType::None || isSlotTaken) continue;
    // A cook for a new fire pit starts right there, the others at a free waiting spot.
    InteractObject* spot = newFirePit ? newFirePit->GetInteractObject(0) : nullptr;
    if (!spot) spot = stage_->Interact.GetBlankInteractObject(FacilityType::StaffWait, forStaff);
    StaffController* staff = pool_.Generate(spot ? spot->Owner().WorldPosition() : Vec2(), hero);
    if (!staff) return;
    // The cook already stands at the spot, so it is only reserved and he doesn't walk. Without a
    // spot, he has no target.
    staff->SetTarget(spot, NPCController::onlyReserve);
    staff_[slot] = staff;
    return;
  }
  Log("A fire pit has no cook, because the deck has no more heroes");
}

void OutGameStaffController::SwapStaff() {
  // Existing cooks keep their place and work and only change their hero. A cook whose slot is now
  // empty keeps the old hero.
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const auto staff = staff_.find(slot); staff != staff_.end() && hero != CharacterType::None)
      staff->second->SwapCharacterType(hero);
  // Can be negative if there are more cooks than fire pits. The loop then doesn't run, and no cook
  // is removed.
  const int missingCooks = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit) - StaffCount();
  const FacilityObject* noNewFirePit = nullptr;
  for (int i = 0; i < missingCooks; ++i) GenerateStaff(noNewFirePit);
}

void OutGameStaffController::OpenRestaurant(std::vector<CustomerController*> waitingCustomers) {
  for (const CustomerController* customer : waitingCustomers) {
    // If there are fewer idle cooks than waiting guests, the guests at the end of the list get
    // none here.
    if (idleStaff_.empty()) return;
    StaffController& staff = *GetRandom().Pick(idleStaff_);
    // Removed from the idle list first, so that no other guest gets the same cook.
    std::erase(idleStaff_, &staff);
    staff.SetPlace(*customer->OrderSeat);
  }
}

void OutGameStaffController::Update() {
  // Assigns at most one order per update, and only when a seat, a cook and a dish are all
  // available. Otherwise the order stays in the list for a later update.
  if (seatsWaitingToOrder_.empty() || idleStaff_.empty()) return;
  const CurrencyType food = stage_->IngredientStock.GetCraftableRandomFoods();
  if (food == CurrencyType::None) return;
  // Reserved before the cook sets off, so that the next update can't promise the same ingredient
  // to another guest.
  stage_->IngredientStock.AddPreoccupation(Function::GetIngredient(food));
  StaffController& staff = *GetRandom().Pick(idleStaff_);
  std::erase(idleStaff_, &staff);
  InteractObject_Seat& seat = *GetRandom().Pick(seatsWaitingToOrder_);
  // Seat and cook both leave their lists before the cook sets off, so neither is chosen again for
  // this order.
  DeregistOrder(seat);
  staff.GoToTakeOrder(seat, food);
}

// A cook who reports twice is still listed once, which keeps the random choice even.
void OutGameStaffController::RegistWaitStaff(StaffController& staff) { AddIfMissing(idleStaff_, &staff); }

void OutGameStaffController::RegistOrder(InteractObject_Seat& seat) { AddIfMissing(seatsWaitingToOrder_, &seat); }

StaffController* OutGameStaffController::GetRandomStaff() const {
  if (staff_.empty()) return nullptr;
  // The cooks are stored by deck slot, so a random number of steps from the start finds one. The
  // upper limit of Int is excluded, so the end is never reached.
  return std::next(staff_.begin(), GetRandom().Int(0, StaffCount()))->second;
}
