/*
 * Plays many simulated lives of the game and boils them down to a text that sets each measured
 * figure beside its aim. SimulatePlayers runs four batches through RunApart: full lives, some of
 * these continued for a year, first days of careless players, and single tries at the stops of the
 * full lives. The results go into one Figures object, which gathers counts and values and turns
 * them into lines at the end. The order of the batches matters, because the first one fills the
 * lists on which the second and the last one work.
 */
#include "tools/balance/figures.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <numeric>

#include "playerdata/owned/hero_data.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/stage_number.h"
#include "tools/balance/apart.h"
#include "tools/balance/life.h"

namespace {
constexpr int kChapters = Curves::chapters;

constexpr StageType kTower = StageType::Dungeon_InfinityTower;
constexpr std::pair<StageType, const char*> kDaily[] = {
    {StageType::Dungeon_Gold, "vault"}, {StageType::Dungeon_Stone, "mine"}, {StageType::Dungeon_Ingredient, "kitchen"}};
// The labels in AddDungeons repeat the numbers of this list and the next as plain text, so a
// change here needs one there, too.
constexpr int kLevels[] = {1, 5, 10, 15, 20};        // of the daily dungeons; those beside them count, too
constexpr int kFloors[] = {1, 3, 5, 7, 10, 15, 20};  // of the tower
constexpr float kLater = 7;                          // days after the first start: growing has become slow by then
constexpr size_t kLongLives = 3;                     // go on for a year, behind the last stage, too
constexpr int kYear = 365, kMonth = 30;              // days

struct DungeonTry {
  StageType dungeon{};
  int level = 0;
  bool isWon = false;
  float reach = 0;
  FIELDS(dungeon, level, isWon, reach)
};

// First tries of one stage, by somebody who has just come there, and of the dungeons' levels that have just opened.
struct Tries {
  int chapter = 0, stage = 0;
  Fight careless, sensible, expert;
  Fight trio;  // the sensible one with his three best heroes alone
  std::vector<DungeonTry> dungeons;
  FIELDS(chapter, stage, careless, sensible, expert, trio, dungeons)
};

// ---- counting ----

struct Share {
  // The share is `count` of `all`. Besides Add, some code raises both numbers directly, as for
  // sweeps and for neighbouring levels of a dungeon.
  int count = 0, all = 0;
  void Add(bool isCounted) { count += isCounted, ++all; }
  // Nothing counted gives a dash, which keeps it apart from a true 0 %. 2 of 3 gives 67.
  std::string Text() const { return all ? fmt::format("{:.0f}", 100. * count / all) : "-"; }
};

// Keeps the single values instead of a running sum, since the median, the least and the most
// cannot be had from a sum.
struct Range {
  std::vector<float> values;
  float Median() const {
    std::vector<float> sorted = values;
    std::ranges::sort(sorted);
    // For an even number of values this is the upper one of the middle two: 1, 2, 3, 4 gives 3.
    // Without values the median is 0.
    return sorted.empty() ? 0 : sorted[sorted.size() / 2];
  }
  std::string Mean() const {
    if (values.empty()) return "-";
    return fmt::format("{:.0f}", std::accumulate(values.begin(), values.end(), 0.f) / float(values.size()));
  }
  std::string Text() const {
    if (values.empty()) return "never";
    const auto [least, most] = std::ranges::minmax(values);
    return fmt::format("{} ({:.0f} to {:.0f})", Mean(), least, most);
  }
};

// The adding methods just count and append, so results may come in whatever order they are ready.
// Text can cope with figures that got nothing and shows them as "-" or "never".
class Figures {
 public:
  void Add(const SimulationResult& life);
  void AddGrowth(const SimulationResult& life);
  void AddYear(const SimulationResult& life);
  void AddFirstDay(const SimulationResult& careless);
  void Add(const Tries& tries);
  std::string Text() const;

