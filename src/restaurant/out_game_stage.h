// OutGameStage runs the restaurant of a chapter, with its facilities, guests and cooks. The restaurant continues while
// a menu or popup covers it.
//
// OutGameStage has six controllers. They are implemented in these files:
//   facilities.cpp   Interact, Upgrade and Facility
//   kitchen.cpp      IngredientStock and Staff
//   guests.cpp       Customer
#pragma once

#include <map>

#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "restaurant/customer.h"
#include "restaurant/facility.h"
#include "restaurant/staff.h"

class OutGameStage;

// Finds free spots for guests and cooks in all facilities that are built.
class OutGameInteractController {
 public:
  void AddInteractObjects(const FacilityObject& facility);  // adds all spots of the facility
  // Returns how many spots, for example seats, the built facilities of this type have.
  int GetInteractObjectCount(FacilityType type) const;
  int GetBlankInteractObjectCount(FacilityType type) const;                       // spots without a guest
  InteractObject* GetBlankInteractObject(FacilityType type, bool isStaff) const;  // a random free spot, or null

 private:
  std::map<FacilityType, std::vector<InteractObject*>> spotsByType_;  // by the type of their facility
};

// Adds guests and cooks after a facility was built or upgraded.
class OutGameUpgradeController {
 public:
  void UpgradeFacility(FacilityObject& facility);
};

// Builds and upgrades the facilities. Table_Restaurant contains the conditions for each upgrade.
class OutGameFacilityController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  void UpgradeFacility(FacilityObject& facility);
  const std::vector<FacilityObject*>& FacilityObjects() const { return facilities_; }
  // Returns all built facilities of this type.
  std::vector<FacilityObject*> GetOpenFacilityObject(FacilityType type) const;
  FacilityObject* GetFacilityObject(FacilityType type, int no) const;

 private:
  void CheckConditionFacility(FacilityType type);  // updates which facilities of this type can be built
  std::vector<FacilityObject*> facilities_;
};

// Knows which dishes the cooks can make. Each dish needs a recipe and an ingredient.
class OutGameIngredientController {
 public:
  CurrencyType GetCraftableRandomFoods() const;                  // a random dish that can be cooked now, or None
  BigInteger GetUnreservedCount(CurrencyType ingredient) const;  // without the reserved ingredients
  void AddPreoccupation(CurrencyType ingredient) { ++reservedCounts_[ingredient]; }  // reserves one ingredient
  void RemovePreoccupation(CurrencyType ingredient);
  void Clear() { reservedCounts_.clear(); }
  bool IsSoldOut() const { return isSoldOut_; }  // whether no ingredient of any kind is left
  void UpdateSoldOut();

 private:
  std::map<CurrencyType, int> reservedCounts_;
  bool isSoldOut_ = false;
};

// Manages the guests. After the player was away, also sells the dishes that guests have eaten meanwhile.
class OutGameCustomerController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  void GenerateCustomer();                            // adds guests until there is one for each seat
  void ReturnCustomer(CustomerController& customer);  // removes a guest who has left, and lets new guests come
  CustomerController* GetRandomCustomer() const;
  int CustomerCount() const { return int(customers_.size()); }
  const std::vector<CustomerController*>& Customers() const { return customers_; }
  // Fills the restaurant with guests, and returns the guests who wait for a dish. If `newOpen` is true, all guests
  // start at the door.
  std::vector<CustomerController*> OpenRestaurant(bool newOpen);
  // Called in each frame. If the player was away, sells the dishes that guests have eaten meanwhile.
  void Update();
  // Puts the payment for `dishCount` dishes on the table, and reports the sale to quests. The caller must use up the
  // ingredients.
  void SellDishes(FacilityObject& table, CurrencyType food, int64_t dishCount);
  // Returns how much gold guests pay for `dishCount` dishes. A price such as 2.3 is randomly rounded to 2 or 3.
  static BigInteger GetRandomlyRoundedPayment(CurrencyType food, int64_t dishCount);

 private:
  int PickCustomerKind() const;
  void SellDishesForAbsence();
  OutGameStage* stage_ = nullptr;
  PoolList<CustomerController> pool_;
  std::vector<CustomerController*> customers_;
};

