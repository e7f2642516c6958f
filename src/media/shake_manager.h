// Shakes an object for a moment: a camera, a panel. Each frame it gets a random position around the one where the shake
// began, and at the end that one again. It goes on during a pause.
#pragma once

#include <vector>

#include "engine/base/random.h"
#include "foundation/runtime/singleton.h"

class ShakeManager : public SceneSingleton<ShakeManager> {
 public:
  // `amount` is the greatest distance, `duration` is in game seconds. If the object is already shaking, the call does
  // nothing.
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
    void Place(Vec2 position) const;
  };
  std::vector<Shake> shakes_;
  Random random_;  // its own generator, so that a shake doesn't change the random results of the rules
};
