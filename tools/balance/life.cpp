/*
 * Plays through the days of one player and records what he met and earned. Live() goes through the
 * play hours of each day, and Visit() fills each of them with a stay at home, dungeons, a rift
 * battle and then stages, until time or energy runs out. The player himself is the global state
 * behind Player, which battles and menus change; life_ only records what came of it. His strength
 * at former tries and defeats decides what he dares next. Earn() books gains on the last day and
 * Pass() books time on the last visit, so Live() and Visit() add these entries before anything is
 * played.
 */
#include "tools/balance/life.h"

#include <algorithm>
#include <map>

#include "foundation/ids/currency_kinds.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/rules/dungeon_gains.h"
#include "playerdata/rules/entry.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/rules/stage_gains.h"
#include "playerdata/rules/talents.h"
#include "tables/dungeon.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/balance/home.h"
#include "tools/balance/team.h"

using Player = UserDataManager;

namespace {
// Time that a person needs beside the fighting: for each choice in a battle, for one stay at home,
// and for one sweep. Pass() takes it off the visit, or a visit would hold more actions than a
// person can do.
constexpr float kCard = 3, kMenus = 40, kSweep = 10;  // seconds
constexpr StageType kTower = StageType::Dungeon_InfinityTower, kRift = StageType::Dungeon_Rift;

// Sums the balances by kind, so that Earn() can call it before and after an action and book the
// difference. Currencies that are neither gold, stones nor ingredients are left out.
Income Owned() {
  Income owned;
  for (const CurrencyType type : Player::UserResourceData.CurrencyDictionary.Keys()) {
    const auto amount = float(Player::UserResourceData.GetRealCurrency(type).ToDouble());
    if (type == CurrencyType::Gold) owned.gold += amount;
    if (Function::IsStone(type)) owned.stones += amount;
    if (Function::IsIngredient(type)) owned.groceries += amount;
  }
  return owned;
}

class PlayerSimulation {
 public:
  // game_ is declared before life_ and so is initialized first. It reads before.end while `before`
  // is still whole; with the members in the other order it would read from a moved object.
  PlayerSimulation(uint64_t seed, BotSkill skill, const Habits& habits, SimulationResult before)
      : game_(seed, before.end), skill_(skill), habits_(habits), life_(std::move(before)) {}

  SimulationResult Live(int until) {
    const double begin = game_.Day();
    for (int day = int(begin); day < habits_.days; ++day)
      for (const float hour : habits_.playHours) {
        // A run that goes on from a snapshot starts in the middle of a day. With a begin of 2.5,
        // the hour 8 gives 2.33 and is skipped, and the hour 20 gives 2.83 and is played.
        if (day + hour / 24 < begin) continue;
        game_.WaitUntil(day + hour / 24);
        // Makes the index in `days` the number of the day and gives Earn() its last entry. Days
        // without a visit stay in the list with an income of 0.
        life_.days.resize(size_t(day) + 1);
        Visit();
        if (IsThrough() && life_.through == 0) life_.through = float(game_.Day());
        // Checked only between visits, so the visit in which he reaches the stage is still played
        // to its end. With `until` at 0 only the days of the habits end the run.
        if (until > 0 && (IsThrough() || life_.At(until))) return End();
      }
    return End();
  }

 private:
  SimulationResult End() {
    // The snapshot has to be taken before life_ is moved out. After that the simulation is used
    // up, and Live() can't go on.
    life_.end = game_.Take();
    return std::move(life_);
  }

  static int Next() { return Function::GetStageLevel(Player::Chapter(), Player::StageNo() + 1); }
  static bool IsThrough() { return Player::Chapter() > Table_InGameStage::Instance()->MaxChapter; }

  void Visit() {
    // The time is checked before an action, never during it, so the last one may overrun and leave
    // left_ below 0.
    left_ = habits_.minutes * 60;
    life_.playSessions.push_back({.day = float(game_.Day())});
    AtHome();
    // Kept from the first stay at home, because each later one in this visit overwrites isShort_.
    life_.playSessions.back().isShort = isShort_;
    MineAndCook();
    PlayRift();
    // Every fight or sweep is followed by a stay at home, the last one too. So what he earned
    // makes him stronger before the next fight, and little is left unspent at the end.
    do AtHome();
    while (left_ > 0 && SpendEnergy());
    Note(life_.playSessions.back());
  }

