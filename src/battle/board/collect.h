// Sends all items on the field to the counter when the player taps the field, or automatically every `autoCollectTime`
// seconds.
#pragma once

#include "battle/stage/in_game_stage.h"

class InGameCollectController : public InGameStageObject {
 public:
  void Clear() override;
  void SetGameState(InGameState command) override;
  void OnTouchDown(Vec2 pixel);

  bool AutoCollect = false;
  bool EnableLevelUp = false;  // orbs that reach the counter still add experience

  float autoCollectTime = 2;  // seconds
  FIELDS(autoCollectTime)

 protected:
  void Frame(float seconds) override;

 private:
  void Collect();
  float timeSinceCollect_ = 0;
  Subscription tapSubscription_;
};
