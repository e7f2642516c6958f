#include <set>

#include "engine/base/log.h"
#include "tables/dungeon.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/places.h"
#include "tools/check/tables.h"

void TableCheck::Dungeons() {
  const Table_Dungeon& dungeons = *Table_Dungeon::Instance();
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  for (const char* name :
       {"Rift_ReferenceStageNo", "Rift_IncreaseRatio_HP", "Rift_IncreaseRatio_Damage", "Rift_IncreaseGoblinIncrease_HP",
        "Rift_LevelDropPoint", "Rift_LevelDropPointRatio", "Rift_DropGold", "Rift_Increase_Gold",
        "InfinityTower_IncreaseGoblinIncrease_HP", "InfinityTower_DropGold", "InfinityTower_Increase_Gold"})
    if (!dungeons.GetDungeonVariable(name)) Complain("Table_Dungeon", "DungeonData_Variable", "{} is missing", name);

  const int allStages = stages.MaxChapter * Function::StageCount();
  EachRow(
      "Table_Dungeon", "DungeonData_Variable", dungeons.DungeonData_Variable,
      [&](const TableDungeonData_Variable& variable, const auto& say) {
        const std::string& name = variable.Variable;
        const float amount = variable.GetAmountFloat();
        if (name == "Rift_ReferenceStageNo" && (amount < 1 || amount > float(allStages)))
          say(fmt::format("there is no stage {}: counted over all chapters, they go up to {}", variable.Amount,
                          allStages));
        const bool isFactor = name == "Rift_IncreaseRatio_HP" || name == "Rift_LevelDropPointRatio";
        if (isFactor && amount < 1)
          say(fmt::format("{} is {}: higher levels would have less, as each has so many times what the last one has",
                          name, variable.Amount));
      });

  const std::string page = "layouts/pages/UIOutGame_MenuPage_Dungeon";
  std::set<std::string, std::less<>> entries;
  EachNode(page, [&](const DataNode& node) {
    if (node.key == "DungeonType") entries.emplace(node.text);
  });
  for (const StageType type : members<StageType>) {
    if (type <= StageType::Normal) continue;
    const std::string name = Name(type), list = "DungeonData_" + name.substr(name.find('_') + 1);
    if (!entries.contains(name)) LogError("{}:1: has no entry with the \"DungeonType\" {}", PathOf(page), name);
    const int last = dungeons.GetDungeonMaxLevel(type);
    if (last == 0) Complain("Table_Dungeon", list, "{} has no levels: src/tables/dungeon.cpp reads them", name);
    const bool isResource = type < StageType::Dungeon_Rift;
    if (isResource && stages.GetChapterMaxLevel(int(type)) != last)
      Complain("Table_Dungeon", list, "{} levels, but {} stages", last, stages.GetChapterMaxLevel(int(type)));
    for (int level = 1; isResource && level <= last; ++level)
      if (const auto* row = dungeons.GetTableDungeonData(type, level); row && row->RewardCurrencyDictionary.empty())
        Complain("Table_Dungeon", list, level - 1, "gives nothing");
  }
  const int floors = dungeons.DungeonTowerMaxLevel;
  if (dungeons.GetDungeonMaxLevel(StageType::Dungeon_InfinityTower) != floors)
    Complain("Table_Dungeon", "DungeonData_InfinityTower", "should have as many levels as the tower has floors: {}",
             floors);
  for (int floor = 1; floor <= floors; ++floor) {
    const TableDungeonData_TowerReward* reward = dungeons.GetTowerRewardData(floor);
    if (!reward || reward->GetRewardDictionary(false).empty())
      Complain("Table_Dungeon", "DungeonData_TowerReward", "floor {} has no reward: its mark would never go out",
               floor);
    if (!dungeons.GetTowerIngredient(floor))
      Complain("Table_Dungeon", "DungeonData_TowerIngredient", "floor {} is missing", floor);
  }
  if (dungeons.DungeonData_RiftRankReward.empty() || dungeons.DungeonData_RiftRankReward.back().RankMax != 0)
    Complain("Table_Dungeon", "DungeonData_RiftRankReward", "the last one should have no end");
  int rank = 1, row = 0;
  for (const TableDungeonData_RiftRankReward& band : dungeons.DungeonData_RiftRankReward) {
    if (band.RankMin != rank)
      Complain("Table_Dungeon", "DungeonData_RiftRankReward", row, "should begin with rank {}, behind the last one",
               rank);
    rank = band.RankMax + 1, ++row;
  }
}
