// A chapter's restaurant at work: its places, its people, and who serves whom. It runs without a window and without
// widgets, and goes on while a page or a popup covers it. All of it is reached through its parts, each with one job.
//
// The code of the parts stands in three files: places.cpp has Interact, Upgrade and Facility, kitchen.cpp has
// Ingredient and Staff, guests.cpp has Customer.
#pragma once

#include <map>

#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "restaurant/customer.h"
#include "restaurant/facility.h"
#include "restaurant/staff.h"

class OutGameStage;

// The places of what stands, by kind.
class OutGameInteractController {
 public:
  void AddInteractObjects(const FacilityObject& facility);  // each once
  int GetInteractObjectCount(FacilityType type) const;
  int GetBlankInteractObjectCount(FacilityType type) const;                       // without a guest
  InteractObject* GetBlankInteractObject(FacilityType type, bool isStaff) const;  // any; null if all are taken

 private:
  std::map<FacilityType, std::vector<InteractObject*>> spots_;
};

// What an upgrade brings.
class OutGameUpgradeController {
 public:
  void UpgradeFacility(FacilityObject& facility);
};

// What is built, what can be, and how it grows. It costs nothing: a place opens when another one of its kind has
// reached a level, and a level when a stage was cleared.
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

// What can be cooked: of a known recipe, with an ingredient that no other order has reserved.
class OutGameIngredientController {
 public:
  CurrencyType GetCraftableRandomFoods() const;  // None if there is nothing
  BigInteger GetStock(CurrencyType ingredient) const;
  void AddPreoccupation(CurrencyType ingredient) { ++reserved_[ingredient]; }
  void RemovePreoccupation(CurrencyType ingredient);
  void Clear() { reserved_.clear(); }
  bool IsSoldOut() const { return isSoldOut_; }  // not one ingredient is left
  void CountStock();

 private:
  std::map<CurrencyType, int> reserved_;
  bool isSoldOut_ = false;
};

// One guest for each seat, and what was sold while nobody looked.
class OutGameCustomerController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  void GenerateCustomer();
  void ReturnCustomer(CustomerController& customer);
  CustomerController* GetRandomCustomer() const;
  int CustomerCount() const { return int(customers_.size()); }
  const std::vector<CustomerController*>& Customers() const { return customers_; }
  // Fills the room with guests. Unless it opens for the first time, it looks as if it had been open all the time: some
  // guests wait for a dish already, and are returned. A guest for whom nothing is in stock has only ordered.
  std::vector<CustomerController*> OpenRestaurant(bool newOpen);
  // Called each frame. After a time without frames it pays what was sold meanwhile. So it doesn't matter how the player
  // leaves, or whether the program notices it.
  void Update();
  // What guests pay for so many of a dish. Where a price has parts of a coin, some of them leave one more, so that a
  // few percent count for cheap dishes, too.
  static BigInteger RollPayment(CurrencyType food, int64_t dishes);

 private:
  int NewCustomerNo() const;
  void SellOffline();
  OutGameStage* stage_ = nullptr;
  PoolList<CustomerController> pool_;
  std::vector<CustomerController*> customers_;
};

// The heroes of the deck, one at each fire, and the orders that wait for them.
class OutGameStaffController {
 public:
  void Initialize(OutGameStage& stage);
  void Clear();
  // The next hero of the deck, if a fire needs one: at this place, or where cooks wait.
  void GenerateStaff(const FacilityObject* facility);
  void OpenRestaurant(std::vector<CustomerController*> waiting);
  void Update();  // brings one order and one idle cook together
  void RegistWaitStaff(StaffController& staff);
  void RegistOrder(InteractObject_Seat& seat);
  void DeregistOrder(InteractObject_Seat& seat) { std::erase(orders_, &seat); }
  void SwapStaff();  // the deck has changed: its heroes take over, and go on where the others were
  StaffController* GetRandomStaff() const;
  int StaffCount() const { return int(staff_.size()); }
  const std::map<int, StaffController*>& Staff() const { return staff_; }

 private:
  OutGameStage* stage_ = nullptr;
  PoolList<StaffController> pool_;
  std::map<int, StaffController*> staff_;  // by place in the deck
  std::vector<StaffController*> idle_;
  std::vector<InteractObject_Seat*> orders_;
};

// Tells the screens above what was tapped: a place (facility), or anything else.
struct RestaurantEvents {
  Signal<FacilityObject&> facilityTapped;
  Signal<> elsewhereTapped;
  std::function<bool()> isForRoom = [] { return true; };  // false: the screens hear of taps, and the room does nothing
};

class OutGameStage : public SceneSingleton<OutGameStage> {
 public:
  void Begin(int restaurantNo);
  void OpenRestaurant(bool newOpen);
  void Clear();
  void Tap(Vec2 place);                       // of the world
  void SetSpeech();                           // somebody says something
  void FitCamera(float top, float bottom);    // between the menus, which end at these heights of the canvas
  float SpeedUp() const { return speedUp_; }  // how much faster everybody is at the moment
  void SendSales(CurrencyType food, int count, const BigInteger& gold) const;  // to the quests

  int RestaurantNo = 0;
  int OfflineSales = 0;  // dishes, while the player was gone; a cook tells him
  OutGameInteractController Interact;
  OutGameUpgradeController Upgrade;
  OutGameFacilityController Facility;
  OutGameIngredientController Ingredient;
  OutGameCustomerController Customer;
  OutGameStaffController Staff;
  RestaurantEvents Events;

  std::vector<int> customerNoList{1};  // who comes here
  Vec2 speechTimeRange{4, 9};          // seconds between two lines
  float rayRadius = 0.2f;              // around a finger
  Vec2 field{-7.5f, 8.65f};            // from its lower to its upper edge: what the camera shows between the menus
  FIELDS(customerNoList, speechTimeRange, rayRadius, field)

 protected:
  void Frame(float seconds) override;

 private:
  void CheckRoom() const;
  Object* Nearest(std::string_view layer, Vec2 place) const;
  float speechTime_ = 2, playTime_ = 0, speedUp_ = 1;
  float cameraHeight_ = 0, cameraY_ = 0;  // half of what it sees, and where it stands, as the room has it
  Subscription tapped_;
};
