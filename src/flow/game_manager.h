// Leads through the game: from its start to the first half, from one half to the other, and through a full reload.
//
// The first scene holds what is always there; "Common" what both halves share. Exactly one half is loaded outside of a
// switch. Everybody else asks Session where we are, and Travel for the way.
#pragma once

#include "foundation/singleton.h"
#include "foundation/travel.h"

class GameManager : public SceneSingleton<GameManager> {
 public:
  // Builds the first scene and starts the game in it.
  static void OnGameStart(World& world);

  void OnLoadInGameData(const BattleCall& call, float initProgress);
  void OnLoadOutGameData(float initProgress);
  void ReloadInGame();

 protected:
  void Created() override;
  void Paused(bool paused) override;  // after a long absence the restaurant is loaded anew

 private:
  Routine StartUp();
  Routine LoadCommon(bool isReload);
  Routine SwitchTo(GameStep step, BattleCall call, float initProgress);
  Routine Finish(GameStep step);
  Routine Reload();
  void ClearGameManager();
  void InitializeComplete();
  void LeaveBattle();
  void LeaveRestaurant(bool toBattle);

  int versionUpdateState_ = 0;
  int leftAt_ = 0;
  bool isReloading_ = false;
};
