/*
 * Moves each registered target around the position that it had at registration, and puts it back
 * there when the time runs out or the shake is removed. Other changes to the position during a
 * shake are therefore overwritten.
 */
#include "media/shake_manager.h"

#include <algorithm>

COMPONENT(ShakeManager)

void ShakeManager::Shake::MoveTarget(Vec2 position) const {
  if (!Target) return;
  Local ? Target->SetPosition(position) : Target->SetWorldPosition(position);
}

void ShakeManager::RegistShake(Object& target, float amount, float duration, bool local) {
  const bool isAlreadyShaking =
      std::any_of(shakes_.begin(), shakes_.end(), [&](const Shake& shake) { return shake.Target == &target; });
  // A second shake would take the shifted position for the original one. The running shake is
  // neither extended nor strengthened.
  if (isAlreadyShaking) return;
  shakes_.push_back({target, local ? target.Position() : target.WorldPosition(), amount, duration, local});
}

void ShakeManager::DeregistShake(Object& target) {
  std::erase_if(shakes_, [&](const Shake& shake) {
    const bool isShakeOfTarget = shake.Target == &target;
    if (isShakeOfTarget) shake.MoveTarget(shake.OriginPosition);
    return isShakeOfTarget;
  });
}

void ShakeManager::Clear() {
  for (const Shake& shake : shakes_) shake.MoveTarget(shake.OriginPosition);
  shakes_.clear();
}

void ShakeManager::OnUpdate(float seconds) {
  for (Shake& shake : shakes_) {
    shake.Duration -= seconds;
    // The last frame uses no offset, which restores the position before the entry is erased below.
    const bool hasEnded = shake.Duration < 0;
    const Vec2 offset = hasEnded ? Vec2() : random_.GetPointInCircle(shake.Amount);
    shake.MoveTarget(shake.OriginPosition + offset);
  }
  std::erase_if(shakes_, [](const Shake& shake) { return shake.Duration < 0 || !shake.Target; });
}
