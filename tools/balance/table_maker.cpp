/*
 * Turns the curves into rows of the game's tables and puts these rows into the text of the table
 * files. MakeTables first checks that all needed monsters and ingredients exist, then lets a
 * TableMaker fill its lists of rows, checks the monsters and exchanges the lists in the file
 * texts. MakeStages must run before MakeDungeons, because the ingredient dungeon gives rewards
 * that it looks up in the drops of the normal stages. The number of a stage counted over all
 * chapters, here called level, is the input of most stage curves and links a stage to its waves
 * and drops. Nothing is written to disk here: the caller receives the new texts.
 */
#include "tools/balance/table_maker.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "foundation/values/lists.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/monster.h"
#include "tables/progress.h"
#include "tables/restaurant.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tables/talent.h"
#include "tools/balance/parameters.h"
#include "tools/balance/table_rows.h"
#include "tools/check/source_code.h"

namespace {
constexpr int firstMonster = MonsterNumber::First, goblin = MonsterNumber::Goblin, midBoss = MonsterNumber::MidBoss,
              lastBoss = MonsterNumber::LastBoss;
// The rows of a dungeon use the number of its StageType as their chapter, so they can stand in the
// same lists as normal stages.
constexpr int towerChapter = int(StageType::Dungeon_InfinityTower), riftChapter = int(StageType::Dungeon_Rift);

int GetStageTotal() { return Curves::chapters * Function::GetStageCount(); }

// Rounds to two digits, so that players can remember the number. From a million on it keeps three digits, because the
// steps between two levels are smaller there.
double RoundForPlayers(double value) {
  // Small values become whole numbers of at least 1. This also keeps zero and negative values away
  // from the logarithm below.
  if (value < 100) return std::max(1.0, std::round(value));
  // 12345 has the unit 1000 and becomes 12000. 1234567 has the unit 10000 and becomes 1230000.
  const double unit = std::pow(10, std::floor(std::log10(value)) - (value < 1e6 ? 1 : 2));
  return std::round(value / unit) * unit;
}
float RoundToHundredths(double value) { return float(std::round(value * 100) / 100); }
float RoundToThreeDigits(double value) {
  // The lower bound keeps the logarithm defined for zero, which stays zero. 0.012345 has the unit
  // 0.0001 and becomes 0.0123.
  const double unit = std::pow(10, std::floor(std::log10(std::max(value, 1e-6))) - 2);
  return float(std::round(value / unit) * unit);
}

// The text of an amount in a table, with a unit such as "k" if this loses nothing.
std::string MakeAmountText(double value) {
  // The limit keeps the conversion within the range of int64_t. Because RoundForPlayers returns at
  // least 1, an amount of 0 is written as "1".
  auto roundedValue = int64_t(std::min(RoundForPlayers(value), 9e18));
  const char* unitNames[] = {"", "k", "m", "b", "t"};
  size_t unit = 0;
  // Divides only while no digit gets lost and the number has at least five digits: 5000 stays
  // "5000", 12000 becomes "12k", 1230000 becomes "1230k" and 25000000 becomes "25m". The last
  // condition keeps the index inside the array of units.
  while (roundedValue >= 10000 && roundedValue % 1000 == 0 && unit + 1 < std::size(unitNames))
    roundedValue /= 1000, ++unit;
  return std::to_string(roundedValue) + unitNames[unit];
}

// Ingredient 3 of chapter 2 is Ingd_Start + 2003. The cast doesn't check that the enum has such a
// member; RequireMonstersAndIngredients does this for all chapters before any row is made.
CurrencyType GetIngredient(int chapter, int no) {
  return CurrencyType(int(CurrencyType::Ingd_Start) + chapter * 1000 + no);
}
// `monsterNumbers` of a stage plan count the ordinary monsters of a chapter from 1.
int GetMonsterNumber(int ordinaryNo) { return firstMonster + ordinaryNo - 1; }
// Ordinary monster 3 of chapter 2 is 102103, and boss 3 of that chapter is 102203. The two ranges
// stay apart as long as `no` is below 100.
MonsterType GetNormalMonster(int chapter, int no) { return MonsterType(100000 + chapter * 1000 + 100 + no); }
MonsterType GetBoss(int chapter, int no) { return MonsterType(100000 + chapter * 1000 + 200 + no); }

// Logs an error for each monster or ingredient that a chapter needs, but that MonsterType or CurrencyType doesn't
// define. Returns whether all are defined. Each error names the line before which the missing member must be added.
bool RequireMonstersAndIngredients() {
  // The loops go on after an error, so that one run reports every missing member.
  bool hasAll = true;
  // Works for both enums. `nextMember` is only used to find the place in the source that the error
  // points to.
  const auto require = [&]<NamedEnum E>(E member, E nextMember, std::string_view table,
                                        const std::string& description) {
    if (!NamesOf(E{}).FindName(int64_t(member)).empty()) return;
    ReportErrorAtName(Name(nextMember), table, fmt::format("{} is missing: number {}", description, int(member)));
    hasAll = false;
  };
  const auto requireMonster = [&](MonsterType monster, const std::string& description) {
    require(monster, MonsterType::Event_GoldenGoblin, "Table_Monster", description);
  };
  // One boss more than there are stages, because AddMonsters takes bosses n and n + 1 for stage n.
  // The last boss of a stage thus returns as the middle boss of the next one.
  const int ordinaryCount = MonsterNumber::Last - MonsterNumber::First + 1, bossCount = Function::GetStageCount() + 1;
  for (int chapter = 1; chapter <= Curves::chapters; ++chapter) {
    for (int no = 1; no <= ordinaryCount; ++no)
      requireMonster(GetNormalMonster(chapter, no), fmt::format("ordinary monster {} of chapter {}", no, chapter));
    for (int no = 1; no <= bossCount; ++no)
      requireMonster(GetBoss(chapter, no), fmt::format("boss {} of chapter {}", no, chapter));
    // Ingredients have the same numbers as the ordinary monsters, since each of these monsters
    // drops the ingredient with its own number.
    for (int no = 1; no <= ordinaryCount; ++no)
      require(GetIngredient(chapter, no), CurrencyType::Ingd_End, "Table_Food",
              fmt::format("ingredient {} of chapter {}", no, chapter));
  }
  return hasAll;
}

// Collects the rows of all tables in its public lists, which MakeTables then writes as text. The
// three Make methods only append, so each may run just once for an object.
class TableMaker {
 public:
  explicit TableMaker(const Curves& curves) : curves_(curves) {}

