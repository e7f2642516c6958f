// The ingredients, orders and cooks of the restaurant.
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

BigInteger OutGameIngredientController::GetStock(CurrencyType ingredient) const {
  const auto entry = reserved_.find(ingredient);
  const int reservedCount = entry == reserved_.end() ? 0 : entry->second;
  return std::max<BigInteger>(UserDataManager::UserResourceData.GetCurrency(ingredient) - reservedCount, 0);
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
  const auto entry = reserved_.find(ingredient);
  if (entry != reserved_.end() && entry->second > 0) --entry->second;
}

void OutGameIngredientController::UpdateSoldOut() {
  const auto& currencies = UserDataManager::UserResourceData.CurrencyDictionary;
  isSoldOut_ = std::none_of(currencies.begin(), currencies.end(), [](const auto& entry) {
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
  waitingOrders_.clear();
  idleStaff_.clear();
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
  Log("A fire pit has no cook, because the deck has no more heroes");
}

void OutGameStaffController::SwapStaff() {
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const auto staff = staff_.find(slot); staff != staff_.end() && hero != CharacterType::None)
      staff->second->SwapCharacterType(hero);
  for (int missingCooks = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit) - StaffCount();
       missingCooks > 0; --missingCooks)
    GenerateStaff(nullptr);
}

void OutGameStaffController::OpenRestaurant(std::vector<CustomerController*> waiting) {
  for (; !idleStaff_.empty() && !waiting.empty(); waiting.erase(waiting.begin())) {
    StaffController& staff = *GetRandom().Pick(idleStaff_);
    std::erase(idleStaff_, &staff);
    staff.SetPlace(*waiting.front()->OrderSeat);
  }
}

void OutGameStaffController::Update() {
  if (waitingOrders_.empty() || idleStaff_.empty()) return;
  const CurrencyType food = stage_->Ingredient.GetCraftableRandomFoods();
  if (food == CurrencyType::None) return;
  stage_->Ingredient.AddPreoccupation(Function::GetIngredient(food));
  StaffController& staff = *GetRandom().Pick(idleStaff_);
  std::erase(idleStaff_, &staff);
  InteractObject_Seat& seat = *GetRandom().Pick(waitingOrders_);
  DeregistOrder(seat);
  staff.TakeOrder(seat, food);
}

void OutGameStaffController::RegistWaitStaff(StaffController& staff) { AddIfMissing(idleStaff_, &staff); }

void OutGameStaffController::RegistOrder(InteractObject_Seat& seat) { AddIfMissing(waitingOrders_, &seat); }

StaffController* OutGameStaffController::GetRandomStaff() const {
  if (staff_.empty()) return nullptr;
  return std::next(staff_.begin(), GetRandom().Int(0, StaffCount()))->second;
}
