// Runs a chapter's restaurant: its facilities, guests and cooks. It also runs without a window, and continues while a
// menu or popup covers it.
//
// Its controllers are defined in three files: facilities.cpp has Interact, Upgrade and Facility, kitchen.cpp has
// Ingredient and Staff, guests.cpp has Customer.
#pragma once

#include <map>

#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "restaurant/customer.h"
#include "restaurant/facility.h"
#include "restaurant/staff.h"

class OutGameStage;

// The spots at which guests and cooks can stand or sit, by the type of their facility.
class OutGameInteractController {
 public:
  void AddInteractObjects(const FacilityObject& facility);  // adds all spots of the facility that aren't added yet
  int GetInteractObjectCount(FacilityType type) const;
  int GetBlankInteractObjectCount(FacilityType type) const;                       // spots without a guest
  InteractObject* GetBlankInteractObject(FacilityType type, bool isStaff) const;  // a random free spot, or null

 private:
  std::map<FacilityType, std::vector<InteractObject*>> spots_;
};

// Adds the guest or cook for whom an upgraded facility has a spot.
class OutGameUpgradeController {
 public:
  void UpgradeFacility(FacilityObject& facility);
};

// Builds and upgrades the facilities. Upgrades cost nothing, but have conditions: the first level requires a level of
// another facility of the same type, and the others require that a stage is cleared.
class OutGameFacilityController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  void UpgradeFacility(FacilityObject& facility);
  const std::vector<FacilityObject*>& FacilityObjects() const { return facilities_; }
  std::vector<FacilityObject*> GetOpenFacilityObject(FacilityType type) const;
  FacilityObject* GetFacilityObject(FacilityType type, int no) const;

 private:
  void CheckConditionFacility(FacilityType type);
  std::vector<FacilityObject*> facilities_;
};

// Knows which dishes can be cooked. A dish needs a known recipe, and an ingredient that isn't reserved for another
// order.
class OutGameIngredientController {
 public:
  CurrencyType GetCraftableRandomFoods() const;        // None if nothing can be cooked
  BigInteger GetStock(CurrencyType ingredient) const;  // the amount without the reserved ones
  void AddPreoccupation(CurrencyType ingredient) { ++reserved_[ingredient]; }
  void RemovePreoccupation(CurrencyType ingredient);
  void Clear() { reserved_.clear(); }
  bool IsSoldOut() const { return isSoldOut_; }  // whether no ingredient of any kind is left
  void UpdateSoldOut();

 private:
  std::map<CurrencyType, int> reserved_;
  bool isSoldOut_ = false;
};

// Creates one guest for each seat, and sells dishes for the time in which the player was away.
class OutGameCustomerController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  void GenerateCustomer();
  void ReturnCustomer(CustomerController& customer);
  CustomerController* GetRandomCustomer() const;
  int CustomerCount() const { return int(customers_.size()); }
  const std::vector<CustomerController*>& Customers() const { return customers_; }
  // Fills the restaurant with guests. Unless `newOpen` is true, most of them start in the middle of their visit, as if
  // it had been open all the time. Returns the guests who wait for a dish, so that cooks can start with their orders.
  std::vector<CustomerController*> OpenRestaurant(bool newOpen);
  // Called in each frame. If the last call was long ago, the player was away, and the dishes of that time are sold. So
  // it doesn't matter how he has left, or whether the program has noticed it.
  void Update();
  // Returns the payment for a number of dishes. A fraction of a coin is rounded up or down randomly, so that bonuses of
  // a few percent also have an effect on cheap dishes.
  static BigInteger RollPayment(CurrencyType food, int64_t dishes);

 private:
  int PickCustomerNo() const;
  void SellOffline();
  OutGameStage* stage_ = nullptr;
  PoolList<CustomerController> pool_;
  std::vector<CustomerController*> customers_;
};

// Manages the cooks, which are heroes of the deck, one for each fire pit, and the orders without a cook.
class OutGameStaffController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  // Adds the next hero of the deck if a fire pit has no cook. He appears at `facility`, or in the waiting area if it is
  // null.
  void GenerateStaff(const FacilityObject* facility);
  // Assigns cooks to these guests, as if they had already taken the orders.
  void OpenRestaurant(std::vector<CustomerController*> waiting);
  void Update();  // assigns one order to one idle cook
  void RegistWaitStaff(StaffController& staff);
  void RegistOrder(InteractObject_Seat& seat);
  void DeregistOrder(InteractObject_Seat& seat) { std::erase(waitingOrders_, &seat); }
  void SwapStaff();  // called when the deck has changed: replaces the cooks, and the new ones continue their work
  StaffController* GetRandomStaff() const;
  int StaffCount() const { return int(staff_.size()); }
  const std::map<int, StaffController*>& Staff() const { return staff_; }

 private:
  OutGameStage* stage_ = nullptr;
  PoolList<StaffController> pool_;
  std::map<int, StaffController*> staff_;  // by slot of the deck
  std::vector<StaffController*> idleStaff_;
  std::vector<InteractObject_Seat*> waitingOrders_;
};

// Signals for menus about taps in the restaurant.
struct RestaurantEvents {
  Signal<FacilityObject&> facilityTapped;
  Signal<> elsewhereTapped;  // also sent for taps on a guest, a cook or the gold on a table
  std::function<bool()> canRoomHandleTaps = [] {
    return true;
  };  // if false, the restaurant itself doesn't react to taps
};

class OutGameStage : public SceneSingleton<OutGameStage> {
 public:
  void Begin(int restaurantNo);  // builds the restaurant; called once after loading
  void OpenRestaurant(bool newOpen);
  void Clear();             // must be called before the object is destroyed
  void Tap(Vec2 position);  // in the world
  void SetSpeech();         // lets a random guest or cook say something
  // Shows the room between the menus, whose edges are at these heights of the canvas.
  void FitCamera(float top, float bottom);
  float SpeedUp() const { return speedUp_; }  // factor for the speed of all guests and cooks
  void SendSales(CurrencyType food, int count, const BigInteger& gold) const;  // updates quests

  int RestaurantNo = 0;
  int OfflineSales = 0;  // dishes sold while the player was away, until a cook has told the player about them
  OutGameInteractController Interact;
  OutGameUpgradeController Upgrade;
  OutGameFacilityController Facility;
  OutGameIngredientController Ingredient;
  OutGameCustomerController Customer;
  OutGameStaffController Staff;
  RestaurantEvents Events;

  std::vector<int> customerNoList{1};  // the numbers of the guests that visit this restaurant
  Vec2 speechTimeRange{4, 9};          // minimum and maximum seconds between two speech bubbles
  float rayRadius = 0.2f;              // tolerance for taps
  Vec2 visibleRange{-7.5f, 8.65f};     // lower and upper edge of the area that must be visible between the menus
  FIELDS(customerNoList, speechTimeRange, rayRadius, visibleRange)

 protected:
  void Frame(float seconds) override;

 private:
  void LogMissingParts() const;
  Object* FindNearest(std::string_view layer, Vec2 position) const;
  float speechDelay_ = 2, unsavedPlayTime_ = 0, speedUp_ = 1;
  float cameraHeight_ = 0, cameraY_ = 0;  // half height and position of the camera in the template
  Subscription tapSubscription_;
};
