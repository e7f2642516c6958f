#include "media/shake_manager.h"

#include <algorithm>

COMPONENT(ShakeManager)

void ShakeManager::Shake::MoveTarget(Vec2 position) const {
  if (!Target) return;
  Local ? Target->SetPosition(position) : Target->SetWorldPosition(position);
}

void ShakeManager::RegistShake(Object& target, float amount, float duration, bool local) {
  if (std::any_of(shakes_.begin(), shakes_.end(), [&](const Shake& shake) { return shake.Target == &target; })) return;
  shakes_.push_back({target, local ? target.Position() : target.WorldPosition(), amount, duration, local});
}

void ShakeManager::DeregistShake(Object& target) {
  std::erase_if(shakes_, [&](const Shake& shake) {
    if (!(shake.Target == &target)) return false;
    shake.MoveTarget(shake.OriginPosition);
    return true;
  });
}

void ShakeManager::Clear() {
  for (const Shake& shake : shakes_) shake.MoveTarget(shake.OriginPosition);
  shakes_.clear();
}

void ShakeManager::Frame(float seconds) {
  for (Shake& shake : shakes_) {
    shake.Duration -= seconds;
    const Vec2 offset = shake.Duration < 0 ? Vec2() : random_.GetPointInCircle(shake.Amount);
    shake.MoveTarget(shake.OriginPosition + offset);
  }
  std::erase_if(shakes_, [](const Shake& shake) { return shake.Duration < 0 || !shake.Target; });
}
