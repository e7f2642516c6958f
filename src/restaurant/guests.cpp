// The guests, and what was sold while the player was away.
#include <algorithm>
#include <cmath>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/chance.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "restaurant/customer.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"

namespace {
// The whole part, and by chance one more for the rest.
int64_t RoundRandomly(double value) {
  const double whole = std::floor(value);
  return int64_t(whole) + (GetRandom().Float() < value - whole);
}
}  // namespace

void OutGameCustomerController::Initialize(OutGameStage& stage) {
  stage_ = &stage;
  pool_.SetParent(stage.Owner());
  pool_.Add(Template::Load("templates/restaurants/guest"));
}

void OutGameCustomerController::Clear() {
  customers_.clear();
  pool_.Clear();
}

// Any of those who come here, but hardly ever one who looks like somebody in the room.
int OutGameCustomerController::NewCustomerNo() const {
  int customerNo = 0;
  for (int tries = 0; tries < 10; ++tries) {
    customerNo = GetRandom().Pick(stage_->customerNoList);
    if (std::ranges::none_of(customers_, [&](auto* guest) { return guest->CustomerNo == customerNo; })) break;
  }
  return customerNo;
}

void OutGameCustomerController::GenerateCustomer() {
  if (!stage_ || !Table_Food::Instance()->IsOpenRestaurantFood() || stage_->customerNoList.empty()) return;
  while (CustomerCount() < stage_->Interact.GetInteractObjectCount(FacilityType::Table)) {
    const InteractObject* door = stage_->Interact.GetBlankInteractObject(FacilityType::Entrance, false);
    CustomerController* guest = door ? pool_.Generate(Vec2(), NewCustomerNo()) : nullptr;
    if (!guest) return;
    guest->TeleportTo(door->GetNPCPosition(*guest));
    customers_.push_back(guest);
  }
}

void OutGameCustomerController::ReturnCustomer(CustomerController& customer) {
  std::erase(customers_, &customer);
  pool_.Return(customer);
  GenerateCustomer();
}

CustomerController* OutGameCustomerController::GetRandomCustomer() const {
  return customers_.empty() ? nullptr : GetRandom().Pick(customers_);
}

std::vector<CustomerController*> OutGameCustomerController::OpenRestaurant(bool newOpen) {
  const int pits = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit);
  const int blank = stage_->Interact.GetBlankInteractObjectCount(FacilityType::Table);
  GenerateCustomer();
  std::vector<CustomerController*> waitCustomerList;
  if (pits < 1 || newOpen) return waitCustomerList;

  const auto share = [](float most, int of) { return Function::RoundToInt(GetRandom().Float(0, most) * float(of)); };
  int toTable = share(0.3f, blank), leaving = share(0.3f, blank);
  const int rest = blank - toTable;
  SellOffline();
  int eating = share(0.5f, rest);
  const int diff = rest - eating;
  const bool isSoldOut = stage_->Ingredient.GetCraftableRandomFoods() == CurrencyType::None;
  int ordering = isSoldOut ? diff : std::max(0, std::min(share(1, diff), diff - 1));  // a cook has work if he can
  int waiting = std::min(stage_->Staff.StaffCount(), diff - ordering);                // a cook for each

  // What he eats is kept for him; if nothing is left, he has only ordered.
  const auto serve = [&](CustomerController& guest, CustomerState state) {
    const CurrencyType food = stage_->Ingredient.GetCraftableRandomFoods();
    if (food == CurrencyType::None) return guest.SetPlace(CustomerState::Order);
    guest.SelectedFoodID = food;
    stage_->Ingredient.AddPreoccupation(Function::GetIngredient(food));
    guest.SetPlace(state);
    if (guest.State == CustomerState::WaitFood) waitCustomerList.push_back(&guest);
  };
  for (CustomerController* guest : std::vector(customers_)) {
    if (waiting-- > 0)
      serve(*guest, CustomerState::WaitFood);
    else if (toTable-- > 0)
      guest->SetPlace(CustomerState::MoveToTable);
    else if (leaving-- > 0)
      guest->SetPlace(CustomerState::MoveToEntrance);
    else if (eating-- > 0)
      serve(*guest, CustomerState::EatFood);
    else if (ordering-- > 0)
      guest->SetPlace(CustomerState::Order);
  }
  return waitCustomerList;
}