 private:
  using ByNumber = std::vector<Share>;  // from chapter or stage 1 on
  using Line = std::function<void(std::string_view what, const std::string& is, std::string_view aim)>;
  static std::string Text(const ByNumber& shares, int first = 1);
  void AddDungeons(const Line& line) const;
  void AddYears(const Line& line) const;
  int lives_ = 0;
  Share beginnings_, sweeps_;
  Range opening_, thin_, early_, tail_;
  std::map<std::pair<StageType, int>, Share> dungeons_;                          // won when they opened, by level
  std::map<std::pair<StageType, int>, std::vector<float>> reaches_;              // Fight::reach of the same
  std::map<int, Share> grownTower_;                                              // after chapter 3
  // The members copied from floors_ rely on the order of declaration: floors_ has to be
  // initialized before them. Index 0 is chapter 1 and stays empty, because Add starts with chapter
  // 2.
  std::vector<Range> floors_ = std::vector<Range>(kChapters), rifts_ = floors_;  // won when a chapter begins
  std::vector<Range> heroes_ = floors_, talents_ = floors_;                      // levels at that time
  PerMember<Source, Income> income_;                                             // shares of a day, summed
  // The divisor for income_, counted for each kind separately. It is an Income itself so that one
  // member pointer reaches both the sum and its divisor.
  Income incomeDays_;                                                            // that had any
  Share withoutStones_;
  Share unchanged_;  // visits that trained nobody of the team; this and the next ones are counted from kLater on
  float minutes_ = 0;
  int trainings_ = 0;
  Range waits_;  // the longest for a new stage in each life, in minutes of play
  Range firstChapter_, lastChapter_;
  int longLives_ = 0;
  Range through_, infusion_, nextInfusion_, chest_, spirits_, best_;  // of a whole year: days, the most, the highest
  std::vector<Range> months_;                                         // behind the last stage: trainings a day
  Share careless_, sensible_, expert_, trio_, hurt_, late_, third_;
  // Chapter or stage n is at index n - 1. The copies need won_ and wonByStage_ to be declared
  // before them.
  ByNumber won_ = ByNumber(kChapters), stars_ = won_, wonByStage_ = ByNumber(size_t(Function::StageCount())),
           beginning_ = wonByStage_;
};

// Levels number the stages through all chapters, so chapter c begins at StageCount() * (c - 1) +
// 1; with ten stages a chapter, chapter 3 begins at level 21. Where At finds no arrival, the
// figure gets no value from this life, rather than a zero.
void Figures::Add(const SimulationResult& life) {
  ++lives_;
  // Adds the numbers of a whole life at once: 30 sweeps and 70 battles add 30 of 100. Lives with
  // more entries therefore weigh more.
  sweeps_.count += life.sweeps, sweeps_.all += life.sweeps + life.battles;
  if (const Arrival* first = life.At(1)) opening_.values.push_back(first->first.thin);
  if (const Arrival* second = life.At(Function::StageCount() + 1)) firstChapter_.values.push_back(second->minutes);
  if (const Arrival* last = life.At(Function::StageCount() * (kChapters - 1) + 1))
    lastChapter_.values.push_back(last->player.day);
  AddGrowth(life);
  for (int chapter = 2; chapter <= kChapters; ++chapter)
    if (const Arrival* begins = life.At(Function::StageCount() * (chapter - 1) + 1)) {
      floors_[size_t(chapter - 1)].values.push_back(float(begins->floor));
      rifts_[size_t(chapter - 1)].values.push_back(float(begins->rift));
      heroes_[size_t(chapter - 1)].values.push_back(begins->heroes);
      talents_[size_t(chapter - 1)].values.push_back(float(begins->talents));
    }
  for (const Day& day : life.days)
    for (float Income::*kind : {&Income::gold, &Income::stones, &Income::groceries}) {
      float sum = 0;
      for (const Income& income : day.from) sum += income.*kind;
      // A day without this kind of income would divide by zero below. It is left out of the number
      // of days as well, so it does not lower the averages.
      if (sum <= 0) continue;
      incomeDays_.*kind += 1;
      // Each day is divided by its own sum, so that a late day with a large income weighs no more
      // than an early one. 300 gold from one source and 100 from another add 0.75 and 0.25.
      for (const Source source : members<Source>) income_[source].*kind += day.from[source].*kind / sum;
    }
}

// Goes through the visits first, because their total of minutes is needed as the end of the last
// wait.
void Figures::AddGrowth(const SimulationResult& life) {
  float played = 0, longest = 0;
  for (const PlaySession& visit : life.playSessions) {
    played += visit.minutes;
    // Stands before the cut at kLater, so this share covers the visits of the first days, too.
    withoutStones_.Add(visit.isShort);
    if (visit.day < kLater) continue;
    unchanged_.Add(visit.trainings == 0);
    minutes_ += visit.minutes, trainings_ += visit.trainings;
  }
  for (size_t i = 0; i < life.arrivals.size(); ++i) {
    const Arrival* next = i + 1 < life.arrivals.size() ? &life.arrivals[i + 1] : nullptr;
    // A wait counts if it ends on day kLater or after, even when it began earlier. The time behind
    // the last arrival has no next stage and counts up to the end of play. Arrivals at minutes 400
    // and 520, the second on day 8, give a wait of 120.
    if (!next || next->player.day >= kLater)
      longest = std::max(longest, (next ? next->minutes : played) - life.arrivals[i].minutes);
  }
  waits_.values.push_back(longest);
}

// Everything is counted from the day on which the last stage fell.
void Figures::AddYear(const SimulationResult& life) {
  ++longLives_;
  // Such a life still counts in longLives_, so the labels in AddYears show how many of the lives
  // got through.
  if (life.through == 0) return;
  through_.values.push_back(life.through);
  std::map<int, int> trainings;  // by day
  std::vector<float> infusions;  // days
  int known = 0, chests = 0, spirits = 0;
  float chest = life.through, longest = 0;
  for (const PlaySession& visit : life.playSessions) {
    // The number of infusions is a running total, so a jump from 1 to 3 notes the day of this
    // visit twice. This has to run before the `continue` below, since infusions before the last
    // stage fell count as well.
    for (; known < visit.infusions; ++known) infusions.push_back(visit.day);
    // Up to that day only the number of chests is remembered, so that chests from before are not
    // taken for new ones.
    if (visit.day <= life.through) {
      chests = visit.chests;
      continue;
    }
    // Visits within the same whole day since then are summed. A day without a visit gets no entry
    // and so does not enter the median as a zero.
    trainings[int(visit.day - life.through)] += visit.trainings;
    spirits = std::max(spirits, visit.soulStones);
    // Measured before a new chest moves the start of the wait. So a wait that ends with this visit
    // counts, and so does one that is still open at the last visit.
    longest = std::max(longest, visit.day - chest);
    if (visit.chests > chests) chests = visit.chests, chest = visit.day;
  }
  for (const auto& [day, count] : trainings) {
    // Month 0 is the first 30 days; day 65 goes to index 2. The list grows as needed and is shared
    // by the long lives.
    months_.resize(std::max(months_.size(), size_t(day / kMonth) + 1));
    months_[size_t(day / kMonth)].values.push_back(float(count));
  }
  if (!infusions.empty()) infusion_.values.push_back(infusions.front());
  // The mean gap needs just the two ends: infusions on days 90, 98 and 110 give (110 - 90) / 2 =
  // 10. With a single infusion there is no gap and no value.
  if (infusions.size() > 1)
    nextInfusion_.values.push_back((infusions.back() - infusions.front()) / float(infusions.size() - 1));
  chest_.values.push_back(longest), spirits_.values.push_back(float(spirits));
  best_.values.push_back(life.playSessions.back().best);
}

void Figures::AddFirstDay(const SimulationResult& careless) {
  // Stages that were not reached on the first day are left out; they do not count as defeats.
  for (int level = 1; level <= 5; ++level)
    if (const Arrival* stage = careless.At(level)) beginnings_.Add(stage->first.isWon);
}

// The chapter decides how far a try gets through this method. Stars and won_ take every chapter,
// chapter 1 then leaves through beginning_, and the figures after that cover chapter 2 and later.
void Figures::Add(const Tries& tries) {
  const Fight& fight = tries.sensible;
  for (const DungeonTry& dungeon : tries.dungeons)
    if (dungeon.dungeon == kTower && tries.chapter > 3) {
      // OpenedAt lists the same floors again after chapter 3. Keeping these tries apart stops the
      // grown teams from blurring the figures for the opening of the tower.
      grownTower_[dungeon.level].Add(dungeon.isWon);
    } else {
      dungeons_[{dungeon.dungeon, dungeon.level}].Add(dungeon.isWon);
      reaches_[{dungeon.dungeon, dungeon.level}].push_back(dungeon.reach);
    }
  if (fight.isWon) {
    stars_[size_t(tries.chapter - 1)].Add(fight.thirdStars > 0);
    third_.Add(fight.thirdStars > 0);
  }
  won_[size_t(tries.chapter - 1)].Add(fight.isWon);
  if (tries.chapter == 1) return beginning_[size_t(tries.stage - 1)].Add(fight.isWon);
  wonByStage_[size_t(tries.stage - 1)].Add(fight.isWon);
  if (fight.isWon) tail_.values.push_back(fight.tail);
  thin_.values.push_back(fight.thin), early_.values.push_back(float(fight.early));
  careless_.Add(tries.careless.isWon), sensible_.Add(fight.isWon), expert_.Add(tries.expert.isWon);
  trio_.Add(tries.trio.isWon);
  // A win is judged by what is left of the wall, a defeat by how late it came, so each fight adds
  // to just one of the two shares.
  if (fight.isWon)
    hurt_.Add(fight.wall >= 0.2f && fight.wall <= 0.9f);
  else
    late_.Add(fight.time >= 2 / 3.f);
}

std::string Figures::Text(const ByNumber& shares, int first) {
  std::string text;
  for (size_t i = size_t(first - 1); i < shares.size(); ++i) text += (text.empty() ? "" : ", ") + shares[i].Text();
  return text;
}

void Figures::AddDungeons(const Line& line) const {
  for (const auto& [dungeon, name] : kDaily) {
    ByNumber won;
    std::string fair;
    for (const int level : kLevels) {
      Share& share = won.emplace_back();
      // Pools the neighbouring levels to have more tries behind each number: level 5 takes 4, 5
      // and 6, level 1 takes 1 and 2.
      std::vector<float> reaches;
      for (const auto& [key, found] : reaches_)
        if (key.first == dungeon && std::abs(key.second - level) <= 1)
          reaches.insert(reaches.end(), found.begin(), found.end());
      std::ranges::sort(reaches);
      // In the sorted list about seven tenths of the values are at or above this index. Of ten
      // values it is index 3, with seven values from there on.
      fair += reaches.empty() ? " -" : fmt::format(" {:.2f}", reaches[reaches.size() * 3 / 10]);
      for (const auto& [key, tries] : dungeons_)
        if (key.first == dungeon && std::abs(key.second - level) <= 1)
          share.count += tries.count, share.all += tries.all;
    }
    line(fmt::format("{}, levels 1, 5, 10, 15, 20: won as they open, %", name), Text(won), "60 to 80");
    line("  health that seven of ten would break, against today's", fair, "1");
  }
  ByNumber opened, grown;
  for (const int floor : kFloors) {
    const auto newest = dungeons_.find({kTower, floor});
    // A floor that nobody tried gets an empty share, which keeps the columns in step with the
    // floors in the label. Unlike the daily dungeons, floors are not pooled with their neighbours.
    opened.push_back(newest == dungeons_.end() ? Share() : newest->second);
    const auto later = grownTower_.find(floor);
    grown.push_back(later == grownTower_.end() ? Share() : later->second);
  }
  line("tower, floors 1, 3, 5, 7, 10, 15, 20: won as it opens, %", Text(opened), "defeats from 5 on");
  line("  after chapter 3", Text(grown), "");
  const auto reached = [](const std::vector<Range>& chapters) {
    std::string text;
    for (size_t i = 1; i < chapters.size(); ++i) text += (text.empty() ? "" : ", ") + chapters[i].Mean();
    return text;
  };
  line("  floors won as chapters 2 to 5 begin", reached(floors_), "");
  line("levels of the team as chapters 2 to 5 begin", reached(heroes_), "");
  line("  of the damage talent", reached(talents_), "");
  line("rift levels won as chapters 2 to 5 begin", reached(rifts_), "");
  const std::pair<const char*, float Income::*> kinds[] = {
      {"gold", &Income::gold}, {"stones", &Income::stones}, {"ingredients", &Income::groceries}};
  // The names must stand in the order in which the loop below goes through income_.
  line("a day's income, %", "battles sweeps diner gifts vault mine kitchen tower rift", "");
  for (const auto& [name, kind] : kinds) {
    std::string text;
    // Turns summed shares into the average of a day: 1.5 over 6 days gives 25. The divisor is at
    // least 1, so a kind that nobody earned shows zeros.
    for (const Income& income : income_)
      text += fmt::format("{:>3.0f} ", 100 * income.*kind / std::max(1.f, incomeDays_.*kind));
    line(fmt::format("  {}", name), text, "");
  }
}

// Lives without a value are missing from the means, so two labels tell how many lives stand behind
// them.
void Figures::AddYears(const Line& line) const {
  line(fmt::format("the last stage falls on day; {} of {} lives that last a year", through_.values.size(), longLives_),
       through_.Text(), "");
  line(fmt::format("  the first hero is infused on day; in {} of {} lives", infusion_.values.size(), longLives_),
       infusion_.Text(), "at most 100");
  line("  then one every so many days", nextInfusion_.Text(), "5 to 10");
  std::string trainings;
  for (const Range& month : months_) trainings += fmt::format("{:.0f} ", month.Median());
  line("  trainings of the team a day, median of each month", trainings, "at least 1");
  line("  longest wait for a chest of the talents, days", chest_.Text(), "at most 120");
  line("  most spirits of a kind", spirits_.Text(), "under 1000");
  line(fmt::format("  level of the best hero on day {}", kYear), best_.Text(), "");
}

std::string Figures::Text() const {
  std::string text;
  // Appends to the text of this method, also when AddYears and AddDungeons call it. The widths are
  // minimums: a longer value pushes its aim to the right instead of being cut.
  const Line line = [&](std::string_view what, const std::string& is, std::string_view aim) {
    text += fmt::format("{:<58} {:<40} {}\n", what, is, aim);
  };
  line("", "is", "aim");
  line("third star where a full deck won, %", third_.Text(), "at least 70");
  line("  by chapter", Text(stars_), "");
  line("a full deck wins, against its three best heroes, %", sensible_.Text() + " : " + trio_.Text(), "more");
  line("first tries won in chapters 2 to 5, %: careless", careless_.Text(), "35 to 50");
  line("  sensible", sensible_.Text(), "55 to 70");
  line("  expert", expert_.Text(), "80 to 90");
  line("  sensible, by chapter", Text(won_, 2), "none below 45");
  line("  sensible, by stage", Text(wonByStage_), "");
  line("  in chapter 1", Text(beginning_), "");
  line("wins that leave 20 to 90 % of the wall, %", hurt_.Text(), "at least 75");
  line("defeats in the last third, %", late_.Text(), "most");
  line("seconds of the first minute with less than 3 monsters", thin_.Text(), "under 10");
  line("  in 1-1", opening_.Text(), "under 10");
  line("seconds that the last boss and his company hold out", tail_.Text(), "20 to 45");
  line("cards in the first half minute", early_.Text(), "");
  line("careless players win 1-1 to 1-5 at once, %", beginnings_.Text(), "100");
  line("1-10 is won after minutes", firstChapter_.Text(), "45 to 75");
  line(
      fmt::format("chapter {} begins on day; {} of {} lives came there", kChapters, lastChapter_.values.size(), lives_),
      lastChapter_.Text(), "20 to 40");
  // Minutes and trainings are pooled over the lives before the division, and a divisor of at least
  // 1 covers runs without any training.
  line("from day 8 on: minutes between two trainings of the team",
       fmt::format("{:.0f}", minutes_ / float(std::max(trainings_, 1))), "at most 30");
  line("  visits that train nobody of the team, %", unchanged_.Text(), "at most 45");
  line("  longest wait for a new stage, minutes, median life", fmt::format("{:.0f}", waits_.Median()), "at most 330");
  line("sweeps, % of all entries", sweeps_.Text(), "under 50");
  line("visits that find heroes short of stones, %", withoutStones_.Text(), "not daily");
  AddYears(line);
  AddDungeons(line);
  return text;
}

// ---- playing ----

void KeepBest(int count) {
  // This is the deck in the global user data, so the game of the wanted player has to be built
  // first and the battle begun afterwards. A deck with no more than `count` heroes stays as it is.
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserHeroData::Deck& deck = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  std::vector<int> slots = deck.Keys();
  std::ranges::sort(slots, std::greater(),
                    [&](int slot) { return Table_Character::Instance()->GetCharacterData(deck[slot])->GetRating(); });
  for (size_t i = size_t(count); i < slots.size(); ++i) deck.erase(slots[i]);
}

// Those that the last victory has opened; of the tower some floors, when it opens and after chapter 3.
std::vector<DungeonTry> OpenedAt(int level) {
  std::vector<DungeonTry> opened;
  // `level` is the stage just reached, so the last victory was at level - 1: what a win at level
  // 14 unlocks is tried at level 15. A dungeon level without a row in the table does not open.
  const auto opensNow = [&](StageType dungeon, int no) {
    const TableDungeonData* row = Table_Dungeon::Instance()->GetTableDungeonData(dungeon, no);
    return row && Function::GetStageLevel(row->UnlockChapterNo, row->UnlockStageNo) == level - 1;
  };
  for (const auto& [dungeon, name] : kDaily)
    for (int no = 1; no <= Table_Dungeon::Instance()->GetDungeonMaxLevel(dungeon); ++no)
      if (opensNow(dungeon, no)) opened.push_back({dungeon, no});
  // The second condition is the first stage of chapter 4. It has to fit the test for a chapter
  // above 3 in Figures::Add, which tells the two occasions apart.
  if (opensNow(kTower, 1) || level == 3 * Function::StageCount() + 1)
    for (const int floor : kFloors) opened.push_back({kTower, floor});
  return opened;
}

Tries TryAll(const Arrival& arrival, uint64_t seed) {
  const int chapter = Function::GetChapterNo(arrival.level);
  const BattleSetup call{.chapterNo = chapter, .stageNo = Function::GetStageNo(arrival.level)};
  // Each fight builds a new game from the same seed and the same player, so what differs is the
  // skill or the number of heroes, and nothing carries over from one fight to the next.
  const auto fight = [&](BotSkill skill, int heroes = 5) {
    BotGame game(seed, arrival.player);
    KeepBest(heroes);
    return game.Battle(call, skill);
  };
  std::vector<DungeonTry> dungeons = OpenedAt(arrival.level);
  for (DungeonTry& dungeon : dungeons) {
    BotGame game(seed, arrival.player);
    const Fight fight = game.Battle(
        {dungeon.dungeon, int(dungeon.dungeon), dungeon.level, CurrencyType::HeroStone_Normal}, BotSkill::Sensible);
    dungeon.isWon = fight.isWon, dungeon.reach = fight.reach;
  }
  // Follows the order of the members of Tries. The four fights have the same type, so swapping two
  // of them would compile and mix up the figures.
  return {chapter,
          call.stageNo,
          fight(BotSkill::Careless),
          fight(BotSkill::Sensible),
          fight(BotSkill::Expert),
          fight(BotSkill::Sensible, 3),
          std::move(dungeons)};
}
}  // namespace

