// Starts the game, switches between the restaurant and the battle, and reloads the game. These scenes exist:
//
//   DontDestroyScene   the first scene, which always exists
//   Common             the objects that the restaurant and the battle share
//   OutGame            the restaurant
//   InGame             the battle
//
// Either the restaurant or the battle is loaded, never both. Other code reads the present scene from Session, and calls
// the functions of SceneChanger to switch to the other scene or to reload the game. Calls during a switch are ignored,
// except that a reload starts after the switch.
//
// Requests to servers and services have a timeout, so that the game continues if there is no response.
#pragma once

#include <string>

#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/singleton.h"

class GameManager : public SceneSingleton<GameManager> {
 public:
  // Creates DontDestroyScene, which starts the game.
  static void OnGameStart(World& world);

  // Switches to this battle, unless a scene is loading.
  void OnLoadInGameData(const BattleSetup& setup, float initProgress);
  void OnLoadOutGameData(float initProgress);  // switches to the restaurant, unless a scene is loading
  void ReloadInGame();                         // saves everything and loads the whole game again, not only the battle

  // The id of the app store that has installed the game, such as "com.android.vending".
  std::string installer;
  // How many seconds of real time the game waits for the response of a server or service. The time during which a popup
  // is open doesn't count.
  float maxResponseSeconds = 30;
  FIELDS(installer, maxResponseSeconds)

 protected:
  void OnCreated() override;

 private:
  Routine StartGame();
  Future<int> RequestMailsAndVersionCheck();
  Routine LoadCommon(bool isReload);
  Routine SwitchTo(GameStep step, BattleSetup setup, float initProgress);
  Routine FinishSwitch(GameStep step);
  Routine Reload();
  // Sends a request. After a timeout, the result is `defaultResult`.
  template <class T>
  Future<T> RequestWithTimeout(const std::function<void(Future<T>)>& sendRequest, T defaultResult);
  Routine WaitForResponseOrSetDefault(std::function<bool()> hasResponse, std::function<void()> setDefaultResult);
  void ClearGameManager();  // ends the tutorial, the screens, the popups and the sounds of the present scene
  void InitializeComplete();
  void SaveTimeAndClearBattle();
  void SaveAndClearRestaurant();

  RoutineHandle sceneChange_;  // the latest start, switch or reload
  Future<bool> isSignedIn_;
  int versionUpdateState_ = 0;
  bool hasTimedOut_ = false;  // whether a request has timed out since the game was started or reloaded
  bool isReloading_ = false;
};
