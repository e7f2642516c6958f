/*
 * Computes the balance tables from a set of curves and writes them into the texts of the table
 * files. MakeTables runs a Maker, whose three passes fill vectors of rows, then checks the
 * monsters and replaces the lists in the texts one after another. Stages has to run before
 * Dungeons, because the ingredient dungeons pay out what the stage drops have already shown.
 * Within a stage, Waves decides how many of each monster come, and Monsters divides health and
 * experience by those counts. Prices and rewards are rounded to few digits on their way into a
 * row.
 */
#include "tools/balance/tables.h"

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
#include "tools/balance/knobs.h"
#include "tools/balance/rows.h"

namespace {
constexpr int kFirst = MonsterNumber::First, kGoblin = MonsterNumber::Goblin, kMidBoss = MonsterNumber::MidBoss,
              kLastBoss = MonsterNumber::LastBoss;
constexpr int kTower = int(StageType::Dungeon_InfinityTower), kRift = int(StageType::Dungeon_Rift);

// Stages are counted through all chapters from 1 to this number. Such a count is called level
// below, and Function splits it into chapter and stage.
int StageTotal() { return Curves::chapters * Function::StageCount(); }

// Numbers that people remember: two digits and zeros. From a million on all grows slowly, and a third digit tells the
// steps apart.
double Handy(double value) {
  if (value < 100) return std::max(1.0, std::round(value));
  // The unit is the place of the last digit kept: 1234 has the unit 100 and becomes 1200, while
  // 1234567 has the unit 10000 and becomes 1230000.
  const double unit = std::pow(10, std::floor(std::log10(value)) - (value < 1e6 ? 1 : 2));
  return std::round(value / unit) * unit;
}
float Hundredths(double value) { return float(std::round(value * 100) / 100); }
float ThreeDigits(double value) {
  // The lower bound keeps the logarithm finite, so 0 stays 0. 1234.5 has the unit 10 and becomes
  // 1230; 0.012345 becomes 0.0123.
  const double unit = std::pow(10, std::floor(std::log10(std::max(value, 1e-6))) - 2);
  return float(std::round(value / unit) * unit);
}

// As an amount of a table: whole, with a unit where the zeros allow it.
std::string Amount(double value) {
  // The cap keeps the cast within 64 bits. Handy gives at least 1, so an amount of 0 comes out as
  // "1".
  auto whole = int64_t(std::min(Handy(value), 9e18));
  const char* units[] = {"", "k", "m", "b", "t"};
  // A unit is taken only while five digits or more end in three zeros: 12000 becomes "12k", 1200
  // stays "1200", and 12300000 stops at "12300k".
  size_t unit = 0;
  while (whole >= 10000 && whole % 1000 == 0 && unit + 1 < std::size(units)) whole /= 1000, ++unit;
  return std::to_string(whole) + units[unit];
}

CurrencyType Ingredient(int chapter, int no) {
  // Chapter 3 and number 2 give an offset of 3002 from the start of the ingredients.
  return CurrencyType(int(CurrencyType::Ingd_Start) + chapter * 1000 + no);
}
// A cast names the ordinary monsters of a chapter from 1 on.
int NumberOf(int member) { return kFirst + member - 1; }
// Chapter 2 and number 3 give 102103 here; a boss of the same chapter and number is 102203.
MonsterType Normal(int chapter, int no) { return MonsterType(100000 + chapter * 1000 + 100 + no); }
MonsterType Boss(int chapter, int no) { return MonsterType(100000 + chapter * 1000 + 200 + no); }

// Collects the rows of all lists in its public vectors, to which the passes append. It holds only
// a reference to the curves, which have to outlive it. Each pass is meant to run once: a second
// run would add its rows again.
class Maker {
 public:
  explicit Maker(const Curves& curves) : curves_(curves) {}

  void Stages();
  void Dungeons();
  void Levels();

