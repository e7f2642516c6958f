/*
 * Checks the dungeon tables against each other and against what they rely on elsewhere: stages,
 * monsters, the layouts of the menu page and popup, and the cells of the reward grid.
 * CheckDungeons begins with the variables, then collects the names in the two layouts, because the
 * loop over the dungeon types looks them up. The tower's floors and the ranks of the rift follow,
 * as they have lists of their own. Errors in table rows go through ReportError, those in layouts
 * through LogError.
 */
#include <fmt/format.h>

#include <set>

#include "engine/base/log.h"
#include "playerdata/owned/resource_manager.h"
#include "tables/dungeon.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/balance/parameters.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/source_code.h"
#include "tools/check/tables.h"
#include "ui/kit/rewards/reward_grid.h"

namespace {
// Checks that the table has all monsters that stand on the dungeon's field. Otherwise the player would win at once.
void CheckPlacedMonsters(StageType dungeon) {
  // Monsters are looked up for this level only, so a monster that exists just for higher levels is
  // reported.
  constexpr int firstLevel = 1;
  ForEachNodeWithUsed("templates/stages/" + Name(dungeon), [&](const DataNode& node) {
    int no = 0;
    const DataNode* number = node.key == "PlacedMonster" ? node.Find("no") : nullptr;
    // A node that isn't a "PlacedMonster", or has no readable "no", is skipped here.
    if (number && Read(no, *number) && !Table_Monster::Instance()->GetMonsterData(int(dungeon), firstLevel, no))
      number->ReportError(fmt::format("Table_Monster has no monster {} for {}", no, Name(dungeon)));
  });
}
}  // namespace

