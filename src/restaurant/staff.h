// A cook, who is a hero of the deck. He takes an order, cooks it at a free fire pit, serves it, and then waits for the
// next order.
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

  void TakeOrder(InteractObject_Seat& seat, CurrencyType food);
  // Lets the cook start with the order of this seat as if he had already taken it, so that the restaurant seems to have
  // been open all the time.
  void SetPlace(InteractObject_Seat& seat);
  void ArriveTarget();
  void SwapCharacterType(::CharacterType hero);

  StaffState State = StaffState::None;
  ::CharacterType CharacterType = ::CharacterType::None;
  InteractObject_Seat* OrderSeat = nullptr;
  InteractObject* CookSeat = nullptr;

 protected:
  std::string SpeechKey(SpeechType type) const override;
  void Frame(float seconds) override;

 private:
  void SetStaffState(StaffState state);
  float idleTime_ = 0;  // seconds until an idle cook walks to another spot
  PlayingSound cookingSound_;
};
