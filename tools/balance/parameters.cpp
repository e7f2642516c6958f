/*
 * Links the columns of the game's tables to the parameters that decide them. allParameters is the
 * one source for this: DescribeParameters() turns it into the comment above a list, and
 * CompareTables() uses it to name the parameters behind each difference. CompareTables() parses
 * both texts, pairs the rows of each known list by their position, lets CompareRows() find the
 * first difference in a pair and FindParameters() look up its column. A list that isn't in
 * allParameters is never compared.
 */
#include "tools/balance/parameters.h"

#include <fmt/format.h>

#include <string_view>
#include <utility>

#include "engine/base/data.h"

namespace {
// The parameters of one list, by its columns. "" stands for all columns that aren't named.
struct Parameters {
  std::string table, list;
  // Pairs of column names and parameter names. Several columns are separated by a comma and one
  // space, which FindParameters() relies on. The first match wins, so an entry with "" has to be
  // the last of its list.
  std::vector<std::pair<std::string, std::string>> columns;
};

// Adds the lists with the levels of the dungeons.
std::vector<Parameters> AddDungeons(std::vector<Parameters> all) {
  // Goes through the enum, so a new dungeon gets its entry by itself. All and Normal are no
  // dungeons and have no such list.
  for (const StageType type : enumValues<StageType>)
    if (type != StageType::All && type != StageType::Normal)
      all.push_back({"Table_Dungeon", GetDungeonList(type), {{"", fmt::format("\"{}\" in \"dungeons\"", Name(type))}}});
  return all;
}
// The order here is also the order of the lines in the comments and of the reported changes.
const std::vector<Parameters> allParameters = AddDungeons({
    {"Table_InGameStage",
     "StageInfo",
     {{"Time", "\"seconds\" in \"stages\", \"secondsAChapter\""},
      {"Exp", "\"exp\""},
      {"CrystalJar", "\"crystalJar\""},
      {"Goblin_Min, Goblin_Max", "\"goblinGems\""},
      {"MidBoss_Min, MidBoss_Max", "\"midBossGold\", \"battleGold\""},
      {"LastBoss_Min, LastBoss_Max", "\"lastBossGold\", \"battleGold\""},
      {"Stone_Min, Stone_Max", "\"stones\""},
      {"MidBoss_RSMin, MidBoss_RSMax, LastBoss_RSMin, LastBoss_RSMax", "\"riftStonesFrom\""}}},
    {"Table_InGameStage", "StageDropInfo", {{"", "\"ingredients\", \"monsterNumbers\" in \"stages\""}}},
    {"Table_InGameStage", "StageRiftStoneDropInfo", {{"", "\"riftStonesFrom\""}}},
    {"Table_InGameStage", "StageExpInfo", {{"", "\"battleLevels\", \"battleStart\", \"battleLevelCount\""}}},
    {"Table_InGameStage_Wave", "StageSpawnInfo_Common", {{"", "\"waveSchedules\", \"monstersPerMinute\", \"stages\""}}},
    {"Table_InGameStage_Wave",
     "StageSpawnInfo_InfinityTower",
     {{"", "\"waveSchedules\", \"monstersPerMinute\", \"tower\""}}},
    {"Table_Monster",
     "MonsterData",
     {{"Hp",
       "\"health\", \"statProfiles\", \"ranks\", \"midBoss\", \"lastBoss\", \"firstMonsterHealth\", or "
       "\"stageHealthFactors\" for a single "
       "stage"},
      {"Damage", "\"damage\", \"statProfiles\""},
      {"MoveSpeed", "\"speed\", \"statProfiles\""},
      {"Exp", "\"battleLevels\", \"levelUps\" in \"stages\""},
      {"AttackDelay, Scale, Defense", "\"statProfiles\""}}},
    {"Table_EarningGold", "InGameBattle_Gold", {{"", "\"battleGold\""}}},
    {"Table_Character", "CharacterUpgradeData", {{"", "\"gold\" and \"stones\" in \"heroes\", \"heroLevels\""}}},
    {"Table_Character", "CharacterUpgradeDamageData", {{"", "\"damage\" in \"heroes\""}}},
    {"Table_Talent",
     "TalentData",
     {{"DamageValue", "\"talentDamage\""},
      {"HPValue", "\"talentHp\""},
      {"FoodValue", "\"talentFood\""},
      {"CurrencyValue", "\"talentGold\""},
      {"", "\"accountLevels\""}}},
    {"Table_Level", "Level", {{"", "\"accountExp\", \"accountLevels\""}}},
    {"Table_Dungeon", "DungeonData_Tower", {{"HPRatio", "\"towerHp\""}, {"DamageRatio", "\"towerDamage\""}}},
    {"Table_Dungeon", "DungeonData_TowerReward", {{"", "\"towerRewards\""}}},
});

std::string FindParameters(std::string_view table, std::string_view list, std::string_view column) {
  for (const Parameters& parameters : allParameters) {
    if (parameters.table != table || parameters.list != list) continue;
    // The commas and spaces around the names make only whole names match. "Goblin_Min, Goblin_Max"
    // becomes ", Goblin_Min, Goblin_Max,", in which " Goblin_Max," is found but " Max," isn't.
    for (const auto& [columns, names] : parameters.columns)
      if (columns.empty() || fmt::format(", {},", columns).find(fmt::format(" {},", column)) != std::string::npos)
        return names;
  }
  // Reached when neither a named column nor "" fits. "a row", which CompareRows() gives for a
  // missing row, is no column, so it ends here in lists without a "" entry.
  return "the comment above the list names all of its parameters";  // a row was added or removed
}

// Writes the first difference between two rows into `change`. Returns false if they are equal. A missing row is null.
bool CompareRows(const DataNode* present, const DataNode* made, RowChange& change) {
  const auto describe = [](const DataNode* node) {
    return !node ? "missing" : node->IsMap() ? "there" : std::string(node->text);
  };
  // Always returns true, so that CompareRows() can fill the change and report it in one statement.
  const auto setChange = [&](std::string_view column, const DataNode* oldValue, const DataNode* newValue) {
    change.column = column, change.oldValue = describe(oldValue), change.newValue = describe(newValue);
    return true;
  };
  if (!present || !made) return setChange("a row", present, made);
  // The kind is compared as well, because a number and a string can have the same text.
  for (const DataNode& value : *made)
    if (const DataNode* presentValue = present->Find(value.key);
        !presentValue || presentValue->text != value.text || presentValue->kind != value.kind)
      return setChange(value.key, presentValue, &value);
  // The loop above has compared all values that both rows have, so only those that the made row
  // lacks are left to find.
  for (const DataNode& value : *present)
    if (!made->Find(value.key)) return setChange(value.key, &value, nullptr);
  return false;
}
}  // namespace

