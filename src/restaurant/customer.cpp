/*
 * Moves a guest through his visit as a state machine: SetCustomerState starts the action of each
 * state, and OnUpdate advances the states that depend on time. After a wait at the door the guest
 * reserves a random free seat and walks there, and his arrival starts the order. While he waits
 * for a cook, LosePatience may send him away. Once he eats, the end of the work timer calls Pay,
 * which sells the dish and sends him to the door. The wait at the door and the patience share
 * `remainingWaitSeconds_`, so entering either state overwrites it.
 */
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
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/facility.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"

COMPONENT(CustomerController)

using enum CustomerState;

// The guest starts invisible, and FadeAtDoor raises his opacity from 0 on the next updates. The
// state comes last, since it starts the countdown at the door.
void CustomerController::Generate(Vec2 position, int customerKind) {
  CustomerNo = customerKind;
  Appear(position, SpriteManager::GetCustomerSprite(customerKind));
  fadeInOpacity_ = 0;
  SetVisibility(0);
  SetCustomerState(Entrance);
}

void CustomerController::Clear() {
  NPCController::Clear();
  OrderSeat = nullptr;
}

// Entering a state has side effects, so setting the same state again repeats them: Order, for
// example, draws a new patience and registers the order once more. `State` is assigned before the
// switch, so whatever the actions call already sees the new state.
void CustomerController::SetCustomerState(CustomerState state) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  State = state;
  switch (state) {
    case Entrance: {
      // The vector holds a range in seconds: x is the shortest wait and y the longest.
      const Vec2 waitRange = config.DefaultCustomerEntranceWaitTime;
      remainingWaitSeconds_ = GetRandom().Float(waitRange.x, waitRange.y);
      return;
    }
    case MoveToTable:
      OrderSeat =
          static_cast<InteractObject_Seat*>(stage.Interact.GetBlankInteractObject(FacilityType::Table, forCustomer));
      // Without a free seat the guest turns back at once, and the visit doesn't count for quests.
      if (!OrderSeat) return SetCustomerState(MoveToEntrance);
      SetTarget(OrderSeat, byWalking);
      return QuestManager::SendUserEventAction(UserEventType::CustomerVisit, 1);
    case Order:
      remainingWaitSeconds_ = GetRandom().Float(config.CustomerWaitTime.x, config.CustomerWaitTime.y);
      return stage.Staff.RegistOrder(*OrderSeat);
    case WaitFood: return SetFood(SelectedFoodID);
    case EatFood: {
      // The dish moves from the guest to the table: it is cleared here and set on the seat below,
      // where Pay removes it.
      SetFood(CurrencyType::None);
      SetState(NPCState::Eat);
      OrderSeat->SetTableFood(SelectedFoodID);
      const float speedBonus = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Customer_EatSpeed);
      // The bonus is a percentage taken off the eating time: with 8 seconds and a bonus of 25, the
      // guest eats for 8 * 75 / 100 = 6 seconds.
      return StartWork(config.DefaultEatTime * (100 - speedBonus) / 100, [this] { Pay(); });
    }
    case MoveToEntrance: {
      InteractObject* door = stage.Interact.GetBlankInteractObject(FacilityType::Entrance, forCustomer);
      return SetTarget(door, byWalking);
    }
  }
}

// Puts a guest directly into the middle of a visit. Entrance needs nothing here, because Generate
// has already started that state. A guest who should sit but finds no seat is treated as one who
// is leaving.
void CustomerController::SetPlace(CustomerState startState) {
  if (startState == Entrance) return;
  SetVisibility(1);
  OutGameStage& stage = *OutGameStage::Instance();
  auto* freeSeat =
      static_cast<InteractObject_Seat*>(stage.Interact.GetBlankInteractObject(FacilityType::Table, forCustomer));
  const bool mustSit = startState == Order || startState == WaitFood || startState == EatFood;
  if (mustSit && freeSeat) {
    OrderSeat = freeSeat;
    SetTarget(freeSeat, onlyReserve);
    // Arriving also registers an order. For a guest who already waits for food or eats, it must be
    // withdrawn below, or a cook would serve him again.
    freeSeat->ArriveNPC(*this);  // sets the state Order
    if (startState == Order) return;
    stage.Staff.DeregistOrder(*freeSeat);
    SetCustomerState(startState);
    // Gives guests who start with a meal different progress, so that they don't all pay at the
    // same moment. For a meal of 6 seconds the value lies between -1 and 5. The total is known
    // only after EatFood has started the work.
    if (startState == EatFood) SetWorkedSeconds(GetRandom().Float(-1, GetTotalWorkSeconds() - 1));
    return;
  }
  const bool findsNoSeat = mustSit && !freeSeat;
  const bool isLeaving = startState == MoveToEntrance || findsNoSeat;
  // Here the free seat is only the place from which a leaving guest starts. It must be set before
  // the state chooses the door as his target.
  if (isLeaving && freeSeat) TeleportTo(freeSeat->GetNPCPosition(*this));
  SetCustomerState(isLeaving ? MoveToEntrance : startState);
  TeleportToRandomPosition();
}

// ---- time ----

void CustomerController::OnUpdate(float seconds) {
  NPCController::OnUpdate(seconds);
  FadeAtDoor(seconds);
  if (State == Order) return LosePatience(seconds);
  if (State != Entrance) return;
  // Only a value below 0 ends the wait, so a guest whose countdown hits exactly 0 enters at the
  // next update.
  remainingWaitSeconds_ -= seconds;
  if (remainingWaitSeconds_ < 0) SetCustomerState(MoveToTable);
}