void TableCheck::CheckDungeons() {
  const Table_Dungeon& dungeons = *Table_Dungeon::Instance();
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  // A missing variable has no row, so the loop over the rows further down couldn't notice it.
  for (const char* name :
       {"Rift_ReferenceStageNo", "Rift_IncreaseRatio_HP", "Rift_IncreaseRatio_Damage", "Rift_IncreaseGoblinIncrease_HP",
        "Rift_LevelDropPoint", "Rift_LevelDropPointRatio", "Rift_DropGold", "Rift_Increase_Gold",
        "InfinityTower_IncreaseGoblinIncrease_HP", "InfinityTower_DropGold", "InfinityTower_Increase_Gold"})
    if (!dungeons.GetDungeonVariable(name)) ReportError("Table_Dungeon", "DungeonData_Variable", "{} is missing", name);

  // The reference stage is counted through all chapters: with 10 chapters of 20 stages, 1 to 200
  // would be allowed.
  const int allStages = stages.MaxChapter * Function::GetStageCount();
  ForEachRow(
      "Table_Dungeon", "DungeonData_Variable", dungeons.DungeonData_Variable,
      [&](const TableDungeonData_Variable& variable, const auto& reportError) {
        const std::string& name = variable.Variable;
        const float amount = variable.GetAmountFloat();
        if (name == "Rift_ReferenceStageNo" && (amount < 1 || amount > float(allStages)))
          reportError(fmt::format("there is no stage {}: counted over all chapters, they go up to {}", variable.Amount,
                                  allStages));
        // A factor of exactly 1 passes, because it keeps all levels equal. Below 1, the product
        // shrinks: 0.9 leaves 0.81 after two levels.
        const bool isGrowthFactor = name == "Rift_IncreaseRatio_HP" || name == "Rift_LevelDropPointRatio";
        if (isGrowthFactor && amount < 1)
          reportError(fmt::format("{} is {}: higher levels would have less, because each level is multiplied by it",
                                  name, variable.Amount));
      });

  const std::string page = "layouts/pages/UIOutGame_MenuPage_Dungeon";
  std::set<std::string, std::less<>> entries;
  ForEachNode(page, [&](const DataNode& node) {
    if (node.key == "DungeonType") entries.emplace(node.text);
  });
  const std::string popup = "layouts/popups/UIPopup_Dungeon";
  std::set<std::string, std::less<>> scenes;
  ForEachNode(popup, [&](const DataNode& node) {
    if (node.key == "name") scenes.emplace(node.text);
  });
  for (const StageType type : enumValues<StageType>) {
    // Relies on the order of the enumeration: values up to Normal are no dungeons, and a new
    // dungeon must come after it to be checked.
    if (type <= StageType::Normal) continue;
    const std::string name = Name(type), list = GetDungeonList(type);
    if (!entries.contains(name)) LogError("{}:1: has no entry with the \"DungeonType\" {}", GetAssetPath(page), name);
    const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(type);
    // A currency without a cell is a gap in the code and not in a row, so the error is placed at
    // the currency's name in the table.
    if (!UIItem_RewardGrid::CanShow(ticket))
      ReportErrorAtName(Name(ticket), "Table_Dungeon",
                        Name(ticket) + " has no cell in UIItem_RewardGrid, so players wouldn't see this reward");
    // 0 also results when the rows exist but the code doesn't read their list, which is why the
    // message names both places.
    const int maxLevel = dungeons.GetDungeonMaxLevel(type);
    if (maxLevel == 0)
      ReportError("Table_Dungeon", list,
                  "{} has no levels: build/balance writes them into this list, and src/tables/dungeon.cpp must read it",
                  name);
    // The remaining checks of this loop need a scene, a field and stages, which are only expected
    // of resource dungeons.
    const bool isResource = IsResourceDungeon(type);
    if (isResource && !scenes.contains(name))
      LogError("{}:1: \"Scenes\" needs a scene with the name {}", GetAssetPath(popup), name);
    if (isResource) CheckPlacedMonsters(type);
    // The levels are in Table_Dungeon and their stages in Table_InGameStage, so adding levels to
    // just one of them ends up here.
    if (isResource && stages.GetChapterMaxLevel(int(type)) != maxLevel)
      ReportError("Table_Dungeon", list, "{} levels, but {} stages", maxLevel, stages.GetChapterMaxLevel(int(type)));
    // Levels count from 1 and rows from 0, so level 1 is reported at row 0. A level without a row
    // is passed over.
    for (int level = 1; isResource && level <= maxLevel; ++level)
      if (const auto* row = dungeons.GetTableDungeonData(type, level); row && row->RewardCurrencyDictionary.empty())
        ReportError("Table_Dungeon", list, level - 1, "gives nothing");
  }
  const int floors = dungeons.DungeonTowerMaxLevel;
  // The number of floors and the list of levels are separate values, and the loop below goes by
  // the floors.
  if (dungeons.GetDungeonMaxLevel(StageType::Dungeon_InfinityTower) != floors)
    ReportError("Table_Dungeon", "DungeonData_InfinityTower", "should have as many levels as the tower has floors: {}",
                floors);
  for (int floor = 1; floor <= floors; ++floor) {
    const TableDungeonData_TowerReward* reward = dungeons.GetTowerRewardData(floor);
    // A missing row and a row with an empty reward are the same error to the player, so both get
    // one message.
    if (!reward || reward->GetRewardDictionary(false).empty())
      ReportError("Table_Dungeon", "DungeonData_TowerReward", "floor {} has no reward: its badge would never disappear",
                  floor);
    if (!dungeons.GetTowerIngredient(floor))
      ReportError("Table_Dungeon", "DungeonData_TowerIngredient", "floor {} is missing", floor);
  }
  // The test for an empty list must come first, because back() needs at least one row.
  if (dungeons.DungeonData_RiftRankReward.empty() || dungeons.DungeonData_RiftRankReward.back().RankMax != 0)
    ReportError("Table_Dungeon", "DungeonData_RiftRankReward",
                "the last row should have the RankMax 0, which means no end");
  // Ranks must follow each other without gaps or overlaps. Rows for 1 to 1, 2 to 10 and 11 to 0
  // pass, since `nextRank` is 1, 2 and 11 when they are reached.
  int nextRank = 1, row = 0;
  for (const TableDungeonData_RiftRankReward& rankRange : dungeons.DungeonData_RiftRankReward) {
    if (rankRange.RankMin != nextRank)
      ReportError("Table_Dungeon", "DungeonData_RiftRankReward", row,
                  "should begin with rank {}, after the previous row", nextRank);
    // Goes on from the row's own RankMax even after an error, so one wrong beginning isn't
    // reported again for each later row.
    nextRank = rankRange.RankMax + 1, ++row;
  }
}