  std::vector<InGameStageInfoData> stages;
  std::vector<InGameStageDropInfoData> drops;
  std::vector<InGameStageRiftStoneDropInfoData> riftStones;
  std::vector<InGameStageExpInfoData> battleLevels;
  // Both hold the same kind of row but go to separate lists of the wave table.
  std::vector<InGameStageSpawnInfoData> waves, towerWaves;
  std::vector<MonsterData> monsters;
  std::vector<TableEarningGoldData> battleGold;
  std::vector<CharacterUpgradeData> heroLevels;
  std::vector<CharacterUpgradeDamageData> heroDamages;
  std::vector<TableTalentData> talents;
  std::vector<TableLevelData> levels;
  // Rows by dungeon type. Asking with [] for a type that has no plan creates an empty list, and
  // MakeTables relies on that.
  std::map<StageType, std::vector<TableDungeonData>> dungeons;
  std::vector<TableDungeonData_Tower> floors;
  std::vector<TableDungeonData_TowerReward> floorRewards;

 private:
  const StatProfile& StatProfileOf(MonsterType monster) const;
  // Appends the spawn rows of one stage to rows and returns how many of each monster number they
  // bring.
  std::map<int, int> Waves(const StagePlan& plan, int index, int seconds, int crowd,
                           std::vector<InGameStageSpawnInfoData>& rows) const;
  // What Monsters needs to know of a stage. Chapter and number only label the rows, apart from the
  // number's say in which bosses come; series and level set looks and strength, so the tower can
  // borrow both from normal stages.
  struct StageOf {
    int chapter, number;
    int series;  // whose monsters come
    int level;   // how strong they are: a stage counted over all chapters
    int seconds, levelUps;
    // The first factor scales the health of the whole stage, the second only that of the first
    // monster in the cast, where 1 changes nothing.
    float health, softens = 1;
  };
  // The whole set of a stage. Its health and experience are spread over those that come.
  void Monsters(const StageOf& stage, const std::vector<int>& cast, const std::map<int, int>& counts);

  // That the stages drop until this one, in the order in which they are met. Their recipes come with them.
  std::vector<CurrencyType> IngredientsUntil(int level) const;