std::string SimulatePlayers(int lives, uint64_t seed, const Habits& habits) {
  Figures figures;
  struct Stop {
    uint64_t seed;
    Arrival arrival;
  };
  std::vector<Stop> stops;
  std::vector<SimulationResult> longLives(std::min(size_t(lives), kLongLives));
  // Gives each life a seed of its own: seed 2 and life 7 make 2007. Runs with neighbouring seeds
  // share no life as long as there are at most 1000 lives.
  const auto seedOf = [&](size_t no) { return seed * 1000 + no; };
  RunApart<SimulationResult>(
      size_t(lives), [&](size_t no) { return SimulatePlayer(seedOf(no), BotSkill::Sensible, habits, kBehindAll); },
      [&](size_t no, SimulationResult life) {
        // Has to come before the arrivals are moved to `stops`, because Add reads them. What
        // remains of the first few lives is kept for the year.
        figures.Add(life);
        for (Arrival& arrival : life.arrivals) stops.push_back({seedOf(no), std::move(arrival)});
        life.arrivals.clear();
        if (no < longLives.size()) longLives[no] = std::move(life);
      });
  Habits year = habits;
  year.days = kYear;
  // The jobs read longLives by reference, so the batch before has to be finished. Each stored life
  // is handed on with the seed it was played with.
  RunApart<SimulationResult>(
      longLives.size(),
      [&](size_t no) { return SimulatePlayer(seedOf(no), BotSkill::Sensible, year, 0, longLives[no]); },
      [&](size_t, const SimulationResult& life) { figures.AddYear(life); });
  Habits firstDay = habits;
  firstDay.days = 1;
  RunApart<SimulationResult>(
      size_t(lives), [&](size_t no) { return SimulatePlayer(seedOf(no), BotSkill::Careless, firstDay); },
      [&](size_t, const SimulationResult& life) { figures.AddFirstDay(life); });
  // The added 500 gives the tries other luck than the life that led there: life 2007 is tried with
  // 2507. With at most 500 lives this is not the seed of another life of the run.
  RunApart<Tries>(
      stops.size(), [&](size_t no) { return TryAll(stops[no].arrival, stops[no].seed + 500); },
      [&](size_t, const Tries& tries) { figures.Add(tries); });
  return figures.Text();
}
