/*
 * Moves reward icons through three phases: burst, wait and exit. The base class advances the
 * phases in its update and reads its curves at the seconds since the phase began. The flying icon
 * replaces only the exit: it heads for the currency display as long as it holds a handle to it,
 * and falls back to shrinking once that handle is null. Its reward stays registered as delayed
 * until Clear removes it.
 */
#include "media/currency_fly.h"

#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"

COMPONENT(Effect_Resource_Spread)
COMPONENT(Effect_Resource_SpreadFly)

// ---- the burst ----

Vec2 Effect_Resource_Spread::MirrorLandingIntoView(Vec2 start, Vec2 landing, const Rect& view) {
  // Each axis is mirrored separately, which keeps the distance from the start. If the view ends at
  // x = 500, a burst from 450 to 600 lands at 2 * 450 - 600 = 300, and y stays the same.
  const bool isLeftOrRightOfView = landing.x < view.min.x || landing.x > view.max.x;
  const bool isAboveOrBelowView = landing.y < view.min.y || landing.y > view.max.y;
  const Vec2 mirroredLanding = start * 2 - landing;
  return {isLeftOrRightOfView ? mirroredLanding.x : landing.x, isAboveOrBelowView ? mirroredLanding.y : landing.y};
}

void Effect_Resource_Spread::Generate(Vec2 start, Vec2 distanceRange) {
  // The random point supplies only the direction; the length is drawn separately from the range.
  StartBurst(start, GetRandom().GetPointInCircle().Normalized() * GetRandom().Float(distanceRange.x, distanceRange.y));
}

void Effect_Resource_Spread::StartBurst(Vec2 start, Vec2 landingOffset) {
  // Positions are measured from the middle of the canvas, so the view reaches half its size to
  // each side.
  const Vec2 canvasCorner = Canvas::Size() / 2;
  startPosition_ = start;
  landingPosition_ = MirrorLandingIntoView(start, start + landingOffset, {-canvasCorner, canvasCorner});
  // Phase, time and scale are all reset, so a burst can also start on an icon that has already
  // shrunk.
  phase_ = Phase::Burst;
  phaseSeconds_ = 0;
  Owner().SetPosition(start);
  Owner().SetScale(1);
}

void Effect_Resource_Spread::OnUpdate(float seconds) {
  if (ignoreTimeScale) seconds = GetWorld().time.realFrameSeconds;
  phaseSeconds_ += seconds;
  if (phase_ == Phase::Exit) return UpdateExitAnimation(seconds);
  if (phase_ == Phase::Wait) {
    if (phaseSeconds_ >= waitTime) StartExitAnimation();
    return;
  }
  const float progress = spreadMoveCurve.GetValue(phaseSeconds_);
  Owner().SetPosition(Lerp(startPosition_, landingPosition_, std::clamp(progress, 0.f, 1.f)));
  if (bounceTarget) bounceTarget->SetPosition({0, spreadBounceCurve.GetValue(progress)});
  // The curve decides when the burst ends, not a fixed duration. If it never reached 1, the icon
  // would stay in this phase. The position is clamped, but this test uses the raw progress.
  const bool hasLanded = progress >= 1;
  if (hasLanded) phase_ = Phase::Wait, phaseSeconds_ = 0;
}

void Effect_Resource_Spread::UpdateExitAnimation(float) {
  constexpr float minVisibleScale = 0.05f;
  const float scale = scaleCurve.GetValue(phaseSeconds_);
  Owner().SetScale(scale);
  // The icon is returned only when the curve falls below this scale, so `scaleCurve` has to end
  // lower than 0.05.
  if (scale < minVisibleScale) ReturnEffect();
}

// ---- the flight ----

void Effect_Resource_SpreadFly::Generate(::CurrencyType currencyType, int flyingRewardId,
                                         const Object& currencyDisplay) {
  currencyType_ = currencyType;
  flyingRewardId_ = flyingRewardId;
  currencyDisplay_ = Box::Find(currencyDisplay);
  if (Image* icon = Owner().Find<Image>("Icon")) icon->SetPicture(SpriteManager::GetSprite(currencyType));
  const Vec2 spreadDistance{GetRandom().Float(spreadRangeX.x, spreadRangeX.y),
                            GetRandom().Float(spreadRangeY.x, spreadRangeY.y)};
  const Vec2 direction = GetRandom().GetPointInCircle().Normalized();
  // The current position is the start of the burst, so it must be set before this call. Each axis
  // has its own distance: direction (0.6, 0.8) with distances (200, 60) gives the offset (120,
  // 48).
  StartBurst(Owner().Position(), direction.Times(spreadDistance));
}

