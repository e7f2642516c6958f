#include "media/effect_merge.h"

#include <algorithm>
#include <cmath>

#include "engine/base/ranges.h"
#include "engine/world/world.h"
#include "foundation/values/paths.h"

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
  move_ = false;
  curTime_ = curMoveLength_ = moveLength_ = 0;
}

void Effect_BezierFly::MoveStart() {
  move_ = true;
  SetTween(0);
}

void Effect_BezierFly::SetTween(float ratio) {
  ratio = std::clamp(ratio, 0.f, 1.f);
  Owner().SetWorldPosition(Function::GetBezier(startPosition_, middlePosition_, targetPosition_, ratio));
  Owner().SetScale(scaleCurve.At(ratio));
}

void Effect_BezierFly::Frame(float seconds) {
  if (!move_) return;
  const Time& time = GetWorld().time;
  if (ignoreTimeScale && time.scale <= 0) seconds = time.realFrame;
  curTime_ += seconds;
  curMoveLength_ += speedCurve.At(curTime_) * maxSpeed * seconds;
  const float ratio = moveLength_ > 0 ? curMoveLength_ / moveLength_ : 1;
  SetTween(ratio);
  if (ratio >= 1) EndBezierFly();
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
    moveLength_ += (next - last).Length();
    last = next;
  }
}

// Also before its first step, by where the arc leads from there.
void Effect_Merge::SetTween(float ratio) {
  Effect_BezierFly::SetTween(ratio);
  ratio = std::clamp(ratio, 0.f, 1.f);
  const Vec2 way = Lerp(middlePosition_ - startPosition_, targetPosition_ - middlePosition_, ratio);
  if (way != Vec2()) Owner().SetRotation(AngleOf(way) - 90);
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
    Callback();  // a clip without the event doesn't keep him waiting for ever
    ReturnEffect();
  });
}

void Effect_MergeTarget::Generate(MergeSlot place, int step) {
  slot_ = std::move(place);
  targetCharacter_ = slot_.hero();
  mergeCount_ = slot_.merge ? 2 : 0;
  const int lit = slot_.merge ? step + 1 : step;
  for (int i = 0; i < int(stars.size()); ++i)
    if (Object* star = stars[size_t(i)].Get()) {
      const float aside = float(i) - float(lit - 1) / 2;
      star->SetActive(i < lit);
      star->SetPosition({0.5f * aside, 0.07f * aside * aside});
    }
  for (Object* part : {starObject.Get(), effectObject.Get()})
    if (part) part->SetActive(false);
  if (effectObject) effectObject->SetScale(0.4f + 0.3f * float(lit));  // to come is less than to reach the top
  if (!slot_.merge) Play();
}

void Effect_MergeTarget::Clear() {
  slot_ = {};
  mergeCount_ = 0;
  if (animation_) animation_->Stop();
}

void Effect_MergeTarget::ArriveMergeEffect() {
  if (mergeCount_ <= 0 || --mergeCount_ > 0) return;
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
  const std::function<void()> merge = std::exchange(slot_.merge, nullptr);
  if (!merge) return;
  merge();
  targetCharacter_ = slot_.hero ? slot_.hero() : nullptr;
}

void Effect_MergeTarget::Frame(float) {
  if (slot_.hero && slot_.hero() != targetCharacter_.Get()) ReturnEffect();
}
