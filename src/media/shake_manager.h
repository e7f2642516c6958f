// Shakes things for a moment: a camera, a panel. Each frame puts the thing at a random place around where it stood when
// the shake began; at the end it stands there again. In a pause the shake goes on.
#pragma once

#include <vector>

#include "engine/base/random.h"
#include "foundation/runtime/singleton.h"

class ShakeManager : public SceneSingleton<ShakeManager> {
 public:
  // The amount is how far it goes at most; the duration counts game seconds. Nothing changes for one that is shaking.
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
  Random random_;  // its own: what is only seen changes nothing that chance decides
};
