// A hero of the deck at work: takes an order, cooks it at a free fire, brings it, and strolls about until the next one.
#pragma once

#include "engine/sound/sound.h"
#include "foundation/ids/character_type.h"
#include "restaurant/people.h"

#define STAFF_STATES(X) \
  X(None, -1) X(Wait, 0) X(MoveToOrder, 1) X(Order, 2) X(MoveToCook, 3) X(Cook, 4) X(Serving, 5) X(MoveToWait, 6)
ENUM(StaffState, int, STAFF_STATES)

class StaffController : public NPCController {
 public:
  void Generate(Vec2 position, ::CharacterType hero);
  void Clear() override;
  StaffController* AsStaff() override { return this; }

  void TakeOrder(InteractObject_Seat& seat, CurrencyType food);
  void SetPlace(InteractObject_Seat& seat);  // has taken the order already, for a room that was open all the time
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
  float rest_ = 0;  // seconds until he stretches his legs, if nobody needs him
  PlayingSound pan_;
};
