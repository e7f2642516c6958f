// Implements OutGameCustomerController, which manages the guests of the restaurant.
#include <algorithm>
#include <cmath>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/quest_manager.h"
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
// Rounds up or down at random. For example, 2.3 becomes 3 with a probability of 30%.
int64_t RoundRandomly(double value) {
  // The average result equals the value, so fractions of a dish aren't lost over many calls. A
  // whole number has the fraction 0 and stays as it is.
  const double roundedDown = std::floor(value), fraction = value - roundedDown;
  const bool mustRoundUp = GetRandom().Float() < fraction;
  return int64_t(roundedDown) + (mustRoundUp ? 1 : 0);
}
}  // namespace

void OutGameCustomerController::Initialize(OutGameStage& stage) {
  stage_ = &stage;
  pool_.SetParent(stage.Owner());
  pool_.Add(Template::Load("templates/restaurants/guest"));
}

void OutGameCustomerController::Clear() {
  // The list holds pointers to guests of the pool, so it is emptied before the pool is.
  customers_.clear();
  pool_.Clear();
}

// Returns a random kind of guest. If possible, chooses a kind that no present guest has.
int OutGameCustomerController::PickCustomerKind() const {
  // The number of tries is limited because there can be more guests than kinds. If all ten picks
  // are taken, the last one is used and a kind appears twice.
  constexpr int maxTries = 10;
  int customerKind = 0;
  for (int tryCount = 0; tryCount < maxTries; ++tryCount) {
    customerKind = GetRandom().Pick(stage_->customerKinds);
    const bool isTaken =
        std::ranges::any_of(customers_, [&](auto* customer) { return customer->CustomerNo == customerKind; });
    if (!isTaken) break;
  }
  return customerKind;
}

void OutGameCustomerController::GenerateCustomer() {
  const bool hasDish = Table_Food::Instance()->IsOpenRestaurantFood();
  // PickCustomerKind needs at least one kind to pick from, so an empty list must end here.
  if (!stage_ || !hasDish || stage_->customerKinds.empty()) return;
  const int seatCount = stage_->Interact.GetInteractObjectCount(FacilityType::Table);
  // Fills the restaurant until there are as many guests as spots at tables.
  while (CustomerCount() < seatCount) {
    const InteractObject* door = stage_->Interact.GetBlankInteractObject(FacilityType::Entrance, forCustomer);
    CustomerController* customer = door ? pool_.Generate(Vec2(), PickCustomerKind()) : nullptr;
    // Without a free door spot or a guest from the pool, the count can't grow, so the loop has to
    // be left. A later call tries again.
    if (!customer) return;
    customer->TeleportTo(door->GetNPCPosition(*customer));
    customers_.push_back(customer);
  }
}

void OutGameCustomerController::ReturnCustomer(CustomerController& customer) {
  // The guest leaves the list first, so that he no longer counts when GenerateCustomer fills his
  // place and his kind can be picked again.
  std::erase(customers_, &customer);
  pool_.Return(customer);
  GenerateCustomer();
}

CustomerController* OutGameCustomerController::GetRandomCustomer() const {
  return customers_.empty() ? nullptr : GetRandom().Pick(customers_);
}