  static void Note(::PlaySession& visit) {
    const UserHeroData& heroes = Player::UserHeroData;
    for (const auto& [hero, infusion] : heroes.HeroCardInfusionDictionary) visit.infusions += infusion;
    for (const auto& [hero, level] : heroes.HeroCardLevelDictionary) visit.best = std::max(visit.best, float(level));
    visit.chests = ReachedTalentMilestones();
    for (const Tier tier : members<Tier>)
      visit.soulStones =
          std::max(visit.soulStones, Player::UserResourceData.GetRealCurrency(Function::GetHeroPice(tier)).ToInt());
  }

  // The first choice that applies is final: a new stage, the tower, a won stage to improve, a
  // sweep, and at last a repeat of the highest stage won. If that choice can't be paid, the visit
  // ends, and the later ones aren't tried.
  bool SpendEnergy() {  // false: there isn't enough
    if (!IsThrough() && IsReady(Next())) return TryNext();
    if (const int floor = Player::GetDungeonLv(kTower); IsReadyFor(kTower, floor)) return Enter(kTower, floor);
    if (const int level = Improvable(); level > 0) return Fight(level);
    if (const int whole = BestWhole(); whole > 0) return Sweep(whole);
    return Fight(std::max(1, Next() - 1));
  }

  bool Sweep(int level) {
    bool isPaid = false;
    Earn(Source::Sweeps,
         [&] { isPaid = StageRewards::Sweep(Function::GetChapterNo(level), Function::GetStageNo(level)); });
    if (!isPaid) return false;
    ++life_.sweeps;
    Pass(kSweep);
    return true;
  }

  void AtHome() {
    // After the last stage Chapter() is MaxChapter + 1, which can't be selected, so he stays in
    // the last chapter.
    Chapters::Select(std::min(Player::Chapter(), Table_InGameStage::Instance()->MaxChapter));
    Player::ClearNewOpenChapter();  // he came by the list of branches
    Player::UserRestaurantData.ClearNewFoodListPopup();
    Earn(Source::Diner, [&] {
      game_.EnterDiner();
      ClaimTips();
      game_.Spend(kMenus / 2);
    });
    BuildDiner();
    Earn(Source::Gifts, Claim);
    Earn(Source::Gifts, Shop);
    Earn(Source::Gifts, Claim);
    // Has to be asked before Grow(), which spends the stones and changes the answer.
    isShort_ = LacksStones();
    life_.playSessions.back().trainings += Grow();
    Earn(Source::Diner, [&] {
      game_.Spend(kMenus / 2);
      ClaimTips();
      game_.LeaveDiner();
    });
    Pass(kMenus);
  }

  template <class Action>
  void Earn(Source source, Action action) {
    // Only the net gain of the whole action counts, for each kind by itself. If a purchase takes
    // 100 gold and gives 5 stones, it adds 5 stones and 0 gold, not -100.
    const Income before = Owned();
    action();
    const Income now = Owned();
    Income& sum = life_.days.back().from[source];
    sum.gold += std::max(0.f, now.gold - before.gold);
    sum.stones += std::max(0.f, now.stones - before.stones);
    sum.groceries += std::max(0.f, now.groceries - before.groceries);
  }

  // ---- dungeons ----

  static Source SourceOf(StageType dungeon) {
    switch (dungeon) {
      case StageType::Dungeon_Gold: return Source::Vault;
      case StageType::Dungeon_Stone: return Source::Mine;
      case StageType::Dungeon_Ingredient: return Source::Kitchen;
      case StageType::Dungeon_InfinityTower: return Source::Tower;
      case StageType::Dungeon_Rift: return Source::Rift;
      case StageType::All:
      case StageType::Normal: break;
    }
    return Source::Battles;
  }