  void MakeStages();
  void MakeDungeons();
  void MakeLevels();

  // Contains the normal stages first, then those of the tower, the rift and the other dungeons.
  // `monsters` is shared in the same way; chapter and stage number tell the rows apart.
  std::vector<InGameStageInfoData> stages;
  std::vector<InGameStageDropInfoData> drops;
  std::vector<InGameStageRiftStoneDropInfoData> riftStones;
  std::vector<InGameStageExpInfoData> battleLevels;
  // The index of a row in `waves` is the level of the stage. In `towerWaves` it is made from the
  // tower's chapter and the stage.
  std::vector<InGameStageSpawnInfoData> waves, towerWaves;
  std::vector<MonsterData> monsters;
  std::vector<TableEarningGoldData> battleGold;
  std::vector<CharacterUpgradeData> heroLevels;
  std::vector<CharacterUpgradeDamageData> heroDamages;
  std::vector<TableTalentData> talents;
  std::vector<TableLevelData> levels;
  // Each type becomes a list of its own in the table file.
  std::map<StageType, std::vector<TableDungeonData>> dungeons;
  std::vector<TableDungeonData_Tower> floors;
  std::vector<TableDungeonData_TowerReward> floorRewards;

 private:
  // Monsters that the curves don't mention get the profile "plain". If the profile itself is
  // missing, the default values of StatProfile apply.
  const StatProfile& GetStatProfile(MonsterType monster) const;
  // Appends the spawn rows of one stage to `rows`. Returns how many monsters of each number these
  // rows really spawn, which can be more than `crowd` because groups are filled up.
  std::map<int, int> AddWaves(const StagePlan& plan, int index, int seconds, int crowd,
                              std::vector<InGameStageSpawnInfoData>& rows) const;
  struct MonsterSetup {
    // Written to the rows to say which stage they belong to. For the tower the chapter differs
    // from `series`.
    int chapter, number;
    int series;  // the chapter whose monsters spawn
    int level;   // strength of the monsters, as the number of a stage counted over all chapters
    // `levelUps` is the battle level that the experience of the stage should lead to, starting
    // from 1. With 5, the monsters share the experience of levels 1 to 4.
    int seconds, levelUps;
    // `health` is a factor on the health per minute that the curves give for `level`. `softens` is
    // a further factor for the first monster of the plan only.
    float health, softens = 1;
  };
  // Adds a row for each monster that the stage can have. Distributes the stage's health and experience over the
  // monsters that spawn. `counts` contains how many monsters of each number spawn.
  void AddMonsters(const MonsterSetup& stage, const std::vector<int>& monsterNumbers, const std::map<int, int>& counts);

  // The ingredients that the stages up to this one drop, in the order in which players find them. Each is for one
  // recipe.
  std::vector<CurrencyType> IngredientsUntil(int level) const;