std::vector<CustomerController*> OutGameCustomerController::OpenRestaurant(bool newOpen) {
  const int firePitCount = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit);
  const int freeSeats = stage_->Interact.GetBlankInteractObjectCount(FacilityType::Table);
  GenerateCustomer();
  std::vector<CustomerController*> waitCustomerList;
  // Guests exist by now, but they get no starting places here without a fire pit or on a new
  // opening.
  if (firePitCount < 1 || newOpen) return waitCustomerList;

  // Takes a random share of the total, up to maxRatio. With 0.3 and 10 seats, the result is
  // between 0 and 3.
  const auto rollCount = [](float maxRatio, int total) {
    return Function::RoundToInt(GetRandom().Float(0, maxRatio) * float(total));
  };
  // Example with 10 free seats: 2 guests enter and 1 leaves, so 8 remain. If 3 of them eat, 5 wait
  // or order. With a roll of 2 for ordering and 4 cooks, 3 guests wait. The sum is 11, because
  // leaving guests aren't subtracted, so with 10 guests the last group in the loop below gets one
  // fewer.
  int enteringCount = rollCount(0.3f, freeSeats), leavingCount = rollCount(0.3f, freeSeats);
  const int remainingCount = freeSeats - enteringCount;
  // Must come before the check for sold-out food, because these sales use up ingredients.
  SellDishesForAbsence();
  int eatingCount = rollCount(0.5f, remainingCount);
  const int waitingOrOrdering = remainingCount - eatingCount;
  const bool isSoldOut = stage_->IngredientStock.GetCraftableRandomFoods() == CurrencyType::None;
  // At least one guest waits for a dish, unless everything is sold out.
  int orderingCount =
      isSoldOut ? waitingOrOrdering : std::max(0, std::min(rollCount(1, waitingOrOrdering), waitingOrOrdering - 1));
  // Each waiting guest needs a cook.
  int waitingCount = std::min(stage_->Staff.StaffCount(), waitingOrOrdering - orderingCount);

  // Chooses a dish for the guest, who starts in `state`. If nothing can be cooked, he starts in the state Order
  // instead.
  const auto startWithDish = [&](CustomerController& customer, CustomerState state) {
    // Asked anew for each guest, since the guests before him may have reserved the last
    // ingredient.
    const CurrencyType food = stage_->IngredientStock.GetCraftableRandomFoods();
    if (food == CurrencyType::None) return customer.SetPlace(CustomerState::Order);
    customer.SelectedFoodID = food;
    // Reserves the ingredient without using it up, so that the next pick no longer counts it as
    // available.
    stage_->IngredientStock.AddPreoccupation(Function::GetIngredient(food));
    customer.SetPlace(state);
    // The state is read after SetPlace, so the list gets only guests who really wait and need a
    // cook, and none who already eat.
    if (customer.State == CustomerState::WaitFood) waitCustomerList.push_back(&customer);
  };
  // Loops over a copy, so the loop stays valid even if placing a guest changes customers_.
  for (CustomerController* customer : std::vector(customers_)) {
    // Each test lowers its counter even if it fails. That does no harm, because a counter at 0 or
    // below just stays unusable. With a waitingCount of 1, the first guest takes it and the second
    // goes on to the next test.
    if (waitingCount-- > 0)
      startWithDish(*customer, CustomerState::WaitFood);
    else if (enteringCount-- > 0)
      customer->SetPlace(CustomerState::MoveToTable);
    else if (leavingCount-- > 0)
      customer->SetPlace(CustomerState::MoveToEntrance);
    else if (eatingCount-- > 0)
      startWithDish(*customer, CustomerState::EatFood);
    else if (orderingCount-- > 0)
      customer->SetPlace(CustomerState::Order);
  }
  return waitCustomerList;
}

void OutGameCustomerController::Update() {
  UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  constexpr int minAbsenceSeconds = 30;  // after a shorter time between two frames, the computer was only slow
  const bool wasPlayerAway = restaurantData.GetOfflineSeconds() > minAbsenceSeconds;
  if (wasPlayerAway && CustomerCount() > 0) SellDishesForAbsence();
  // Stored at each update, so the offline seconds measure the gap since the last one.
  restaurantData.SetLastManageTime();
}

