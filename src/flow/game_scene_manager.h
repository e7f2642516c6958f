// The game's scenes: what is always there, what both halves share, the battle, the restaurant with its menus. Each is
// an object below the world's root, built by whoever registered it:
//
//   static const bool registered = GameSceneManager::Register(SceneType::InGame, [](Object& scene) { ... });
//   static const bool registered = GameSceneManager::Register(SceneType::Common, "templates/scenes/Common");
//
// The game's own are registered in scenes.cpp. Each is the template with its name in assets/templates/scenes/.
// Loading one that is there, or unloading one that isn't, ends at once.
#pragma once

#include <functional>
#include <string>

#include "foundation/runtime/singleton.h"

#define SCENE_TYPES(X) X(DonDestroy, 0) X(Common, 1) X(InGame, 2) X(OutGame, 3)
ENUM(SceneType, int, SCENE_TYPES)

class GameSceneManager : public SceneSingleton<GameSceneManager> {
 public:
  static constexpr const char *SCENENAME_DONDESTROY = "DontDestroyScene", *SCENENAME_COMMON = "Common",
                              *SCENENAME_INGAME = "InGame", *SCENENAME_OUTGAME = "OutGame";
  static const char* GetSceneName(SceneType sceneType);

  static bool Register(SceneType sceneType, std::function<void(Object& scene)> build);
  static bool Register(SceneType sceneType, std::string templateName);

  bool IsSceneLoaded(SceneType sceneType) const;  // false until it is ready
  Object* GetScene(SceneType sceneType) const { return scenes_[sceneType].object.Get(); }

  // They end once the change has settled. `progress` hears of 0 to 1, at least once of 1.
  Routine LoadGameScene(SceneType sceneType, std::function<void(float)> progress);
  Routine UnloadGameScene(SceneType sceneType, std::function<void(float)> progress);
  Routine Reload();  // unloads the half that runs, then what the halves share

 private:
  struct Scene {
    Handle<Object> object;
    bool isReady = false;
  };
  static Routine Settle(std::function<void(float)> progress, std::string done);
  PerMember<SceneType, Scene> scenes_;
};
