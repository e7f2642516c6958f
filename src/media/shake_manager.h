// Shakes an object, such as the camera or a panel, for a short time. The object gets a random position around its
// original one in each frame, and returns to the original one at the end. It also shakes while the game is paused.
#pragma once

#include <vector>

#include "engine/base/random.h"
#include "foundation/runtime/singleton.h"

class ShakeManager : public SceneSingleton<ShakeManager> {
 public:
  // Moves `target` up to `amount` units away from its position, for `duration` seconds. Does nothing if the target is
  // already shaking. If `local` is true, the position is relative to the target's parent.
  void RegistShake(Object& target, float amount, float duration, bool local);
  void DeregistShake(Object& target);
  void Clear();

 protected:
  void Frame(float seconds) override;

 private:
  struct Shake {
    Handle<Object> Target;
    Vec2 OriginPosition;
    float Amount, Duration;
    bool Local;
    void MoveTarget(Vec2 position) const;
  };
  std::vector<Shake> shakes_;
  Random random_;  // a separate generator, because GetRandom() must give the same results with and without a shake
};
