/*
 * Ties the numbers in the table files to the knobs that decide them. One constant list maps table,
 * list and column to the names of knobs; DescribeKnobs turns it into the comment above a list, and
 * CompareTables uses it to say which knob belongs to a row that differs. A list without an entry
 * there gets no names and isn't compared.
 */
#include "tools/balance/knobs.h"

#include <fmt/format.h>

#include <string_view>
#include <utility>

#include "engine/base/data.h"

namespace {
// Which knobs make which columns of a list; "" are those that aren't named.
struct Knobs {
  // The first text of a column pair may hold several names, parted by a comma and a space; KnobsOf
  // depends on exactly this form.
  std::string_view table, list;
  std::vector<std::pair<std::string_view, std::string_view>> columns;
};
// Entries are searched from the top and an empty column name fits any column, so it has to stand
// last in its list, as in "TalentData". Each list should have one entry, or its rows would be
// compared twice.
const Knobs kKnobs[] = {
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
    {"Table_InGameStage_Wave", "StageSpawnInfo_Common", {{"", "\"waveSchedules\", \"crowd\", \"stages\""}}},
    {"Table_InGameStage_Wave", "StageSpawnInfo_InfinityTower", {{"", "\"waveSchedules\", \"crowd\", \"tower\""}}},
    {"Table_Monster",
     "MonsterData",
     {{"Hp",
       "\"health\", \"statProfiles\", \"ranks\", \"midBoss\", \"lastBoss\", \"softens\", or \"eased\" for a single "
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
    {"Table_Dungeon", "DungeonData_Gold", {{"", "\"Dungeon_Gold\" in \"dungeons\""}}},
    {"Table_Dungeon", "DungeonData_Ingredient", {{"", "\"Dungeon_Ingredient\" in \"dungeons\""}}},
    {"Table_Dungeon", "DungeonData_Stone", {{"", "\"Dungeon_Stone\" in \"dungeons\""}}},
    {"Table_Dungeon", "DungeonData_Rift", {{"", "\"Dungeon_Rift\" in \"dungeons\""}}},
    {"Table_Dungeon", "DungeonData_InfinityTower", {{"", "\"Dungeon_InfinityTower\" in \"dungeons\""}}},
    {"Table_Dungeon", "DungeonData_Tower", {{"HPRatio", "\"towerHp\""}, {"DamageRatio", "\"towerDamage\""}}},
    {"Table_Dungeon", "DungeonData_TowerReward", {{"", "\"towerRewards\""}}},
};

// Sets the names between separators, so that only whole ones match: "Goblin_Min, Goblin_Max"
// becomes ", Goblin_Min, Goblin_Max,", in which " Goblin_Max," is found but " Max," is not.
std::string KnobsOf(std::string_view table, std::string_view list, std::string_view column) {
  for (const Knobs& knobs : kKnobs) {
    if (knobs.table != table || knobs.list != list) continue;
    for (const auto& [columns, names] : knobs.columns)
      if (columns.empty() || fmt::format(", {},", columns).find(fmt::format(" {},", column)) != std::string::npos)
        return std::string(names);
  }
  // Reached, for example, by the column "a row" from CompareRows, if the list has no entry for
  // unnamed columns.
  return "all of this list stand above it";  // somebody added a row, or took one away
}

// Fills in what differs between two rows. False if nothing does.
bool CompareRows(const DataNode* present, const DataNode* made, RowChange& change) {
  const auto say = [](const DataNode* node) {
    return !node ? "missing" : node->IsMap() ? "there" : std::string(node->text);
  };
  // Returns true in any case, so that CompareRows can note a difference and leave in one
  // statement.
  const auto differ = [&](std::string_view column, const DataNode* was, const DataNode* is) {
    change.column = column, change.was = say(was), change.is = say(is);
    return true;
  };
  // At most one of the two is null, since CompareTables goes on only while either side still has a
  // row.
  if (!present || !made) return differ("a row", present, made);
  // Reports just the first difference of a row. This pass finds values that are new or changed,
  // and the next one those that only the present row has. Values are looked up by key, so the
  // order of columns doesn't matter. The kind is compared as well, because equal text can stand
  // for different kinds of values.
  for (const DataNode& value : *made)
    if (const DataNode* now = present->Find(value.key); !now || now->text != value.text || now->kind != value.kind)
      return differ(value.key, now, &value);
  for (const DataNode& value : *present)
    if (!made->Find(value.key)) return differ(value.key, &value, nullptr);
  return false;
}
}  // namespace

std::string DescribeKnobs(std::string_view table, std::string_view list) {
  std::string head =
      "  // Written by build/balance, so what is changed here is lost. Turn these knobs of "
      "tools/balance/curves.json:\n";
  // Writes a line for each group of columns, such as Exp: "exp", and the knobs alone where the
  // columns have no name. For an unknown list only the head remains.
  for (const Knobs& knobs : kKnobs)
    for (const auto& [columns, names] : knobs.columns)
      if (knobs.table == table && knobs.list == list)
        head += fmt::format("  //   {}{}{}\n", columns, columns.empty() ? "" : ": ", names);
  return head;
}

// Compares rows by their position, not by a key. If a row is put in second place of a list of
// three, the second, third and fourth are reported, as everything behind it has moved. Both parsed
// files must live until the end, because the rows are only pointed to.
std::vector<RowChange> CompareTables(const std::string& name, const std::string& present, const std::string& made) {
  const auto before = DataFile::Parse(present, name), after = DataFile::Parse(made, name);
  std::vector<RowChange> changes;
  for (const Knobs& knobs : kKnobs) {
    const DataNode* from = before->Root() ? before->Root()->Find(knobs.list) : nullptr;
    const DataNode* to = after->Root() ? after->Root()->Find(knobs.list) : nullptr;
    // A list that is missing on either side is skipped and yields no change.
    if (knobs.table != name || !from || !to) continue;
    // Keeps the line of the last present row. Rows that only the curves give have no line in the
    // file, so they are reported there, or at the list itself if it is empty.
    int line = from->line;
    for (auto old = from->begin(), row = to->begin(); old != from->end() || row != to->end();) {
      const DataNode* oldRow = old != from->end() ? &*old : nullptr;
      const DataNode* newRow = row != to->end() ? &*row : nullptr;
      // Each side moves on by itself, so the longer one runs to its end while the other gives
      // null, which CompareRows reports as a missing row.
      if (oldRow) line = oldRow->line, ++old;
      if (newRow) ++row;
      RowChange change{std::string(knobs.list), line};
      if (!CompareRows(oldRow, newRow, change)) continue;
      change.knobs = KnobsOf(name, knobs.list, change.column);
      changes.push_back(std::move(change));
    }
  }
  return changes;
}
