// A guest of the restaurant. He takes a seat, orders, eats, pays and leaves. If no cook comes in time, he leaves
// without a meal.
#pragma once

#include "restaurant/npc.h"

#define CUSTOMER_STATES(X) \
  X(Entrance, 0) X(MoveToTable, 1) X(Order, 2) X(WaitFood, 3) X(EatFood, 4) X(MoveToEntrance, 5)
ENUM(CustomerState, int, CUSTOMER_STATES)

class CustomerController : public NPCController {
 public:
  void Generate(Vec2 position, int customerKind);
  void Clear() override;
  CustomerController* AsCustomer() override { return this; }

  // Also starts what the guest does in this state, such as walking to a free table.
  void SetCustomerState(CustomerState state);
  // Called when the restaurant opens. The guest starts in `startState` instead of at the door.
  void SetPlace(CustomerState startState);

  CustomerState State = CustomerState::Entrance;
  int CustomerNo = 0;  // selects the guest's figure, see SpriteManager::GetCustomerSprite
  CurrencyType SelectedFoodID = CurrencyType::None;
  InteractObject_Seat* OrderSeat = nullptr;

 protected:
  std::string SpeechKey(SpeechType type) const override;
  void OnUpdate(float seconds) override;

 private:
  void FadeAtDoor(float seconds);
  void LosePatience(float seconds);
  void Pay();
  float remainingWaitSeconds_ = 0;  // until a guest at the door enters, or until a guest with an order leaves
  float fadeInOpacity_ = 0;         // from 0 to 1, while the guest appears at the door
};
