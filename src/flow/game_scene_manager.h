// Loads and unloads the game's scenes: the one that always exists, the one that restaurant and battle share, the
// battle, and the restaurant with its menus. Each scene is an object below the world's root, and is built by a
// registered function or template:
//
//   static const bool registered = GameSceneManager::Register(SceneType::InGame, [](Object& scene) { ... });
//   static const bool registered = GameSceneManager::Register(SceneType::Common, "templates/scenes/Common");
//
// scenes.cpp registers the game's scenes by their templates in assets/templates/scenes/. Loading a scene that is
// already loaded, and unloading one that isn't loaded, does nothing.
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

  bool IsSceneLoaded(SceneType sceneType) const;  // false while it is loading
  Object* GetScene(SceneType sceneType) const { return scenes_[sceneType].object.Get(); }

  // Load or unload a scene, and end when its objects have been created or destroyed. `progress` is called with values
  // from 0 to 1, and at least once with 1.
  Routine LoadGameScene(SceneType sceneType, std::function<void(float)> progress);
  Routine UnloadGameScene(SceneType sceneType, std::function<void(float)> progress);
  Routine Reload();  // unloads the restaurant, the battle and the scene that they share

 private:
  struct Scene {
    Handle<Object> object;
    bool isLoaded = false;
  };
  static Routine FinishChange(std::function<void(float)> progress, std::string logText);
  EnumArray<SceneType, Scene> scenes_;
};
