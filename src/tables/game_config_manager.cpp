#include "tables/game_config_manager.h"

#include <algorithm>
#include <filesystem>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "tables/table_data_manager.h"

COMPONENT(GameConfigManager)

void GameConfigManager::Load(std::function<void()> complete) {
  const std::string pack = TableDataManager::packFolder ? TableDataManager::packFolder() : "";
  const std::string own = pack + "/GameConfigManager.json";
  const bool hasOwn = !pack.empty() && std::filesystem::exists(own);
  if (const auto file = DataFile::Load(hasOwn ? own : AssetPath("tables/GameConfigManager.json")); file && file->Root())
    Read(*this, *file->Root());
  StageCount = std::max(StageCount, 1);
  SceneSingleton::Load(std::move(complete));
}
