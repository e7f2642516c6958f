/*
 * Reads the balance parameters from curves.json, checks them, and computes values from them.
 * `Load` first fills a `Curves` object from the file and then walks through the file's nodes a
 * second time, because the checks compare the text of a node with the finished object, for example
 * a plan with the wave schedules. Errors are reported at the node that causes them and don't stop
 * the loading, so one run can show several. The value functions only read the object and keep no
 * state.
 */
#include "tools/balance/curves.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <set>

#include "engine/base/data.h"
#include "engine/base/ranges.h"
#include "engine/base/spelling.h"
#include "engine/files/assets.h"
#include "tables/stage_number.h"

// `opens`, `riftStonesFrom` and `towerFrom` count stages over all chapters, so this limit keeps
// them from pointing past the last chapter.
const double stageTotal = Curves::chapters * Function::GetStageCount();  // a double, like all limits of RANGES

// Each entry has a field's name, its smallest and its largest value. A growth curve within its
// limits never turns negative. The two bosses may take 0.4 of a stage's health each, which leaves
// at least a fifth for the other monsters.
RANGES(GrowthCurve, {"first", 1e-6, 1e9}, {"add", 0, 1e9}, {"times", 0.5, 5}, {"chapter", 0.1, 20},
       {"lastSteepNumber", 1, 1000}, {"laterTimes", 0.5, 5})
RANGES(StatProfile, {"hp", 0.05, 20}, {"speed", 0.1, 5}, {"damage", 0, 200}, {"delay", 0.2, 20}, {"scale", 0.2, 5},
       {"defense", 0, 90})
RANGES(Wave, {"start", -0.05, 1}, {"duration", 0, 1}, {"weight", 0, 1000}, {"group", 1, 50})
RANGES(StagePlan, {"seconds", 60, 900}, {"levelUps", 2, 60}, {"health", 0.01, 20}, {"firstMonsterHealth", 0.05, 1},
       {"monsterNumbers", 1, 8})
RANGES(DungeonPlan, {"opens", 1, stageTotal}, {"every", 0, stageTotal}, {"levels", 1, 500}, {"seconds", 10, 600})
RANGES(HeroPlan, {"damage", 0.1, 100})
RANGES(FloorReward, {"every", 1, 100})
RANGES(Habits, {"playHours", 0, 24}, {"minutes", 1, 600}, {"days", 1, 1000}, {"patience", 1, 5})
RANGES(Curves, {"firstStageHealth", 0.001, 1}, {"monstersPerMinute", 0, 500}, {"speed", 0.1, 5},
       {"midBoss", 0.001, 0.4}, {"lastBoss", 0.001, 0.4}, {"midBossGold", 0, 1000}, {"lastBossGold", 0, 1000},
       {"riftStonesFrom", 1, stageTotal}, {"ranks", 0.05, 20}, {"stageHealthFactors", 0.01, 20},
       {"secondsAChapter", 0, 120}, {"levelUpsAChapter", 0, 20}, {"battleStart", 0.1, 100},
       {"battleLevelCount", 20, 200}, {"heroLevels", 1, 500}, {"talentDamage", 1, 100}, {"talentHp", 1, 100},
       {"talentFood", 1, 100}, {"accountLevels", 1, 200}, {"towerFloors", 1, 1000}, {"towerFrom", 1, stageTotal})

double GrowthCurve::GetValue(int number) const {
  // The steep part stops growing at `lastSteepNumber`. The first number has 0 steps, so its value
  // is exactly `first`.
  const int steps = std::min(number, lastSteepNumber) - 1;
  // `steps / 10` is an integer division, so `chapter` acts as a jump after every ten steps. With
  // first 100, add 10, times 1 and chapter 2, number 10 gives 190, but number 11 gives (100 + 100)
  // * 2 = 400.
  const double value = (first + add * steps) * std::pow(double(times), steps) * std::pow(double(chapter), steps / 10);
  // With `lastSteepNumber` 20, number 23 multiplies the value of number 20 by `laterTimes` three
  // times. Up to number 20 the exponent is 0 and the factor 1.
  return value * std::pow(double(laterTimes), std::max(0, number - lastSteepNumber));
}

double Curves::GetHealthPerMinute(int level) const {
  // With `firstStageHealth` 0.4 the factor is 0.4 in level 1 and 0.7 halfway through the first
  // chapter. It reaches 1 in the first stage of chapter 2, and the minimum keeps it there.
  const float progress = std::min(1.f, float(level - 1) / Function::GetStageCount());
  return health.GetValue(level) * (firstStageHealth + (1 - firstStageHealth) * progress);
}

