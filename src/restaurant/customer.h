// A guest: waits at the door, takes a seat, orders, waits, eats, pays and leaves; or loses patience.
#pragma once

#include "restaurant/people.h"

#define CUSTOMER_STATES(X) \
  X(Entrance, 0) X(MoveToTable, 1) X(Order, 2) X(WaitFood, 3) X(EatFood, 4) X(MoveToEntrance, 5)
ENUM(CustomerState, int, CUSTOMER_STATES)

class CustomerController : public NPCController {
 public:
  void Generate(Vec2 position, int customerNo);
  void Clear() override;
  CustomerController* AsCustomer() override { return this; }

  void SetCustomerState(CustomerState state);
  void SetPlace(CustomerState state);  // as if he had been in it for a while, for a room that was open all the time

  CustomerState State = CustomerState::Entrance;
  int CustomerNo = 0;  // his look
  CurrencyType SelectedFoodID = CurrencyType::None;
  InteractObject_Seat* OrderSeat = nullptr;

 protected:
  std::string SpeechKey(SpeechType type) const override;
  void Frame(float seconds) override;

 private:
  void UseDoor(float seconds);
  void LosePatience(float seconds);
  void Pay();
  float time_ = 0;    // left at the door; the patience that is left
  float inside_ = 0;  // how far he has come in by the door, as a share
};
