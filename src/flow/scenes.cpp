// Registers the templates from which GameSceneManager builds the scenes.
#include "flow/game_scene_manager.h"

static const bool registered = [] {
  for (const SceneType scene : {SceneType::Common, SceneType::InGame, SceneType::OutGame})
    GameSceneManager::Register(scene, std::string("templates/scenes/") + GameSceneManager::GetSceneName(scene));
  return true;
}();
