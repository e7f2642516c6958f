/*
 * Simulates players in separate processes, sums up their results in one BalanceReport and lays the
 * figures out next to their targets. SimulatePlayers goes through four rounds of RunApart: whole
 * careers, a few careers prolonged to a year, first days of careless players, and single battles
 * at each stage reached. The first round has to end before the second and fourth, because it fills
 * `yearPlayers` and `stageStarts`, which their jobs read. Jobs run in child processes and change
 * nothing in the parent. Their records come back to callbacks in the parent, so the report is
 * filled there without locks.
 */
#include "tools/balance/balance_report.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <numeric>

#include "playerdata/owned/hero_data.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/stage_number.h"
#include "tools/balance/player_simulation.h"
#include "tools/balance/processes.h"

namespace {
constexpr int chapterCount = Curves::chapters;

constexpr StageType tower = StageType::Dungeon_InfinityTower;
// The levels of the resource dungeons that the report shows. Each figure also includes the levels just below and above.
constexpr int shownLevels[] = {1, 5, 10, 15, 20};
constexpr int shownFloors[] = {1, 3, 5, 7, 10, 15, 20};  // of the tower
// From this day after the first start on, upgrades are expensive. Some figures are only measured from then on.
constexpr float slowGrowthDay = 7;
// An upper limit: with fewer players than this, each of them gets a whole year.
constexpr size_t yearSimulations = 3;  // number of players that are simulated for a whole year
constexpr int yearDays = 365, monthDays = 30;

struct DungeonResult {
  StageType dungeon{};
  int level = 0;
  bool isWon = false;
  float damage = 0;  // see BattleResult::dungeonDamage
  // A result travels from the child process to the parent as text made from these fields. A new
  // member has to be listed here too, or its value is lost on the way.
  FIELDS(dungeon, level, isWon, damage)
};

// The results of bots with different skill levels. They fight with the team of a player who has just reached a stage:
// in this stage, and in the dungeon levels that have just opened.
struct StageResults {
  // Both count from 1, and the report subtracts 1 to use them as indices.
  int chapter = 0, stage = 0;
  BattleResult careless, sensible, expert;
  BattleResult trio;  // a sensible bot with only the three best heroes of the team
  std::vector<DungeonResult> dungeons;
  FIELDS(chapter, stage, careless, sensible, expert, trio, dungeons)
};

// ---- statistics ----

struct Percentage {
  // Some callers add to both numbers directly, to merge several percentages or to count many
  // events at once.
  int count = 0, total = 0;
  void Add(bool isCounted) { count += isCounted, ++total; }
  // A dash tells "never tried" from a real 0. 2 of 3 gives "67".
  std::string Text() const { return total ? fmt::format("{:.0f}", 100. * count / total) : "-"; }
};

// Keeps every value, since the median and the range can't be had from a running sum.
struct Samples {
  std::vector<float> values;
  // With an even number of values this is the upper of the middle two: of 1, 2, 3 and 4 it returns
  // 3. Without values it is 0.
  float Median() const {
    std::vector<float> sorted = values;
    std::ranges::sort(sorted);
    return sorted.empty() ? 0 : sorted[sorted.size() / 2];
  }
  std::string Mean() const {
    if (values.empty()) return "-";
    return fmt::format("{:.0f}", std::accumulate(values.begin(), values.end(), 0.f) / float(values.size()));
  }
  std::string Text() const {
    if (values.empty()) return "none";
    const auto [min, max] = std::ranges::minmax(values);
    return fmt::format("{} ({:.0f} to {:.0f})", Mean(), min, max);
  }
};

// Collects counts and samples through the Add methods and turns them into text at the end. The Add
// methods only append or sum up, so results can come in any order, and a player who didn't get far
// enough for a figure adds no sample to it.
class BalanceReport {
 public:
  void Add(const SimulationResult& simulation);
  void AddSessions(const SimulationResult& simulation);
  void AddYear(const SimulationResult& simulation);
  void AddFirstDay(const SimulationResult& careless);
  void Add(const StageResults& results);
  // Can be called at any time. Figures without data appear as "-", "none" or 0.
  std::string Text() const;

