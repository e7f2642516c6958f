// A fixture that runs a battle on the real tables, with new player data for each test. There is no player unless a test
// adds a bot. A choice that no listener handles takes its first option.
#pragma once

#include <gmock/gmock.h>

#include <memory>

#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "battle/stage/monster_detection.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "foundation/runtime/time_manager.h"
#include "logged_errors.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/battle.h"
#include "tables/game_config_manager.h"
#include "tables/table_data_manager.h"

struct BattleTest : testing::Test {
  BattleTest() {
    KeyValueStore::Get().Open(GetDataPath("store"));
    world.Root().Add<TimeManager>();
    world.Root().Add<TableDataManager>().Load();
    world.Root().Add<GameConfigManager>().Load();
    world.Root().Add<UserDataManager>().Load();
  }
  ~BattleTest() override { KeyValueStore::Get().Close(); }

  InGameStage& StartBattle(const BattleSetup& setup = {}, BattlePlayer player = {.bot = BotSkill::None}) {
    if (InGameManager::IsInstance()) InGameManager::Instance()->Clear();
    BuildBattle(world, player, setup);
    InGameStage& stage = *InGameStage::Instance();
    // Removes the hero of the first choice, which was made without a player.
    if (player.bot == BotSkill::None) stage.Board->Clear();
    return stage;
  }

  // Creates a monster that isn't part of the waves. It walks if its table row has a speed.
  MonsterController& PlaceMonster(int no, Vec2 position, bool isBoss = false) {
    const MonsterType type = InGameStage::Instance()->Spawner->GetGenerateMonsterType(no);
    return *InGameMonsterManager::Instance()->Generate({type, no, position, isBoss, true, ""});
  }

  LoggedErrors reports;
  TemporaryFolders folders;
  World world;
};
