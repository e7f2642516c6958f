// Shows gains: icons burst out of a point, bounce, rest, and fly to the counter of their currency, which grows as each
// arrives. They belong to the user interface and count real seconds, so that they go on during a pause.
#pragma once

#include "engine/base/curve.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "media/effect.h"

class Box;

// An icon that bursts out, rests, shrinks and disappears.
class Effect_Resource_Spread : public Effect {
 public:
  Ref<Object> bounceTarget;  // the object with the icon
  Curve spreadMoveCurve;     // progress of the burst, 0 to 1, by its seconds
  Curve spreadBounceCurve;   // height of the icon, by the progress of the burst
  float waitTime = 0.2f;     // seconds of rest
  Curve scaleCurve;          // size, by the seconds after the rest
  FIELDS_AFTER(Effect, bounceTarget, spreadMoveCurve, spreadBounceCurve, waitTime, scaleCurve)

  void Generate(Vec2 start, Vec2 distance);  // `distance`: the least and the greatest one

  // If it would land outside of the screen, it lands at the same distance on the other side of the start.
  static Vec2 KeepInside(Vec2 start, Vec2 landing, const Rect& view);

 protected:
  void Burst(Vec2 start, Vec2 way);
  void Frame(float seconds) override;
  void StartLeaving() { step_ = 2, curTime_ = 0; }
  virtual void Leave(float seconds);  // each frame after the rest

  float curTime_ = 0;  // in the present step

 private:
  int step_ = 0;  // burst, rest, leave
  Vec2 start_, landing_;
};

// An icon that flies to its counter, and adds its share of the gain there. If the counter is covered by a page, or the
// screen has none, the icon shrinks like the others. It also shrinks, at once, if its share was added or spent earlier:
// the player has gone on, and the icon would lie above what he has opened. A share is never lost: if the effect is
// returned on the way, because the player leaves this half of the game, the share is added as well.
class Effect_Resource_SpreadFly : public Effect_Resource_Spread {
 public:
  Vec2 spreadX{80, 220}, spreadY{60, 180};  // distance of the burst: the least and the greatest
  Curve speedCurve;                         // canvas units per second, by the seconds of the flight
  FIELDS_AFTER(Effect_Resource_Spread, spreadX, spreadY, speedCurve)

  // Starts a flight. False if there is no screen with counters.
  static bool FlyToCounter(::CurrencyType currencyType, int share, Vec2 start);
  void Generate(::CurrencyType currencyType, int share, const Object& counter);
  void ReturnEffect() override;
  void Clear() override;
  ::CurrencyType CurrencyType() const { return currencyType_; }

 protected:
  void Frame(float seconds) override;
  void Leave(float seconds) override;

 private:
  ::CurrencyType currencyType_ = ::CurrencyType::None;
  int share_ = 0;
  Handle<Box> counter_;  // null once it is out of sight
};
