#include "media/effect_merge.h"

#include <algorithm>
#include <cmath>

#include "engine/base/ranges.h"
#include "engine/world/world.h"
#include "foundation/values/curves.h"

COMPONENT(Effect_BezierFly)
COMPONENT(Effect_Merge)
COMPONENT(Effect_MergeTarget)
RANGES(Effect_BezierFly, {"maxSpeed", 0.1, 1000})

// ---- flights ----

void Effect_BezierFly::Generate(Vec2 start, Vec2 target) {
  startPosition_ = start;
  targetPosition_ = target;
  middlePosition_ = (start + target) / 2;
  SetMiddlePosition();
  MoveStart();
}

void Effect_BezierFly::Clear() {
  isMoving_ = false;
  flightTime_ = flownDistance_ = totalDistance_ = 0;
}

void Effect_BezierFly::MoveStart() {
  isMoving_ = true;
  SetTween(0);
}

void Effect_BezierFly::SetTween(float progress) {
  progress = std::clamp(progress, 0.f, 1.f);
  Owner().SetWorldPosition(Function::GetBezier(startPosition_, middlePosition_, targetPosition_, progress));
  Owner().SetScale(scaleCurve.GetValue(progress));
}

void Effect_BezierFly::Frame(float seconds) {
  if (!isMoving_) return;
  const Time& time = GetWorld().time;
  if (ignoreTimeScale && time.scale <= 0) seconds = time.realFrameSeconds;
  flightTime_ += seconds;
  flownDistance_ += speedCurve.GetValue(flightTime_) * maxSpeed * seconds;
  const float progress = totalDistance_ > 0 ? flownDistance_ / totalDistance_ : 1;
  SetTween(progress);
  if (progress >= 1) EndBezierFly();
}

// ---- sparks ----

void Effect_Merge::Generate(Vec2 start, Vec2 target, Effect_MergeTarget* marker) {
  target_ = marker;
  Effect_BezierFly::Generate(start, target);
}

void Effect_Merge::Clear() {
  target_ = nullptr;
  Effect_BezierFly::Clear();
}

void Effect_Merge::SetMiddlePosition() {
  middlePosition_ = (startPosition_ + targetPosition_) / 2 + Vec2{0, height};
  Vec2 last = startPosition_;
  for (int i = 1; i <= 60; ++i) {
    const Vec2 next = Function::GetBezier(startPosition_, middlePosition_, targetPosition_, float(i) / 60);
    totalDistance_ += (next - last).Length();
    last = next;
  }
}

// Rotates the spark along the arc, also before the spark has moved.
void Effect_Merge::SetTween(float progress) {
  Effect_BezierFly::SetTween(progress);
  progress = std::clamp(progress, 0.f, 1.f);
  const Vec2 direction = Lerp(middlePosition_ - startPosition_, targetPosition_ - middlePosition_, progress);
  if (direction != Vec2()) Owner().SetRotation(AngleOf(direction) - 90);
}

void Effect_Merge::EndBezierFly() {
  if (target_) target_->ArriveMergeEffect();
  ReturnEffect();
}

// ---- markers ----

void Effect_MergeTarget::Initialize() {
  animation_ = Owner().Get<ClipPlayer>();
  if (!animation_) return;
  Listen(animation_->event, [this](const ClipEvent& event) {
    if (event.name == "Callback") Callback();
  });
  Listen(animation_->ended, [this] {
    Callback();  // also merges if the clip has no "Callback" event, or the merge would never end
    ReturnEffect();
  });
}

void Effect_MergeTarget::Generate(MergeSlot slot, int step) {
  slot_ = std::move(slot);
  targetCharacter_ = slot_.findHero();
  flyingSparks_ = slot_.changeHero ? 2 : 0;
  const int starCount = slot_.changeHero ? step + 1 : step;
  for (int i = 0; i < int(stars.size()); ++i)
    if (Object* star = stars[size_t(i)].Get()) {
      const float offset = float(i) - float(starCount - 1) / 2;
      star->SetActive(i < starCount);
      star->SetPosition({0.5f * offset, 0.07f * offset * offset});
    }
  for (Object* part : {starObject.Get(), effectObject.Get()})
    if (part) part->SetActive(false);
  // The higher the hero's step, the larger the burst.
  if (effectObject) effectObject->SetScale(0.4f + 0.3f * float(starCount));
  if (!slot_.changeHero) Play();
}

void Effect_MergeTarget::Clear() {
  slot_ = {};
  flyingSparks_ = 0;
  if (animation_) animation_->Stop();
}

void Effect_MergeTarget::ArriveMergeEffect() {
  if (flyingSparks_ <= 0 || --flyingSparks_ > 0) return;
  if (!slot_.isQuick || !slot_.isQuick()) return Play();
  Callback();
  ReturnEffect();
}

void Effect_MergeTarget::Play() {
  if (animation_) return animation_->Play();
  Callback();
  ReturnEffect();
}

void Effect_MergeTarget::Callback() {
  const std::function<void()> merge = std::exchange(slot_.changeHero, nullptr);
  if (!merge) return;
  merge();
  targetCharacter_ = slot_.findHero ? slot_.findHero() : nullptr;
}

void Effect_MergeTarget::Frame(float) {
  if (slot_.findHero && slot_.findHero() != targetCharacter_.Get()) ReturnEffect();
}
