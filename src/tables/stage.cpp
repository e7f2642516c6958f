/*
 * Turns the stage tables into lookups by chapter, stage and level, rolls the random rewards of a
 * stage, and arranges monster spawns by second. Table_InGameStage::Initialize must run first: it
 * indexes the rows by pointer and lets each accepted stage row convert its amount texts to the
 * numbers from which the random amounts are rolled. Drop rows are keyed by a stage level counted
 * across chapters, so lookups by chapter and stage convert these numbers first.
 * Table_InGameStage_Wave keeps its own index, built from four spawn lists.
 */
#include "tables/stage.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/base/ranges.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"
#include "tables/language.h"
#include "tables/stage_number.h"

TABLE(Table_InGameStage)
TABLE(Table_InGameStage_Wave)

// These numbers control loops. Without limits, a typing error in a downloaded table could freeze the game.
RANGES(InGameStageSpawnInfoData, {"SpawnCount", 0, 50}, {"SpawnRepeat", 0, 1000})

void InGameStageInfoData::Initialize() {
  // Pairs each text with a reference to its number, so the loop below writes directly to the
  // fields of this row.
  const std::pair<const std::string&, BigInteger&> amounts[] = {
      {Goblin_Min, G_Min},    {Goblin_Max, G_Max},    {MidBoss_Min, MB_Min}, {MidBoss_Max, MB_Max},
      {LastBoss_Min, LB_Min}, {LastBoss_Max, LB_Max}, {Stone_Min, S_Min},    {Stone_Max, S_Max}};
  for (const auto& [text, amount] : amounts)
    if (!text.empty()) amount = ParseAmount(text);
  S_Min = LimitGrantedCount(S_Min, "hero stones");
}

namespace {
BigInteger GetRandomAmount(const BigInteger& min, const BigInteger& max) {
  // Rolls a whole number as the position between the two amounts, so only about a hundred
  // different results are possible, however wide the range is.
  return Function::MoneyFormatter::Lerp(min, max, GetRandom().Int(0, 101));
}

bool RollDrop(float minPercent, float maxPercent) {
  // Rolls twice: first the chance, then whether it succeeds. With 10 and 20, the chance may become
  // 15, and the stone drops if the second roll is below 15 out of 100. A chance of 0 never
  // succeeds.
  const float percent = GetRandom().Float(minPercent, maxPercent);
  return GetRandom().Float() * 100 < percent;
}
}  // namespace

BigInteger InGameStageInfoData::GetGoblinValue() const { return GetRandomAmount(G_Min, G_Max); }
BigInteger InGameStageInfoData::GetMidBossValue() const { return GetRandomAmount(MB_Min, MB_Max); }
BigInteger InGameStageInfoData::GetLastBossValue() const { return GetRandomAmount(LB_Min, LB_Max); }
BigInteger InGameStageInfoData::GetStoneValue() const { return GetRandomAmount(S_Min, S_Max); }
bool InGameStageInfoData::DropMidBossRiftStone() const { return RollDrop(MidBoss_RSMin, MidBoss_RSMax); }
bool InGameStageInfoData::DropLastBossRiftStone() const { return RollDrop(LastBoss_RSMin, LastBoss_RSMax); }

std::string InGameStageInfoData::Name() const {
  // Dungeons have one title for all their levels. Other stages have their own key with padded
  // numbers, such as StageName_Normal_02_05 for stage 5 of chapter 2.
  const bool isDungeon = Type != StageType::Normal && Type != StageType::All;
  return Translate(isDungeon ? "Title_" + ::Name(Type)
                             : fmt::format("StageName_{}_{:02}_{:02}", ::Name(Type), Chapter, StageNo));
}

int InGameStageDropInfoData::GetDropCount(CurrencyType currencyType) const {
  // The first matching column decides, so the counts aren't added up if a currency occurs in two
  // columns.
  if (currencyType == DropItemID_01) return DropItemCount_01;
  if (currencyType == DropItemID_02) return DropItemCount_02;
  if (currencyType == DropItemID_03) return DropItemCount_03;
  if (currencyType == DropItemID_04) return DropItemCount_04;
  return 0;
}

int InGameStageRiftStoneDropInfoData::GetRiftStoneLevel() const {
  // Tests the higher levels first and leaves the rest of the roll to Level_01. With the ratios 70,
  // 20, 10 and 0, a roll of 15 passes Level_04, becomes 5 after Level_03, and is then below 20,
  // which gives Level_02.
  const std::pair<int, float> higherLevels[] = {{Level_04, Ratio_04}, {Level_03, Ratio_03}, {Level_02, Ratio_02}};
  float roll = GetRandom().Float(0, Ratio_01 + Ratio_02 + Ratio_03 + Ratio_04);
  for (const auto& [level, ratio] : higherLevels) {
    // A slot whose level is 0 is never returned here. If the roll falls into it, the subtraction
    // makes the roll negative, so the next slot with a level takes it, or else Level_01.
    if (roll < ratio && level > 0) return level;
    roll -= ratio;
  }
  return Level_01;
}

