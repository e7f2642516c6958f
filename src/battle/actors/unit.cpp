/*
 * Passes a unit's lifecycle calls on to the sub-controllers that Initialize finds in its object
 * tree, hidden ones included. Initialize must run first, because the other calls loop over the
 * list it fills.
 */
#include "battle/actors/unit.h"

void UnitController::Initialize() {
  subControllers_ = Owner().GetAllInTree<UnitSubController>(includeHidden);
  for (UnitSubController* subController : subControllers_) subController->Initialize(*this);
}

void UnitController::Generate() {
  for (UnitSubController* subController : subControllers_) subController->Generate();
}

void UnitController::Clear() {
  for (UnitSubController* subController : subControllers_) subController->Clear();
}

void UnitController::SetGameState(InGameState newState) {
  for (UnitSubController* subController : subControllers_) subController->SetGameState(newState);
}

void UnitAttackController::SetEnableAttack(bool enable) {
  // A unit with AttackDelay 0 stays disabled even for `true`, so AttackDelay must be set before
  // Generate calls this.
  EnableAttack = enable && Owner().Get<UnitStatusController>()->AttackDelay > 0;
}

void UnitAttackController::SetGameState(InGameState newState) {
  if (newState == InGameState::GameEnd) EnableAttack = false;
}

void UnitStateController::Initialize(UnitController& unit) {
  UnitSubController::Initialize(unit);
  animator_ = GetOrAdd<Animator>(Owner());
  Listen(animator_->event, [this](const ClipEvent& event) {
    if (event.name == "Hit") SendNormalAttack();
  });
}

void UnitStateController::Clear() {
  // SetAnimated(false) may have frozen the animator, and a unit from the pool must not start
  // frozen.
  animator_->SetEnabled(true);
  constexpr bool isForced = true;  // also leaves the state Dead
  SetState(UnitState::Idle, isForced);
}

void UnitStateController::SetState(UnitState state, bool forced) {
  // Without `forced`, repeating the present state doesn't touch the animator.
  if (state == State && !forced) return;
  State = state;
  if (state == UnitState::Dead)
    animator_->PlayState("Dead");
  else
    animator_->SetIntParameter("State", int(state));
}