  // Only a reference, so the curves must live longer than this object.
  const Curves& curves_;
};

const StatProfile& TableMaker::GetStatProfile(MonsterType monster) const {
  // Static, because the method returns a reference that must stay valid after the call.
  static const StatProfile defaultProfile;
  const auto profileName = curves_.monsters.find(monster);
  const auto profile = curves_.statProfiles.find(profileName == curves_.monsters.end() ? "plain" : profileName->second);
  return profile == curves_.statProfiles.end() ? defaultProfile : profile->second;
}

std::map<int, int> TableMaker::AddWaves(const StagePlan& plan, int index, int seconds, int crowd,
                                        std::vector<InGameStageSpawnInfoData>& rows) const {
  std::map<int, int> counts;  // how many monsters of each number spawn
  const std::vector<Wave>& schedule = curves_.waveSchedules.at(plan.waveSchedule);
  // Includes the weights of waves that spawn a boss or nothing. A weight there lowers the share of
  // the ordinary waves.
  float totalRatio = 0;
  for (const Wave& wave : schedule) totalRatio += wave.weight;
  std::vector<InGameStageSpawnInfoData> newRows;
  for (const Wave& wave : schedule) {
    // Only used for ordinary members, as an index into the plan's monsters. A plan must therefore
    // list at least as many monsters as its wave schedule refers to.
    const int memberIndex = int(wave.monster) - 1;
    const bool isOrdinary = wave.monster >= WaveMember::First && wave.monster <= WaveMember::Fourth;
    InGameStageSpawnInfoData row;
    // `start` is a fraction of the battle: 0.5 of 180 seconds is second 90, written as 1:30. A
    // wave at 1.0 is moved to second 179, so that it still falls within the battle.
    const int second = std::min(int(std::lround(wave.start * float(seconds))), seconds - 1);
    row.Index = index;
    row.Min = second / 60;
    row.Sec = second % 60;
    row.RushHour = wave.rush;
    row.TimeStop = wave.last;
    row.ClearMonster = wave.clear;
    row.BoxReward = wave.box;
    // A wave without a monster still gets a row, which then carries only its time and the flags
    // above.
    if (wave.monster != WaveMember::None) {
      row.No = isOrdinary                            ? GetMonsterNumber(plan.monsterNumbers[size_t(memberIndex)])
               : wave.monster == WaveMember::Goblin  ? goblin
               : wave.monster == WaveMember::MidBoss ? midBoss
                                                     : lastBoss;
      row.Boss = GetMonsterRole(row.No) == MonsterRole::Boss;
      // Ordinary waves share the crowd by weight, but each spawns at least one monster. With a
      // crowd of 50 and a weight of 1 out of 4, that is 12.5, rounded to 13. Bosses and the goblin
      // come alone.
      const int count = isOrdinary ? std::max(1, int(std::lround(float(crowd) * wave.weight / totalRatio))) : 1;
      // A group is never larger than the count, so a wave of 3 monsters with groups of 5 spawns 3
      // at once.
      row.SpawnCount = std::min(wave.group, count);
      // Rounds up: 13 monsters in groups of 5 need 3 groups, which makes 15 monsters.
      row.SpawnRepeat = (count + row.SpawnCount - 1) / row.SpawnCount;
      if (row.SpawnRepeat > 1)
        row.SpawnInterval = RoundToHundredths(wave.duration * float(seconds) / float(row.SpawnRepeat));
      // Counts the filled groups, not the planned number, because health and experience are later
      // divided by what really spawns. Several waves of the same monster add up.
      counts[row.No] += row.SpawnCount * row.SpawnRepeat;
    }
    newRows.push_back(row);
  }
  // The game reads the rows in this order, so they must be sorted by time.
  std::stable_sort(newRows.begin(), newRows.end(),
                   [](auto& a, auto& b) { return a.Min * 60 + a.Sec < b.Min * 60 + b.Sec; });
  // Only the rows of this stage were sorted, so the stages before it keep their place. Waves of
  // the same second stay in the order of the schedule.
  rows.insert(rows.end(), newRows.begin(), newRows.end());
  return counts;
}

// Works in steps that depend on each other: it collects all rows with relative health, scales this
// to the stage, derives the experience from the result and only then softens the first monster.
void TableMaker::AddMonsters(const MonsterSetup& stage, const std::vector<int>& monsterNumbers,
                             const std::map<int, int>& counts) {
  std::vector<MonsterData> newMonsters;
  // The place of a monster in the plan selects its factor: with the monsters {3, 1}, number 3 gets
  // the first rank. Monsters that aren't in the plan, and places beyond the list of ranks, get 1.
  const auto getRankFactor = [&](int no) {
    const size_t index =
        size_t(std::find(monsterNumbers.begin(), monsterNumbers.end(), no - firstMonster + 1) - monsterNumbers.begin());
    return index < std::min(monsterNumbers.size(), curves_.ranks.size()) ? curves_.ranks[index] : 1;
  };
  // The returned reference is valid only until the next call, since the vector may then move its
  // elements.
  const auto addMonster = [&](int no, MonsterType type) -> MonsterData& {
    const StatProfile& profile = GetStatProfile(type);
    MonsterData& monster = newMonsters.emplace_back();
    monster.Chapter = stage.chapter;
    monster.Stage = stage.number;
    monster.No = no;
    monster.MonsterType = type;
    monster.Scale = profile.scale;
    // Relative to an ordinary monster. The loop below scales it to the health of the stage.
    monster.Hp = profile.hp * getRankFactor(no) * (1 - profile.defense / 100);
    monster.Damage = RoundToThreeDigits(curves_.damage.GetValue(stage.level) * profile.damage);
    monster.AttackDelay = profile.delay;
    monster.MoveSpeed = RoundToHundredths(curves_.speed * profile.speed);
    monster.Defense = profile.defense;
    return monster;
  };
  // Makes rows also for monsters that don't spawn in this stage. They come first and in the order
  // of their numbers, which the access to `firstKind` below relies on.
  for (int no = 1; GetMonsterNumber(no) <= MonsterNumber::Last; ++no)
    addMonster(GetMonsterNumber(no), GetNormalMonster(stage.series, no)).DropItemID01 = GetIngredient(stage.series, no);
  // Counts from 0 and starts again after the last stage of a chapter, so that the boss numbers
  // stay within those that RequireMonstersAndIngredients has checked, even for a long list of
  // tower stages.
  const int stageVariant = (stage.number - 1) % Function::GetStageCount();
  addMonster(goblin, MonsterType::Event_GoldenGoblin);
  addMonster(midBoss, GetBoss(stage.series, stageVariant + 1));
  addMonster(lastBoss, GetBoss(stage.series, stageVariant + 2));
  const auto getCount = [&](const MonsterData& monster) {
    const auto count = counts.find(monster.No);
    return count == counts.end() ? 0 : count->second;
  };

  // The bosses get fixed parts of the stage's health. The other monsters share the rest. Defense reduces damage, so
  // monsters with defense get less health.
  const double totalHealth = curves_.GetHealthPerMinute(stage.level) * stage.health * stage.seconds / 60;
  // Example: of 10000 health, bosses with parts of 0.2 and 0.3 leave 5000. If 30 monsters of
  // relative health 1 and 10 of relative health 2 share this, `otherHealth` is 50, and they get
  // 100 and 200 each.
  double otherHealth = 0, otherRatio = 1, totalExp = 0, totalWeight = 0;
  for (const MonsterData& monster : newMonsters)
    if (GetMonsterRole(monster.No) != MonsterRole::Boss)
      otherHealth += GetStatProfile(monster.MonsterType).hp * getRankFactor(monster.No) * getCount(monster);
  // The part of a boss that doesn't spawn goes to the other monsters, so that the stage keeps its
  // total.
  for (const auto& [no, ratio] : {std::pair{midBoss, curves_.midBoss}, std::pair{lastBoss, curves_.lastBoss}})
    if (counts.contains(no)) otherRatio -= ratio;
  // Also scales monsters that don't spawn, so their rows get health of the same order. The lower
  // bound of 1 prevents a division by zero if only bosses spawn.
  for (MonsterData& monster : newMonsters)
    monster.Hp = RoundToThreeDigits(totalHealth * monster.Hp *
                                    (monster.No == midBoss    ? curves_.midBoss
                                     : monster.No == lastBoss ? curves_.lastBoss
                                                              : otherRatio / std::max(otherHealth, 1.0)));

  // The experience of a monster grows with the square root of its health, so that bosses don't give too much.
  for (int level = 1; level < stage.levelUps; ++level) totalExp += curves_.battleLevels.GetValue(level);
  // Weighted by the count, so that the experience of all spawning monsters adds up to `totalExp`.
  // With 100 experience, ten monsters of 100 health and a boss of 10000, the weight is 200: each
  // monster gives 5 and the boss 50.
  for (const MonsterData& monster : newMonsters) totalWeight += std::sqrt(monster.Hp) * getCount(monster);
  for (MonsterData& monster : newMonsters)
    monster.Exp = totalWeight > 0 ? RoundToHundredths(totalExp * std::sqrt(monster.Hp) / totalWeight) : 0;
  // The plan must name at least one monster. Softening comes last, so that it reduces neither the
  // experience of this monster nor changes the shares of the others.
  MonsterData& firstKind = newMonsters[size_t(monsterNumbers.front() - 1)];
  firstKind.Hp = RoundToThreeDigits(firstKind.Hp * stage.softens);
  monsters.insert(monsters.end(), newMonsters.begin(), newMonsters.end());
}

// Makes everything that belongs to a normal stage in one pass, because drops and boss rewards
// depend on the monsters that its waves spawn. The table of battle levels follows at the end.
void TableMaker::MakeStages() {
  for (int level = 1; level <= GetStageTotal(); ++level) {
    const int chapter = Function::GetChapterNo(level), stage = Function::GetStageNo(level);
    // The opening plan replaces that of the very first stage, provided it has monsters. Otherwise
    // the plans repeat within a chapter: with three plans, stage 4 uses the first one again. The
    // list of plans must not be empty.
    const StagePlan& plan = level == 1 && !curves_.opening.monsterNumbers.empty()
                                ? curves_.opening
                                : curves_.stages[size_t(stage - 1) % curves_.stages.size()];
    // Grows from the second chapter on: a plan of 180 seconds with 30 more a chapter takes 240 in
    // chapter 3.
    const int seconds = plan.seconds + curves_.secondsAChapter * (chapter - 1);
    const int levelUps = plan.levelUps + curves_.levelUpsAChapter * (chapter - 1);
    const std::map<int, int> counts =
        AddWaves(plan, level, seconds, int(curves_.monstersPerMinute.GetValue(level) * seconds / 60), waves);
    const float health = plan.health * curves_.GetHealthFactor(chapter, stage);
    AddMonsters({chapter, stage, chapter, level, seconds, levelUps, health, plan.firstMonsterHealth},
                plan.monsterNumbers, counts);

    InGameStageInfoData& row = stages.emplace_back();
    row.Chapter = chapter;
    row.StageNo = stage;
    // Must equal the index that AddWaves received above, since this links the stage to its waves.
    row.SpawnInfoIndex = level;
    row.Time = seconds;
    row.Exp = int(RoundForPlayers(curves_.exp.GetValue(level)));
    row.CrystalJar = int(RoundForPlayers(curves_.crystalJar.GetValue(level)));
    const double gold = RoundForPlayers(curves_.battleGold.GetValue(level));
    // Sweeps and previews need the type of all three monsters, even of those that don't spawn. Their amount is then 0.
    row.Goblin_Type = row.MidBoss_Type = row.LastBoss_Type = CurrencyType::Gold;
    if (counts.contains(goblin)) {
      row.Goblin_Type = CurrencyType::Gem;
      row.Goblin_Min = MakeAmountText(curves_.goblinGems.GetValue(level));
      row.Goblin_Max = MakeAmountText(curves_.goblinGems.GetValue(level) * 2);
    }
    // A sweep gives twice the minimum for each boss. With this maximum, that is also the average of a battle.
    if (counts.contains(midBoss)) {
      // With 1000 gold and a part of 0.1, the boss gives 100 to 300, on average 200, which is
      // twice the minimum.
      row.MidBoss_Min = MakeAmountText(gold * curves_.midBossGold);
      row.MidBoss_Max = MakeAmountText(gold * curves_.midBossGold * 3);
    }
    if (counts.contains(lastBoss)) {
      row.LastBoss_Min = MakeAmountText(gold * curves_.lastBossGold);
      row.LastBoss_Max = MakeAmountText(gold * curves_.lastBossGold * 3);
    }
    const double stones = std::floor(curves_.stones.GetValue(level));
    row.Stone_Min = std::to_string(int(stones));
    // The added 1 keeps the maximum above the minimum even for small values: 4 stones give 4 to 7,
    // and 0 give 0 to 1.
    row.Stone_Max = std::to_string(int(stones * 1.5) + 1);
    if (level >= curves_.riftStonesFrom) {
      row.MidBoss_RSMin = row.MidBoss_RSMax = 10;
      row.LastBoss_RSMin = row.LastBoss_RSMax = 20;
    }

    // Each kind of monster drops its own ingredient. There can't be more drops than monsters.
    InGameStageDropInfoData& dropRow = drops.emplace_back();
    dropRow.Stage = level;
    // Pairs of references, so that the loop below can fill the numbered fields of the row by
    // index.
    const std::pair<CurrencyType&, int&> slots[] = {{dropRow.DropItemID_01, dropRow.DropItemCount_01},
                                                    {dropRow.DropItemID_02, dropRow.DropItemCount_02},
                                                    {dropRow.DropItemID_03, dropRow.DropItemCount_03},
                                                    {dropRow.DropItemID_04, dropRow.DropItemCount_04}};
    int droppingMonsters = 0;
    for (const int no : plan.monsterNumbers)
      droppingMonsters += counts.contains(GetMonsterNumber(no)) ? counts.at(GetMonsterNumber(no)) : 0;
    for (size_t i = 0; i < plan.monsterNumbers.size() && i < std::size(slots); ++i) {
      const auto count = counts.find(GetMonsterNumber(plan.monsterNumbers[i]));
      // The slot of a monster that doesn't spawn keeps its defaults; later slots don't move up.
      // Past this line `droppingMonsters` is above zero, so the division is valid.
      if (count == counts.end()) continue;
      // The root brings rare and frequent monsters closer together. With four kinds, one that
      // makes up 64% of the monsters gets 0.4 of the amount, and one with 4% still gets 0.1. Four
      // equally frequent kinds get 0.25 each.
      const double ratio = std::sqrt(double(count->second) / droppingMonsters / double(plan.monsterNumbers.size()));
      slots[i].first = GetIngredient(chapter, plan.monsterNumbers[i]);
      slots[i].second =
          std::min(count->second, std::max(1, int(std::lround(curves_.ingredients.GetValue(level) * ratio))));
    }

    InGameStageRiftStoneDropInfoData& riftStoneRow = riftStones.emplace_back();
    riftStoneRow.Stage = level;
    // Rises by one every five stages: if the stones start at stage 10, stages 10 to 14 have level
    // 1 and stage 15 has level 2. Earlier stages would give less than 1 and are raised to it.
    riftStoneRow.Level_01 = std::max(1, (level - curves_.riftStonesFrom) / 5 + 1);
    riftStoneRow.Level_02 = riftStoneRow.Level_01 + 1;
    riftStoneRow.Level_03 = riftStoneRow.Level_01 + 2;
    riftStoneRow.Level_04 = riftStoneRow.Level_01 + 3;
    // The four ratios add up to 100.
    riftStoneRow.Ratio_01 = 60, riftStoneRow.Ratio_02 = 25, riftStoneRow.Ratio_03 = 12, riftStoneRow.Ratio_04 = 3;

    TableEarningGoldData& goldRow = battleGold.emplace_back();
    goldRow.Level = level, goldRow.ChapterNo = chapter, goldRow.StageNo = stage;
    goldRow.RewardType01 = CurrencyType::Gold;
    goldRow.RewardCount01 = MakeAmountText(curves_.battleGold.GetValue(level));
  }
  // The row of level 0 doesn't come from the curve but has a value of its own.
  battleLevels.push_back({0, curves_.battleStart});
  for (int level = 1; level <= curves_.battleLevelCount; ++level)
    battleLevels.push_back({level, RoundToThreeDigits(curves_.battleLevels.GetValue(level))});
}

// Depends on `drops` being filled in the order of the stages. An ingredient counts from its first
// drop on, and a level of 0 gives an empty list.
std::vector<CurrencyType> TableMaker::IngredientsUntil(int level) const {
  std::vector<CurrencyType> foundIngredients;
  for (const InGameStageDropInfoData& drop : drops)
    for (const CurrencyType ingredient :
         {drop.DropItemID_01, drop.DropItemID_02, drop.DropItemID_03, drop.DropItemID_04})
      if (drop.Stage <= level && ingredient != CurrencyType::None) AddIfMissing(foundIngredients, ingredient);
  return foundIngredients;
}

void TableMaker::MakeDungeons() {
  // The floors of the tower use these stages in turn.
  for (size_t i = 0; i < curves_.tower.size(); ++i) {
    const StagePlan& plan = curves_.tower[i];
    const int stage = int(i) + 1, index = towerChapter * 10 + stage;
    const std::map<int, int> counts =
        AddWaves(plan, index, plan.seconds,
                 int(curves_.monstersPerMinute.GetValue(curves_.towerFrom) * plan.seconds / 60), towerWaves);
    // The tower uses the monsters of the first chapter with the strength of stage `towerFrom`. All
    // its stages have this same strength; what grows are the ratios of the floors below.
    AddMonsters({towerChapter, stage, 1, curves_.towerFrom, plan.seconds, plan.levelUps, plan.health},
                plan.monsterNumbers, counts);
    InGameStageInfoData& row = stages.emplace_back();
    row.Chapter = towerChapter, row.StageNo = stage, row.Type = StageType::Dungeon_InfinityTower;
    row.SpawnInfoIndex = index, row.Time = plan.seconds;
  }
  // All levels of the rift use this row. Their map and monsters come from normal stages.
  InGameStageInfoData& rift = stages.emplace_back();
  rift.Chapter = riftChapter, rift.StageNo = 1, rift.Type = StageType::Dungeon_Rift, rift.Time = 180;
  rift.MidBoss_RSMin = rift.MidBoss_RSMax = 60;
  rift.LastBoss_RSMin = rift.LastBoss_RSMax = 80;

  // The returned reference is valid until the next row of the same type is added.
  const auto addRow = [&](StageType type, int level, int openingStage) -> TableDungeonData& {
    TableDungeonData& row = dungeons[type].emplace_back();
    row.Level = level;
    row.UnlockChapterNo = Function::GetChapterNo(openingStage);
    row.UnlockStageNo = Function::GetStageNo(openingStage);
    return row;
  };
  for (const auto& [type, plan] : curves_.dungeons)
    for (int level = 1; level <= plan.levels; ++level) {
      // The fraction is cut off only after the multiplication: with `opens` 5 and `every` 2.5,
      // levels 1 to 3 open at stages 5, 7 and 10. Levels that would open after the last stage open
      // with it.
      const int openingStage = std::min(GetStageTotal(), plan.opens + int(float(level - 1) * plan.every));
      TableDungeonData& row = addRow(type, level, openingStage);
      // These two only need the row that says when a level opens, since their stages were added
      // above.
      if (type == StageType::Dungeon_Rift || type == StageType::Dungeon_InfinityTower) continue;

      InGameStageInfoData& stage = stages.emplace_back();
      stage.Chapter = int(type), stage.StageNo = level, stage.Type = type, stage.Time = plan.seconds;
      // Unlike AddMonsters, this takes the health as it is and gives neither experience nor drops.
      // A speed of 0 also exempts the monster from the limit on damage in MakeTables.
      const auto addMonster = [&](int no, MonsterType monster, double hp, float speed, float damage) {
        MonsterData& data = monsters.emplace_back();
        data.Chapter = int(type), data.Stage = level, data.No = no, data.MonsterType = monster;
        data.Hp = RoundToThreeDigits(hp);
        data.Damage = RoundToThreeDigits(damage);
        data.AttackDelay = 1;
        data.MoveSpeed = speed;
      };
      const double hp = plan.health.GetValue(level), reward = plan.reward.GetValue(level);
      switch (type) {
        case StageType::Dungeon_Gold:
          addMonster(midBoss, MonsterType::Dungeon_Gold, hp, 0, 0);
          row.RewardType01 = CurrencyType::Gold;
          row.RewardCount01 = MakeAmountText(reward);
          break;
        case StageType::Dungeon_Stone:
          // The health of a worker is the damage after which he hits the stone.
          addMonster(midBoss, MonsterType::Dungeon_Stone, hp, 0, 0);
          // The damage of a worker equals his health, a hundredth of the stone's.
          addMonster(MonsterNumber::Helper, MonsterType::Dungeon_GoblinMineWorker, hp / 100, 0, float(hp / 100));
          row.RewardType01 = CurrencyType::HeroStone;
          row.RewardCount01 = MakeAmountText(reward);
          break;
        case StageType::Dungeon_Ingredient: {
          addMonster(MonsterNumber::Helper, MonsterType::Dungeon_GoblinChef, hp, 1.5f, 0);
          const std::pair<CurrencyType&, std::string&> slots[] = {{row.RewardType01, row.RewardCount01},
                                                                  {row.RewardType02, row.RewardCount02},
                                                                  {row.RewardType03, row.RewardCount03},
                                                                  {row.RewardType04, row.RewardCount04}};
          // Rewards are ingredients that the player has already found, from the chapter in which the level opens. Even
          // and odd levels give different ones. If this chapter has too few, older ingredients are used, too.
          const std::vector<CurrencyType> foundIngredients = IngredientsUntil(openingStage);
          // Can be 0 if nothing drops up to this stage. The loop below then doesn't run, so it
          // never divides by zero.
          const size_t count = std::min(foundIngredients.size(), std::size(slots));
          // Subtracting the stage number leads to the end of the previous chapter, so the
          // difference is what the current chapter has added. The maximum extends this to older
          // ingredients if there are fewer than `count`.
          const size_t candidateCount =
              std::max(foundIngredients.size() - IngredientsUntil(openingStage - row.UnlockStageNo).size(), count);
          // Spreads the choice evenly over the candidates. With 6 candidates and 4 slots, even
          // levels take numbers 0, 1, 3 and 4, and odd ones, with an offset of 2, take 0, 2, 3 and
          // 5. The largest index is always the last candidate. If there are only as many
          // candidates as slots, both choices are the same.
          const size_t offset = size_t(level % 2) * (candidateCount - count);
          for (size_t i = 0; i < count; ++i) {
            slots[i].first =
                foundIngredients[foundIngredients.size() - candidateCount + (i * candidateCount + offset) / count];
            // Each further slot gives 20% of the reward less: 100, 80, 60 and 40 for a reward of
            // 100.
            slots[i].second = MakeAmountText(reward * (1 - 0.2 * double(i)));
          }
          break;
        }
        case StageType::Dungeon_Rift:  // this loop skips the rift and the tower
        case StageType::Dungeon_InfinityTower:
        case StageType::All:
        case StageType::Normal: break;
      }
    }

  const AttributeType elements[] = {AttributeType::Fire, AttributeType::Water, AttributeType::Grass,
                                    AttributeType::Electric, AttributeType::Normal};
  const DebuffType debuffs[] = {DebuffType::Stun, DebuffType::Freeze,        DebuffType::Poison, DebuffType::Charm,
                                DebuffType::Burn, DebuffType::ElectricShock, DebuffType::Vine};
  for (int floor = 1; floor <= curves_.towerFloors; ++floor) {
    TableDungeonData_Tower& row = floors.emplace_back();
    row.Stage = floor;
    row.HPRatio = RoundToThreeDigits(curves_.towerHp.GetValue(floor));
    row.DamageRatio = RoundToThreeDigits(curves_.towerDamage.GetValue(floor));
    // From floor 11 on, each floor resists an element. Boss floors are also immune to a debuff.
    if (floor > 10) {
      // The element changes every two floors: floor 11 has Fire, floors 12 and 13 have Water.
      row.ResistType1 = elements[floor / 2 % std::size(elements)];
      // The integer division raises the value by 5 every ten floors: 25 on floors 11 to 19, 30
      // from floor 20 and the highest value of 70 from floor 100 on.
      row.ResistValue1 = float(std::min(70, 20 + floor / 10 * 5));
    }
    if (floor > 10 && floor % 5 == 0) {
      // Takes the next element of the list, so it always differs from the first. Floor 15 resists
      // Grass with 25 and Electric with 12.5, and is immune to Charm.
      row.ResistType2 = elements[(floor / 2 + 1) % std::size(elements)];
      row.ResistValue2 = row.ResistValue1 / 2;
      row.Immune1 = debuffs[floor / 5 % std::size(debuffs)];
    }

    TableDungeonData_TowerReward& reward = floorRewards.emplace_back();
    reward.No = floor;
    const std::pair<CurrencyType&, std::string&> free[] = {{reward.NormalType1, reward.NormalValue1},
                                                           {reward.NormalType2, reward.NormalValue2}};
    const std::pair<CurrencyType&, std::string&> pass[] = {{reward.PassType1, reward.PassValue1},
                                                           {reward.PassType2, reward.PassValue2}};
    size_t slot = 0;
    for (const FloorReward& floorReward : curves_.towerRewards) {
      // A floor has room for two rewards, and those listed first in the curves win. If three
      // rewards come every 1, 5 and 10 floors, floor 10 gets only the first two.
      if (floor % floorReward.every != 0 || slot == std::size(free)) continue;
      free[slot].first = floorReward.type;
      free[slot].second = MakeAmountText(floorReward.amount.GetValue(floor));
      // Uses the same slot as the free reward, so the two always stand side by side.
      pass[slot].first = floorReward.pass;
      pass[slot].second = MakeAmountText(floorReward.passAmount.GetValue(floor));
      ++slot;
    }
  }
}

void TableMaker::MakeLevels() {
  for (const auto& [tier, plan] : curves_.heroes) {
    heroDamages.push_back({tier, plan.damage});
    // Levels 1 to 10 need no awakening, level 11 needs the first.
    for (int level = 1; level <= curves_.heroLevels; ++level) {
      CharacterUpgradeData& row = heroLevels.emplace_back();
      row.Tier = tier;
      row.Level = level;
      // Each awakening raises the highest level by 10. Beyond that, infusions raise it.
      row.NeedAwakeLevel = (level - 1) / 10;
      row.CurrencyType = CurrencyType::Gold;
      row.CurrencyValue = MakeAmountText(plan.gold.GetValue(level));
      row.NeedStoneCount = MakeAmountText(plan.stones.GetValue(level));
    }
  }

  // Each level of the player opens ten levels of the talents.
  for (int level = 0; level <= curves_.accountLevels * 10; ++level) {
    TableTalentData& row = talents.emplace_back();
    // Level 0 belongs to step 1 as do levels 1 to 10; level 11 starts step 2.
    row.Step = std::max(1, (level + 9) / 10);
    row.Level = level;
    // Level 0 is the base with 100 for each talent. All later rows have the same value, whatever
    // their level.
    row.DamageValue = level ? curves_.talentDamage : 100;
    row.HPValue = level ? curves_.talentHp : 100;
    row.FoodValue = level ? curves_.talentFood : 100;
    // The price is read from the curve at `level + 1`, so the row of level 0 already has the first
    // price.
    row.CurrencyType = CurrencyType::Gold;
    // The price must fit into a 64-bit integer.
    row.CurrencyValue = MakeAmountText(std::min(curves_.talentGold.GetValue(level + 1), 9e18));
  }
  for (int level = 1; level <= curves_.accountLevels; ++level)
    levels.push_back({level, int(RoundForPlayers(curves_.accountExp.GetValue(level)))});
}
}  // namespace