std::string GetDungeonList(StageType dungeon) {
  const std::string name = Name(dungeon);
  // Takes what follows the first underscore: "Dungeon_Gold" gives "DungeonData_Gold". Without an
  // underscore, npos + 1 wraps to 0 and the whole name is kept.
  return "DungeonData_" + name.substr(name.find('_') + 1);
}

std::string DescribeParameters(std::string_view table, std::string_view list) {
  std::string comment =
      "  // Written by build/balance, so what is changed here is lost. Change these parameters in "
      "tools/balance/curves.json:\n";
  // Adds one line for each entry, such as Exp: "exp" for StageInfo. An entry for all columns has
  // no name before it and so no colon. For an unknown list only the first sentence remains.
  for (const Parameters& parameters : allParameters)
    for (const auto& [columns, names] : parameters.columns)
      if (parameters.table == table && parameters.list == list)
        comment += fmt::format("  //   {}{}{}\n", columns, columns.empty() ? "" : ": ", names);
  return comment;
}

std::vector<RowChange> CompareTables(const std::string& name, const std::string& present, const std::string& made) {
  const auto presentFile = DataFile::Parse(present, name), madeFile = DataFile::Parse(made, name);
  std::vector<RowChange> changes;
  for (const Parameters& parameters : allParameters) {
    // A file without a root counts as one without lists, and a list that is missing in either file
    // is skipped, not reported.
    const DataNode* presentList = presentFile->Root() ? presentFile->Root()->Find(parameters.list) : nullptr;
    const DataNode* madeList = madeFile->Root() ? madeFile->Root()->Find(parameters.list) : nullptr;
    if (parameters.table != name || !presentList || !madeList) continue;
    int line = presentList->line;
    // Runs until both lists are used up, so surplus rows at either end are reported too. Rows are
    // paired by position alone: if one is removed in the middle, each later row is compared with
    // its neighbour.
    for (auto presentIterator = presentList->begin(), madeIterator = madeList->begin();
         presentIterator != presentList->end() || madeIterator != madeList->end();) {
      const DataNode* presentRow = presentIterator != presentList->end() ? &*presentIterator : nullptr;
      const DataNode* madeRow = madeIterator != madeList->end() ? &*madeIterator : nullptr;
      if (presentRow) line = presentRow->line, ++presentIterator;
      if (madeRow) ++madeIterator;
      RowChange change{parameters.list, line};
      // A row gives at most one change, even if several of its columns differ.
      if (!CompareRows(presentRow, madeRow, change)) continue;
      change.parameters = FindParameters(name, parameters.list, change.column);
      changes.push_back(std::move(change));
    }
  }
  return changes;
}
