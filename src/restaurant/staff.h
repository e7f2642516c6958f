// A cook of the restaurant. Each cook is a hero of the player's deck. He takes an order, cooks the dish at a free fire
// pit, serves it, and then waits for the next order.
#pragma once

#include "engine/sound/sound.h"
#include "foundation/ids/character_type.h"
#include "restaurant/npc.h"

#define STAFF_STATES(X) \
  X(None, -1) X(Wait, 0) X(MoveToOrder, 1) X(Order, 2) X(MoveToCook, 3) X(Cook, 4) X(Serving, 5) X(MoveToWait, 6)
ENUM(StaffState, int, STAFF_STATES)

class StaffController : public NPCController {
 public:
  void Generate(Vec2 position, ::CharacterType hero);
  void Clear() override;
  StaffController* AsStaff() override { return this; }

  void GoToTakeOrder(InteractObject_Seat& seat, CurrencyType food);
  // Called when the restaurant opens. The cook starts with the order of `seatWithOrder`.
  void SetPlace(InteractObject_Seat& seatWithOrder);
  void ArriveTarget();
  void SwapCharacterType(::CharacterType hero);

  StaffState State = StaffState::None;
  ::CharacterType CharacterType = ::CharacterType::None;
  InteractObject_Seat* OrderSeat = nullptr;
  InteractObject* CookSeat = nullptr;

 protected:
  std::string SpeechKey(SpeechType type) const override;
  void OnUpdate(float seconds) override;

 private:
  void SetStaffState(StaffState state);  // also starts what the cook does in this state, such as cooking a dish
  float remainingIdleSeconds_ = 0;       // until an idle cook walks to another spot
  PlayingSound cookingSound_;
};
