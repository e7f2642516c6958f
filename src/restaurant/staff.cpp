/*
 * Runs a cook as a state machine that takes an order, cooks the dish, serves it and waits again.
 * SetStaffState enters a state and starts its walk or work. ArriveTarget moves on when a walk
 * ends, and the callbacks given to StartWork move on when the work ends. OrderSeat carries the
 * order through the cycle, while the dish itself is stored at the customer of that seat. OnUpdate
 * covers what neither event triggers: idle walks and the repeated search for a fire pit.
 */
#include "restaurant/staff.h"

#include <fmt/format.h>

#include "foundation/values/game_random.h"
#include "media/sound_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "restaurant/customer.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"

COMPONENT(StaffController)

using enum StaffState;

void StaffController::Generate(Vec2 position, ::CharacterType hero) {
  CharacterType = hero;
  Appear(position, "figure/" + Name(hero));
  SetStaffState(Wait);
}

void StaffController::Clear() {
  NPCController::Clear();
  cookingSound_.Stop();
  OrderSeat = nullptr;
  CookSeat = nullptr;
}

void StaffController::SwapCharacterType(::CharacterType hero) {
  CharacterType = hero;
  SetFigure("figure/" + Name(hero));
}

// The seat must have a customer, since his SelectedFoodID keeps the dish until the cook reads it
// after cooking. State is set before SetTarget, so that an arrival is handled as MoveToOrder.
void StaffController::GoToTakeOrder(InteractObject_Seat& seat, CurrencyType food) {
  OrderSeat = &seat;
  seat.Customer->SelectedFoodID = food;
  State = MoveToOrder;
  SetTarget(&seat, byWalking);
}

// Joins the cycle after the order has been taken, so the customer's SelectedFoodID must be set
// before the cooking ends.
void StaffController::SetPlace(InteractObject_Seat& seatWithOrder) {
  OrderSeat = &seatWithOrder;
  SetTarget(&seatWithOrder, onlyReserve);
  SetStaffState(MoveToCook);
}

void StaffController::SetStaffState(StaffState state) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  State = state;
  switch (state) {
    case Wait: {
      remainingIdleSeconds_ = GetRandom().Float(3, 8);
      return stage.Staff.RegistWaitStaff(*this);
    }
    case Order:
      SetState(NPCState::Order);
      return StartWork(config.DefaultOrderTime, [this] {
        OrderSeat->Customer->SetCustomerState(CustomerState::WaitFood);
        SetStaffState(MoveToCook);
      });
    case MoveToCook:
      CookSeat = stage.Interact.GetBlankInteractObject(FacilityType::FirePit, forStaff);
      // With no free pit, CookSeat stays null and the cook heads for a waiting spot instead, while
      // OnUpdate goes on searching.
      return SetTarget(CookSeat ? CookSeat : stage.Interact.GetBlankInteractObject(FacilityType::StaffWait, forStaff),
                       byWalking);
    case Cook: {
      const float speedBonus = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_CookSpeed);
      // The bonus is a percentage: 25 turns 8 seconds into 8 * 75 / 100 = 6.
      const float cookingSeconds = config.DefaultCookTime * (100 - speedBonus) / 100;
      SetState(NPCState::Cook);
      cookingSound_ = SoundManager::ActiveSound(SoundType::OutGame_Cooking);
      return StartWork(cookingSeconds, [this] {
        cookingSound_.Stop();  // the sound may be longer than the work if the restaurant has become faster
        CookSeat = nullptr;
        SetFood(OrderSeat->Customer->SelectedFoodID);
        SetStaffState(Serving);
      });
    }
    case Serving: return SetTarget(OrderSeat, byWalking);
    case MoveToWait:
      stage.Staff.RegistWaitStaff(*this);  // the cook can get the next order before he arrives
      return SetTarget(stage.Interact.GetBlankInteractObject(FacilityType::StaffWait, forStaff), byWalking);
    case None:
    case MoveToOrder: return;
  }
}

void StaffController::ArriveTarget() {
  switch (State) {
    case MoveToOrder: return SetStaffState(OrderSeat ? Order : MoveToWait);
    case MoveToCook:
      // Reaching a waiting spot must not start the cooking, so the target has to be the pit in
      // CookSeat.
      if (CookSeat && CurrentTarget == CookSeat) SetStaffState(Cook);
      return;
    case Serving:
      SetFood(CurrencyType::None);
      OrderSeat->Customer->SetCustomerState(CustomerState::EatFood);
      OrderSeat = nullptr;
      return SetStaffState(MoveToWait);
    case MoveToWait: return SetStaffState(Wait);
    case None:
    case Wait:
    case Order:
    case Cook: return;
  }
}

// Lets an idle cook walk around, and lets a cook with an order look for a free fire pit.
void StaffController::OnUpdate(float seconds) {
  NPCController::OnUpdate(seconds);
  const OutGameInteractController& spots = OutGameStage::Instance()->Interact;
  if (State == Wait) {
    remainingIdleSeconds_ -= seconds;
    // With no free spot, the time stays below zero and the cook tries again on the next update.
    const bool shouldChangeWaitingSpot =
        remainingIdleSeconds_ < 0 && spots.GetBlankInteractObject(FacilityType::StaffWait, forStaff);
    if (shouldChangeWaitingSpot) return SetStaffState(MoveToWait);
  }
  constexpr float searchProbability = 0.3f;
  const bool needsFirePit = State == MoveToCook && !CookSeat;
  // The random number is drawn only for a cook who lacks a pit; about 3 of 10 updates then search.
  if (!needsFirePit || GetRandom().Float() >= searchProbability) return;
  CookSeat = spots.GetBlankInteractObject(FacilityType::FirePit, forStaff);
  if (CookSeat) SetTarget(CookSeat, byWalking);
}

std::string StaffController::SpeechKey(SpeechType type) const {
  if (type == SpeechType::Angry) return PickSpeechKey("Speech_Angry_");
  return PickSpeechKey(OutGameStage::Instance()->IngredientStock.IsSoldOut() ? "Speech_SoldOut_Staff_"
                                                                             : "Speech_Normal_Staff_");
}
