// Collects all items on the field when the player taps the field. If AutoCollect is on, also collects them every
// `autoCollectTime` seconds.
#pragma once

#include "battle/stage/in_game_stage.h"

class InGameCollectController : public InGameStageObject {
 public:
  void Clear() override;
  void SetGameState(InGameState newState) override;
  void OnTouchDown(Vec2 pixel);

  bool AutoCollect = false;
  bool EnableLevelUp = false;  // whether collected orbs add experience

  float autoCollectTime = 2;  // seconds
  FIELDS(autoCollectTime)

 protected:
  void OnUpdate(float seconds) override;

 private:
  void CollectAllItems();
  float secondsSinceCollect_ = 0;
  Subscription tapSubscription_;
};
