// A running battle: its clock, its pauses, and what it brings in.
#pragma once

#include "foundation/singleton.h"

class InGameStage : public SceneSingleton<InGameStage> {
 public:
  void SetGamePause();
  void SetGameContinue();
  float CurrentTime() const { return time_; }  // seconds that were played

  void EarnGold(int gold);  // paid in the restaurant

  float ingredientEvery = 3;  // seconds until the next one is found
  FIELDS(ingredientEvery)

 protected:
  void Created() override;
  void Frame(float seconds) override;

 private:
  void Collect(float before);
  float time_ = 0;
  float scale_ = 1;  // before the pause
  bool isPaused_ = false;
};