void Effect_Resource_SpreadFly::OnUpdate(float seconds) {
  const auto* flyingRewards = UserDataManager::UserResourceData.DelayedCurrencyDictionary2.Find(currencyType_);
  const bool wasRewardAlreadyAdded = !flyingRewards || !flyingRewards->contains(flyingRewardId_);
  // Clearing the handle makes this branch run only once. Otherwise, each frame would restart the
  // exit animation at 0 seconds and the icon would never finish shrinking. The branch also cuts
  // short a burst or a wait.
  if (currencyDisplay_ && wasRewardAlreadyAdded) {
    currencyDisplay_ = nullptr;  // the icon shrinks instead of flying to the display
    StartExitAnimation();
  }
  Effect_Resource_Spread::OnUpdate(seconds);
}

void Effect_Resource_SpreadFly::UpdateExitAnimation(float seconds) {
  const bool isDisplayHidden = currencyDisplay_ && !currencyDisplay_->IsCenterVisible();
  // The time restarts because it has measured the flight so far. The scale curve must be read from
  // its beginning, or the icon would suddenly jump to a smaller size or vanish.
  if (isDisplayHidden) currencyDisplay_ = nullptr, phaseSeconds_ = 0;
  const bool shrinksInPlace = !currencyDisplay_;
  if (shrinksInPlace) return Effect_Resource_Spread::UpdateExitAnimation(seconds);
  constexpr float arrivalDistance = 10;
  const Vec2 target = currencyDisplay_->CanvasArea().Center(), offsetToTarget = target - Owner().Position();
  const float flownDistance = speedCurve.GetValue(phaseSeconds_) * seconds;
  // A step that is longer than the remaining way ends exactly on the target, so a fast icon or a
  // long frame can't overshoot it. At 600 units per second, a frame of 1/60 second covers 10
  // units.
  const bool reachesTarget = flownDistance >= offsetToTarget.Length();
  Owner().SetPosition(reachesTarget ? target : Owner().Position() + offsetToTarget.Normalized() * flownDistance);
  if ((target - Owner().Position()).Length() < arrivalDistance) ReturnEffect();
}

void Effect_Resource_SpreadFly::ReturnEffect() {
  if (Session::Current().GameStep == GameStep::OutGame) {
    // The particles appear only if the icon still has a display to reach, while the sound also
    // plays for an icon that shrank. This needs `currencyType_`, which Clear sets to None.
    if (currencyDisplay_) GameCallbacks::Get().ActiveParticle(currencyType_);
    SoundManager::ActiveSound(SoundType::OutGame_GetCurrency);
  }
  Effect::ReturnEffect();
}

void Effect_Resource_SpreadFly::Clear() {
  // The type is taken out before the reward is removed, so a second call finds None and doesn't
  // remove the same reward twice.
  const ::CurrencyType rewardType = std::exchange(currencyType_, ::CurrencyType::None);
  const bool hasReward = rewardType != ::CurrencyType::None;
  if (hasReward) UserDataManager::UserResourceData.RemoveDelayedCurrency(rewardType, flyingRewardId_);
}

bool Effect_Resource_SpreadFly::FlyIconToCurrencyDisplay(::CurrencyType currencyType, int flyingRewardId, Vec2 start) {
  const Object* currencyDisplay = GameCallbacks::Get().GetCurrencyTarget(currencyType);
  Effect* effect = currencyDisplay ? EffectManager::Generate(EffectType::Resource_SpreadFly) : nullptr;
  auto* icon = dynamic_cast<Effect_Resource_SpreadFly*>(effect);
  // Covers a missing display, a missing effect and an effect of another class, because
  // dynamic_cast turns null into null. No icon then carries the reward, so the caller must deal
  // with it.
  if (!icon) return false;
  icon->Owner().SetParent(EffectManager::Instance()->GetOrAddCanvas());
  icon->Owner().SetPosition(start);
  icon->Generate(currencyType, flyingRewardId, *currencyDisplay);
  return true;
}

// The initializer of this constant sets the callback during program start. The comma expression
// yields true only to give the constant a value.
static const bool isCallbackSet =
    (GameCallbacks::Get().FlyIconToCurrencyDisplay = Effect_Resource_SpreadFly::FlyIconToCurrencyDisplay, true);
