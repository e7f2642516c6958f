// Shakes an object, such as the camera or a panel, for a short time. In each frame, the object moves to a random
// position near its original position. At the end, it returns to the original position. Objects also shake while the
// game is paused.
#pragma once

#include <vector>

#include "engine/base/random.h"
#include "foundation/runtime/singleton.h"

class ShakeManager : public SceneSingleton<ShakeManager> {
 public:
  // Shakes `target` for `duration` seconds, up to `amount` units away from its position. If `local` is true, the target
  // also follows its parent.
  void RegistShake(Object& target, float amount, float duration, bool local);
  void DeregistShake(Object& target);
  void Clear();

 protected:
  void OnUpdate(float seconds) override;

 private:
  struct Shake {
    Handle<Object> Target;
    Vec2 OriginPosition;
    float Amount, Duration;  // the largest distance from OriginPosition, and the remaining seconds
    bool Local;
    void MoveTarget(Vec2 position) const;
  };
  std::vector<Shake> shakes_;
  Random random_;  // a separate generator, because GetRandom() must give the same results with and without a shake
};
