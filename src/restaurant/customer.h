// A guest of the restaurant. He waits at the door, takes a seat, orders, waits for the dish, eats, pays and leaves. If
// no cook takes his order in time, he loses patience and leaves without a meal.
#pragma once

#include "restaurant/npc.h"

#define CUSTOMER_STATES(X) \
  X(Entrance, 0) X(MoveToTable, 1) X(Order, 2) X(WaitFood, 3) X(EatFood, 4) X(MoveToEntrance, 5)
ENUM(CustomerState, int, CUSTOMER_STATES)

class CustomerController : public NPCController {
 public:
  void Generate(Vec2 position, int customerNo);
  void Clear() override;
  CustomerController* AsCustomer() override { return this; }

  void SetCustomerState(CustomerState state);
  // Puts the guest into the middle of this state, so that the restaurant seems to have been open all the time.
  void SetPlace(CustomerState state);

  CustomerState State = CustomerState::Entrance;
  int CustomerNo = 0;  // the number of his figure, see SpriteManager::GetCustomerSprite
  CurrencyType SelectedFoodID = CurrencyType::None;
  InteractObject_Seat* OrderSeat = nullptr;

 protected:
  std::string SpeechKey(SpeechType type) const override;
  void Frame(float seconds) override;

 private:
  void FadeAtDoor(float seconds);
  void LosePatience(float seconds);
  void Pay();
  float remainingTime_ = 0;  // seconds until he enters, or until his patience ends
  float fadeIn_ = 0;         // progress of the fade-in at the door, from 0 to 1
};
