// Orders, cooks and ingredients.
#include <algorithm>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/chance.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/customer.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/staff.h"
#include "tables/restaurant.h"

// ---- ingredients ----

BigInteger OutGameIngredientController::GetStock(CurrencyType ingredient) const {
  const auto reserved = reserved_.find(ingredient);
  const int taken = reserved == reserved_.end() ? 0 : reserved->second;
  return std::max<BigInteger>(UserDataManager::UserResourceData.GetCurrency(ingredient) - taken, 0);
}

CurrencyType OutGameIngredientController::GetCraftableRandomFoods() const {
  std::vector<CurrencyType> foods;
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList()) {
    const CurrencyType ingredient = Function::GetIngredient(food);
    if (ingredient != CurrencyType::None && UserDataManager::UserResourceData.GetCurrency(food) > 0 &&
        GetStock(ingredient) > 0)
      foods.push_back(food);
  }
  return foods.empty() ? CurrencyType::None : GetRandom().Pick(foods);
}

void OutGameIngredientController::RemovePreoccupation(CurrencyType ingredient) {
  const auto reserved = reserved_.find(ingredient);
  if (reserved != reserved_.end() && reserved->second > 0) --reserved->second;
}

void OutGameIngredientController::CountStock() {
  const auto& owned = UserDataManager::UserResourceData.CurrencyDictionary;
  isSoldOut_ = std::none_of(owned.begin(), owned.end(), [](const auto& entry) {
    return Function::IsIngredient(entry.first) && UserDataManager::UserResourceData.GetCurrency(entry.first) > 0;
  });
}

// ---- cooks ----

void OutGameStaffController::Initialize(OutGameStage& stage) {
  stage_ = &stage;
  pool_.SetParent(stage.Owner());
  pool_.Add(Template::Load("templates/restaurants/staff"));
  SwapStaff();
}

void OutGameStaffController::Clear() {
  orders_.clear();
  idle_.clear();
  staff_.clear();
  pool_.Clear();
}

void OutGameStaffController::GenerateStaff(const FacilityObject* facility) {
  if (StaffCount() >= stage_->Interact.GetInteractObjectCount(FacilityType::FirePit)) return;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) {
    if (hero == CharacterType::None || staff_.contains(slot)) continue;
    InteractObject* spot = facility ? facility->GetInteractObject(0) : nullptr;
    if (!spot) spot = stage_->Interact.GetBlankInteractObject(FacilityType::StaffWait, true);
    StaffController* staff = pool_.Generate(spot ? spot->Owner().WorldPosition() : Vec2(), hero);
    if (!staff) return;
    staff->SetTarget(spot, false);
    staff_[slot] = staff;
    return;
  }
  Log("A fire stays cold: nobody is left in the deck");
}

void OutGameStaffController::SwapStaff() {
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const auto staff = staff_.find(slot); staff != staff_.end() && hero != CharacterType::None)
      staff->second->SwapCharacterType(hero);
  for (int cold = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit) - StaffCount(); cold > 0; --cold)
    GenerateStaff(nullptr);
}

void OutGameStaffController::OpenRestaurant(std::vector<CustomerController*> waiting) {
  for (; !idle_.empty() && !waiting.empty(); waiting.erase(waiting.begin())) {
    StaffController& staff = *GetRandom().Pick(idle_);
    std::erase(idle_, &staff);
    staff.SetPlace(*waiting.front()->OrderSeat);
  }
}

void OutGameStaffController::Update() {
  if (orders_.empty() || idle_.empty()) return;
  const CurrencyType food = stage_->Ingredient.GetCraftableRandomFoods();
  if (food == CurrencyType::None) return;
  stage_->Ingredient.AddPreoccupation(Function::GetIngredient(food));
  StaffController& staff = *GetRandom().Pick(idle_);
  std::erase(idle_, &staff);
  InteractObject_Seat& seat = *GetRandom().Pick(orders_);
  DeregistOrder(seat);
  staff.TakeOrder(seat, food);
}

void OutGameStaffController::RegistWaitStaff(StaffController& staff) { AddNew(idle_, &staff); }

void OutGameStaffController::RegistOrder(InteractObject_Seat& seat) { AddNew(orders_, &seat); }

StaffController* OutGameStaffController::GetRandomStaff() const {
  if (staff_.empty()) return nullptr;
  return std::next(staff_.begin(), GetRandom().Int(0, StaffCount()))->second;
}
