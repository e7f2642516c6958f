// A tap on the field, or a clock that taps by itself, sends all that lies there to the player.
#pragma once

#include "battle/stage/in_game_stage.h"

class InGameCollectController : public InGameStageObject {
 public:
  void Clear() override;
  void SetGameState(InGameState command) override;
  void OnTouchDown(Vec2 pixel);

  bool AutoCollect = false;
  bool EnableLevelUp = false;  // experience is still taken in

  float autoCollectTime = 2;  // seconds between two taps
  FIELDS(autoCollectTime)

 protected:
  void Frame(float seconds) override;

 private:
  void Collect();
  float time_ = 0;
  Subscription tapped_;
};