// Fades a guest in when he enters the restaurant, and out when he leaves.
void CustomerController::FadeAtDoor(float seconds) {
  constexpr float fadeInSeconds = 0.3f, fadeOutDistance = 0.8f;
  // In any state but Entrance the opacity is 1 at once, even if the wait at the door was shorter
  // than the fade.
  fadeInOpacity_ = State == Entrance ? std::min(fadeInOpacity_ + seconds / fadeInSeconds, 1.f) : 1;
  const bool isLeaving = State == MoveToEntrance;
  // A leaving guest fades by distance, not by time: with 0.4 left to the door he is at 0.4 / 0.8 =
  // 0.5.
  SetVisibility(isLeaving ? GetRemainingDistance() / fadeOutDistance : fadeInOpacity_);
}

// Reduces the patience of a guest who has ordered. He leaves when his patience ends, unless a cook is coming.
void CustomerController::LosePatience(float seconds) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  OutGameStage& stage = *OutGameStage::Instance();
  const float previousRemainingSeconds = remainingWaitSeconds_;
  // The limits are remaining seconds, not elapsed ones. A guest gets below the last limit and
  // stays only if a cook was coming at that moment. From then on he waits without losing patience.
  const bool isPatienceOver = previousRemainingSeconds <= config.CustomerWait03Sec;
  if (isPatienceOver) return;
  // While there are ingredients, patience runs ten times slower: 10 seconds of it last 100
  // seconds.
  const float patienceLossFactor = stage.IngredientStock.IsSoldOut() ? 1 : 0.1f;
  remainingWaitSeconds_ -= seconds * patienceLossFactor;
  // True only in the update that crosses the limit, so each remark is tried once. With a limit of
  // 5, the step from 5.02 to 4.99 counts, but the next one doesn't.
  const auto hasJustReached = [&](float secondsLimit) {
    return previousRemainingSeconds > secondsLimit && remainingWaitSeconds_ <= secondsLimit;
  };
  if (hasJustReached(config.CustomerWait01Sec)) SetSpeech(notCausedByTap, SpeechType::Wait01);
  if (hasJustReached(config.CustomerWait02Sec)) SetSpeech(notCausedByTap, SpeechType::Wait02);
  const bool isCookComing = bool(OrderSeat->Staff);
  if (!hasJustReached(config.CustomerWait03Sec) || isCookComing) return;
  // The guest must complain before he leaves, so he stays until he can speak.
  const bool hasComplained = SetSpeech(notCausedByTap, SpeechType::Wait03);
  // Restoring the old value lets the next update cross the limit again and retry the complaint.
  if (!hasComplained) return void(remainingWaitSeconds_ = previousRemainingSeconds);
  // Withdraws the order first, so that no cook is sent to a seat whose guest has gone.
  stage.Staff.DeregistOrder(*OrderSeat);
  SetCustomerState(MoveToEntrance);
}

void CustomerController::Pay() {
  OutGameStage& stage = *OutGameStage::Instance();
  InteractObject_Seat& seat = *OrderSeat;
  const CurrencyType ingredient = Function::GetIngredient(SelectedFoodID);
  SetCustomerState(MoveToEntrance);
  UserResourceData& resourceData = UserDataManager::UserResourceData;
  // The ability is a percentage: 15 becomes a probability of 0.15, and 0 never spares an
  // ingredient.
  const float freeDishProbability = RelicManager::GetRelicAbility(UpgradeAbilityType::OG_Staff_IngdFree) / 100;
  const bool needsNoIngredient = GetRandom().Float() < freeDishProbability;
  if (!needsNoIngredient && resourceData.GetCurrency(ingredient) > 0)
    resourceData.UseCurrency(ingredient, 1, "Og_Eat");
  else if (!needsNoIngredient)
    Log("{} was used up before its dish was eaten", Name(ingredient));
  // The dish is sold even if its ingredient was spared or had run out. The reservation of the
  // ingredient is also released in each case, or it would stay blocked.
  stage.Customer.SellDishes(*seat.Facility, SelectedFoodID, 1);
  stage.IngredientStock.RemovePreoccupation(ingredient);
  SoundManager::ActiveSound(SoundType::OutGame_EarnGold);
  seat.SetTableFood(CurrencyType::None);
}

// ---- speech ----

std::string CustomerController::SpeechKey(SpeechType type) const {
  // None asks for a remark that fits the current state, and is replaced before the switch. A guest
  // still at the door gets an empty key.
  if (type == SpeechType::None) {
    if (State == Entrance) return "";
    const bool hasGotDish = State == EatFood || State == MoveToEntrance;
    const bool waitsForSoldOutFood = State == Order && OutGameStage::Instance()->IngredientStock.IsSoldOut();
    type = hasGotDish ? SpeechType::Eat : waitsForSoldOutFood ? SpeechType::SoldOutFood : SpeechType::Normal;
  }
  switch (type) {
    case SpeechType::Eat: return PickSpeechKey("Speech_Eat_Customer_");
    case SpeechType::Angry: return PickSpeechKey("Speech_Angry_");
    case SpeechType::Wait01: return PickSpeechKey("Speech_Wait01_Customer_");
    case SpeechType::Wait02: return PickSpeechKey("Speech_Wait02_Customer_");
    case SpeechType::Wait03: return PickSpeechKey("Speech_Wait03_Customer_");
    case SpeechType::SoldOutFood: return PickSpeechKey("Speech_SoldOut_Customer_");
    case SpeechType::None:
    case SpeechType::Normal: break;
  }
  // The chapter is padded to three digits: chapter 3 gives the prefix
  // "Speech_Chpater_003_Customer_".
  return PickSpeechKey(fmt::format("Speech_Chpater_{:03}_Customer_", UserDataManager::SelectedChapterNo()));
}