  // He has won what comes before, and has grown since he lost there.
  bool IsReadyFor(StageType dungeon, int level) const {
    const auto lost = lost_.find(dungeon);
    // A defeat at a lower level doesn't count any more. At the same level he needs his old
    // strength times the patience: after a defeat with 1000 and a patience of 1.1 he comes back
    // with 1100.
    return Table_Dungeon::Instance()->IsOpenDungen(dungeon, level) &&
           (lost == lost_.end() || lost->second.first < level || Strength() >= lost->second.second * habits_.patience);
  }

  bool Enter(StageType dungeon, int level) {  // false: it can't be paid
    Entry entry{{dungeon, int(dungeon), level, Player::UserResourceData.CurrentStoneType}};
    const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
    // The tower takes a ticket if he has one, and otherwise the usual price of the entry.
    if (dungeon == kTower && Player::UserResourceData.CheckCurrencyBalance(ticket, 1)) entry.price = ticket;
    if (!entry.Pay()) return false;
    // Measured before the battle, so that what it brings doesn't raise the bar for his return.
    const double strength = Strength();
    ::Fight fight;
    Earn(SourceOf(dungeon), [&] { fight = game_.Battle(entry.battle, skill_); });
    if (fight.isWon)
      lost_.erase(dungeon);
    else
      lost_[dungeon] = {level, strength};
    Pass(fight.seconds + kCard * float(fight.choices));
    return true;
  }

  void MineAndCook() {
    for (const StageType dungeon : {StageType::Dungeon_Gold, StageType::Dungeon_Stone, StageType::Dungeon_Ingredient})
      while (left_ > 0 && UseTicket(dungeon)) {
      }
  }

  bool UseTicket(StageType dungeon) {  // false: none is left, or it is closed
    const int next = Player::GetDungeonLv(dungeon);
    // On level 1 there is nothing below to sweep, so he fights there even after a defeat. Above
    // it, a level that he isn't ready for is replaced by a sweep of the one before.
    if (next == 1 || IsReadyFor(dungeon, next)) return Enter(dungeon, next);
    bool isPaid = false;
    Earn(SourceOf(dungeon), [&] { isPaid = DungeonRewards::Sweep({{dungeon, int(dungeon), next - 1}, true}); });
    if (isPaid) Pass(kSweep);
    return isPaid;
  }

  // Where he has won the level before, or nothing easier is left.
  static int RiftStone() {
    UserRiftData& rift = Player::UserRiftData;
    const int wish = rift.TopRiftLevel + 1;
    const auto best = [&] {
      int best = 0;
      // Prefers the highest level up to the wish, and only without one the lowest above it. With
      // stones of 2, 5 and 8 and a wish of 6 it gives 5; with 7 and 8 it gives 7. It is 0 if he
      // has no stones.
      for (const auto& [level, stones] : rift.RiftStoneDataDictionary)
        if (!stones.empty() && (best == 0 || (level <= wish ? level > best || best > wish : level < best)))
          best = level;
      return best;
    };
    // Combining may need several rounds, as new stones can be combined again. It ends when the
    // wish is met or a round yields nothing.
    while (best() < wish && !rift.CombineAllRiftStone().empty()) {
    }
    return best();
  }

  // Once a visit: it takes as long as a stage.
  void PlayRift() {
    RankDataManager& ranks = *RankDataManager::Instance();
    const auto ask = [&] {
      ranks.RequestRiftGetWeekState(0);
      game_.world.Frame(0.1), game_.world.Frame(0.1), game_.world.Frame(0.1);
    };
    ask();
    // A copy, because the requests below may change currentState while the reward is still being
    // claimed with the old numbers.
    if (const RiftRankState week = ranks.currentState; week.prevWeekNo > 0) {
      ranks.RequestRiftCompleteRankReward(week.prevWeekNo, [&](Outcome) {
        Earn(Source::Rift, [&] {
          UserResourceManager::OnRewardEffect(
              RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo).shares, {});
        });
      });
      game_.world.Frame(0.1), game_.world.Frame(0.1);
      // Asks again, because the claim may have changed the state on which the entry below depends.
      ask();
    }
    if (left_ > 0 && ranks.currentState.IsOpen()) Enter(kRift, RiftStone());
  }

