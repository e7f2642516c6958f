#include "battle/actors/unit.h"

void UnitController::Initialize() {
  parts_ = Owner().GetAllInTree<UnitSubController>(true);
  for (UnitSubController* part : parts_) part->Initialize(*this);
}

void UnitController::Generate() {
  for (UnitSubController* part : parts_) part->Generate();
}

void UnitController::Clear() {
  for (UnitSubController* part : parts_) part->Clear();
}

void UnitController::SetGameState(InGameState command) {
  for (UnitSubController* part : parts_) part->SetGameState(command);
}

void UnitAttackController::SetEnableAttack(bool enable) {
  EnableAttack = enable && Owner().Get<UnitStatusController>()->AttackDelay > 0;
}

void UnitAttackController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) EnableAttack = false;
}

void UnitStateController::Initialize(UnitController& unit) {
  UnitSubController::Initialize(unit);
  animator_ = GetOrAdd<Animator>(Owner());
  Listen(animator_->event, [this](const ClipEvent& event) {
    if (event.name == "Hit") SendNormalAttack();
  });
}

void UnitStateController::Clear() {
  animator_->SetEnabled(true);
  SetState(UnitState::Idle, true);
}

void UnitStateController::SetState(UnitState state, bool forced) {
  if (state == State && !forced) return;
  State = state;
  if (state == UnitState::Dead)
    animator_->PlayState("Dead");
  else
    animator_->SetNumber("State", int(state));
}
