// Loads and unloads the game's scenes. The function or template that builds a scene must be registered:
//
//   static const bool registered = GameSceneManager::Register(SceneType::InGame, [](Object& scene) { ... });
//   static const bool registered = GameSceneManager::Register(SceneType::Common, "templates/scenes/Common");
//
// scenes.cpp registers the templates in assets/templates/scenes/.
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

  bool IsSceneLoaded(SceneType sceneType) const;  // false while the scene is loading
  Object* GetScene(SceneType sceneType) const { return scenes_[sceneType].object.Get(); }

  // These routines end when all objects of the scene are created or destroyed. `progress` gets values from 0 to 1.
  Routine LoadGameScene(SceneType sceneType, std::function<void(float)> progress);
  Routine UnloadGameScene(SceneType sceneType, std::function<void(float)> progress);
  // Unloads all scenes except DontDestroyScene. GameManager::Reload then starts the game again.
  Routine Reload();

 private:
  struct Scene {
    Handle<Object> object;
    bool isLoaded = false;
  };
  static Routine ReportSceneChangeEnd(std::function<void(float)> progress, std::string endLogText);
  EnumArray<SceneType, Scene> scenes_;
};
