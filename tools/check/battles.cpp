/*
 * Checks that stages, waves, monsters and boxes fit together. The first loop goes through the
 * stages and notes which stage uses which waves. The wave lists are then checked against that map,
 * because a wave itself names neither its chapter nor the length of its stage. After that come the
 * boxes, the drops of monsters, monsters that never appear, and the very first waves of the game,
 * which are found through the same map.
 */
#include <algorithm>
#include <map>
#include <set>

#include "foundation/ids/monster_type.h"
#include "tables/monster.h"
#include "tables/restaurant.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/source_code.h"
#include "tools/check/tables.h"

void TableCheck::CheckBattles() {
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  const Table_Monster& monsters = *Table_Monster::Instance();
  // Points into StageInfo, by the number of the waves. If several stages share a number, the last
  // one stays, and the waves are checked against its monsters and length.
  std::map<int, const InGameStageInfoData*> byWaves;
  int index = 0;
  for (const InGameStageInfoData& stage : stages.StageInfo) {
    // Counted before any `continue`, so that the row in a message stays right when a stage is
    // skipped.
    const int row = index++;
    if (stage.Time <= 0) ReportError("Table_InGameStage", "StageInfo", row, "the stage has no length");
    // Only normal stages and the tower must have waves. Other types may have 0 here, and then skip
    // the checks of currencies and monsters below.
    if (!stage.SpawnInfoIndex) {
      if (stage.Type == StageType::Normal || stage.Type == StageType::Dungeon_InfinityTower)
        ReportError("Table_InGameStage", "StageInfo", row, "the stage has no waves");
      continue;
    }
    // One comparison covers all three currencies, as long as None is the lowest value of
    // CurrencyType.
    if (stage.Type == StageType::Normal &&
        std::min({stage.Goblin_Type, stage.MidBoss_Type, stage.LastBoss_Type}) == CurrencyType::None)
      ReportError("Table_InGameStage", "StageInfo", row,
                  "a sweep gives rewards for a goblin and two bosses: each needs a currency");
    byWaves[stage.SpawnInfoIndex] = &stage;
    if (Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(stage.SpawnInfoIndex).empty())
      ReportError("Table_InGameStage", "StageInfo", row, "there are no waves {}", stage.SpawnInfoIndex);
    // The tower and the rift use the monsters of normal stages, by the same numbers.
    const auto checkMonsters = [&](int from, int to) {
      for (int no = from; no <= to; ++no)
        if (!monsters.GetMonsterData(stage.Chapter, stage.StageNo, no))
          ReportError("Table_InGameStage", "StageInfo", row, "there is no monster {}", no);
    };
    checkMonsters(MonsterNumber::First, MonsterNumber::Last);
    checkMonsters(MonsterNumber::MidBoss, MonsterNumber::LastBoss);
  }
  for (int chapter = 1; chapter <= stages.MaxChapter; ++chapter)
    if (stages.GetChapterMaxLevel(chapter) != Function::GetStageCount())
      ReportError("Table_InGameStage", "StageInfo", "chapter {} should have {} stages", chapter,
                  Function::GetStageCount());
  // The tower's stages are found under the value of its StageType, in place of a chapter number.
  if (stages.GetChapterMaxLevel(int(StageType::Dungeon_InfinityTower)) != 3)
    ReportError("Table_InGameStage", "StageInfo", "the tower needs exactly three stages, which it uses in turn");
  for (const auto& [list, size] : {std::pair{"StageDropInfo", stages.StageDropInfo.size()},
                                   std::pair{"StageRiftStoneDropInfo", stages.StageRiftStoneDropInfo.size()}})
    if (int(size) != stages.MaxChapter * Function::GetStageCount())
      ReportError("Table_InGameStage", list, "every stage needs a row");

  if (stages.GetStageLevelExp(0) < 1)
    ReportError("Table_InGameStage", "StageExpInfo", 0, "level 0 must give the orbs that the first tutorial needs");

  const Table_InGameStage_Wave& waves = *Table_InGameStage_Wave::Instance();
  for (const auto& [list, rows] : {std::pair{"StageSpawnInfo_Common", &waves.StageSpawnInfo_Common},
                                   std::pair{"StageSpawnInfo_v1", &waves.StageSpawnInfo_v1},
                                   std::pair{"StageSpawnInfo_v2", &waves.StageSpawnInfo_v2},
                                   std::pair{"StageSpawnInfo_InfinityTower", &waves.StageSpawnInfo_InfinityTower}}) {
    // Rows are counted anew in each list, because messages name the list and the row within it.
    index = 0;
    for (const InGameStageSpawnInfoData& wave : *rows) {
      // The time from the start of the stage, in seconds: Min 2 and Sec 30 give 150.
      const int row = index++, second = wave.Min * 60 + wave.Sec;
      const auto stage = byWaves.find(wave.Index);
      if (stage == byWaves.end()) {
        ReportError("Table_InGameStage_Wave", list, row, "no stage has the waves {}", wave.Index);
        // The checks below need the stage, for its monsters and its length.
        continue;
      }
      // A wave with No 0 brings no monster, so it must have a box instead, as the next check
      // demands. A wave may also have both.
      if (wave.No && !monsters.GetMonsterData(stage->second->Chapter, stage->second->StageNo, wave.No))
        ReportError("Table_InGameStage_Wave", list, row, "the stage has no monster {}", wave.No);
      if (!wave.No && wave.BoxReward.empty())
        ReportError("Table_InGameStage_Wave", list, row, "has neither a monster nor a box");
      if (wave.No && (wave.SpawnCount < 1 || wave.SpawnRepeat < 1))
        ReportError("Table_InGameStage_Wave", list, row,
                    "spawns no monsters: SpawnCount and SpawnRepeat must be 1 or more");
      if (!wave.BoxReward.empty() && !Table_Skill::Instance()->GetHiddenBoxData(wave.BoxReward))
        ReportError("Table_InGameStage_Wave", list, row, "there is no box {}", wave.BoxReward);
      if (wave.RushHour && second < 30)
        ReportError("Table_InGameStage_Wave", list, row, "a rush is announced 30 seconds before, so it can't be at {}",
                    second);
      // Time is the first second that is too late: if a stage lasts 600 seconds, a wave at 9:59 is
      // fine, but one at 10:00 is reported.
      if (second >= stage->second->Time)
        ReportError("Table_InGameStage_Wave", list, row, "comes after the end of its stage");
    }
  }

  index = 0;
  for (const HiddenBoxData& box : Table_Skill::Instance()->HiddenBox) {
    // A single ratio above 0 is enough, so a box may leave the others at 0.
    if (box.Skill_Ratio_01 + box.Skill_Ratio_02 + box.Skill_Ratio_03 + box.Skill_Ratio_04 + box.Skill_Ratio_05 <= 0)
      ReportError("Table_Skill", "HiddenBox", index, "{} is empty: each Skill_Ratio is 0", box.ID);
    ++index;
  }

  index = 0;
  // None is in the set from the start, so monsters that drop nothing are passed over. Since
  // `insert` succeeds only once for each currency, an ingredient without a food is reported once,
  // however many monsters drop it.
  std::set<CurrencyType> dropped{CurrencyType::None};
  for (const MonsterData& monster : monsters.MonsterData) {
    const int row = index++;
    if (monster.Hp <= 0) ReportError("Table_Monster", "MonsterData", row, "has no health");
    if (dropped.insert(monster.DropItemID01).second &&
        !Table_Food::Instance()->GetFoodData_Ingredient(monster.DropItemID01))
      ReportError("Table_Food", "FoodData", "no food needs {}, which monsters drop", Name(monster.DropItemID01));
  }

  std::set<MonsterType> usedMonsters;
  for (const MonsterData& monster : monsters.MonsterData) usedMonsters.insert(monster.MonsterType);
  constexpr int chapterSeries = 1, eachSeries = 100000;  // the first digit of the monsters that appear in chapters
  for (const auto& [name, value] : NamesOf(MonsterType{}).Entries()) {
    if (value / eachSeries != chapterSeries || usedMonsters.contains(MonsterType(value))) continue;
    // The digits after the first hold the chapter, then three digits for the rest: 103005 is in
    // series 1, its remainder is 3005, and 3005 / 1000 gives chapter 3.
    const int chapter = int(value) % eachSeries / 1000;
    // The advice depends on the chapter: beyond MaxChapter the chapter itself is missing,
    // otherwise the monster's number within an existing chapter isn't used.
    ReportErrorAtName(name, "Table_Monster",
                      chapter > stages.MaxChapter
                          ? fmt::format("{} never comes: raise \"chapters\" in tools/balance/curves.h to {}, then run "
                                        "build/balance",
                                        name, chapter)
                          : fmt::format("{} never comes: a chapter has 8 monsters and {} bosses, numbered from 1", name,
                                        Function::GetStageCount() + 1));
  }

  // The first tutorial waits until this ingredient is dropped.
  const auto& firstWaves = waves.GetInGameStageSpawnInfoData(byWaves.empty() ? 0 : byWaves.begin()->first);
  // Looks only at the first group of waves, because of the `break` at the end. The map is sorted,
  // so these waves belong to the lowest number that a stage uses. The monster is looked up in
  // chapter 1, stage 1, and only the first row of the group counts.
  for (const auto& [second, rows] : firstWaves) {
    const MonsterData* monster = monsters.GetMonsterData(1, 1, rows.front()->No);
    if (!monster || monster->DropItemID01 != CurrencyType::Ingd_1001)
      ReportError("Table_InGameStage_Wave", "StageSpawnInfo_Common", 0,
                  "the first monsters of the game should drop Ingd_1001");
    break;
  }
}
