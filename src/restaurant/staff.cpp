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

void StaffController::TakeOrder(InteractObject_Seat& seat, CurrencyType food) {
  OrderSeat = &seat;
  seat.Customer->SelectedFoodID = food;
  State = MoveToOrder;
  SetTarget(&seat, true);
}

void StaffController::SetPlace(InteractObject_Seat& seat) {
  OrderSeat = &seat;
  SetTarget(&seat, false);
  SetStaffState(MoveToCook);
}

void StaffController::SetStaffState(StaffState state) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  State = state;
  switch (state) {
    case Wait: {
      idleTime_ = GetRandom().Float(3, 8);
      return stage.Staff.RegistWaitStaff(*this);
    }
    case Order:
      SetState(NPCState::Order);
      return Work(config.DefaultOrderTime, [this] {
        OrderSeat->Customer->SetCustomerState(CustomerState::WaitFood);
        SetStaffState(MoveToCook);
      });
    case MoveToCook:
      CookSeat = stage.Interact.GetBlankInteractObject(FacilityType::FirePit, true);
      return SetTarget(CookSeat ? CookSeat : stage.Interact.GetBlankInteractObject(FacilityType::StaffWait, true),
                       true);
    case Cook: {
      const float speedBonus = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_CookSpeed);
      const float time = config.DefaultCookTime * (100 - speedBonus) / 100;
      SetState(NPCState::Cook);
      cookingSound_ = SoundManager::ActiveSound(SoundType::OutGame_Cooking);
      return Work(time, [this] {
        cookingSound_.Stop();  // the sound may be shorter or longer than the work if the restaurant's speed has changed
        CookSeat = nullptr;
        SetFood(OrderSeat->Customer->SelectedFoodID);
        SetStaffState(Serving);
      });
    }
    case Serving: return SetTarget(OrderSeat, true);
    case MoveToWait:
      stage.Staff.RegistWaitStaff(*this);  // registered before he arrives, so that he can get an order on the way
      return SetTarget(stage.Interact.GetBlankInteractObject(FacilityType::StaffWait, true), true);
    case None:
    case MoveToOrder: return;
  }
}

void StaffController::ArriveTarget() {
  switch (State) {
    case MoveToOrder: return SetStaffState(OrderSeat ? Order : MoveToWait);
    case MoveToCook:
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

// Cooks without a free fire pit try again at random times. Idle cooks walk to another spot after some seconds, so that
// the restaurant looks alive even if nothing can be cooked.
void StaffController::Frame(float seconds) {
  NPCController::Frame(seconds);
  if (State == Wait && (idleTime_ -= seconds) < 0 &&
      OutGameStage::Instance()->Interact.GetBlankInteractObject(FacilityType::StaffWait, true))
    return SetStaffState(MoveToWait);
  if (State != MoveToCook || CookSeat || GetRandom().Float() >= 0.3f) return;
  CookSeat = OutGameStage::Instance()->Interact.GetBlankInteractObject(FacilityType::FirePit, true);
  if (CookSeat) SetTarget(CookSeat, true);
}

std::string StaffController::SpeechKey(SpeechType type) const {
  if (type == SpeechType::Angry) return PickLine("Speech_Angry_");
  return PickLine(OutGameStage::Instance()->Ingredient.IsSoldOut() ? "Speech_SoldOut_Staff_" : "Speech_Normal_Staff_");
}
