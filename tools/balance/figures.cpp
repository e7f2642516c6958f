#include "tools/balance/figures.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/values/stage_number.h"
#include "playerdata/owned/hero_data.h"
#include "tables/character.h"
#include "tools/balance/apart.h"
#include "tools/balance/life.h"

namespace {
constexpr int kChapters = 5;

// First tries of one stage, by somebody who has just come there.
struct Tries {
  int chapter = 0, stage = 0;
  Fight careless, sensible, expert;
  Fight trio;  // the sensible one with his three best heroes alone
  FIELDS(chapter, stage, careless, sensible, expert, trio)
};

// ---- counting ----

struct Share {
  int count = 0, all = 0;
  void Add(bool isCounted) { count += isCounted, ++all; }
  std::string Text() const { return all ? fmt::format("{:.0f}", 100. * count / all) : "-"; }
};

struct Range {
  std::vector<float> values;
  std::string Text() const {
    if (values.empty()) return "never";
    double sum = 0;
    for (const float value : values) sum += value;
    const auto [least, most] = std::ranges::minmax(values);
    return fmt::format("{:.0f} ({:.0f} to {:.0f})", sum / double(values.size()), least, most);
  }
};

class Figures {
 public:
  void Add(const Life& life);
  void AddFirstDay(const Life& careless);
  void Add(const Tries& tries);
  std::string Text() const;

 private:
  using ByNumber = std::vector<Share>;  // from chapter or stage 1 on
  static std::string Text(const ByNumber& shares, int first = 1);
  int lives_ = 0;
  Share beginnings_, sweeps_;
  Range opening_, thin_, early_;
  Range firstChapter_, lastChapter_;
  Share careless_, sensible_, expert_, trio_, hurt_, late_, third_;
  ByNumber won_ = ByNumber(kChapters), stars_ = won_, wonByStage_ = ByNumber(size_t(Function::stageCount));
};

void Figures::Add(const Life& life) {
  ++lives_;
  sweeps_.count += life.sweeps, sweeps_.all += life.sweeps + life.battles;
  if (const Arrival* first = life.At(1)) opening_.values.push_back(first->first.thin);
  if (const Arrival* second = life.At(Function::stageCount + 1)) firstChapter_.values.push_back(second->minutes);
  if (const Arrival* last = life.At(Function::stageCount * (kChapters - 1) + 1))
    lastChapter_.values.push_back(last->player.day);
}

void Figures::AddFirstDay(const Life& careless) {
  for (int level = 1; level <= 5; ++level)
    if (const Arrival* stage = careless.At(level)) beginnings_.Add(stage->first.isWon);
}

void Figures::Add(const Tries& tries) {
  const Fight& fight = tries.sensible;
  if (fight.isWon) {
    stars_[size_t(tries.chapter - 1)].Add(fight.thirdStars > 0);
    third_.Add(fight.thirdStars > 0);
  }
  won_[size_t(tries.chapter - 1)].Add(fight.isWon);
  if (tries.chapter == 1) return;
  wonByStage_[size_t(tries.stage - 1)].Add(fight.isWon);
  thin_.values.push_back(fight.thin), early_.values.push_back(float(fight.early));
  careless_.Add(tries.careless.isWon), sensible_.Add(fight.isWon), expert_.Add(tries.expert.isWon);
  trio_.Add(tries.trio.isWon);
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

std::string Figures::Text() const {
  std::string text;
  const auto line = [&](std::string_view what, const std::string& is, std::string_view aim) {
    text += fmt::format("{:<58} {:<40} {}\n", what, is, aim);
  };
  line("", "is", "aim");
  line("third star where a full deck won, %", third_.Text(), "70");
  line("  by chapter", Text(stars_), "");
  line("a full deck wins, against its three best heroes, %", sensible_.Text() + " : " + trio_.Text(), "more");
  line("first tries won in chapters 2 to 5, %: careless", careless_.Text(), "35 to 50");
  line("  sensible", sensible_.Text(), "55 to 70");
  line("  expert", expert_.Text(), "80 to 90");
  line("  sensible, by chapter", Text(won_, 2), "none below 45");
  line("  sensible, by stage", Text(wonByStage_), "");
  line("wins that leave 20 to 90 % of the wall, %", hurt_.Text(), "75");
  line("defeats in the last third, %", late_.Text(), "most");
  line("seconds of the first minute with less than 3 monsters", thin_.Text(), "under 10");
  line("  in 1-1", opening_.Text(), "under 10");
  line("cards in the first half minute", early_.Text(), "");
  line("careless players win 1-1 to 1-5 at once, %", beginnings_.Text(), "100");
  line("1-10 is won after minutes", firstChapter_.Text(), "45 to 75");
  line(
      fmt::format("chapter {} begins on day; {} of {} lives came there", kChapters, lastChapter_.values.size(), lives_),
      lastChapter_.Text(), "20 to 40");
  line("sweeps, % of all entries", sweeps_.Text(), "under 50");
  return text;
}

// ---- playing ----

void KeepBest(int count) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserHeroData::Deck& deck = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  std::vector<int> slots = deck.Keys();
  std::ranges::sort(slots, std::greater(),
                    [&](int slot) { return Table_Character::Instance()->GetCharacterData(deck[slot])->GetRating(); });
  for (size_t i = size_t(count); i < slots.size(); ++i) deck.erase(slots[i]);
}

Tries TryAll(const Arrival& arrival, uint64_t seed) {
  const int chapter = Function::GetChapterNo(arrival.level);
  const BattleCall call{.chapterNo = chapter, .stageNo = Function::GetStageNo(arrival.level)};
  const auto fight = [&](BotSkill skill, int heroes = 5) {
    BotGame game(seed, arrival.player);
    KeepBest(heroes);
    return game.Battle(call, skill);
  };
  return {chapter,
          call.stageNo,
          fight(BotSkill::Careless),
          fight(BotSkill::Sensible),
          fight(BotSkill::Expert),
          fight(BotSkill::Sensible, 3)};
}
}  // namespace

std::string PlayLives(int lives, uint64_t seed, const Habits& habits) {
  Figures figures;
  struct Stop {
    uint64_t seed;
    Arrival arrival;
  };
  std::vector<Stop> stops;
  const auto seedOf = [&](size_t no) { return seed * 1000 + no; };
  RunApart<Life>(
      size_t(lives), [&](size_t no) { return Live(seedOf(no), BotSkill::Sensible, habits); },
      [&](size_t no, Life life) {
        figures.Add(life);
        for (Arrival& arrival : life.arrivals) stops.push_back({seedOf(no), std::move(arrival)});
      });
  Habits firstDay = habits;
  firstDay.days = 1;
  RunApart<Life>(
      size_t(lives), [&](size_t no) { return Live(seedOf(no), BotSkill::Careless, firstDay); },
      [&](size_t, const Life& life) { figures.AddFirstDay(life); });
  RunApart<Tries>(
      stops.size(), [&](size_t no) { return TryAll(stops[no].arrival, stops[no].seed + 500); },
      [&](size_t, const Tries& tries) { figures.Add(tries); });
  return figures.Text();
}