float Curves::GetHealthFactor(int chapter, int stage) const {
  // The key must have the same form as the names that `CheckStageNames` accepts, chapter before
  // stage.
  const auto factor = stageHealthFactors.find(fmt::format("{}-{}", chapter, stage));
  return factor == stageHealthFactors.end() ? 1 : factor->second;
}

namespace {
// The views point into the keys of the map, so they must not outlive it.
template <class Map>
std::vector<std::string_view> GetKeys(const Map& map) {
  std::vector<std::string_view> names;
  for (const auto& [name, value] : map) names.push_back(name);
  return names;
}

void CheckStagePlan(const Curves& curves, const DataNode& node) {
  StagePlan plan;
  Read(plan, node);
  const auto schedule = curves.waveSchedules.find(plan.waveSchedule);
  // Without a schedule, nobody knows how many monsters the plan needs, so the other checks are
  // skipped.
  if (schedule == curves.waveSchedules.end())
    return node.ReportError(fmt::format("there is no wave schedule \"{}\"{}", plan.waveSchedule,
                                        GetSuggestionText(plan.waveSchedule, GetKeys(curves.waveSchedules))));
  // Bosses and goblins come after `Fourth` in the enum and need no number. Waves with First, Third
  // and LastBoss need three numbers, even though Second is unused, because the members are
  // positions in the list. At least one is required in any case.
  int neededCount = 1;
  for (const Wave& wave : schedule->second)
    if (wave.monster <= WaveMember::Fourth) neededCount = std::max(neededCount, int(wave.monster));
  if (int(plan.monsterNumbers.size()) < neededCount || plan.monsterNumbers.size() > 4)
    node.ReportError(fmt::format("the wave schedule \"{}\" needs \"monsterNumbers\" with {} to 4 monsters",
                                 plan.waveSchedule, neededCount));
  // The set drops duplicates: 2, 5, 2 leaves two of three entries.
  if (std::set(plan.monsterNumbers.begin(), plan.monsterNumbers.end()).size() < plan.monsterNumbers.size())
    node.ReportError("\"monsterNumbers\" has a monster twice");
}

void CheckWave(const DataNode& node) {
  Wave wave;
  Read(wave, node);
  // A wave that only sets `clear`, `rush` or `last` is reported, too.
  if (wave.monster == WaveMember::None && wave.box.empty())
    node.ReportError("the wave has neither monsters nor a \"box\"");
  if (!wave.box.empty() && !std::filesystem::exists(AssetPath("templates/pickups/" + wave.box + ".json")))
    node.ReportError(fmt::format("there is no box \"{}\": boxes are defined in assets/templates/pickups", wave.box));
}

void CheckWaveSchedules(const Curves& curves, const DataNode& schedules) {
  for (const DataNode& schedule : schedules) {
    for (const DataNode& wave : schedule) CheckWave(wave);
    const auto waves = curves.waveSchedules.find(std::string(schedule.key));
    // The ordinary monsters are distributed by weight, and the default weight is 0. An empty
    // schedule is reported as well, because `none_of` is true for an empty list.
    if (waves != curves.waveSchedules.end() &&
        std::ranges::none_of(waves->second, [](const Wave& wave) { return wave.weight > 0; }))
      schedule.ReportError("no monsters spawn: \"weight\" is missing in all waves");
  }
}

void CheckStageNames(const DataNode& eased) {
  for (const DataNode& stage : eased) {
    // `%n` stores how many characters were read, but only if both numbers were found. "2-3x" gives
    // 3 instead of 4, and "2" leaves 0, so both are rejected.
    int chapter = 0, number = 0, length = 0;
    std::sscanf(std::string(stage.key).c_str(), "%d-%d%n", &chapter, &number, &length);
    if (size_t(length) != stage.key.size() || chapter < 1 || chapter > Curves::chapters || number < 1 ||
        number > Function::GetStageCount())
      stage.ReportError(fmt::format("there is no stage \"{}\": stages go from 1-1 to {}-{}", stage.key,
                                    Curves::chapters, Function::GetStageCount()));
  }
}

// Checks the ordinary reward and the one for the pass; an entry without one of these keys is
// skipped here.
void CheckFloorRewards(const DataNode& rewards) {
  for (const DataNode& reward : rewards)
    for (const char* rewardKey : {"type", "pass"})
      if (const DataNode* type = reward.Find(rewardKey); type && type->text == "Hero")
        type->ReportError("the amount of a Hero is his number, so he can't grow with the floors");
}

// Checks for missing parameters, and for names that refer to something that doesn't exist.
void CheckReferences(const Curves& curves, const DataNode& root) {
  // These are the names from FIELDS in `Curves`, so a parameter that is added there is required in
  // the file without a change here.
  const std::vector<DataType::Field>& fields = DataTypeOf<Curves>().fields;
  bool hasOnlyKnownParameters = true;
  for (const DataNode& parameter : root)
    hasOnlyKnownParameters &= std::ranges::find(fields, parameter.key, &DataType::Field::name) != fields.end();
  // A misspelt parameter was reported already, and would be reported as missing, too.
  for (const DataType::Field& field : fields)
    if (hasOnlyKnownParameters && !root.Find(field.name))
      root.ReportError(fmt::format("the parameter \"{}\" is missing", field.name));
  for (const char* list : {"stages", "tower"})
    if (const DataNode* plans = root.Find(list))
      for (const DataNode& plan : *plans) CheckStagePlan(curves, plan);
  if (const DataNode* plan = root.Find("opening")) CheckStagePlan(curves, *plan);
  // The plans are shared by all chapters, so there must be exactly one for each stage of a
  // chapter.
  if (const DataNode* stages = root.Find("stages"); stages && int(stages->CountChildren()) != Function::GetStageCount())
    stages->ReportError(
        fmt::format("a chapter has {} stages, not {}", Function::GetStageCount(), stages->CountChildren()));
  if (const DataNode* schedules = root.Find("waveSchedules")) CheckWaveSchedules(curves, *schedules);
  if (const DataNode* factors = root.Find("stageHealthFactors")) CheckStageNames(*factors);
  if (const DataNode* rewards = root.Find("towerRewards")) CheckFloorRewards(*rewards);
  if (const DataNode* monsters = root.Find("monsters"))
    for (const DataNode& monster : *monsters)
      if (!curves.statProfiles.contains(std::string(monster.text)))
        monster.ReportError(fmt::format("there is no stat profile \"{}\"{}", monster.text,
                                        GetSuggestionText(monster.text, GetKeys(curves.statProfiles))));
  // `playHours` has default values, so it isn't empty just because the file leaves it out.
  if (const DataNode* habits = root.Find("habits"); habits && curves.habits.playHours.empty())
    habits->ReportError("the simulated players never play: \"playHours\" is empty");

  // Reports each missing key separately. If the whole parameter is missing, there is no node to
  // report at, and nothing happens.
  const auto requireKeys = [&]<class Key, class Value>(std::string_view parameter, const std::map<Key, Value>& values,
                                                       const std::vector<Key>& keys) {
    const DataNode* node = root.Find(parameter);
    for (const Key key : keys)
      if (node && !values.contains(key)) node->ReportError(fmt::format("{} is missing", Name(key)));
  };
  requireKeys("heroes", curves.heroes, {enumValues<Tier>.begin(), enumValues<Tier>.end()});
  std::vector<StageType> dungeons;
  // The tower is one of these types, so it needs a dungeon plan in addition to its own parameters.
  for (const StageType type : enumValues<StageType>)
    if (type != StageType::All && type != StageType::Normal) dungeons.push_back(type);
  requireKeys("dungeons", curves.dungeons, dungeons);
  const DataNode* towerFloors = root.Find("towerFloors");
  const auto towerPlan = curves.dungeons.find(StageType::Dungeon_InfinityTower);
  // The number of floors is given in two places, which must agree. A tower plan without `levels`
  // has the default of 20, so it doesn't fit 100 floors.
  if (towerFloors && towerPlan != curves.dungeons.end() && towerPlan->second.levels != curves.towerFloors)
    towerFloors->ReportError(fmt::format("\"towerFloors\" is {}, but Dungeon_InfinityTower has {} levels",
                                         curves.towerFloors, towerPlan->second.levels));
}
}  // namespace

// The path is built at the first call and then kept, so the reference stays valid. Normalizing
// removes the ".." from the text without looking at the disk.
const std::string& Curves::Path() {
  static const std::string path = std::filesystem::path(AssetPath("../tools/balance/curves.json")).lexically_normal();
  return path;
}

Curves Curves::Load() {
  Curves curves;
  const auto file = DataFile::Load(Path());
  // A file that can't be loaded gives the default values.
  if (!file || !file->Root()) return curves;
  Read(curves, *file->Root());
  // The checks look up parameters by name, which needs a map at the top. They must follow `Read`,
  // or each reference would seem to be unknown.
  if (file->Root()->IsMap()) CheckReferences(curves, *file->Root());
  return curves;
}
