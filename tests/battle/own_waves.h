// A battle whose waves the test writes itself: without any, nobody comes but who is placed.
#pragma once

#include "battle/actors/debuffs.h"
#include "battle/field.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/relic.h"
#include "tables/stage.h"

struct OwnWaves : Field {
  InGameStage& BeginWith(std::vector<InGameStageSpawnInfoData> rows, const BattleSetup& call = {}) {
    Table_InGameStage_Wave& waves = *Table_InGameStage_Wave::Instance();
    for (InGameStageSpawnInfoData& row : rows) row.Index = 1;
    rows.push_back({.Index = 1, .Min = 99, .No = 101, .SpawnCount = 1, .SpawnRepeat = 1});
    waves.StageSpawnInfo_Common = std::move(rows);
    waves.Initialize();
    return Begin(call);
  }
  InGameStage& BeginEmpty(const BattleSetup& call = {}) { return BeginWith({}, call); }

  MonsterController& SpawnMonster(Vec2 position, int no = 101) {
    InGameMonsterSpawnController& spawner = *InGameStage::Instance()->Spawner;
    return *spawner.GenerateMonster(
        {spawner.GetGenerateMonsterType(no), no, position, RoleOf(no) == MonsterRole::Boss, true, ""});
  }

  // Equips a relic that gives this much: to all, or to an element, a hero, or the skill of one of his steps.
  void Wear(UpgradeAbilityType ability, float value, const std::string& target = "", const std::string& step = "") {
    if (!RelicManager::IsInstance()) world.Root().Add<RelicManager>().Load();
    static int slot = 0;
    Table_Relic& relics = *Table_Relic::Instance();
    const int real = 900 + slot++;
    relics.RelicInfo.push_back({.ID = 1000000 + real,
                                .RealID = real,
                                .Target01 = target,
                                .Target02 = step,
                                .Ability = ability,
                                .Rate = value});
    for (TableRelicSlotData& place : relics.RelicSlot) place.UnlockLv = 0;
    relics.Initialize();
    UserRelicData& owned = UserDataManager::UserRelicData;
    owned.AddNewRelic(real, Tier::Normal, false, 1, 0);
    owned.SwapDeck(1, 1 + slot % 5, owned.UserRelicInfoDictionary.Keys().back());
  }
};