void OutGameCustomerController::Update() {
  UserRestaurantData& saved = UserDataManager::UserRestaurantData;
  constexpr int longestHitch = 30;  // seconds; a slow computer was not away
  if (saved.GetOfflineSeconds() > longestHitch && CustomerCount() > 0) SellOffline();
  saved.SetLastManageTime();
}

// One dish in so many seconds at each fire, as long as there are ingredients. The money lies on the tables.
void OutGameCustomerController::SellOffline() {
  UserScheduleManager::ActiveDailyReset();  // a new day comes first: the sales count for its quests
  UserRestaurantData& saved = UserDataManager::UserRestaurantData;
  UserResourceData& owned = UserDataManager::UserResourceData;
  struct Stock {
    CurrencyType ingredient;
    int64_t left, used = 0, free = 0;
  };
  std::vector<Stock> stock;
  int64_t total = 0;
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList()) {
    const CurrencyType ingredient = Function::GetIngredient(food);
    if (ingredient == CurrencyType::None || owned.GetCurrency(food) < 1) continue;
    const int left = stage_->Ingredient.GetStock(ingredient).ToInt();
    if (left < 1) continue;
    stock.push_back({ingredient, left});
    total += stock.back().left;
  }
  const int away = saved.GetOfflineSeconds();
  const std::vector<FacilityObject*> tables = stage_->Facility.GetOpenFacilityObject(FacilityType::Table);
  if (total < 1 || away < 1 || tables.empty()) return;

  const int pits = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit);
  const float secondsPerDish = std::max(1.f, GameConfigManager::Instance()->OfflineSecondsPerDish);
  int64_t dishes = std::clamp<int64_t>(RoundRandomly(double(away) / secondsPerDish * pits), 0, total);
  const float freeChance = std::min(0.9f, RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_IngdFree) / 100);
  std::vector<Stock*> candidates;
  for (Stock& entry : stock) candidates.push_back(&entry);
  while (dishes > 0 && !candidates.empty()) {
    Stock& next = *GetRandom().Pick(candidates);
    if (freeChance > 0 && GetRandom().Float() < freeChance)
      ++next.free;
    else
      --dishes, --next.left;
    ++next.used;
    if (next.left == 0) std::erase(candidates, &next);
  }

  const float doublePay = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Customer_DoublePay) / 100;
  for (Stock& entry : stock) {
    const CurrencyType food = Function::GetFood(entry.ingredient);
    const int64_t each = entry.used / int64_t(tables.size()), rest = entry.used % int64_t(tables.size());
    const size_t lucky = size_t(GetRandom().Int(0, int(tables.size())));
    for (size_t i = 0; i < tables.size(); ++i) {
      const int64_t count = each + (i == lucky ? rest : 0);
      if (count == 0) continue;
      const BigInteger gold = RollPayment(food, count + RoundRandomly(doublePay * double(count)));
      const int64_t free = std::min(count, entry.free);
      entry.free -= free;
      if (count > free) owned.UseCurrency(entry.ingredient, count - free, "Og_Food");
      saved.AddTableGold(tables[i]->facilityNo, gold);
      tables[i]->AddTip();
      stage_->SendSales(food, int(count), gold);
      stage_->OfflineSales += int(count);
    }
  }
  saved.SetLastManageTime();
}

BigInteger OutGameCustomerController::RollPayment(CurrencyType food, int64_t dishes) {
  constexpr int parts = 1000;
  const BigInteger pay = Table_Food::Instance()->GetFoodPriceData(food, dishes * parts);
  const int rest = (pay % parts).ToInt();
  return pay / parts + (rest > 0 && GetRandom().Int(0, parts) < rest ? 1 : 0);
}