  void Pass(float seconds) {
    left_ -= seconds, played_ += seconds;
    life_.playSessions.back().minutes += seconds / 60;
  }

  static Entry EntryTo(int level) {
    return {{.chapterNo = Function::GetChapterNo(level), .stageNo = Function::GetStageNo(level)}};
  }

  bool Fight(int level) {
    if (!EntryTo(level).Pay()) return false;
    Play(level);
    return true;
  }

  ::Fight Play(int level) {
    // Noted before the fight, for HasGrown(). Each try sets the bar anew, so with a patience above
    // 1 a stage isn't repeated until he has grown.
    tried_[level] = Strength();
    ::Fight fight;
    Earn(Source::Battles, [&] { fight = game_.Battle(EntryTo(level).battle, skill_); });
    ++life_.battles;
    Pass(fight.seconds + kCard * float(fight.choices));
    return fight;
  }

  bool TryNext() {
    const int level = Next();
    if (!EntryTo(level).Pay()) return false;
    // Comes after the payment, so a stage that he can't pay for is no arrival yet. The snapshot
    // therefore shows him with the price already paid, but before the fight.
    if (level != last_) {
      last_ = level, tries_ = 0;
      life_.arrivals.push_back({level,
                                played_ / 60,
                                {},
                                Player::GetDungeonLv(kTower) - 1,
                                int(Player::UserRiftData.TopRiftLevel),
                                TeamLevel(),
                                Player::GetTalentLv(TalentUpgradeType::Damage),
                                game_.Take()});
    }
    const ::Fight fight = Play(level);
    // tries_ is 0 only in the call that has just added the arrival, so back() is the one that
    // belongs to this fight.
    if (tries_++ == 0) life_.arrivals.back().first = fight;
    return true;
  }

  bool HasGrown(int level) const {
    const auto tried = tried_.find(level);
    return tried == tried_.end() || Strength() >= tried->second * habits_.patience;
  }
  // Two tries are free, and from the third on he must have grown since the last one.
  bool IsReady(int level) const { return level != last_ || tries_ < 2 || HasGrown(level); }

  static bool IsWhole(int level) {
    return StageRewards::ClearProgress(Function::GetChapterNo(level), Function::GetStageNo(level)) == 100;
  }
  // Walks down from the highest stage won and ends at 0 if none has a whole wall, which
  // SpendEnergy() takes as nothing to sweep.
  static int BestWhole() {
    int level = Next() - 1;
    while (level > 0 && !IsWhole(level)) --level;
    return level;
  }
  // The highest stage whose wall still fell to pieces, where he may do better by now.
  int Improvable() const {
    for (int level = Next() - 1; level > 0; --level)
      if (!IsWhole(level) && HasGrown(level)) return level;
    return 0;
  }

  BotGame game_;
  BotSkill skill_;
  // Only a reference, so the habits must outlive the simulation. In SimulatePlayer() they do, as
  // it ends within the call.
  const Habits& habits_;
  SimulationResult life_;
  float left_ = 0, played_ = 0;                       // seconds: of this visit, and in all
  int last_ = 0, tries_ = 0;                          // the newest stage that he knows, and how often he tried it
  std::map<int, double> tried_;                       // how strong he was when he tried a stage last
  std::map<StageType, std::pair<int, double>> lost_;  // the level that beat him last, and how strong he was
  bool isShort_ = false;                              // of stones
};
}  // namespace

// The pointer leads into `arrivals` and is valid only until that list changes.
const Arrival* SimulationResult::At(int level) const {
  const auto found = std::ranges::find(arrivals, level, &Arrival::level);
  return found == arrivals.end() ? nullptr : &*found;
}

SimulationResult SimulatePlayer(uint64_t seed, BotSkill skill, const Habits& habits, int until,
                                SimulationResult before) {
  // The record and the snapshot of `before` carry over, but the memory of tries and defeats starts
  // empty.
  return PlayerSimulation(seed, skill, habits, std::move(before)).Live(until);
}