// Manages the cooks, and assigns orders to them. The cooks are heroes of the deck.
class OutGameStaffController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  // Adds a cook at `newFirePit`, or in the waiting area if it is null. Does nothing if each fire pit has a cook.
  void GenerateStaff(const FacilityObject* newFirePit);
  // Called when the restaurant opens. Assigns a cook to each waiting guest.
  void OpenRestaurant(std::vector<CustomerController*> waitingCustomers);
  void Update();                                 // called in each frame: assigns a waiting order to an idle cook
  void RegistWaitStaff(StaffController& staff);  // called when a cook can take an order
  void RegistOrder(InteractObject_Seat& seat);   // called when a guest has ordered
  void DeregistOrder(InteractObject_Seat& seat) { std::erase(seatsWaitingToOrder_, &seat); }
  void SwapStaff();  // called when the deck has changed: the new heroes take over the work of the old heroes
  StaffController* GetRandomStaff() const;
  int StaffCount() const { return int(staff_.size()); }
  const std::map<int, StaffController*>& Staff() const { return staff_; }

 private:
  OutGameStage* stage_ = nullptr;
  PoolList<StaffController> pool_;
  std::map<int, StaffController*> staff_;  // by slot of the deck
  std::vector<StaffController*> idleStaff_;
  std::vector<InteractObject_Seat*> seatsWaitingToOrder_;  // guests whose order no cook has taken yet
};

// Tells menus where the player has tapped in the restaurant.
struct RestaurantEvents {
  Signal<FacilityObject&> facilityTapped;
  Signal<> tappedOutsideFacilities;  // sent for all taps that don't hit a facility
  // Returns whether the restaurant reacts to taps. Menus can replace this function.
  std::function<bool()> canRestaurantHandleTaps = [] { return true; };
};

class OutGameStage : public SceneSingleton<OutGameStage> {
 public:
  void Begin(int restaurantNo);       // builds the restaurant; called once after loading
  void OpenRestaurant(bool newOpen);  // if `newOpen` is true, all guests start at the door
  void Clear();                       // must be called before the object is destroyed
  void Tap(Vec2 worldPosition);
  void SetSpeech();  // lets a random guest or cook say something
  // Zooms the camera so that the menus don't cover the restaurant. The parameters are y coordinates on the canvas.
  void FitCamera(float topMenuEdge, float bottomMenuEdge);
  float SpeedUp() const { return speedUp_; }  // the factor by which all guests and cooks are faster than usual

  int RestaurantNo = 0;
  int OfflineSales = 0;  // number of dishes sold while the player was away; 0 after a cook has told him the number
  OutGameInteractController Interact;
  OutGameUpgradeController Upgrade;
  OutGameFacilityController Facility;
  OutGameIngredientController IngredientStock;
  OutGameCustomerController Customer;
  OutGameStaffController Staff;
  RestaurantEvents Events;

  std::vector<int> customerKinds{1};    // the possible values of CustomerController::CustomerNo
  Vec2 speechTimeRange{4, 9};           // minimum and maximum seconds between two speech bubbles
  float tapRadius = 0.2f;               // a tap hits objects within this distance, in units of the world
  Vec2 roomBottomAndTop{-7.5f, 8.65f};  // lowest and highest y in the world that menus must not cover
  FIELDS(customerKinds, speechTimeRange, tapRadius, roomBottomAndTop)

 protected:
  void OnUpdate(float seconds) override;

 private:
  void LogMissingData() const;
  Object* FindTappedObject(std::string_view colliderLayer, Vec2 worldPosition) const;
  float secondsUntilSpeech_ = 2, unsavedPlaySeconds_ = 0, speedUp_ = 1;
  float initialCameraHalfHeight_ = 0, initialCameraY_ = 0;  // values of the template
  Subscription tapSubscription_;
};
