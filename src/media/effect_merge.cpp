/*
 * Runs the flights of sparks and the marker that they fly to. A flight adds up speed times frame
 * time and divides the distance by the length of the arc; this progress places the object on the
 * curve and, at 1, calls EndBezierFly. A spark then reports to its marker, which counts the
 * arrivals down and plays its clip or finishes the merge directly. The clip's event, its end and
 * the direct path may each call Callback, because the first call takes finishMerge out of the
 * stored functions.
 */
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
  // Must come before MoveStart, whose SetTween(0) already reads the middle position. Effect_Merge
  // also sets totalDistance_ here.
  SetMiddlePosition();
  MoveStart();
}

// Generate doesn't reset the time and the distance of a flight, so a reused object needs this call
// before it flies again.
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

void Effect_BezierFly::OnUpdate(float seconds) {
  if (!isMoving_) return;
  const Time& worldTime = GetWorld().time;
  if (ignoreTimeScale && worldTime.scale <= 0) seconds = worldTime.realFrameSeconds;
  flightTime_ += seconds;
  // With a maxSpeed of 10, a curve value of 0.5 and a frame of 0.02 seconds, the flight gains 0.1
  // units.
  flownDistance_ += speedCurve.GetValue(flightTime_) * maxSpeed * seconds;
  // A flight without a length counts as complete at its first update, which also avoids a division
  // by zero.
  const float progress = totalDistance_ > 0 ? flownDistance_ / totalDistance_ : 1;
  SetTween(progress);
  if (progress >= 1) EndBezierFly();
}

// ---- sparks ----

void Effect_Merge::Generate(Vec2 start, Vec2 target, Effect_MergeTarget* marker) {
  targetMarker_ = marker;
  Effect_BezierFly::Generate(start, target);
}

void Effect_Merge::Clear() {
  targetMarker_ = nullptr;
  Effect_BezierFly::Clear();
}

// Adds up 60 straight sections, because the length of the curve is only needed approximately, to
// turn a flown distance into progress.
static float GetBezierLength(Vec2 start, Vec2 middle, Vec2 target) {
  constexpr int sectionCount = 60;
  float length = 0;
  Vec2 sectionStart = start;
  for (int i = 1; i <= sectionCount; ++i) {
    const Vec2 sectionEnd = Function::GetBezier(start, middle, target, float(i) / sectionCount);
    length += (sectionEnd - sectionStart).Length();
    sectionStart = sectionEnd;
  }
  return length;
}

void Effect_Merge::SetMiddlePosition() {
  // `height` lifts the control point, and the curve rises half as far: with a height of 2, it
  // passes 1 unit above the center between start and target.
  middlePosition_ = (startPosition_ + targetPosition_) / 2 + Vec2{0, height};
  totalDistance_ = GetBezierLength(startPosition_, middlePosition_, targetPosition_);
}

// Moves the spark along its arc, and points it in the direction of the flight.
void Effect_Merge::SetTween(float progress) {
  Effect_BezierFly::SetTween(progress);
  progress = std::clamp(progress, 0.f, 1.f);
  // This blend has the direction of the curve's tangent at `progress`. An angle of 90 becomes a
  // rotation of 0, so the spark's image has to point up when it isn't rotated.
  const Vec2 flightDirection = Lerp(middlePosition_ - startPosition_, targetPosition_ - middlePosition_, progress);
  if (flightDirection != Vec2()) Owner().SetRotation(AngleOf(flightDirection) - 90);
}

void Effect_Merge::EndBezierFly() {
  if (targetMarker_) targetMarker_->ArriveMergeEffect();
  ReturnEffect();
}

// ---- markers ----

void Effect_MergeTarget::Initialize() {
  animationPlayer_ = Owner().Get<ClipPlayer>();
  if (!animationPlayer_) return;
  Listen(animationPlayer_->event, [this](const ClipEvent& event) {
    if (event.name == "Callback") Callback();
  });
  Listen(animationPlayer_->ended, [this] {
    Callback();  // if the clip has no event "Callback", the hero changes at the end of the clip
    ReturnEffect();
  });
}

void Effect_MergeTarget::Generate(MergeSlotCallbacks slotCallbacks, int currentStarCount) {
  slotCallbacks_ = std::move(slotCallbacks);
  // getHeroInSlot must be set, because it is called here without a check. OnUpdate compares later
  // results with this hero.
  targetHero_ = slotCallbacks_.getHeroInSlot();
  const bool isMerge = bool(slotCallbacks_.finishMerge);
  flyingSparkCount_ = isMerge ? 2 : 0;
  const int starCount = isMerge ? currentStarCount + 1 : currentStarCount;
  constexpr float starDistance = 0.5f, rowCurvature = 0.07f;
  for (int i = 0; i < int(stars.size()); ++i)
    if (Object* star = stars[size_t(i)].Get()) {
      // Centers the row. Three stars get the offsets -1, 0 and 1, so they are 0.5 units apart and
      // the outer two are 0.07 units higher.
      const float offsetFromCenter = float(i) - float(starCount - 1) / 2;
      star->SetActive(i < starCount);
      star->SetPosition({starDistance * offsetFromCenter, rowCurvature * offsetFromCenter * offsetFromCenter});
    }
  for (Object* hiddenObject : {starRow.Get(), lightBurst.Get()})
    if (hiddenObject) hiddenObject->SetActive(false);
  // A hero with a higher step gets a larger burst of light.
  if (lightBurst) lightBurst->SetScale(0.4f + 0.3f * float(starCount));
  if (!isMerge) Play();
}

void Effect_MergeTarget::Clear() {
  slotCallbacks_ = {};
  flyingSparkCount_ = 0;
  if (animationPlayer_) animationPlayer_->Stop();
}

void Effect_MergeTarget::ArriveMergeEffect() {
  // After Clear the count is 0, so a late spark can't start the clip.
  if (flyingSparkCount_ <= 0) return;
  --flyingSparkCount_;
  const bool haveAllSparksArrived = flyingSparkCount_ == 0;
  if (!haveAllSparksArrived) return;
  const bool skipsMergeAnimation = slotCallbacks_.skipsMergeAnimation && slotCallbacks_.skipsMergeAnimation();
  if (!skipsMergeAnimation) return Play();
  Callback();
  ReturnEffect();
}

void Effect_MergeTarget::Play() {
  // Without a ClipPlayer, neither the event nor the end of a clip would come, so the merge is
  // finished at once.
  if (animationPlayer_) return animationPlayer_->Play();
  Callback();
  ReturnEffect();
}

// Replaces the hero with the hero of the next step. Only the first call has an effect.
void Effect_MergeTarget::Callback() {
  const std::function<void()> finishMerge = std::exchange(slotCallbacks_.finishMerge, nullptr);
  if (!finishMerge) return;
  finishMerge();
  // The slot now holds another hero. Without this update, OnUpdate would take it for a replacement
  // and return the marker before its clip ends.
  targetHero_ = slotCallbacks_.getHeroInSlot ? slotCallbacks_.getHeroInSlot() : nullptr;
}

void Effect_MergeTarget::OnUpdate(float) {
  if (slotCallbacks_.getHeroInSlot && slotCallbacks_.getHeroInSlot() != targetHero_.Get()) ReturnEffect();
}
