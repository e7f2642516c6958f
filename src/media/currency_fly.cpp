#include "media/currency_fly.h"

#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "foundation/values/chance.h"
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
  Burst(start, GetRandom().InCircle().Normalized() * GetRandom().Float(distance.x, distance.y));
}

void Effect_Resource_Spread::Burst(Vec2 start, Vec2 way) {
  const Vec2 corner = Canvas::Size() / 2;
  start_ = start;
  landing_ = KeepInside(start, start + way, {-corner, corner});
  step_ = 0;
  curTime_ = 0;
  Owner().SetPosition(start);
  Owner().SetScale(1);
}

void Effect_Resource_Spread::Frame(float seconds) {
  if (ignoreTimeScale) seconds = GetWorld().time.realFrame;
  curTime_ += seconds;
  if (step_ == 2) return Leave(seconds);
  if (step_ == 1) {
    if (curTime_ >= waitTime) StartLeaving();
    return;
  }
  const float progress = spreadMoveCurve.At(curTime_);
  Owner().SetPosition(Lerp(start_, landing_, std::clamp(progress, 0.f, 1.f)));
  if (bounceTarget) bounceTarget->SetPosition({0, spreadBounceCurve.At(progress)});
  if (progress >= 1) step_ = 1, curTime_ = 0;
}

void Effect_Resource_Spread::Leave(float) {
  const float scale = scaleCurve.At(curTime_);
  Owner().SetScale(scale);
  if (scale < 0.05f) ReturnEffect();
}

// ---- the flight ----

void Effect_Resource_SpreadFly::Generate(::CurrencyType currencyType, int share, const Object& counter) {
  currencyType_ = currencyType;
  share_ = share;
  counter_ = Box::Find(counter);
  if (Image* icon = Owner().Find<Image>("Icon")) icon->SetPicture(SpriteManager::GetSprite(currencyType));
  const Vec2 way{GetRandom().Float(spreadX.x, spreadX.y), GetRandom().Float(spreadY.x, spreadY.y)};
  Burst(Owner().Position(), GetRandom().InCircle().Normalized().Times(way));
}

void Effect_Resource_SpreadFly::Frame(float seconds) {
  const auto* shares = UserDataManager::UserResourceData.DelayedCurrencyDictionary2.Find(currencyType_);
  if (counter_ && (!shares || !shares->contains(share_))) counter_ = nullptr, StartLeaving();
  Effect_Resource_Spread::Frame(seconds);
}

void Effect_Resource_SpreadFly::Leave(float seconds) {
  if (counter_ && !counter_->IsVisible()) counter_ = nullptr, curTime_ = 0;
  if (!counter_) return Effect_Resource_Spread::Leave(seconds);
  constexpr float near = 10;
  const Vec2 target = counter_->CanvasArea().Center(), way = target - Owner().Position();
  const float step = speedCurve.At(curTime_) * seconds;
  Owner().SetPosition(step < way.Length() ? Owner().Position() + way.Normalized() * step : target);
  if ((target - Owner().Position()).Length() < near) ReturnEffect();
}

void Effect_Resource_SpreadFly::ReturnEffect() {
  if (Session::Current().GameStep == GameStep::OutGame) {
    if (counter_) Hooks::Get().ActiveParticle(currencyType_);
    SoundManager::ActiveSound(SoundType::OutGame_GetCurrency);
  }
  Effect::ReturnEffect();
}

void Effect_Resource_SpreadFly::Clear() {
  const ::CurrencyType arrived = std::exchange(currencyType_, ::CurrencyType::None);
  if (arrived != ::CurrencyType::None) UserDataManager::UserResourceData.RemoveDelayedCurrency(arrived, share_);
}

bool Effect_Resource_SpreadFly::FlyToCounter(::CurrencyType currencyType, int share, Vec2 start) {
  const Object* counter = Hooks::Get().GetCurrencyTarget(currencyType);
  Effect* icon = counter ? EffectManager::Generate(EffectType::Resource_SpreadFly) : nullptr;
  auto* flying = dynamic_cast<Effect_Resource_SpreadFly*>(icon);
  if (!flying) return false;
  flying->Owner().SetParent(EffectManager::Instance()->Interface());
  flying->Owner().SetPosition(start);
  flying->Generate(currencyType, share, *counter);
  return true;
}

static const bool hooked = (Hooks::Get().FlyToCounter = Effect_Resource_SpreadFly::FlyToCounter, true);
