// A pooled visual effect: a spark, a number, an aura. Its look is the template of its EffectType,
// assets/templates/effects/<type>.json: particles, sprites and texts, moved by clips, which restart at each use. The
// functions are defined in effect_manager.cpp.
//
// Effects that need more than a position have their own class with another Generate, which is called after this one.
// Effects are only visual. The few whose arrival adds or completes something say so.
#pragma once

#include "foundation/ids/effect_type.h"
#include "foundation/runtime/pool.h"

class Particles;

class Effect : public PoolItem {
 public:
  bool ignoreTimeScale = false;  // counts real seconds, also in a pause
  float time = 1;                // seconds until it returns to the pool; 0: the code that made it calls ReturnEffect
  FIELDS(ignoreTimeScale, time)

  ::EffectType EffectType() const { return type_; }
  void Generate(::EffectType type);
  virtual void ReturnEffect();
  void DelayReturnEffect(float seconds);

  // Follows an object. When that is hidden or destroyed, the effect returns to the pool.
  void Follow(Object& target, Vec2 offset = {});
  void SetActiveEmit(bool active);  // false: no new particles, so that the last ones can end first

 protected:
  void LateFrame(float seconds) override;

 private:
  friend class EffectManager;
  Routine Wait(float seconds);
  ::EffectType type_ = ::EffectType::None;
  int use_ = 0;  // a number that is new at each use
  Handle<Object> target_;
  Vec2 offset_;
  bool follows_ = false, emits_ = true;
};
