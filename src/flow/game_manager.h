// Starts the game, switches between the restaurant and the battle, and reloads everything.
//
// The first scene, DontDestroyScene, always exists. The scene "Common" contains what the restaurant and the battle
// share. In addition, exactly one of the scenes "InGame" (the battle) and "OutGame" (the restaurant) is loaded, except
// during a switch. Other code reads the current scene from Session, and switches scenes by the functions of Travel.
//
// Only one switch or reload runs at a time. A request to switch during another one is ignored. A reload waits until the
// running switch ends. Requests to servers and services have a timeout, so that the game continues without their
// responses.
#pragma once

#include <string>

#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/singleton.h"

class GameManager : public SceneSingleton<GameManager> {
 public:
  // Builds the first scene and starts the game in it.
  static void OnGameStart(World& world);

  void OnLoadInGameData(const BattleSetup& setup, float initProgress);
  void OnLoadOutGameData(float initProgress);
  void ReloadInGame();

  // the app store that installed the game; only builds from a store show a popup about new versions
  std::string installer;
  // Real seconds to wait for the response of a server or service; the time in which a popup is open isn't included.
  float responseTimeout = 30;
  FIELDS(installer, responseTimeout)

 protected:
  void OnCreated() override;

 private:
  Routine StartGame();
  Future<int> RequestServerData();
  Routine LoadCommon(bool isReload);
  Routine SwitchTo(GameStep step, BattleSetup setup, float initProgress);
  Routine FinishSwitch(GameStep step);
  Routine Reload();
  // Calls `sendRequest`. If there is no response in time, the result is `defaultResult`.
  template <class T>
  Future<T> RequestWithTimeout(const std::function<void(Future<T>)>& sendRequest, T defaultResult);
  Routine SetDefaultAfterTimeout(std::function<bool()> hasResponse, std::function<void()> setDefaultResult);
  void ClearGameManager();
  void InitializeComplete();
  void ClearBattle();
  void ClearRestaurant();

  RoutineHandle sceneChange_;  // the latest start, switch or reload
  Future<bool> isSignedIn_;
  int versionUpdateState_ = 0;
  bool hasTimedOut_ = false;  // whether a request has timed out since the game's start or last reload
  bool isReloading_ = false;
};
