#include "media/currency_fly.h"

#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

COMPONENT(Effect_Resource_Spread)
COMPONENT(Effect_Resource_SpreadFly)

// ---- the burst ----

Vec2 Effect_Resource_Spread::KeepInside(Vec2 start, Vec2 landing, const Rect& view) {
  if (landing.x < view.min.x || landing.x > view.max.x) landing.x = 2 * start.x - landing.x;
  if (landing.y < view.min.y || landing.y > view.max.y) landing.y = 2 * start.y - landing.y;
  return landing;
}

void Effect_Resource_Spread::Generate(Vec2 start, Vec2 distance) {
  Burst(start, GetRandom().GetPointInCircle().Normalized() * GetRandom().Float(distance.x, distance.y));
}

void Effect_Resource_Spread::Burst(Vec2 start, Vec2 offset) {
  const Vec2 canvasCorner = Canvas::Size() / 2;
  start_ = start;
  landing_ = KeepInside(start, start + offset, {-canvasCorner, canvasCorner});
  phase_ = Phase::Burst;
  phaseTime_ = 0;
  Owner().SetPosition(start);
  Owner().SetScale(1);
}

void Effect_Resource_Spread::Frame(float seconds) {
  if (ignoreTimeScale) seconds = GetWorld().time.realFrameSeconds;
  phaseTime_ += seconds;
  if (phase_ == Phase::Disappear) return Disappear(seconds);
  if (phase_ == Phase::Wait) {
    if (phaseTime_ >= waitTime) StartDisappearing();
    return;
  }
  const float progress = spreadMoveCurve.GetValue(phaseTime_);
  Owner().SetPosition(Lerp(start_, landing_, std::clamp(progress, 0.f, 1.f)));
  if (bounceTarget) bounceTarget->SetPosition({0, spreadBounceCurve.GetValue(progress)});
  if (progress >= 1) phase_ = Phase::Wait, phaseTime_ = 0;
}

void Effect_Resource_Spread::Disappear(float) {
  const float scale = scaleCurve.GetValue(phaseTime_);
  Owner().SetScale(scale);
  if (scale < 0.05f) ReturnEffect();
}

// ---- the flight ----

void Effect_Resource_SpreadFly::Generate(::CurrencyType currencyType, int delayedRewardId, const Object& counter) {
  currencyType_ = currencyType;
  delayedRewardId_ = delayedRewardId;
  counter_ = Box::Find(counter);
  if (Image* icon = Owner().Find<Image>("Icon")) icon->SetPicture(SpriteManager::GetSprite(currencyType));
  const Vec2 offset{GetRandom().Float(spreadX.x, spreadX.y), GetRandom().Float(spreadY.x, spreadY.y)};
  Burst(Owner().Position(), GetRandom().GetPointInCircle().Normalized().Times(offset));
}

void Effect_Resource_SpreadFly::Frame(float seconds) {
  const auto* delayedRewards = UserDataManager::UserResourceData.DelayedCurrencyDictionary2.Find(currencyType_);
  if (counter_ && (!delayedRewards || !delayedRewards->contains(delayedRewardId_)))
    counter_ = nullptr, StartDisappearing();
  Effect_Resource_Spread::Frame(seconds);
}

void Effect_Resource_SpreadFly::Disappear(float seconds) {
  if (counter_ && !counter_->IsVisible()) counter_ = nullptr, phaseTime_ = 0;
  if (!counter_) return Effect_Resource_Spread::Disappear(seconds);
  constexpr float arrivalDistance = 10;
  const Vec2 target = counter_->CanvasArea().Center(), offset = target - Owner().Position();
  const float distance = speedCurve.GetValue(phaseTime_) * seconds;
  Owner().SetPosition(distance < offset.Length() ? Owner().Position() + offset.Normalized() * distance : target);
  if ((target - Owner().Position()).Length() < arrivalDistance) ReturnEffect();
}

void Effect_Resource_SpreadFly::ReturnEffect() {
  if (Session::Current().GameStep == GameStep::OutGame) {
    if (counter_) Hooks::Get().ActiveParticle(currencyType_);
    SoundManager::ActiveSound(SoundType::OutGame_GetCurrency);
  }
  Effect::ReturnEffect();
}

void Effect_Resource_SpreadFly::Clear() {
  const ::CurrencyType flyingType = std::exchange(currencyType_, ::CurrencyType::None);
  if (flyingType != ::CurrencyType::None)
    UserDataManager::UserResourceData.RemoveDelayedCurrency(flyingType, delayedRewardId_);
}

bool Effect_Resource_SpreadFly::FlyToCounter(::CurrencyType currencyType, int delayedRewardId, Vec2 start) {
  const Object* counter = Hooks::Get().GetCurrencyTarget(currencyType);
  Effect* effect = counter ? EffectManager::Generate(EffectType::Resource_SpreadFly) : nullptr;
  auto* icon = dynamic_cast<Effect_Resource_SpreadFly*>(effect);
  if (!icon) return false;
  icon->Owner().SetParent(EffectManager::Instance()->Interface());
  icon->Owner().SetPosition(start);
  icon->Generate(currencyType, delayedRewardId, *counter);
  return true;
}

static const bool isHookSet = (Hooks::Get().FlyToCounter = Effect_Resource_SpreadFly::FlyToCounter, true);