// Sells the dishes that guests have eaten while the player was away, and puts the gold on the tables.
void OutGameCustomerController::SellDishesForAbsence() {
  UserScheduleManager::ActiveDailyReset();  // if a new day has begun, its quests must start before they count the sales
  UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  UserResourceData& resourceData = UserDataManager::UserResourceData;
  struct Stock {
    CurrencyType ingredient;
    int64_t remaining;                       // number of ingredients
    int64_t soldDishes = 0, freeDishes = 0;  // `freeDishes`: sold dishes that needed no ingredient
  };
  std::vector<Stock> stock;
  int64_t totalStock = 0;
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList()) {
    const CurrencyType ingredient = Function::GetIngredient(food);
    // The currency of a food counts its recipe, as in GetCraftableRandomFoods, so dishes without a
    // recipe aren't sold.
    if (ingredient == CurrencyType::None || resourceData.GetCurrency(food) < 1) continue;
    // Ingredients reserved for dishes of present guests are left out, so these guests still get
    // their food.
    const int available = stage_->IngredientStock.GetUnreservedCount(ingredient).ToInt();
    if (available < 1) continue;
    stock.push_back({ingredient, available});
    totalStock += stock.back().remaining;
  }
  const int offlineSeconds = restaurantData.GetOfflineSeconds();
  const std::vector<FacilityObject*> tables = stage_->Facility.GetOpenFacilityObject(FacilityType::Table);
  if (totalStock < 1 || offlineSeconds < 1 || tables.empty()) return;

  const int firePitCount = stage_->Interact.GetInteractObjectCount(FacilityType::FirePit);
  // At least one second, which also prevents a division by zero.
  const float secondsPerDish = std::max(1.f, GameConfigManager::Instance()->OfflineSecondsPerDish);
  // This counts ingredients, not dishes. For example, 600 seconds at 60 seconds per dish with 3
  // fire pits use 30 ingredients, or fewer if the stock is smaller.
  int64_t ingredientsToUse =
      std::clamp<int64_t>(RoundRandomly(double(offlineSeconds) / secondsPerDish * firePitCount), 0, totalStock);
  // The limit of 0.9 lets the loop below end: a free dish doesn't lower ingredientsToUse, so with
  // a probability of 1 it would run forever.
  const float freeDishProbability =
      std::min(0.9f, RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_IngdFree) / 100);
  std::vector<Stock*> candidates;
  // The pointers stay valid because `stock` no longer grows from here on.
  for (Stock& entry : stock) candidates.push_back(&entry);
  while (ingredientsToUse > 0 && !candidates.empty()) {
    // Each ingredient in stock has the same chance, however much of it remains. With a free dish
    // probability of 0.5, 30 ingredients give about 60 dishes.
    Stock& randomEntry = *GetRandom().Pick(candidates);
    if (freeDishProbability > 0 && GetRandom().Float() < freeDishProbability)
      ++randomEntry.freeDishes;
    else
      --ingredientsToUse, --randomEntry.remaining;
    ++randomEntry.soldDishes;
    // An ingredient that has run out can't be picked again, so `remaining` never becomes negative.
    if (randomEntry.remaining == 0) std::erase(candidates, &randomEntry);
  }

  for (Stock& entry : stock) {
    const CurrencyType food = Function::GetFood(entry.ingredient);
    const int64_t dishesPerTable = entry.soldDishes / int64_t(tables.size()),
                  remainder = entry.soldDishes % int64_t(tables.size());
    // The whole remainder goes to one random table. For example, 11 dishes on 3 tables give 3, 3
    // and 5.
    const size_t remainderTable = size_t(GetRandom().Int(0, int(tables.size())));
    for (size_t i = 0; i < tables.size(); ++i) {
      const int64_t count = dishesPerTable + (i == remainderTable ? remainder : 0);
      if (count == 0) continue;
      // The first tables take the free dishes. With 3, 3 and 5 dishes of which 4 are free, the
      // tables use 0, 2 and 5 ingredients, which is 7 in total, or 11 minus 4.
      const int64_t freeCount = std::min(count, entry.freeDishes);
      entry.freeDishes -= freeCount;
      if (count > freeCount) resourceData.UseCurrency(entry.ingredient, count - freeCount, "Og_Food");
      SellDishes(*tables[i], food, count);
      stage_->OfflineSales += int(count);
    }
  }
  // The absence is now paid, so the time starts anew and the next update doesn't sell for it
  // again.
  restaurantData.SetLastManageTime();
}

void OutGameCustomerController::SellDishes(FacilityObject& table, CurrencyType food, int64_t dishCount) {
  const float doublePayProbability = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Customer_DoublePay) / 100;
  // With a chance of 10% and 5 dishes, the product is 0.5, so one extra dish is paid in half of
  // the cases.
  const int64_t doublePayCount = RoundRandomly(doublePayProbability * double(dishCount));
  const BigInteger payment = GetRandomlyRoundedPayment(food, dishCount + doublePayCount);
  // The gold must be saved before AddTip, which reads it from the data and shows nothing for an
  // empty table.
  UserDataManager::UserRestaurantData.AddTableGold(table.facilityNo, payment);
  table.AddTip();
  const TableFoodData* foodData = Table_Food::Instance()->GetFoodData(food);
  // Counts the dishes really sold, without the extra ones that only raise the payment.
  if (foodData) QuestManager::SendUserEventAction(UserEventType::SellDish, dishCount, foodData->Chapter);
  QuestManager::SendUserEventAction(UserEventType::FoodRevenue, payment);
  QuestManager::SendUserEventAction(UserEventType::RestaurantRevenue, payment);
}

BigInteger OutGameCustomerController::GetRandomlyRoundedPayment(CurrencyType food, int64_t dishCount) {
  constexpr int partsPerCoin = 1000;
  // Asks for the price of 1000 times the dishes to keep fractions of a coin. If that is 2345, the
  // guest pays 2 coins, and a third one with a probability of 34.5%.
  const BigInteger paymentInParts = Table_Food::Instance()->GetFoodPriceData(food, dishCount * partsPerCoin);
  const BigInteger wholeCoins = paymentInParts / partsPerCoin;
  const int remainingParts = (paymentInParts % partsPerCoin).ToInt();
  const bool mustRoundUp = remainingParts > 0 && GetRandom().Int(0, partsPerCoin) < remainingParts;
  return wholeCoins + (mustRoundUp ? 1 : 0);
}