void Table_InGameStage::Initialize() {
  Table::Initialize();
  stages_.clear();
  for (InGameStageInfoData& row : StageInfo) {
    // A normal stage outside the valid chapters is left out completely: it can't be found, its
    // amounts aren't converted, and it doesn't raise MaxChapter.
    if (row.Type == StageType::Normal && !Function::IsChapter(row.Chapter)) {
      DebugErrorLog(fmt::format("There is no chapter {}.", row.Chapter));
      continue;
    }
    stages_[row.Chapter].TryAdd(row.StageNo, &row);
    row.Initialize();
    if (row.Type == StageType::Normal) MaxChapter = std::max(MaxChapter, row.Chapter);
    // Dungeons are counted here too, unlike in MaxChapter, because GetInGameStageInfoData limits
    // their levels in the same way.
    int& maxStageNo = maxStageNumbers_[row.Chapter];
    maxStageNo = std::max(maxStageNo, row.StageNo);
  }
  expByLevel_.clear();
  for (const InGameStageExpInfoData& row : StageExpInfo)
    if (!expByLevel_.emplace(row.Level, row.Exp).second)
      DebugErrorLog(fmt::format("Table InGameStage Exp Error : {}", row.Level));
  IndexRows(
      dropRows_, StageDropInfo, [](auto& row) { return row.Stage; },
      [&](auto& row) {
        // Reports the position of the row in the list, counted from 0, rather than its stage.
        DebugErrorLog(fmt::format("Table InGameStage DropInfo Error : {}", &row - StageDropInfo.data()));
      });
  IndexRows(
      riftStoneDropRows_, StageRiftStoneDropInfo, [](auto& row) { return row.Stage; },
      [&](auto& row) {
        DebugErrorLog(
            fmt::format("Table InGameStage RiftStone DropInfo Error : {}", &row - StageRiftStoneDropInfo.data()));
      });
}

const InGameStageInfoData* Table_InGameStage::GetInGameStageInfoData(int chapter, int stageNo) const {
  // Limits only the upper end: if the last stage is 10, then 15 becomes 10, but 0 stays 0. An
  // unknown chapter has the limit 0 and still gives null, because the search already fails at the
  // chapter.
  return FindRow(stages_, chapter, std::min(stageNo, GetChapterMaxLevel(chapter)));
}

int Table_InGameStage::GetChapterMaxLevel(int chapter) const {
  const int* maxStageNo = maxStageNumbers_.Find(chapter);
  return maxStageNo ? *maxStageNo : 0;
}

float Table_InGameStage::GetStageLevelExp(int level) const {
  // Finds the first row above the level, so the row before it is the last one at or below the
  // level. With rows for 1, 5 and 10, level 7 uses row 5.
  const auto firstHigherRow = expByLevel_.upper_bound(level);
  // No row is low enough, and std::prev must not be called on the beginning of the map.
  if (firstHigherRow == expByLevel_.begin()) return 0;
  const auto& [rowLevel, exp] = *std::prev(firstHigherRow);
  const bool isExactRow = rowLevel == level;
  // A row below 1 counts only for exactly its own level. With rows for 0 and 5, level 0 uses row
  // 0, but level 3 gives 0.
  const bool canUseLowerRow = level >= 1 && rowLevel >= 1;
  return isExactRow || canUseLowerRow ? exp : 0;
}

const InGameStageDropInfoData* Table_InGameStage::GetStageDropInfoData(int chapter, int stage) const {
  return GetStageDropInfoData(Function::GetStageLevel(chapter, stage));
}

const InGameStageRiftStoneDropInfoData* Table_InGameStage::GetStageRiftStoneDropInfoData(int chapter, int stage) const {
  return GetStageRiftStoneDropInfoData(Function::GetStageLevel(chapter, stage));
}

int Table_InGameStage::GetInfinityTowerStageIndex(int stageNo) const {
  // The pattern repeats every five floors: floors 1 to 5 give 1, 2, 1, 2, 3, and floor 6 gives 1
  // again.
  const int remainder = stageNo % 5;
  return remainder == 0 ? 3 : remainder % 2 == 1 ? 1 : 2;
}

void Table_InGameStage_Wave::Initialize() {
  Table::Initialize();
  spawnSchedules_.clear();
  // The lists aren't kept apart: rows with the same Index end up in one schedule, whichever list
  // they come from.
  for (const auto* spawnRows :
       {&StageSpawnInfo_Common, &StageSpawnInfo_v1, &StageSpawnInfo_v2, &StageSpawnInfo_InfinityTower})
    for (const InGameStageSpawnInfoData& row : *spawnRows) AddData(row);
}

void Table_InGameStage_Wave::AddData(const InGameStageSpawnInfoData& data) {
  // The key is the time in seconds, so Min 1 and Sec 30 give 90. Groups of the same second keep
  // the order in which they were added. Only the address is stored, so the row must outlive the
  // schedule.
  spawnSchedules_[data.Index][data.Min * 60 + data.Sec].push_back(&data);
}

const Table_InGameStage_Wave::Schedule& Table_InGameStage_Wave::GetInGameStageSpawnInfoData(int index) const {
  // Static, so that the returned reference stays valid after the call.
  static const Schedule emptySchedule;
  const Schedule* schedule = spawnSchedules_.Find(index);
  return schedule ? *schedule : emptySchedule;
}
