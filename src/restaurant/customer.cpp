#include "restaurant/customer.h"

#include <fmt/format.h>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/chance.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/facility.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"

COMPONENT(CustomerController)

using enum CustomerState;

void CustomerController::Generate(Vec2 position, int customerNo) {
  CustomerNo = customerNo;
  Appear(position, SpriteManager::GetCustomerSprite(customerNo));
  inside_ = 0;
  SetVisibility(0);
  SetCustomerState(Entrance);
}

void CustomerController::Clear() {
  NPCController::Clear();
  OrderSeat = nullptr;
}

void CustomerController::SetCustomerState(CustomerState state) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  State = state;
  switch (state) {
    case Entrance: {
      const Vec2 range = config.DefaultCustomerEntranceWaitTime;
      time_ = GetRandom().Float(range.x, range.y);
      return;
    }
    case MoveToTable:
      OrderSeat = static_cast<InteractObject_Seat*>(stage.Interact.GetBlankInteractObject(FacilityType::Table, false));
      if (!OrderSeat) return SetCustomerState(MoveToEntrance);
      SetTarget(OrderSeat, true);
      return QuestManager::SendUserEventAction(UserEventType::CustomerVisit, 1);
    case Order:
      time_ = GetRandom().Float(config.CustomerWaitTime.x, config.CustomerWaitTime.y);
      return stage.Staff.RegistOrder(*OrderSeat);
    case WaitFood: return SetFood(SelectedFoodID);
    case EatFood: {
      SetFood(CurrencyType::None);
      SetState(NPCState::Eat);
      OrderSeat->SetTableFood(SelectedFoodID);
      const float faster = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Customer_EatSpeed);
      return Work(config.DefaultEatTime * (100 - faster) / 100, [this] { Pay(); });
    }
    case MoveToEntrance: return SetTarget(stage.Interact.GetBlankInteractObject(FacilityType::Entrance, false), true);
  }
}

void CustomerController::SetPlace(CustomerState state) {
  if (state == Entrance) return;
  SetVisibility(1);
  OutGameStage& stage = *OutGameStage::Instance();
  auto* seat = static_cast<InteractObject_Seat*>(stage.Interact.GetBlankInteractObject(FacilityType::Table, false));
  if (state == MoveToEntrance && seat) TeleportTo(seat->GetNPCPosition(*this));  // he comes from there
  if (state == Order || state == WaitFood || state == EatFood) {
    if (seat) {
      OrderSeat = seat;
      SetTarget(seat, false);
      seat->ArriveNPC(*this);
      if (state == Order) return;
      stage.Staff.DeregistOrder(*seat);
      SetCustomerState(state);
      if (state == EatFood) SetWorked(GetRandom().Float(-1, WorkTime() - 1));
      return;
    }
    state = MoveToEntrance;
  }
  SetCustomerState(state);
  TeleportToRandomPosition();
}

// ---- time ----

void CustomerController::Frame(float seconds) {
  NPCController::Frame(seconds);
  UseDoor(seconds);
  if (State == Entrance && (time_ -= seconds) < 0) return SetCustomerState(MoveToTable);
  if (State == Order) LosePatience(seconds);
}

// In wide windows it is in sight: nobody may turn into the next one there.
void CustomerController::UseDoor(float seconds) {
  constexpr float step = 0.8f, time = 0.3f;
  inside_ = State == Entrance ? std::min(inside_ + seconds / time, 1.f) : 1;
  SetVisibility(State == MoveToEntrance ? GetRemainingDistance() / step : inside_);
}

// Ten times as fast if there is nothing to cook for him. Whoever sees somebody coming stays.
void CustomerController::LosePatience(float seconds) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  const float before = time_;
  if (before <= config.CustomerWait03Sec) return;
  time_ -= stage.Ingredient.IsSoldOut() ? seconds : seconds * 0.1f;
  const auto falls = [&](float limit) { return before > limit && time_ <= limit; };
  if (falls(config.CustomerWait01Sec)) SetSpeech(false, SpeechType::Wait01);
  if (falls(config.CustomerWait02Sec)) SetSpeech(false, SpeechType::Wait02);
  if (!falls(config.CustomerWait03Sec) || OrderSeat->Staff) return;
  if (!SetSpeech(false, SpeechType::Wait03)) return void(time_ = before);  // he says so before he goes
  stage.Staff.DeregistOrder(*OrderSeat);
  SetCustomerState(MoveToEntrance);
}

void CustomerController::Pay() {
  OutGameStage& stage = *OutGameStage::Instance();
  InteractObject_Seat& seat = *OrderSeat;
  const CurrencyType ingredient = Function::GetIngredient(SelectedFoodID);
  SetCustomerState(MoveToEntrance);
  UserResourceData& owned = UserDataManager::UserResourceData;
  const bool isFree = GetRandom().Float() < RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_IngdFree) / 100;
  if (!isFree && owned.GetCurrency(ingredient) > 0)
    owned.UseCurrency(ingredient, 1, "Og_Eat");
  else if (!isFree)
    Log("{} was gone before its dish was eaten", Name(ingredient));
  const bool paysTwice =
      GetRandom().Float() < RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Customer_DoublePay) / 100;
  const BigInteger price = OutGameCustomerController::RollPayment(SelectedFoodID, paysTwice ? 2 : 1);
  UserDataManager::UserRestaurantData.AddTableGold(seat.Facility->facilityNo, price);
  seat.Facility->AddTip();
  stage.Ingredient.RemovePreoccupation(ingredient);
  SoundManager::ActiveSound(SoundType::OutGame_EarnGold);
  stage.SendSales(SelectedFoodID, 1, price);
  seat.SetTableFood(CurrencyType::None);
}

// ---- speech ----

std::string CustomerController::SpeechKey(SpeechType type) const {
  if (type == SpeechType::None) {
    if (State == Entrance) return "";
    if (State == EatFood || State == MoveToEntrance)
      type = SpeechType::Eat;
    else
      type = State == Order && OutGameStage::Instance()->Ingredient.IsSoldOut() ? SpeechType::SoldOutFood
                                                                                : SpeechType::Normal;
  }
  switch (type) {
    case SpeechType::Eat: return PickLine("Speech_Eat_Customer_");
    case SpeechType::Angry: return PickLine("Speech_Angry_");
    case SpeechType::Wait01: return PickLine("Speech_Wait01_Customer_");
    case SpeechType::Wait02: return PickLine("Speech_Wait02_Customer_");
    case SpeechType::Wait03: return PickLine("Speech_Wait03_Customer_");
    case SpeechType::SoldOutFood: return PickLine("Speech_SoldOut_Customer_");
    case SpeechType::None:
    case SpeechType::Normal: break;
  }
  return PickLine(fmt::format("Speech_Chpater_{:03}_Customer_", UserDataManager::SelectedChapterNo()));
}