  const Curves& curves_;
};

const StatProfile& Maker::StatProfileOf(MonsterType monster) const {
  static const StatProfile plain;
  // A monster without an entry uses the profile named "plain", and if the curves have none of that
  // name either, the built-in defaults.
  const auto named = curves_.monsters.find(monster);
  const auto temper = curves_.statProfiles.find(named == curves_.monsters.end() ? "plain" : named->second);
  return temper == curves_.statProfiles.end() ? plain : temper->second;
}

std::map<int, int> Maker::Waves(const StagePlan& plan, int index, int seconds, int crowd,
                                std::vector<InGameStageSpawnInfoData>& rows) const {
  std::map<int, int> counts;  // by number in the stage's set
  const std::vector<Wave>& course = curves_.waveSchedules.at(plan.waveSchedule);
  float shares = 0;
  // The crowd values of the waves are weights, not numbers of monsters, so only their proportion
  // to this sum matters.
  for (const Wave& wave : course) shares += wave.crowd;
  // Kept apart from rows, so that the sort below orders this stage alone and leaves the rows of
  // earlier stages where they are.
  std::vector<InGameStageSpawnInfoData> own;
  for (const Wave& wave : course) {
    const int cast = int(wave.who) - 1;
    const bool isOrdinary = wave.who >= WaveMember::First && wave.who <= WaveMember::Fourth;
    InGameStageSpawnInfoData row;
    // Times are fractions of the stage. 0.5 of 150 seconds is second 75, written as 1:15, and a
    // wave at 1.0 is pulled back to the last second before the end.
    const int second = std::min(int(std::lround(wave.at * float(seconds))), seconds - 1);
    row.Index = index;
    row.Min = second / 60;
    row.Sec = second % 60;
    row.RushHour = wave.rush;
    row.TimeStop = wave.last;
    row.ClearMonster = wave.clear;
    row.BoxReward = wave.box;
    if (wave.who != WaveMember::Nobody) {
      row.No = isOrdinary                        ? NumberOf(plan.monsterNumbers[size_t(cast)])
               : wave.who == WaveMember::Goblin  ? kGoblin
               : wave.who == WaveMember::MidBoss ? kMidBoss
                                                 : kLastBoss;
      row.Boss = RoleOf(row.No) == MonsterRole::Boss;
      // With a crowd of 100 and a weight of 1 out of 4 this is 25. An ordinary wave brings at
      // least one monster, a goblin or boss wave exactly one.
      const int count = isOrdinary ? std::max(1, int(std::lround(float(crowd) * wave.crowd / shares))) : 1;
      row.SpawnCount = std::min(wave.group, count);
      // Rounded up to whole groups: 25 in groups of 10 make 3 repeats and so 30 monsters. The
      // counts take these 30, because health, experience and drops must fit those that really
      // come.
      row.SpawnRepeat = (count + row.SpawnCount - 1) / row.SpawnCount;
      // The repeats are spread over the wave's own part of the stage: 0.2 of 150 seconds with 3
      // repeats gives 10 seconds.
      if (row.SpawnRepeat > 1) row.SpawnInterval = Hundredths(wave.over * float(seconds) / float(row.SpawnRepeat));
      counts[row.No] += row.SpawnCount * row.SpawnRepeat;
    }
    // Waves of Nobody get a row too, since it can still carry a rush, a box or another mark.
    own.push_back(row);
  }
  // The countdowns walk through the schedule in its order.
  std::stable_sort(own.begin(), own.end(), [](auto& a, auto& b) { return a.Min * 60 + a.Sec < b.Min * 60 + b.Sec; });
  rows.insert(rows.end(), own.begin(), own.end());
  return counts;
}

void Maker::Monsters(const StageOf& stage, const std::vector<int>& cast, const std::map<int, int>& counts) {
  std::vector<MonsterData> set;
  // The place in the cast decides the rank, with the monster number turned back into the count
  // from 1 that the cast uses. Whoever isn't in the cast, or stands behind the last rank, has rank
  // 1.
  const auto rankOf = [&](int no) {
    const size_t place = size_t(std::find(cast.begin(), cast.end(), no - kFirst + 1) - cast.begin());
    return place < std::min(cast.size(), curves_.ranks.size()) ? curves_.ranks[place] : 1;
  };
  // The reference points into set and holds only until the next add, so callers use it at once.
  const auto add = [&](int no, MonsterType type) -> MonsterData& {
    const StatProfile& temper = StatProfileOf(type);
    MonsterData& monster = set.emplace_back();
    monster.Chapter = stage.chapter;
    monster.Stage = stage.number;
    monster.No = no;
    monster.MonsterType = type;
    monster.Scale = temper.scale;
    // A defense of 20 leaves 0.8 of the health. The measure becomes real health only below, once
    // the counts are known.
    monster.Hp = temper.hp * rankOf(no) * (1 - temper.defense / 100);  // for now, measured by an ordinary one
    monster.Damage = ThreeDigits(curves_.damage.At(stage.level) * temper.damage);
    monster.AttackDelay = temper.delay;
    monster.MoveSpeed = Hundredths(curves_.speed * temper.speed);
    monster.Defense = temper.defense;
    return monster;
  };
  // These come first and in order, so that number n lies at index n - 1. The softening at the end
  // finds its monster that way.
  for (int no = 1; NumberOf(no) <= MonsterNumber::Last; ++no)
    add(NumberOf(no), Normal(stage.series, no)).DropItemID01 = Ingredient(stage.series, no);
  // The third stage of a chapter has bosses 3 and 4, the fourth has 4 and 5: the last boss of a
  // stage returns as the middle boss of the next.
  const int variant = (stage.number - 1) % Function::StageCount();
  add(kGoblin, MonsterType::Event_GoldenGoblin);
  add(kMidBoss, Boss(stage.series, variant + 1));
  add(kLastBoss, Boss(stage.series, variant + 2));
  const auto countOf = [&](const MonsterData& monster) {
    const auto count = counts.find(monster.No);
    return count == counts.end() ? 0 : count->second;
  };

  // The bosses take their shares of the stage's health, and all others divide the rest. Armour counts as health.
  const double health = curves_.Health(stage.level) * stage.health * stage.seconds / 60;
  // others sums the measures without the armour factor, while the monsters' own measures include
  // it. That is what makes armour count as health.
  double others = 0, rest = 1, exp = 0, weight = 0;
  for (const MonsterData& monster : set)
    if (RoleOf(monster.No) != MonsterRole::Boss)
      others += StatProfileOf(monster.MonsterType).hp * rankOf(monster.No) * countOf(monster);
  for (const auto& [no, share] : {std::pair{kMidBoss, curves_.midBoss}, std::pair{kLastBoss, curves_.lastBoss}})
    if (counts.contains(no)) rest -= share;
  // If the stage has 8000 health and bosses with shares of 0.2 and 0.3 come, rest is 0.5. Twenty
  // monsters of measure 1 and ten of measure 2 make others 40, so they get 100 and 200 health,
  // together 4000. Monsters that don't come get health by the same rule, and the lower bound of 1
  // avoids a division by zero if no others come.
  for (MonsterData& monster : set)
    monster.Hp = ThreeDigits(health * monster.Hp *
                             (monster.No == kMidBoss    ? curves_.midBoss
                              : monster.No == kLastBoss ? curves_.lastBoss
                                                        : rest / std::max(others, 1.0)));

  // A boss gives more experience than others, but not as much more as it has health.
  for (int level = 1; level < stage.levelUps; ++level) exp += curves_.battleLevels.At(level);
  // With levelUps at 10, exp now holds the sum for levels 1 to 9. The weights bring the square
  // root of health into it once for each monster that comes.
  for (const MonsterData& monster : set) weight += std::sqrt(monster.Hp) * countOf(monster);
  // A boss with 100 times the health gives 10 times the experience. All kills together give exp,
  // apart from rounding.
  for (MonsterData& monster : set) monster.Exp = weight > 0 ? Hundredths(exp * std::sqrt(monster.Hp) / weight) : 0;
  // Softened only after the experience is shared out, so the monster gets easier without giving
  // less. The cast must not be empty here.
  MonsterData& first = set[size_t(cast.front() - 1)];
  first.Hp = ThreeDigits(first.Hp * stage.softens);
  monsters.insert(monsters.end(), set.begin(), set.end());
}

void Maker::Stages() {
  for (int level = 1; level <= StageTotal(); ++level) {
    const int chapter = Function::GetChapterNo(level), stage = Function::GetStageNo(level);
    // The opening replaces only the very first stage, and only if it has a cast. Otherwise the
    // plans repeat: with five of them, stage 7 uses the second.
    const StagePlan& plan = level == 1 && !curves_.opening.monsterNumbers.empty()
                                ? curves_.opening
                                : curves_.stages[size_t(stage - 1) % curves_.stages.size()];
    // The first chapter uses the plan's own length and level-ups; later ones add a fixed step for
    // each chapter.
    const int seconds = plan.seconds + curves_.secondsAChapter * (chapter - 1);
    const int levelUps = plan.levelUps + curves_.levelUpsAChapter * (chapter - 1);
    // The crowd curve counts monsters a minute: 60 at 90 seconds makes 90. The counts feed the
    // monsters, the boss rewards and the drops below.
    const std::map<int, int> counts = Waves(plan, level, seconds, int(curves_.crowd.At(level) * seconds / 60), waves);
    const float health = plan.health * curves_.Ease(chapter, stage);
    Monsters({chapter, stage, chapter, level, seconds, levelUps, health, plan.softens}, plan.monsterNumbers, counts);

    InGameStageInfoData& row = stages.emplace_back();
    row.Chapter = chapter;
    row.StageNo = stage;
    row.SpawnInfoIndex = level;
    row.Time = seconds;
    row.Exp = int(Handy(curves_.exp.At(level)));
    row.CrystalJar = int(Handy(curves_.crystalJar.At(level)));
    const double gold = Handy(curves_.battleGold.At(level));
    // Sweeps and previews name all three. Who doesn't come adds nothing to the stage's gold.
    row.Goblin_Type = row.MidBoss_Type = row.LastBoss_Type = CurrencyType::Gold;
    if (counts.contains(kGoblin)) {
      row.Goblin_Type = CurrencyType::Gem;
      row.Goblin_Min = Amount(curves_.goblinGems.At(level));
      row.Goblin_Max = Amount(curves_.goblinGems.At(level) * 2);
    }
    // A sweep pays each boss twice the least: that is what he brings on average.
    if (counts.contains(kMidBoss)) {
      // Gold of 1000 and a share of 0.5 give "500" to "1500", with a mean of 1000.
      row.MidBoss_Min = Amount(gold * curves_.midBossGold);
      row.MidBoss_Max = Amount(gold * curves_.midBossGold * 3);
    }
    if (counts.contains(kLastBoss)) {
      row.LastBoss_Min = Amount(gold * curves_.lastBossGold);
      row.LastBoss_Max = Amount(gold * curves_.lastBossGold * 3);
    }
    // These don't go through Amount, which would turn 0 into 1. The upper end always lies above
    // the lower: 4 gives 4 to 7, and 0 gives 0 to 1.
    const double stones = std::floor(curves_.stones.At(level));
    row.Stone_Min = std::to_string(int(stones));
    row.Stone_Max = std::to_string(int(stones * 1.5) + 1);
    if (level >= curves_.riftStonesFrom) {
      row.MidBoss_RSMin = row.MidBoss_RSMax = 10;
      row.LastBoss_RSMin = row.LastBoss_RSMax = 20;
    }

    // Each ingredient comes from one kind of monster, never more than there are of it.
    InGameStageDropInfoData& drop = drops.emplace_back();
    drop.Stage = level;
    // Pairs of references, so that the loop below writes straight into the numbered fields of
    // drop.
    const std::pair<CurrencyType&, int&> slots[] = {{drop.DropItemID_01, drop.DropItemCount_01},
                                                    {drop.DropItemID_02, drop.DropItemCount_02},
                                                    {drop.DropItemID_03, drop.DropItemCount_03},
                                                    {drop.DropItemID_04, drop.DropItemCount_04}};
    // How many monsters of the cast come in total. Goblin and bosses are left out, as they carry
    // no ingredients.
    int carriers = 0;
    for (const int no : plan.monsterNumbers) carriers += counts.contains(NumberOf(no)) ? counts.at(NumberOf(no)) : 0;
    for (size_t i = 0; i < plan.monsterNumbers.size() && i < std::size(slots); ++i) {
      const auto count = counts.find(NumberOf(plan.monsterNumbers[i]));
      // The slot stays at its default, so a monster that doesn't come leaves a gap and doesn't
      // shift the others.
      if (count == counts.end()) continue;
      // The geometric mean of the monster's part of the crowd and an equal part for each kind. For
      // two kinds with 75 and 25 monsters it gives 0.61 and 0.35, so rare kinds still drop a fair
      // amount.
      const double share = std::sqrt(double(count->second) / carriers / double(plan.monsterNumbers.size()));
      slots[i].first = Ingredient(chapter, plan.monsterNumbers[i]);
      slots[i].second = std::min(count->second, std::max(1, int(std::lround(curves_.ingredients.At(level) * share))));
    }

    InGameStageRiftStoneDropInfoData& stone = riftStones.emplace_back();
    stone.Stage = level;
    // The level rises every five stages: counted from stage 20, stage 31 gives 11 / 5 + 1 = 3.
    // Stages before the start are held at 1.
    stone.Level_01 = std::max(1, (level - curves_.riftStonesFrom) / 5 + 1);
    stone.Level_02 = stone.Level_01 + 1;
    stone.Level_03 = stone.Level_01 + 2;
    stone.Level_04 = stone.Level_01 + 3;
    // The ratios add up to 100 and favour the lowest of the four levels.
    stone.Ratio_01 = 60, stone.Ratio_02 = 25, stone.Ratio_03 = 12, stone.Ratio_04 = 3;

    TableEarningGoldData& unit = battleGold.emplace_back();
    unit.Level = level, unit.ChapterNo = chapter, unit.StageNo = stage;
    unit.RewardType01 = CurrencyType::Gold;
    unit.RewardCount01 = Amount(curves_.battleGold.At(level));
  }
  // The row of level 0 holds a knob of its own; the curve begins with level 1.
  battleLevels.push_back({0, curves_.battleStart});
  for (int level = 1; level <= curves_.battleLevelCount; ++level)
    battleLevels.push_back({level, ThreeDigits(curves_.battleLevels.At(level))});
}

std::vector<CurrencyType> Maker::IngredientsUntil(int level) const {
  std::vector<CurrencyType> met;
  // Reads the rows that Stages has filled, so before that pass the answer is empty. It is empty
  // for level 0 too, as the drops begin with stage 1.
  for (const InGameStageDropInfoData& drop : drops)
    for (const CurrencyType ingredient :
         {drop.DropItemID_01, drop.DropItemID_02, drop.DropItemID_03, drop.DropItemID_04})
      if (drop.Stage <= level && ingredient != CurrencyType::None) AddNew(met, ingredient);
  return met;
}

void Maker::Dungeons() {
  // The tower's floors take turns with these stages.
  for (size_t i = 0; i < curves_.tower.size(); ++i) {
    const StagePlan& plan = curves_.tower[i];
    // The index ties the stage row to its rows in towerWaves, so both have to use the same number.
    const int stage = int(i) + 1, index = kTower * 10 + stage;
    const std::map<int, int> counts =
        Waves(plan, index, plan.seconds, int(curves_.crowd.At(curves_.towerFrom) * plan.seconds / 60), towerWaves);
    // The monsters are those of the first chapter, but as strong as at the stage towerFrom, which
    // also sets the crowd.
    Monsters({kTower, stage, 1, curves_.towerFrom, plan.seconds, plan.levelUps, plan.health}, plan.monsterNumbers,
             counts);
    InGameStageInfoData& row = stages.emplace_back();
    row.Chapter = kTower, row.StageNo = stage, row.Type = StageType::Dungeon_InfinityTower;
    row.SpawnInfoIndex = index, row.Time = plan.seconds;
  }
  // One row counts for all levels of the rift: its map and monsters are those of a normal stage.
  InGameStageInfoData& rift = stages.emplace_back();
  rift.Chapter = kRift, rift.StageNo = 1, rift.Type = StageType::Dungeon_Rift, rift.Time = 180;
  rift.MidBoss_RSMin = rift.MidBoss_RSMax = 60;
  rift.LastBoss_RSMin = rift.LastBoss_RSMax = 80;

  // Starts a dungeon row and splits the count of the opening stage into chapter and stage number.
  const auto add = [&](StageType type, int level, int opens) -> TableDungeonData& {
    TableDungeonData& row = dungeons[type].emplace_back();
    row.Level = level;
    row.UnlockChapterNo = Function::GetChapterNo(opens);
    row.UnlockStageNo = Function::GetStageNo(opens);
    return row;
  };
  for (const auto& [type, plan] : curves_.dungeons)
    for (int level = 1; level <= plan.levels; ++level) {
      // If the dungeon opens at stage 10 and every is 2.5, level 4 opens at 10 + 7 = 17. Levels
      // beyond the last stage all open with that one.
      const int opens = std::min(StageTotal(), plan.opens + int(float(level - 1) * plan.every));
      TableDungeonData& row = add(type, level, opens);
      // These two need only the rows that say when a level opens. Their stage rows are written
      // above.
      if (type == StageType::Dungeon_Rift || type == StageType::Dungeon_InfinityTower) continue;

      InGameStageInfoData& stage = stages.emplace_back();
      stage.Chapter = int(type), stage.StageNo = level, stage.Type = type, stage.Time = plan.seconds;
      // The stage number of a dungeon monster is the dungeon level, and its chapter is the dungeon
      // type, just as in the stage row.
      const auto addMonster = [&](int no, MonsterType monster, double hp, float speed, float damage) {
        MonsterData& data = monsters.emplace_back();
        data.Chapter = int(type), data.Stage = level, data.No = no, data.MonsterType = monster;
        data.Hp = ThreeDigits(hp);
        data.Damage = ThreeDigits(damage);
        data.AttackDelay = 1;
        data.MoveSpeed = speed;
      };
      const double hp = plan.health.At(level), reward = plan.reward.At(level);
      if (type == StageType::Dungeon_Gold) {
        addMonster(kMidBoss, MonsterType::Dungeon_Gold, hp, 0, 0);
        row.RewardType01 = CurrencyType::Gold;
        row.RewardCount01 = Amount(reward);
      } else if (type == StageType::Dungeon_Stone) {
        // Each time a worker has taken so much damage, he strikes the stone.
        addMonster(kMidBoss, MonsterType::Dungeon_Stone, hp, 0, 0);
        // With hp at 50000 the worker has 500 health and strikes for 500, so a hundred strikes
        // equal the health of the stone.
        addMonster(MonsterNumber::Helper, MonsterType::Dungeon_GoblinMineWorker, hp / 100, 0, float(hp / 100));
        row.RewardType01 = CurrencyType::HeroStone;
        row.RewardCount01 = Amount(reward);
      } else {
        addMonster(MonsterNumber::Helper, MonsterType::Dungeon_GoblinChef, hp, 1.5f, 0);
        const std::pair<CurrencyType&, std::string&> slots[] = {{row.RewardType01, row.RewardCount01},
                                                                {row.RewardType02, row.RewardCount02},
                                                                {row.RewardType03, row.RewardCount03},
                                                                {row.RewardType04, row.RewardCount04}};
        // Of the kinds that its chapter has shown by then, in turns with the next level; at first older ones help out.
        const std::vector<CurrencyType> known = IngredientsUntil(opens);
        // At most four kinds, fewer if fewer are known. With none the loop doesn't run, so nothing
        // is divided by zero.
        const size_t count = std::min(known.size(), std::size(slots));
        // opens less its stage number is the last stage of the chapter before, so the difference
        // counts the kinds that are new in this chapter. If they are fewer than count, the range
        // reaches back to older ones.
        const size_t newest = std::max(known.size() - IngredientsUntil(opens - row.UnlockStageNo).size(), count);
        // Odd levels shift the picks, even ones don't. With 12 known kinds, 6 of them new, even
        // levels take indices 6, 7, 9 and 10, odd ones 6, 8, 9 and 11. The shift is just small
        // enough for the last pick to stay inside the list.
        const size_t turn = size_t(level % 2) * (newest - count);
        for (size_t i = 0; i < count; ++i) {
          slots[i].first = known[known.size() - newest + (i * newest + turn) / count];
          // The slots pay 100, 80, 60 and 40 percent of the reward.
          slots[i].second = Amount(reward * (1 - 0.2 * double(i)));
        }
      }
    }

  const AttributeType elements[] = {AttributeType::Fire, AttributeType::Water, AttributeType::Grass,
                                    AttributeType::Electric, AttributeType::Normal};
  const DebuffType debuffs[] = {DebuffType::Stun, DebuffType::Freeze,        DebuffType::Poison, DebuffType::Charm,
                                DebuffType::Burn, DebuffType::ElectricShock, DebuffType::Vine};
  for (int floor = 1; floor <= curves_.towerFloors; ++floor) {
    TableDungeonData_Tower& row = floors.emplace_back();
    row.Stage = floor;
    row.HPRatio = ThreeDigits(curves_.towerHp.At(floor));
    row.DamageRatio = ThreeDigits(curves_.towerDamage.At(floor));
    // From the eleventh floor on, every floor resists an element, and boss floors shrug off a debuff.
    if (floor > 10) {
      // The element changes every two floors: floor 11 resists Fire, floors 12 and 13 resist
      // Water.
      row.ResistType1 = elements[floor / 2 % std::size(elements)];
      // Grows by 5 every ten floors, from 25 on floor 11 to the limit of 70 on floor 100.
      row.ResistValue1 = float(std::min(70, 20 + floor / 10 * 5));
    }
    if (floor > 10 && floor % 5 == 0) {
      // The next element in the list, at half the strength. Floor 15 resists Grass by 25 and
      // Electric by 12.5, and is immune to Charm.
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
    for (const FloorReward& gift : curves_.towerRewards) {
      // Only two gifts fit on a floor, and earlier entries go first. With gifts every 1, 5 and 10
      // floors, floor 10 leaves out the third.
      if (floor % gift.every != 0 || slot == std::size(free)) continue;
      free[slot].first = gift.type;
      free[slot].second = Amount(gift.amount.At(floor));
      pass[slot].first = gift.pass;
      pass[slot].second = Amount(gift.passAmount.At(floor));
      ++slot;
    }
  }
}

void Maker::Levels() {
  for (const auto& [tier, plan] : curves_.heroes) {
    heroDamages.push_back({tier, plan.damage});
    for (int level = 1; level <= curves_.heroLevels; ++level) {
      CharacterUpgradeData& row = heroLevels.emplace_back();
      row.Tier = tier;
      row.Level = level;
      // Levels 1 to 10 need none, levels 11 to 20 need one.
      row.NeedAwakeLevel = (level - 1) / 10;  // the cap rises by ten with each awakening, then by infusions
      row.CurrencyType = CurrencyType::Gold;
      row.CurrencyValue = Amount(plan.gold.At(level));
      row.NeedStoneCount = Amount(plan.stones.At(level));
    }
  }

  // Ten levels open with each level of the account.
  for (int level = 0; level <= curves_.accountLevels * 10; ++level) {
    TableTalentData& row = talents.emplace_back();
    // Level 0 shares step 1 with levels 1 to 10; level 11 begins step 2.
    row.Step = std::max(1, (level + 9) / 10);
    row.Level = level;
    row.DamageValue = level ? curves_.talentDamage : 100;
    row.HPValue = level ? curves_.talentHp : 100;
    row.FoodValue = level ? curves_.talentFood : 100;
    row.CurrencyType = CurrencyType::Gold;
    // The row of a level holds the price of the next one, so the curve is read one further and
    // level 0 already has a price.
    row.CurrencyValue = Amount(std::min(curves_.talentGold.At(level + 1), 9e18));  // what 64 bits hold
  }
  for (int level = 1; level <= curves_.accountLevels; ++level)
    levels.push_back({level, int(Handy(curves_.accountExp.At(level)))});
}
}  // namespace

std::map<std::string, std::string> MakeTables(const Curves& curves, const std::string& folder) {
  Maker made(curves);
  made.Stages();
  made.Dungeons();
  made.Levels();
  // The first monster with unusable numbers is reported and ends the search. The tables are still
  // made and returned.
  for (const MonsterData& monster : made.monsters) {
    const float most = monster.MoveSpeed > 0 ? 100 : 1e30f;  // whoever comes to the wall leaves it standing for a blow
    // Written as what must hold, so that a NaN in health or damage fails the test as well.
    if (const bool isUsable = monster.Hp >= 1 && monster.Hp < 1e30f && monster.Damage < most; !isUsable) {
      LogError(
          "{}:1: with these knobs a monster of stage {}-{} has {} health and does {} damage: it needs 1, and a wall "
          "bears 100",
          Curves::Path(), monster.Chapter, monster.Stage, monster.Hp, monster.Damage);
      break;
    }
  }

  // Each entry ties one list of a table file to its finished rows. Entries of the same table edit
  // the same text in turn.
  const struct {
    const char* table;
    const char* list;
    std::string rows;
  } lists[] = {
      {"Table_InGameStage", "StageInfo", WriteRows(made.stages)},
      {"Table_InGameStage", "StageDropInfo", WriteRows(made.drops)},
      {"Table_InGameStage", "StageRiftStoneDropInfo", WriteRows(made.riftStones)},
      {"Table_InGameStage", "StageExpInfo", WriteRows(made.battleLevels)},
      {"Table_InGameStage_Wave", "StageSpawnInfo_Common", WriteRows(made.waves)},
      {"Table_InGameStage_Wave", "StageSpawnInfo_InfinityTower", WriteRows(made.towerWaves)},
      {"Table_Monster", "MonsterData", WriteRows(made.monsters)},
      {"Table_EarningGold", "InGameBattle_Gold", WriteRows(made.battleGold)},
      {"Table_Character", "CharacterUpgradeData", WriteRows(made.heroLevels)},
      {"Table_Character", "CharacterUpgradeDamageData", WriteRows(made.heroDamages)},
      {"Table_Talent", "TalentData", WriteRows(made.talents)},
      {"Table_Level", "Level", WriteRows(made.levels)},
      {"Table_Dungeon", "DungeonData_Gold", WriteRows(made.dungeons[StageType::Dungeon_Gold])},
      {"Table_Dungeon", "DungeonData_Ingredient", WriteRows(made.dungeons[StageType::Dungeon_Ingredient])},
      {"Table_Dungeon", "DungeonData_Stone", WriteRows(made.dungeons[StageType::Dungeon_Stone])},
      {"Table_Dungeon", "DungeonData_Rift", WriteRows(made.dungeons[StageType::Dungeon_Rift])},
      {"Table_Dungeon", "DungeonData_InfinityTower", WriteRows(made.dungeons[StageType::Dungeon_InfinityTower])},
      {"Table_Dungeon", "DungeonData_Tower", WriteRows(made.floors)},
      {"Table_Dungeon", "DungeonData_TowerReward", WriteRows(made.floorRewards)},
  };
  std::map<std::string, std::string> files;
  for (const auto& [table, list, rows] : lists) {
    const std::string path = folder + "/" + table + ".json";
    // A file is read for its first list only. Reading it again would lose the lists already
    // replaced.
    if (!files.contains(table)) {
      std::optional<std::string> text = ReadFile(path);
      // No entry is made for a missing file, so it is absent from the result, and each of its
      // lists reports it again.
      if (!text) {
        LogError("{}:1: the file is missing", path);
        continue;
      }
      files[table] = std::move(*text);
    }
    // If the list isn't found, the text stays in the result with its other lists replaced.
    if (!ReplaceList(files[table], list, DescribeKnobs(table, list), rows))
      LogError("{}:1: has no list \"{}\"", path, list);
  }
  return files;
}
