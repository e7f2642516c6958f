// The game's scenes: what is always there, what both halves share, the battle, the restaurant with its menus. Each is
// an object below the world's root, built by whoever registered it:
//
//   static const bool registered = GameSceneManager::Register(SceneType::InGame, [](Object& scene) { ... });
//   static const bool registered = GameSceneManager::Register(SceneType::Common, "templates/scenes/common");
//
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

  // `progress` hears of 0 to 1, at least once of 1; `complete` comes once the change has settled.
  void LoadGameScene(SceneType sceneType, std::function<void(float)> progress, std::function<void()> complete);
  void UnloadGameScene(SceneType sceneType, std::function<void(float)> progress, std::function<void()> complete);

  // Unloads the half that runs, then what the halves share. Whoever reloads the game goes on from `complete`.
  void Reload(std::function<void()> complete);

 private:
  struct Scene {
    Handle<Object> object;
    bool isReady = false;
  };
  using Progress = std::function<void(float)>;
  Routine Build(SceneType sceneType, Progress progress, std::function<void()> complete);
  Routine Settle(Progress progress, std::string done, std::function<void()> complete);
  PerMember<SceneType, Scene> scenes_;
};
