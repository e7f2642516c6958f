// A fixture whose tests define the waves themselves. Without waves, only the monsters that the test adds are on the
// field.
#pragma once

#include "battle/actors/debuffs.h"
#include "battle/battle_fixture.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/relic.h"
#include "tables/stage.h"

struct CustomWavesTest : BattleTest {
  InGameStage& StartWithWaves(std::vector<InGameStageSpawnInfoData> rows, const BattleSetup& setup = {}) {
    Table_InGameStage_Wave& waves = *Table_InGameStage_Wave::Instance();
    for (InGameStageSpawnInfoData& row : rows) row.Index = 1;
    rows.push_back({.Index = 1, .Min = 99, .No = 101, .SpawnCount = 1, .SpawnRepeat = 1});
    waves.StageSpawnInfo_Common = std::move(rows);
    waves.Initialize();
    return StartBattle(setup);
  }
  InGameStage& StartWithoutWaves(const BattleSetup& setup = {}) { return StartWithWaves({}, setup); }

  MonsterController& SpawnMonster(Vec2 position, int no = 101) {
    InGameMonsterSpawnController& spawner = *InGameStage::Instance()->Spawner;
    return *spawner.GenerateMonster(
        {spawner.GetGenerateMonsterType(no), no, position, GetMonsterRole(no) == MonsterRole::Boss, true, ""});
  }

  // Equips a relic with this ability and value. `target` limits it to an element or a hero, `step` to one of the hero's
  // skills.
  void EquipRelic(UpgradeAbilityType ability, float value, const std::string& target = "",
                  const std::string& step = "") {
    if (!RelicManager::IsInstance()) world.Root().Add<RelicManager>().Load();
    static int slot = 0;
    Table_Relic& relics = *Table_Relic::Instance();
    const int relicID = 900 + slot++;
    relics.RelicInfo.push_back({.ID = 1000000 + relicID,
                                .RealID = relicID,
                                .Target01 = target,
                                .Target02 = step,
                                .Ability = ability,
                                .Rate = value});
    for (TableRelicSlotData& relicSlot : relics.RelicSlot) relicSlot.UnlockLv = 0;
    relics.Initialize();
    UserRelicData& owned = UserDataManager::UserRelicData;
    owned.AddNewRelic(relicID, Tier::Normal, false, 1, 0);
    owned.SwapDeck(1, 1 + slot % 5, owned.UserRelicInfoDictionary.Keys().back());
  }
};