std::map<std::string, std::string> MakeTables(const Curves& curves, const std::string& folder) {
  // Stops before any row is made, because the rows would otherwise refer to numbers without an
  // enum member.
  if (!RequireMonstersAndIngredients()) return {};
  TableMaker maker(curves);
  maker.MakeStages();
  maker.MakeDungeons();
  maker.MakeLevels();
  for (const MonsterData& monster : maker.monsters) {
    // A monster that walks to the wall must not destroy it with one hit.
    const float maxDamage = monster.MoveSpeed > 0 ? 100 : 1e30f;
    // Written as the negation of what is allowed, so that a value that is not a number is also
    // reported.
    if (const bool isUsable = monster.Hp >= 1 && monster.Hp < 1e30f && monster.Damage < maxDamage; !isUsable) {
      LogError(
          "{}:1: with these parameters a monster of stage {}-{} has {} health and does {} damage: it needs 1, and a "
          "wall "
          "bears 100",
          Curves::Path(), monster.Chapter, monster.Stage, monster.Hp, monster.Damage);
      // Reports only the first such monster, since the same parameters usually affect many. The
      // tables are still made and returned.
      break;
    }
  }

  // `rows` is already the finished text of the list.
  struct TableList {
    std::string table, list, rows;
  };
  std::vector<TableList> lists = {
      {"Table_InGameStage", "StageInfo", WriteRows(maker.stages)},
      {"Table_InGameStage", "StageDropInfo", WriteRows(maker.drops)},
      {"Table_InGameStage", "StageRiftStoneDropInfo", WriteRows(maker.riftStones)},
      {"Table_InGameStage", "StageExpInfo", WriteRows(maker.battleLevels)},
      {"Table_InGameStage_Wave", "StageSpawnInfo_Common", WriteRows(maker.waves)},
      {"Table_InGameStage_Wave", "StageSpawnInfo_InfinityTower", WriteRows(maker.towerWaves)},
      {"Table_Monster", "MonsterData", WriteRows(maker.monsters)},
      {"Table_EarningGold", "InGameBattle_Gold", WriteRows(maker.battleGold)},
      {"Table_Character", "CharacterUpgradeData", WriteRows(maker.heroLevels)},
      {"Table_Character", "CharacterUpgradeDamageData", WriteRows(maker.heroDamages)},
      {"Table_Talent", "TalentData", WriteRows(maker.talents)},
      {"Table_Level", "Level", WriteRows(maker.levels)},
      {"Table_Dungeon", "DungeonData_Tower", WriteRows(maker.floors)},
      {"Table_Dungeon", "DungeonData_TowerReward", WriteRows(maker.floorRewards)},
  };
  for (const auto& [dungeon, levels] : maker.dungeons)
    lists.push_back({"Table_Dungeon", GetDungeonList(dungeon), WriteRows(levels)});
  std::map<std::string, std::string> files;
  for (const auto& [table, list, rows] : lists) {
    const std::string path = folder + "/" + table + ".json";
    // Several lists belong to the same table. Its file is read once, and each further list is
    // exchanged in the text that already contains the earlier changes. A table whose file can't be
    // read gets no entry in the result.
    if (!files.contains(table)) {
      std::optional<std::string> text = ReadFile(path);
      if (!text) {
        LogError("{}:1: the file is missing", path);
        continue;
      }
      files[table] = std::move(*text);
    }
    // A list that isn't found only causes an error; the text of the table stays in the result with
    // its other lists.
    if (!ReplaceList(files[table], list, DescribeParameters(table, list), rows))
      LogError("{}:1: has no list \"{}\"", path, list);
  }
  return files;
}
