/*
 * Keeps one builder per scene type and runs it when the scene is loaded. Registration only stores
 * the builder; loading adds an object under the world's root, records it and lets the builder fill
 * it, while unloading clears the record and destroys the object. DontDestroyScene counts as loaded
 * from the start, so neither loading nor unloading touches it.
 */
#include "flow/game_scene_manager.h"

#include "engine/base/log.h"
#include "engine/world/template.h"

COMPONENT(GameSceneManager)

namespace {
// A local static is created at its first use, so static initializers in other files can register
// scenes in any order.
EnumArray<SceneType, std::function<void(Object&)>>& SceneBuilders() {
  static EnumArray<SceneType, std::function<void(Object&)>> builders;
  return builders;
}
constexpr float startProgress = 0, endProgress = 1;
void ReportProgress(const std::function<void(float)>& onProgress, float progress) {
  if (onProgress) onProgress(progress);
}
}  // namespace

const char* GameSceneManager::GetSceneName(SceneType sceneType) {
  switch (sceneType) {
    case SceneType::DonDestroy: return SCENENAME_DONDESTROY;
    case SceneType::Common: return SCENENAME_COMMON;
    case SceneType::InGame: return SCENENAME_INGAME;
    case SceneType::OutGame: return SCENENAME_OUTGAME;
  }
  return nullptr;
}

bool GameSceneManager::Register(SceneType sceneType, std::function<void(Object&)> build) {
  SceneBuilders()[sceneType] = std::move(build);
  return true;
}

bool GameSceneManager::Register(SceneType sceneType, std::string templateName) {
  return Register(sceneType, [templateName](Object& scene) { CreateObject(templateName, scene); });
}

bool GameSceneManager::IsSceneLoaded(SceneType sceneType) const {
  if (sceneType == SceneType::DonDestroy) return true;
  const Scene& scene = scenes_[sceneType];
  return scene.isLoaded && scene.object;
}

Routine GameSceneManager::LoadGameScene(SceneType sceneType, std::function<void(float)> onProgress) {
  if (IsSceneLoaded(sceneType)) {
    ReportProgress(onProgress, endProgress);
    co_return;
  }
  Log("Scene Load Start");
  ReportProgress(onProgress, startProgress);
  co_await NextFrame();  // shows the loading screen before the work begins
  Object& sceneObject = GetWorld().Root().AddChild(GetSceneName(sceneType));
  // Recorded before the build, so that GetScene already finds the object while IsSceneLoaded still
  // returns false.
  scenes_[sceneType] = {.object = sceneObject, .isLoaded = false};
  if (const auto& buildScene = SceneBuilders()[sceneType])
    buildScene(sceneObject);
  else
    LogError("the scene {} isn't registered", GetSceneName(sceneType));
  scenes_[sceneType].isLoaded = true;
  co_await ReportSceneChangeEnd(onProgress, "Scene Load End");
}

Routine GameSceneManager::UnloadGameScene(SceneType sceneType, std::function<void(float)> onProgress) {
  if (!IsSceneLoaded(sceneType) || sceneType == SceneType::DonDestroy) {
    ReportProgress(onProgress, endProgress);
    co_return;
  }
  Log("Scene Unload Start : {}", GetSceneName(sceneType));
  const Handle<Object> sceneObject = scenes_[sceneType].object;
  // Clears the record first, so that code which runs during the destruction already sees the scene
  // as unloaded.
  scenes_[sceneType] = {};
  sceneObject->Destroy();
  co_await ReportSceneChangeEnd(onProgress, "Scene Unload End");
}

// Reports that a scene is loaded or unloaded. Then waits a moment, so that new objects have their first update, and
// destroyed objects are freed.
Routine GameSceneManager::ReportSceneChangeEnd(std::function<void(float)> onProgress, std::string endLogText) {
  // The callback gets 1 twice, before and after the wait, so it must cope with a repeated value.
  ReportProgress(onProgress, endProgress);
  co_await RealSeconds(0.2f);
  Log("{}", endLogText);
  ReportProgress(onProgress, endProgress);
}

Routine GameSceneManager::Reload() {
  // Common goes last, because the restaurant and the battle share its objects. Scenes that aren't
  // loaded are skipped.
  for (const SceneType scene : {SceneType::OutGame, SceneType::InGame, SceneType::Common})
    co_await UnloadGameScene(scene, {});
}
