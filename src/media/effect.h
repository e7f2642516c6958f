// A pooled visual effect: a spark, a number, an aura. Its look is the template of its EffectType,
// assets/templates/effects/<type>.json: particles, sprites and texts, moved by clips, which begin anew at each use.
//
// Kinds that need more than a place derive from it and have a Generate with parameters of their own, which runs after
// this one's. Effects are only looks, but for those whose arrival credits or completes something; these say so.
#pragma once

#include "foundation/ids/effect_type.h"
#include "foundation/runtime/pool.h"

class Particles;

class Effect : public PoolItem {
 public:
  bool ignoreTimeScale = false;  // counts real seconds, also in a pause
  float time = 1;                // seconds until it goes back by itself; 0: whoever made it gives it back
  FIELDS(ignoreTimeScale, time)

  ::EffectType EffectType() const { return type_; }
  void Generate(::EffectType type);
  virtual void ReturnEffect();
  void DelayReturnEffect(float seconds);

  // Stays with an object, whatever becomes of that: it goes back when the object is hidden or destroyed.
  void Follow(Object& target, Vec2 offset = {});
  void SetActiveEmit(bool active);  // lets particles run out before the effect is given back

 protected:
  void LateFrame(float seconds) override;

 private:
  friend class EffectManager;
  Routine Wait(float seconds);
  ::EffectType type_ = ::EffectType::None;
  int use_ = 0;  // counts all uses of all effects
  Handle<Object> target_;
  Vec2 offset_;
  bool follows_ = false, emits_ = true;
};
