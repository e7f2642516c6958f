// A pooled visual effect, such as a spark, a number or an aura. The file assets/templates/effects/<type>.json defines
// its particles, sprites and texts, and the clips that move them. The clips restart at each use. The functions are
// defined in effect_manager.cpp.
//
// Effects that need more than a position are classes with their own Generate, which is called after Effect::Generate.
// Effects don't change the game, except for a few, such as Effect_Resource_SpreadFly, whose comments say what they
// change.
#pragma once

#include "foundation/ids/effect_type.h"
#include "foundation/runtime/pool.h"

class Particles;

class Effect : public PoolItem {
 public:
  bool ignoreTimeScale = false;  // uses real time, and so also moves while the game is paused
  // The seconds until the effect returns to the pool. If it is 0, the effect remains until ReturnEffect is called.
  float time = 1;
  FIELDS(ignoreTimeScale, time)

  ::EffectType EffectType() const { return type_; }
  void Generate(::EffectType type);
  virtual void ReturnEffect();
  // Returns the effect to its pool after this time, but doesn't postpone an earlier return.
  void DelayReturnEffect(float seconds);

  // From now on, the effect moves with `target`. When `target` is hidden or destroyed, the effect returns to the pool.
  void Follow(Object& target, Vec2 offset = {});
  void SetActiveEmit(bool active);  // if false, creates no new particles; the existing particles fade out

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  friend class EffectManager;
  Routine ReturnEffectAfter(float seconds);
  ::EffectType type_ = ::EffectType::None;
  int generationNumber_ = 0;  // grows with each use of any effect
  Handle<Object> followedObject_;
  Vec2 followOffset_;
  bool isFollowing_ = false, isEmitting_ = true;
};
