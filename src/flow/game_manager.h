// Leads through the game: from its start to the first half, from one half to the other, and through a full reload.
//
// The first scene holds what is always there; "Common" what both halves share. Exactly one half is loaded outside of a
// switch. Everybody else asks Session where we are, and Travel for the way.
//
// Only one change runs at a time: a switch that is asked for meanwhile is refused, and a reload waits for its end. No
// server or other service can hold the game up: if it stays silent, that counts as a failure.
#pragma once

#include <string>

#include "foundation/runtime/singleton.h"
#include "foundation/runtime/travel.h"

class GameManager : public SceneSingleton<GameManager> {
 public:
  // Builds the first scene and starts the game in it.
  static void OnGameStart(World& world);

  void OnLoadInGameData(const BattleSetup& call, float initProgress);
  void OnLoadOutGameData(float initProgress);
  void ReloadInGame();

  // The store that installed the game. Only builds from a store are told of newer versions.
  std::string installer;
  float patience = 30;  // real seconds for an answer from outside; what the player takes to decide doesn't count
  FIELDS(installer, patience)

 protected:
  void OnCreated() override;

 private:
  Routine StartUp();
  Future<int> CheckIn();
  Routine LoadCommon(bool isReload);
  Routine SwitchTo(GameStep step, BattleSetup call, float initProgress);
  Routine Finish(GameStep step);
  Routine Reload();
  template <class T>
  Future<T> Ask(const std::function<void(Future<T>)>& question, T silence);  // what counts if nobody answers
  Routine GiveUp(std::function<bool()> isAnswered, std::function<void()> answer);
  void ClearGameManager();
  void InitializeComplete();
  void LeaveBattle();
  void LeaveRestaurant();

  RoutineHandle way_;  // the change that runs
  Future<bool> signedIn_;
  int versionUpdateState_ = 0;
  bool hasWaited_ = false;  // in vain, for a service that is asked at the start
  bool isReloading_ = false;
};