 private:
  using Percentages = std::vector<Percentage>;  // by chapter or stage; index 0 is number 1
  using AddLine = std::function<void(std::string_view name, const std::string& value, std::string_view target)>;
  static std::string Text(const Percentages& percentages, int firstNumber = 1);
  void AddDungeons(const AddLine& addLine) const;
  void AddYears(const AddLine& addLine) const;
  int playerCount_ = 0;
  Percentage firstStagesWon_, sweepRatio_;
  Samples sparseTimeInStage1_, sparseTime_, earlyChoices_, overtime_;
  // Also holds the tower floors that are tried up to chapter 3.
  std::map<std::pair<StageType, int>, Percentage> dungeonWins_;  // levels won right after they have opened, by level
  std::map<std::pair<StageType, int>, std::vector<float>> dungeonDamages_;  // dungeonDamage in the same battles
  std::map<int, Percentage> laterTowerWins_;  // wins in the tower when chapter 4 begins, by floor
  // The highest tower floor and rift level that a player has won when a chapter begins, by chapter.
  std::vector<Samples> towerFloors_ = std::vector<Samples>(chapterCount), riftLevels_ = towerFloors_;
  // The levels of the team and of the damage talent when a chapter begins, by chapter.
  std::vector<Samples> teamLevels_ = towerFloors_, talentLevels_ = towerFloors_;
  // Holds shares, not amounts: a source that brought 300 of a day's 400 gold adds 0.75 to its
  // gold.
  EnumArray<Source, Income> income_;  // sum of each source's part of the income of a day
  // Counts days separately for each currency, so a day with gold but without stones counts for
  // gold alone.
  Income incomeDays_;                 // number of days with any income
  Percentage sessionsShortOfStones_;
  // Sessions without an upgrade in the team. This figure and the next two are measured from slowGrowthDay on.
  Percentage sessionsWithoutUpgrade_;
  // Minutes and upgrades are summed over all players and divided in the end, so those who play
  // longer weigh more.
  float playMinutes_ = 0;
  int upgradeCount_ = 0;
  Samples longestWaits_;  // each player's longest wait for a new stage, in minutes of play
  Samples firstChapterMinutes_, lastChapterDays_;
  int yearPlayerCount_ = 0;
  // Each of these six lists contains one value per player who is simulated for a year.
  Samples lastStageDays_, firstInfusionDays_, infusionIntervals_, longestChestWaits_, maxSoulStones_, bestHeroLevels_;
  // Index 0 is the first 30 days. The list grows with the latest month that a player gets to.
  std::vector<Samples> upgradesByMonth_;  // upgrades of the team per day, by month after the last stage was won
  Percentage carelessWins_, sensibleWins_, expertWins_, threeHeroWins_, winsWithDamagedWall_, lateDefeats_,
      winsWithTopStep_;
  // Chapter 1 is included here. The second list copies the size of the first, which therefore has
  // to be declared before it.
  Percentages winsByChapter_ = Percentages(chapterCount), topStepByChapter_ = winsByChapter_;
  // The first list counts a stage number over chapters 2 and up together. Chapter 1 has its own
  // list, so that its fights don't change those figures.
  Percentages winsByStage_ = Percentages(size_t(Function::GetStageCount())), winsInChapter1_ = winsByStage_;
};

void BalanceReport::Add(const SimulationResult& simulation) {
  ++playerCount_;
  // Entries are sweeps and battles together: 30 sweeps and 70 battles give 30 %.
  sweepRatio_.count += simulation.sweeps, sweepRatio_.total += simulation.sweeps + simulation.battles;
  // Stage levels count on through the chapters, from 1. FindArrival gives null for a stage the
  // player hasn't reached, and he is then left out of the figure.
  if (const ReachedStage* firstStage = simulation.FindArrival(1))
    sparseTimeInStage1_.values.push_back(firstStage->firstTry.sparseTime);
  if (const ReachedStage* chapter2 = simulation.FindArrival(Function::GetStageCount() + 1))
    firstChapterMinutes_.values.push_back(chapter2->playMinutes);
  // The first stage of the last chapter. With 10 stages in each of 5 chapters, this is level 10 *
  // 4 + 1 = 41.
  if (const ReachedStage* lastChapter = simulation.FindArrival(Function::GetStageCount() * (chapterCount - 1) + 1))
    lastChapterDays_.values.push_back(lastChapter->snapshot.day);
  AddSessions(simulation);
  for (int chapter = 2; chapter <= chapterCount; ++chapter)
    if (const ReachedStage* chapterStart = simulation.FindArrival(Function::GetStageCount() * (chapter - 1) + 1)) {
      // Index 0 stays empty in these four lists, since the loop begins with chapter 2.
      towerFloors_[size_t(chapter - 1)].values.push_back(float(chapterStart->towerFloor));
      riftLevels_[size_t(chapter - 1)].values.push_back(float(chapterStart->riftLevel));
      teamLevels_[size_t(chapter - 1)].values.push_back(chapterStart->teamLevel);
      talentLevels_[size_t(chapter - 1)].values.push_back(float(chapterStart->damageTalent));
    }
  for (const DailyIncome& day : simulation.days)
    for (float Income::*currency : {&Income::gold, &Income::stones, &Income::ingredients}) {
      float total = 0;
      for (const Income& income : day.bySource) total += income.*currency;
      // Prevents a division by zero, and keeps days without this currency out of the average.
      if (total <= 0) continue;
      incomeDays_.*currency += 1;
      // The shares of one day add up to 1, so a late day with a huge income counts no more than an
      // early one.
      for (const Source source : enumValues<Source>)
        income_[source].*currency += day.bySource[source].*currency / total;
    }
}

void BalanceReport::AddSessions(const SimulationResult& simulation) {
  // Grows to the player's whole time of play, which serves as the end of his last wait.
  float totalMinutes = 0, longestWait = 0;
  for (const PlaySession& session : simulation.playSessions) {
    totalMinutes += session.minutes;
    // Stands before the check of the day, because this figure covers the first days as well.
    sessionsShortOfStones_.Add(session.lacksStones);
    if (session.day < slowGrowthDay) continue;
    sessionsWithoutUpgrade_.Add(session.gainedHeroLevels == 0);
    playMinutes_ += session.minutes, upgradeCount_ += session.gainedHeroLevels;
  }
  // A wait lasts from the arrival at a stage to the arrival at the next one. After the last stage
  // it lasts until the end of play: arrivals after 300 and 420 minutes and 500 minutes of play in
  // total give waits of 120 and 80.
  for (size_t i = 0; i < simulation.reachedStages.size(); ++i) {
    const ReachedStage* next = i + 1 < simulation.reachedStages.size() ? &simulation.reachedStages[i + 1] : nullptr;
    // The day on which a wait ends decides. A wait that begins on day 6 and ends on day 8 counts
    // in full.
    if (!next || next->snapshot.day >= slowGrowthDay)
      longestWait =
          std::max(longestWait, (next ? next->playMinutes : totalMinutes) - simulation.reachedStages[i].playMinutes);
  }
  longestWaits_.values.push_back(longestWait);
}

// All figures are measured from the day on which the player won the last stage.
void BalanceReport::AddYear(const SimulationResult& simulation) {
  ++yearPlayerCount_;
  // Such a player is counted above but adds no samples, which is how the report can say "2 of 3
  // players".
  if (simulation.lastStageDay == 0) return;
  lastStageDays_.values.push_back(simulation.lastStageDay);
  std::map<int, int> upgradesByDay;
  std::vector<float> infusionDays;
  int countedInfusions = 0, openedChests = 0, maxSoulStones = 0;
  float lastChestDay = simulation.lastStageDay, longestWait = 0;
  for (const PlaySession& session : simulation.playSessions) {
    // `infusions` is a running total. If it rises from 2 to 4 in a session, the day of that
    // session is noted twice.
    for (; countedInfusions < session.infusions; ++countedInfusions) infusionDays.push_back(session.day);
    // Up to the day of the last victory, the chests only set the starting point, so that chests
    // opened earlier don't end a wait.
    if (session.day <= simulation.lastStageDay) {
      openedChests = session.talentChests;
      continue;
    }
    // Sums up all sessions of one day. A session without upgrades still creates an entry of 0,
    // which pulls the median down as it should. Days without a session have no entry.
    upgradesByDay[int(session.day - simulation.lastStageDay)] += session.gainedHeroLevels;
    maxSoulStones = std::max(maxSoulStones, session.soulStones);
    // Has to come before lastChestDay moves on, or the wait that this session ends would be lost.
    // It also counts a wait that is still going on: with the last stage won on day 30, a chest on
    // day 50 and none until day 90, the waits are 20 and 40 days.
    longestWait = std::max(longestWait, session.day - lastChestDay);
    if (session.talentChests > openedChests) openedChests = session.talentChests, lastChestDay = session.day;
  }
  for (const auto& [day, upgradeCount] : upgradesByDay) {
    // Only ever lengthens the list, since another player may have got further. Day 45 belongs to
    // index 1 and needs a size of 2.
    upgradesByMonth_.resize(std::max(upgradesByMonth_.size(), size_t(day / monthDays) + 1));
    upgradesByMonth_[size_t(day / monthDays)].values.push_back(float(upgradeCount));
  }
  if (!infusionDays.empty()) firstInfusionDays_.values.push_back(infusionDays.front());
  // An interval needs two infusions. Days 40, 48 and 60 give (60 - 40) / 2 = 10.
  if (infusionDays.size() > 1)
    infusionIntervals_.values.push_back((infusionDays.back() - infusionDays.front()) / float(infusionDays.size() - 1));
  longestChestWaits_.values.push_back(longestWait), maxSoulStones_.values.push_back(float(maxSoulStones));
  bestHeroLevels_.values.push_back(simulation.playSessions.back().highestHeroLevel);
}

void BalanceReport::AddFirstDay(const SimulationResult& careless) {
  for (int level = 1; level <= 5; ++level)
    if (const ReachedStage* stage = careless.FindArrival(level)) firstStagesWon_.Add(stage->firstTry.isWon);
}

// The order of the steps matters: dungeons and the figures by chapter take in every chapter, then
// chapter 1 leaves, and the rest describes chapters 2 and up.
void BalanceReport::Add(const StageResults& results) {
  const BattleResult& fight = results.sensible;
  // From chapter 4 on, tower floors go to a separate list, because the same floors have been tried
  // before with a weaker team, when the tower opened.
  for (const DungeonResult& dungeon : results.dungeons)
    if (dungeon.dungeon == tower && results.chapter > 3) {
      laterTowerWins_[dungeon.level].Add(dungeon.isWon);
    } else {
      dungeonWins_[{dungeon.dungeon, dungeon.level}].Add(dungeon.isWon);
      dungeonDamages_[{dungeon.dungeon, dungeon.level}].push_back(dungeon.damage);
    }
  if (fight.isWon) {
    // Only victories count, so this is the share of wins that had such a hero, not the chance to
    // win with one.
    topStepByChapter_[size_t(results.chapter - 1)].Add(fight.topStepHeroes > 0);
    winsWithTopStep_.Add(fight.topStepHeroes > 0);
  }
  winsByChapter_[size_t(results.chapter - 1)].Add(fight.isWon);
  // The fights of chapter 1 end here and don't reach the figures for the skill levels, the wall or
  // the times.
  if (results.chapter == 1) return winsInChapter1_[size_t(results.stage - 1)].Add(fight.isWon);
  winsByStage_[size_t(results.stage - 1)].Add(fight.isWon);
  // Taken from victories alone, whereas the two figures below also include defeats.
  if (fight.isWon) overtime_.values.push_back(fight.overtime);
  sparseTime_.values.push_back(fight.sparseTime), earlyChoices_.values.push_back(float(fight.earlyChoices));
  carelessWins_.Add(results.careless.isWon), sensibleWins_.Add(fight.isWon), expertWins_.Add(results.expert.isWon);
  threeHeroWins_.Add(results.trio.isWon);
  if (fight.isWon)
    winsWithDamagedWall_.Add(fight.wallHealth >= 0.2f && fight.wallHealth <= 0.9f);
  else
    lateDefeats_.Add(fight.timeRatio >= 2 / 3.f);
}

// `firstNumber` leaves out the entries before it: 2 skips index 0, so the text begins with chapter
// 2.
std::string BalanceReport::Text(const Percentages& percentages, int firstNumber) {
  std::string text;
  for (size_t i = size_t(firstNumber - 1); i < percentages.size(); ++i)
    text += (text.empty() ? "" : ", ") + percentages[i].Text();
  return text;
}

void BalanceReport::AddDungeons(const AddLine& addLine) const {
  for (const StageType dungeon : enumValues<StageType>) {
    if (!IsResourceDungeon(dungeon)) continue;
    Percentages wins;
    std::string typicalDamages;
    // Each shown level pools its neighbours for more samples: 5 takes in levels 4, 5 and 6, while
    // 1 has just 1 and 2.
    for (const int level : shownLevels) {
      Percentage& levelWins = wins.emplace_back();
      std::vector<float> damages;
      for (const auto& [key, values] : dungeonDamages_)
        if (key.first == dungeon && std::abs(key.second - level) <= 1)
          damages.insert(damages.end(), values.begin(), values.end());
      std::ranges::sort(damages);
      // In ascending order, 30% of the values lie before this one. With 10 values it is index 3,
      // and the 7 values from there on reach at least this damage.
      typicalDamages += damages.empty() ? " -" : fmt::format(" {:.2f}", damages[damages.size() * 3 / 10]);
      for (const auto& [key, tryWins] : dungeonWins_)
        if (key.first == dungeon && std::abs(key.second - level) <= 1)
          levelWins.count += tryWins.count, levelWins.total += tryWins.total;
    }
    // The levels in this name are written out by hand and have to change together with
    // `shownLevels`. The same goes for the floors of the tower below and `shownFloors`.
    addLine(fmt::format("{}, levels 1, 5, 10, 15, 20: wins when they open, %", Name(dungeon)), Text(wins), "60 to 80");
    addLine("  damage that 70% of the teams reach, as a part of the dungeon's health", typicalDamages, "1");
  }
  Percentages winsAtOpening, laterWins;
  for (const int floor : shownFloors) {
    const auto first = dungeonWins_.find({tower, floor});
    // A floor without a try gets an empty percentage, shown as "-", so that the values stay in
    // line with the floors in the name.
    winsAtOpening.push_back(first == dungeonWins_.end() ? Percentage() : first->second);
    const auto laterTry = laterTowerWins_.find(floor);
    laterWins.push_back(laterTry == laterTowerWins_.end() ? Percentage() : laterTry->second);
  }
  addLine("tower, floors 1, 3, 5, 7, 10, 15, 20: wins when it opens, %", Text(winsAtOpening), "defeats from 5 on");
  addLine("  when chapter 4 begins", Text(laterWins), "");
  const auto getMeans = [](const std::vector<Samples>& chapters) {
    std::string text;
    // Skips chapter 1, for which nothing is collected.
    for (size_t i = 1; i < chapters.size(); ++i) text += (text.empty() ? "" : ", ") + chapters[i].Mean();
    return text;
  };
  addLine("  highest floor when chapters 2 to 5 begin", getMeans(towerFloors_), "");
  addLine("hero level of the team when chapters 2 to 5 begin", getMeans(teamLevels_), "");
  addLine("  level of the damage talent", getMeans(talentLevels_), "");
  addLine("highest rift level when chapters 2 to 5 begin", getMeans(riftLevels_), "");
  // Pointers to the members let one loop print all three currencies.
  const std::pair<const char*, float Income::*> kinds[] = {
      {"gold", &Income::gold}, {"stones", &Income::stones}, {"ingredients", &Income::ingredients}};
  // The words are column titles for the rows below, which print `income_` in its own order. They
  // have to follow that order.
  addLine("sources of a day's income, %", "battles sweeps restaurant rewards vault mine kitchen tower rift", "");
  for (const auto& [name, kind] : kinds) {
    std::string text;
    // The sum of daily shares divided by the number of days is the average share: 4.5 over 10 days
    // gives 45. The lower bound of 1 avoids a division by zero if there was no such day.
    for (const Income& income : income_)
      text += fmt::format("{:>3.0f} ", 100 * income.*kind / std::max(1.f, incomeDays_.*kind));
    addLine(fmt::format("  {}", name), text, "");
  }
}

void BalanceReport::AddYears(const AddLine& addLine) const {
  addLine(fmt::format("the last stage is won on day; by {} of {} players within a year", lastStageDays_.values.size(),
                      yearPlayerCount_),
          lastStageDays_.Text(), "");
  addLine(fmt::format("  the first infusion is on day; of {} of {} players", firstInfusionDays_.values.size(),
                      yearPlayerCount_),
          firstInfusionDays_.Text(), "at most 100");
  addLine("  days between two infusions", infusionIntervals_.Text(), "5 to 10");
  std::string upgrades;
  // The median is taken over the days of all players in that month, so a single day with many
  // upgrades hardly shows.
  for (const Samples& month : upgradesByMonth_) upgrades += fmt::format("{:.0f} ", month.Median());
  addLine("  hero upgrades of the team per day, median of each month", upgrades, "at least 1");
  addLine("  longest wait for a talent chest, days", longestChestWaits_.Text(), "at most 120");
  addLine("  largest amount of a kind of soul stones", maxSoulStones_.Text(), "under 1000");
  addLine(fmt::format("  level of the best hero on day {}", yearDays), bestHeroLevels_.Text(), "");
}

std::string BalanceReport::Text() const {
  std::string text;
  // Appends to the local text. AddYears and AddDungeons get this function as well, so the order of
  // the calls is the order of the lines.
  const AddLine addLine = [&](std::string_view name, const std::string& value, std::string_view target) {
    text += fmt::format("{:<70} {:<40} {}\n", name, value, target);
  };
  addLine("", "value", "target");
  addLine("won battles with a hero of step 3, %", winsWithTopStep_.Text(), "at least 70");
  addLine("  by chapter", Text(topStepByChapter_), "");
  addLine("wins of a full deck : of its three best heroes, %", sensibleWins_.Text() + " : " + threeHeroWins_.Text(),
          "more");
  addLine("first tries won in chapters 2 to 5, %: careless", carelessWins_.Text(), "35 to 50");
  addLine("  sensible", sensibleWins_.Text(), "55 to 70");
  addLine("  expert", expertWins_.Text(), "80 to 90");
  addLine("  sensible, by chapter", Text(winsByChapter_, 2), "none below 45");
  addLine("  sensible, by stage", Text(winsByStage_), "");
  addLine("  in chapter 1", Text(winsInChapter1_), "");
  addLine("wins with 20 to 90 % of the wall's health, %", winsWithDamagedWall_.Text(), "at least 75");
  addLine("defeats in the last third of the stage, %", lateDefeats_.Text(), "most");
  addLine("seconds of the first minute with less than 3 monsters", sparseTime_.Text(), "under 10");
  addLine("  in 1-1", sparseTimeInStage1_.Text(), "under 10");
  addLine("seconds from the end of the time to the last boss's death", overtime_.Text(), "20 to 45");
  addLine("choices in the first 30 seconds", earlyChoices_.Text(), "");
  addLine("first tries of careless players won in 1-1 to 1-5, %", firstStagesWon_.Text(), "100");
  addLine("1-10 is won after, minutes", firstChapterMinutes_.Text(), "45 to 75");
  addLine(fmt::format("chapter {} begins on day; reached by {} of {} players", chapterCount,
                      lastChapterDays_.values.size(), playerCount_),
          lastChapterDays_.Text(), "20 to 40");
  // 900 minutes with 45 upgrades give 20. Without upgrades, the bound of 1 makes this the whole
  // time of play.
  addLine("from day 8 on: minutes between two upgrades in the team",
          fmt::format("{:.0f}", playMinutes_ / float(std::max(upgradeCount_, 1))), "at most 30");
  addLine("  sessions without an upgrade in the team, %", sessionsWithoutUpgrade_.Text(), "at most 45");
  addLine("  longest wait for a new stage, minutes, median", fmt::format("{:.0f}", longestWaits_.Median()),
          "at most 330");
  addLine("sweeps, % of all entries", sweepRatio_.Text(), "under 50");
  addLine("sessions that begin with too few stones for an upgrade, %", sessionsShortOfStones_.Text(), "not daily");
  AddYears(addLine);
  AddDungeons(addLine);
  return text;
}

// ---- simulation ----

void KeepBestHeroes(int count) {
  // Works directly on the player's shared data, so the snapshot has to be loaded first.
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserHeroData::Deck& deck = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  std::vector<int> slots = deck.Keys();
  std::ranges::sort(slots, std::greater(),
                    [&](int slot) { return Table_Character::Instance()->GetCharacterData(deck[slot])->GetRating(); });
  // The slots are a sorted copy, so erasing doesn't disturb the loop. Nothing is removed if the
  // deck has `count` heroes or fewer.
  for (size_t i = size_t(count); i < slots.size(); ++i) deck.erase(slots[i]);
}

// Returns the dungeon levels that the last victory has opened. Also returns the `shownFloors` of the tower when the
// tower opens and when chapter 4 begins.
std::vector<DungeonResult> GetOpenedDungeons(int stageLevel) {
  // Reads tables only, so it needs no loaded player.
  std::vector<DungeonResult> opened;
  const auto hasJustOpened = [&](StageType dungeon, int level) {
    const TableDungeonData* dungeonRow = Table_Dungeon::Instance()->GetTableDungeonData(dungeon, level);
    // Compares with the stage before this one, whose victory led here. A dungeon that stage 2-3
    // unlocks is therefore listed on the arrival at 2-4.
    return dungeonRow &&
           Function::GetStageLevel(dungeonRow->UnlockChapterNo, dungeonRow->UnlockStageNo) == stageLevel - 1;
  };
  for (const StageType dungeon : enumValues<StageType>) {
    if (!IsResourceDungeon(dungeon)) continue;
    for (int level = 1; level <= Table_Dungeon::Instance()->GetDungeonMaxLevel(dungeon); ++level)
      if (hasJustOpened(dungeon, level)) opened.push_back({dungeon, level});
  }
  // Arrival at the first stage of chapter 4: with 10 stages in a chapter, this is level 31.
  if (hasJustOpened(tower, 1) || stageLevel == 3 * Function::GetStageCount() + 1)
    for (const int floor : shownFloors) opened.push_back({tower, floor});
  return opened;
}

StageResults PlayStageWithAllBots(const ReachedStage& arrival, uint64_t seed) {
  const int chapter = Function::GetChapterNo(arrival.level);
  const BattleSetup setup{.chapterNo = chapter, .stageNo = Function::GetStageNo(arrival.level)};
  // Every battle gets a new game from the same snapshot and seed, so the results differ only
  // through the bot's skill or the size of the team. The heroes are removed after the game is set
  // up, since that is when the snapshot is passed in.
  const auto playBattle = [&](BotSkill skill, int heroCount = 5) {
    BotGame game(seed, arrival.snapshot);
    KeepBestHeroes(heroCount);
    return game.Battle(setup, skill);
  };
  std::vector<DungeonResult> dungeons = GetOpenedDungeons(arrival.level);
  // These fights use the whole team and the sensible bot, so they need no call of KeepBestHeroes.
  for (DungeonResult& dungeon : dungeons) {
    BotGame game(seed, arrival.snapshot);
    const BattleResult fight = game.Battle(
        {dungeon.dungeon, int(dungeon.dungeon), dungeon.level, CurrencyType::HeroStone_Normal}, BotSkill::Sensible);
    dungeon.isWon = fight.isWon, dungeon.damage = fight.dungeonDamage;
  }
  // The values have to keep the order of the members in StageResults. The last battle is the one
  // with three heroes.
  return {chapter,
          setup.stageNo,
          playBattle(BotSkill::Careless),
          playBattle(BotSkill::Sensible),
          playBattle(BotSkill::Expert),
          playBattle(BotSkill::Sensible, 3),
          std::move(dungeons)};
}
}  // namespace

