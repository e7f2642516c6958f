#include "restaurant/customer.h"

#include <fmt/format.h>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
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
  fadeIn_ = 0;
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
      remainingTime_ = GetRandom().Float(range.x, range.y);
      return;
    }
    case MoveToTable:
      OrderSeat = static_cast<InteractObject_Seat*>(stage.Interact.GetBlankInteractObject(FacilityType::Table, false));
      if (!OrderSeat) return SetCustomerState(MoveToEntrance);
      SetTarget(OrderSeat, true);
      return QuestManager::SendUserEventAction(UserEventType::CustomerVisit, 1);
    case Order:
      remainingTime_ = GetRandom().Float(config.CustomerWaitTime.x, config.CustomerWaitTime.y);
      return stage.Staff.RegistOrder(*OrderSeat);
    case WaitFood: return SetFood(SelectedFoodID);
    case EatFood: {
      SetFood(CurrencyType::None);
      SetState(NPCState::Eat);
      OrderSeat->SetTableFood(SelectedFoodID);
      const float speedBonus = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Customer_EatSpeed);
      return Work(config.DefaultEatTime * (100 - speedBonus) / 100, [this] { Pay(); });
    }
    case MoveToEntrance: return SetTarget(stage.Interact.GetBlankInteractObject(FacilityType::Entrance, false), true);
  }
}

void CustomerController::SetPlace(CustomerState state) {
  if (state == Entrance) return;
  SetVisibility(1);
  OutGameStage& stage = *OutGameStage::Instance();
  auto* seat = static_cast<InteractObject_Seat*>(stage.Interact.GetBlankInteractObject(FacilityType::Table, false));
  if (state == MoveToEntrance && seat) TeleportTo(seat->GetNPCPosition(*this));  // he leaves from this seat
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
  FadeAtDoor(seconds);
  if (State == Entrance && (remainingTime_ -= seconds) < 0) return SetCustomerState(MoveToTable);
  if (State == Order) LosePatience(seconds);
}

// Fades guests in and out at the door, which is visible in wide windows. Otherwise the player would see a leaving guest
// turn into the next one.
void CustomerController::FadeAtDoor(float seconds) {
  constexpr float fadeDistance = 0.8f, fadeTime = 0.3f;
  fadeIn_ = State == Entrance ? std::min(fadeIn_ + seconds / fadeTime, 1.f) : 1;
  SetVisibility(State == MoveToEntrance ? GetRemainingDistance() / fadeDistance : fadeIn_);
}

// A guest loses patience ten times as fast if all ingredients are used up. He doesn't leave while a cook is on the way
// to him.
void CustomerController::LosePatience(float seconds) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  const float previousTime = remainingTime_;
  if (previousTime <= config.CustomerWait03Sec) return;
  remainingTime_ -= stage.Ingredient.IsSoldOut() ? seconds : seconds * 0.1f;
  const auto hasPassed = [&](float limit) { return previousTime > limit && remainingTime_ <= limit; };
  if (hasPassed(config.CustomerWait01Sec)) SetSpeech(false, SpeechType::Wait01);
  if (hasPassed(config.CustomerWait02Sec)) SetSpeech(false, SpeechType::Wait02);
  if (!hasPassed(config.CustomerWait03Sec) || OrderSeat->Staff) return;
  // He says this line before he leaves. If he can't speak now, he tries it again in the next frame.
  if (!SetSpeech(false, SpeechType::Wait03)) return void(remainingTime_ = previousTime);
  stage.Staff.DeregistOrder(*OrderSeat);
  SetCustomerState(MoveToEntrance);
}

void CustomerController::Pay() {
  OutGameStage& stage = *OutGameStage::Instance();
  InteractObject_Seat& seat = *OrderSeat;
  const CurrencyType ingredient = Function::GetIngredient(SelectedFoodID);
  SetCustomerState(MoveToEntrance);
  UserResourceData& resourceData = UserDataManager::UserResourceData;
  const bool isFree = GetRandom().Float() < RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_IngdFree) / 100;
  if (!isFree && resourceData.GetCurrency(ingredient) > 0)
    resourceData.UseCurrency(ingredient, 1, "Og_Eat");
  else if (!isFree)
    Log("{} was used up before its dish was eaten", Name(ingredient));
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
