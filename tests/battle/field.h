// A battle on the real tables, for somebody whose data begins anew with each test. Nobody plays unless a test asks for
// a bot; questions that nobody hears take their first answer.
#pragma once

#include <gmock/gmock.h>

#include <memory>

#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/passives.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/battle.h"
#include "reports.h"
#include "tables/game_config_manager.h"
#include "tables/table_data_manager.h"

struct Field : testing::Test {
  Field() {
    Store::Get().Open(DataFolder("store"));
    world.Root().Add<TimeManager>();
    world.Root().Add<TableDataManager>().Load();
    world.Root().Add<GameConfigManager>().Load();
    world.Root().Add<UserDataManager>().Load();
  }
  ~Field() override { Store::Get().Close(); }

  InGameStage& Begin(const BattleSetup& call = {}, BattlePlayer player = {.bot = BotSkill::None}) {
    if (InGameManager::IsInstance()) InGameManager::Instance()->Clear();
    BuildBattle(world, player, call);
    InGameStage& stage = *InGameStage::Instance();
    if (player.bot == BotSkill::None) stage.Board->Clear();  // the first choice has made itself
    return stage;
  }

  // Somebody who stands on the field beside the waves; he walks if his row says so.
  MonsterController& Place(int no, Vec2 position, bool isBoss = false) {
    const MonsterType type = InGameStage::Instance()->Spawner->GetGenerateMonsterType(no);
    return *InGameMonsterManager::Instance()->Generate({type, no, position, isBoss, true, ""});
  }

  Reports reports;
  TemporaryFolders folders;
  World world;
};