std::string SimulatePlayers(int playerCount, uint64_t seed, const Habits& habits) {
  BalanceReport report;
  // Keeps the seed with the arrival, since the answers come in any order and a position in the
  // list doesn't tell whose arrival it is.
  struct StageStart {
    uint64_t seed;
    ReachedStage arrival;
  };
  std::vector<StageStart> stageStarts;
  std::vector<SimulationResult> yearPlayers(std::min(size_t(playerCount), yearSimulations));
  // Gives each player a seed of his own: seed 7 and player 12 make 7012. Up to 1000 players,
  // neighbouring seeds share none.
  const auto getSeed = [&](size_t no) { return seed * 1000 + no; };
  RunApart<SimulationResult>(
      size_t(playerCount),
      [&](size_t no) { return SimulatePlayer(getSeed(no), BotSkill::Sensible, habits, untilAllStagesAreWon); },
      [&](size_t no, SimulationResult simulation) {
        // Has to come first, because the next line moves the arrivals out of the result.
        report.Add(simulation);
        // Arrivals carry whole snapshots, so they are moved instead of copied. What is left of the
        // result goes to the year round if the player is among the first few.
        for (ReachedStage& arrival : simulation.reachedStages) stageStarts.push_back({getSeed(no), std::move(arrival)});
        simulation.reachedStages.clear();
        if (no < yearPlayers.size()) yearPlayers[no] = std::move(simulation);
      });
  Habits yearHabits = habits;
  yearHabits.days = yearDays;
  // The jobs can read `yearPlayers` although they run in other processes, since a forked child
  // starts with a copy of the parent's memory. The seed is the one from the player's first round.
  RunApart<SimulationResult>(
      yearPlayers.size(),
      [&](size_t no) { return SimulatePlayer(getSeed(no), BotSkill::Sensible, yearHabits, 0, yearPlayers[no]); },
      [&](size_t, const SimulationResult& simulation) { report.AddYear(simulation); });
  Habits firstDayHabits = habits;
  firstDayHabits.days = 1;
  RunApart<SimulationResult>(
      size_t(playerCount), [&](size_t no) { return SimulatePlayer(getSeed(no), BotSkill::Careless, firstDayHabits); },
      [&](size_t, const SimulationResult& simulation) { report.AddFirstDay(simulation); });
  // RunApart returns when its last worker has ended, so the list is complete by now. One job here
  // is one arrival with all its battles, not one player.
  RunApart<StageResults>(
      stageStarts.size(),
      [&](size_t no) { return PlayStageWithAllBots(stageStarts[no].arrival, stageStarts[no].seed + 500); },
      [&](size_t, const StageResults& results) { report.Add(results); });
  return report.Text();
}
