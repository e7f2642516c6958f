// Shows rewards as icons: they burst out of a point, bounce, wait, and fly to the display of the player's currency. The
// displayed amount increases when an icon arrives. The icons are part of the user interface and use real time, so they
// also move while the game is paused.
#pragma once

#include "engine/base/curve.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "media/effect.h"

class Box;

// An icon that bursts out of a point, waits, shrinks and disappears.
class Effect_Resource_Spread : public Effect {
 public:
  Ref<Object> bounceTarget;  // the object with the icon
  Curve spreadMoveCurve;     // progress of the burst, from 0 to 1, over its time in seconds
  Curve spreadBounceCurve;   // height of the icon over the progress of the burst
  float waitTime = 0.2f;     // seconds between the burst and the exit animation
  Curve scaleCurve;          // size over the seconds since the end of `waitTime`
  FIELDS_AFTER(Effect, bounceTarget, spreadMoveCurve, spreadBounceCurve, waitTime, scaleCurve)

  void Generate(Vec2 start, Vec2 distanceRange);  // minimum and maximum distance of the burst, in canvas units

  // Returns `landing` if this position is inside `view`. Otherwise, mirrors it to the other side of `start`.
  static Vec2 MirrorLandingIntoView(Vec2 start, Vec2 landing, const Rect& view);

 protected:
  void StartBurst(Vec2 start, Vec2 offset);
  void OnUpdate(float seconds) override;
  void StartExitAnimation() { phase_ = Phase::Exit, phaseSeconds_ = 0; }
  virtual void UpdateExitAnimation(float seconds);  // called in each frame after `waitTime`; shrinks the icon

  float phaseSeconds_ = 0;  // seconds since the current phase began

 private:
  enum class Phase { Burst, Wait, Exit };
  Phase phase_ = Phase::Burst;
  Vec2 startPosition_, landingPosition_;
};

// An icon that flies to the display of the player's currency, and adds a flying reward there. In some cases, the icon
// only shrinks: if the screen has no such display, if a page covers the display, or if the player already has the
// reward. If the player leaves the scene during the flight, he gets the reward at once, so a reward is never lost.
class Effect_Resource_SpreadFly : public Effect_Resource_Spread {
 public:
  Vec2 spreadRangeX{80, 220}, spreadRangeY{60, 180};  // minimum and maximum distance of the burst
  Curve speedCurve;                                   // canvas units per second, over the seconds of the flight
  FIELDS_AFTER(Effect_Resource_Spread, spreadRangeX, spreadRangeY, speedCurve)

  // Creates an icon that flies from `start` to the display of the player's currency. Returns false if the current
  // screen doesn't show any currencies.
  static bool FlyIconToCurrencyDisplay(::CurrencyType currencyType, int flyingRewardId, Vec2 start);
  void Generate(::CurrencyType currencyType, int flyingRewardId, const Object& currencyDisplay);
  void ReturnEffect() override;
  void Clear() override;
  ::CurrencyType CurrencyType() const { return currencyType_; }

 protected:
  void OnUpdate(float seconds) override;
  void UpdateExitAnimation(float seconds) override;

 private:
  ::CurrencyType currencyType_ = ::CurrencyType::None;
  int flyingRewardId_ = 0;
  Handle<Box> currencyDisplay_;  // null if the icon shrinks instead of flying
};
