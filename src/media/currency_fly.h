// Gains that can be seen: icons burst out of a point, bounce, rest, and fly to the counter of their currency, which
// grows as each arrives. They stand in the interface and count real seconds, so that a pause doesn't hold them.
#pragma once

#include "engine/base/curve.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "media/effect.h"

class Box;

// Bursts out, rests and shrinks away.
class Effect_Resource_Spread : public Effect {
 public:
  Ref<Object> bounceTarget;  // carries the icon
  Curve spreadMoveCurve;     // how far the burst is, 0 to 1, by its seconds
  Curve spreadBounceCurve;   // how high the icon is, by how far the burst is
  float waitTime = 0.2f;     // of the rest
  Curve scaleCurve;          // how large it is, by the seconds after the rest
  FIELDS_AFTER(Effect, bounceTarget, spreadMoveCurve, spreadBounceCurve, waitTime, scaleCurve)

  void Generate(Vec2 start, Vec2 distance);  // the least and the most

  // Where it would leave the screen it lands as far on the other side of the start.
  static Vec2 KeepInside(Vec2 start, Vec2 landing, const Rect& view);

 protected:
  void Burst(Vec2 start, Vec2 way);
  void Frame(float seconds) override;
  virtual void Leave(float seconds);  // each frame after the rest

  float curTime_ = 0;  // in the present step
  float longerRest_ = 0;

 private:
  int step_ = 0;  // burst, rest, leave
  Vec2 start_, landing_;
};

// Flies to its counter instead, and hands in its share of the gain there. Where a page covers that counter, or the
// screen has none, it shrinks away like the others. A share never gets lost: whoever takes the effect back on the way,
// when a half of the game is left, credits it as well.
class Effect_Resource_SpreadFly : public Effect_Resource_Spread {
 public:
  Vec2 spreadX{80, 220}, spreadY{60, 180};  // how far it bursts, the least and the most
  Curve speedCurve;                         // canvas units a second, by the seconds of the flight
  FIELDS_AFTER(Effect_Resource_Spread, spreadX, spreadY, speedCurve)

  // Sends a share off, if there is a screen with counters.
  static bool FlyToCounter(::CurrencyType currencyType, int share, Vec2 start);
  void Generate(::CurrencyType currencyType, int share, const Object& counter);
  void ReturnEffect() override;
  void Clear() override;
  ::CurrencyType CurrencyType() const { return currencyType_; }

 protected:
  void Leave(float seconds) override;

 private:
  ::CurrencyType currencyType_ = ::CurrencyType::None;
  int share_ = 0;
  Handle<Box> counter_;  // null once it is out of sight
};
