/*
 * Fills the game's settings from one JSON file, taking the one in the asset pack if it exists and
 * else the one in the game's assets.
 */
#include "tables/game_config_manager.h"

#include <algorithm>
#include <filesystem>

#include "engine/base/data.h"
#include "engine/base/ranges.h"
#include "engine/files/assets.h"
#include "tables/table_data_manager.h"

COMPONENT(GameConfigManager)

RANGES(GameConfigManager, {"DefaultStaffSpeed", 0.1, 50}, {"DefaultCustomerSpeed", 0.1, 50},
       {"DefaultOrderTime", 0.1, 60}, {"DefaultCookTime", 0.1, 60}, {"DefaultEatTime", 0.1, 60},
       {"CustomerWaitTime", 1, 3600}, {"OfflineSecondsPerDish", 1, 86400}, {"DefaultCriticalChance", 0, 100},
       {"DefaultCriticalDamage", 100, 1000}, {"StageCount", 1, 100}, {"EnergyRefillTime", 1, 1e6},
       {"StoneChangeTime", 1, 1e6}, {"SpecialRecruit_Time", 1, 1e8}, {"CrystalJarActiveTime", 1, 1e8},
       {"CrystalJarResetTime", 1, 1e8})

RANGES(LocalMailRewardInfo, {"Time", 0, 86399})  // seconds of a day

void GameConfigManager::Load() {
  const std::string packFolder = TableDataManager::getPackFolder ? TableDataManager::getPackFolder() : "";
  const std::string configFileInPack = packFolder + "/GameConfigManager.json";
  // An empty folder means no pack. Without this test, the path would be "/GameConfigManager.json"
  // in the root folder.
  const bool hasConfigInPack = !packFolder.empty() && std::filesystem::exists(configFileInPack);
  // If the chosen file can't be loaded, the members keep the values they had.
  if (const auto file = DataFile::Load(hasConfigInPack ? configFileInPack : AssetPath("tables/GameConfigManager.json"));
      file && file->Root())
    Read(*this, *file->Root());
  // This must follow Read, which can set StageCount: a 0 becomes 1.
  StageCount = std::max(StageCount, 1);
  SceneSingleton::Load();
}
