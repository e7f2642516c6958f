/*
 * Simulates how a player progresses over days of play sessions. Run() waits for each play hour,
 * and RunSession() spends its time on menus, daily dungeons, the rift and then on stages, sweeps
 * or the tower. The player's data is global, behind Player, and changes through the battles and
 * menu actions; result_ only collects the history. TrackIncome() writes to the last day and
 * AddPlayTime() to the last session, so Run() and RunSession() must add these before any action.
 * The strengths at earlier tries and defeats decide when a fight is worth another attempt.
 */
#include "tools/balance/player_simulation.h"

#include <algorithm>
#include <map>

#include "foundation/ids/currency_kinds.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/rules/battle_entry.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/rules/stage_rewards.h"
#include "playerdata/rules/talents.h"
#include "tables/dungeon.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/balance/bot_actions.h"
#include "tools/balance/team_upgrades.h"

using Player = UserDataManager;

namespace {
// How many seconds a person would need for a choice in a battle, a visit to the menus, and a sweep.
constexpr float choiceTime = 3, menuTime = 40, sweepTime = 10;
constexpr StageType towerDungeon = StageType::Dungeon_InfinityTower, riftDungeon = StageType::Dungeon_Rift;

// Adds up the balances of each kind. TrackIncome() compares two of these sums, so a currency that
// isn't counted here never appears as income.
Income GetOwnedAmounts() {
  Income amounts;
  for (const CurrencyType type : Player::UserResourceData.CurrencyDictionary.Keys()) {
    const auto amount = float(Player::UserResourceData.GetRealCurrency(type).ToDouble());
    if (type == CurrencyType::Gold) amounts.gold += amount;
    if (Function::IsStone(type)) amounts.stones += amount;
    if (Function::IsIngredient(type)) amounts.ingredients += amount;
  }
  return amounts;
}

class PlayerSimulation {
 public:
  // The snapshot is read before `previous` is moved into result_, because members are initialized
  // in the order of their declaration and game_ is declared first. Keep that order.
  PlayerSimulation(uint64_t seed, BotSkill skill, const Habits& habits, SimulationResult previous)
      : game_(seed, previous.finalSnapshot), skill_(skill), habits_(habits), result_(std::move(previous)) {}

  SimulationResult Run(int untilLevel) {
    const double startDay = game_.GetDay();
    for (int day = int(startDay); day < habits_.days; ++day)
      for (const float hour : habits_.playHours) {
        // Skips the hours that lie before the start. If the start is day 1.5, the session at 6
        // o'clock (1.25) is left out and the one at 18 o'clock (1.75) is played.
        if (day + hour / 24 < startDay) continue;
        game_.WaitUntil(day + hour / 24);
        // Keeps one entry for each day, so that the index is the day's number. A day without
        // sessions gets an empty entry as soon as a later one is played.
        result_.days.resize(size_t(day) + 1);
        RunSession();
        // Set only once, so it stays the day of the first session after which no stage was left. 0
        // means that this hasn't happened.
        if (AreAllStagesWon() && result_.lastStageDay == 0) result_.lastStageDay = float(game_.GetDay());
        // The goal is checked after a complete session, so the final snapshot is never taken in
        // the middle of one. It also ends when all stages are won, because then a higher goal
        // can't be reached any more.
        if (untilLevel > 0 && (AreAllStagesWon() || result_.FindArrival(untilLevel))) return TakeResult();
      }
    return TakeResult();
  }

 private:
  SimulationResult TakeResult() {
    // Must come before the move. result_ is empty or unspecified afterwards, so Run() can be
    // called only once for each object.
    result_.finalSnapshot = game_.TakeSnapshot();
    return std::move(result_);
  }

  // A stage is counted over all chapters here, and the one before it is taken as the highest stage
  // that was won.
  static int GetNextStage() { return Function::GetStageLevel(Player::Chapter(), Player::StageNo() + 1); }
  static bool AreAllStagesWon() { return Player::Chapter() > Table_InGameStage::Instance()->MaxChapter; }

  void RunSession() {
    remainingTime_ = habits_.minutes * 60;
    result_.playSessions.push_back({.day = float(game_.GetDay())});
    VisitMenus();
    // Has to be copied now, since every later VisitMenus() sets lacksStones_ again and the session
    // should tell how the player arrived.
    result_.playSessions.back().lacksStones = lacksStones_;
    PlayDailyDungeons();
    PlayRift();
    // The menus come before each fight, so that earnings become strength at once, and once more
    // after the last fight. The time is only checked between actions, so a session can last a
    // little longer than planned.
    do VisitMenus();
    while (remainingTime_ > 0 && SpendEnergy());
    RecordPlayerState(result_.playSessions.back());
  }

  // Called at the end of a session. Infusions are a sum over all heroes, while the hero level and
  // the soul stones are the highest single values.
  static void RecordPlayerState(::PlaySession& session) {
    const UserHeroData& heroes = Player::UserHeroData;
    for (const auto& [hero, infusion] : heroes.HeroCardInfusionDictionary) session.infusions += infusion;
    for (const auto& [hero, level] : heroes.HeroCardLevelDictionary)
      session.highestHeroLevel = std::max(session.highestHeroLevel, float(level));
    session.talentChests = CountReachedTalentMilestones();
    for (const Tier tier : enumValues<Tier>)
      session.soulStones =
          std::max(session.soulStones, Player::UserResourceData.GetRealCurrency(Function::GetHeroPice(tier)).ToInt());
  }

  bool SpendEnergy() {  // false if the player has too little energy
    // From here on the first option that applies is taken, and its result is returned even if the
    // player can't pay. False ends the session, so a cheaper option further down isn't tried then.
    if (!AreAllStagesWon() && CanTryStage(GetNextStage())) return TryNextStage();
    if (const int floor = Player::GetDungeonLv(towerDungeon); IsReadyFor(towerDungeon, floor))
      return PlayDungeon(towerDungeon, floor);
    if (const int level = FindImprovableStage(); level > 0) return PlayStageIfPaid(level);
    if (const int sweepLevel = FindBestStageToSweep(); sweepLevel > 0) return Sweep(sweepLevel);
    // Reached when no stage can be improved or swept yet. If no stage was won, GetNextStage() - 1
    // is 0, and the limit turns it into stage 1.
    return PlayStageIfPaid(std::max(1, GetNextStage() - 1));
  }

  bool Sweep(int level) {
    // TrackIncome() ignores what the action returns, so the success leaves the lambda through this
    // variable. A sweep that wasn't paid costs no time and isn't counted.
    bool isPaid = false;
    TrackIncome(Source::Sweeps,
                [&] { isPaid = StageRewards::Sweep(Function::GetChapterNo(level), Function::GetStageNo(level)); });
    if (!isPaid) return false;
    ++result_.sweeps;
    AddPlayTime(sweepTime);
    return true;
  }

  void VisitMenus() {
    // Once the last stage is won, the player's chapter is one above MaxChapter, so the selection
    // is limited to the last chapter that exists.
    Chapters::Select(std::min(Player::Chapter(), Table_InGameStage::Instance()->MaxChapter));
    Player::ClearNewOpenChapter();  // as if the player had opened the list of chapters
    Player::UserRestaurantData.ClearNewFoodListPopup();
    TrackIncome(Source::Restaurant, [&] {
      game_.EnterRestaurant();
      ClaimTips();
      game_.StayInRestaurant(menuTime / 2);
    });
    // Stands outside TrackIncome(), like the upgrade of the team below: both spend and earn
    // nothing that should count.
    BuildRestaurant();
    TrackIncome(Source::Rewards, ClaimRewards);
    TrackIncome(Source::Rewards, BuyOffers);
    // Rewards are claimed again after the purchases, so that whatever became available through
    // them can be used in the upgrade that follows.
    TrackIncome(Source::Rewards, ClaimRewards);
    // Must be determined before UpgradeTeam(), because the upgrade itself uses up stones.
    lacksStones_ = IsTeamShortOfStones();
    result_.playSessions.back().gainedHeroLevels += UpgradeTeam();
    TrackIncome(Source::Restaurant, [&] {
      game_.StayInRestaurant(menuTime / 2);
      ClaimTips();
      game_.LeaveRestaurant();
    });
    AddPlayTime(menuTime);
  }

  // Runs `action`, and adds what the player has gained by it to the income of the day.
  template <class Action>
  void TrackIncome(Source source, Action action) {
    const Income before = GetOwnedAmounts();
    action();
    const Income after = GetOwnedAmounts();
    Income& sum = result_.days.back().bySource[source];
    // A loss counts as 0, so spending never reduces the day's income. Gains and costs within one
    // action are offset first: 50 earned and 30 spent give 20.
    sum.gold += std::max(0.f, after.gold - before.gold);
    sum.stones += std::max(0.f, after.stones - before.stones);
    sum.ingredients += std::max(0.f, after.ingredients - before.ingredients);
  }

  // ---- dungeons ----

  static Source GetIncomeSource(StageType dungeon) {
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

  // Whether the dungeon's level is open, and the player is stronger than when he last lost there.
  bool IsReadyFor(StageType dungeon, int level) const {
    const auto lastDefeat = lastDefeats_.find(dungeon);
    // The player returns to a level that beat him only with enough additional strength. With a
    // patience of 1.2, a defeat at strength 500 keeps him away until he has 600. A higher level
    // than the one he lost isn't held back.
    return Table_Dungeon::Instance()->IsOpenDungen(dungeon, level) &&
           (lastDefeat == lastDefeats_.end() || lastDefeat->second.first < level ||
            GetPlayerStrength() >= lastDefeat->second.second * habits_.patience);
  }

  bool PlayDungeon(StageType dungeon, int level) {  // false if the player can't pay for the entry
    BattleEntry entry{{dungeon, int(dungeon), level, Player::UserResourceData.CurrentStoneType}};
    const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
    // A tower ticket is used up first. Without one, the entry keeps its default currency, so the
    // tower can still be played.
    if (dungeon == towerDungeon && Player::UserResourceData.CheckCurrencyBalance(ticket, 1)) entry.currency = ticket;
    if (!entry.PayEntryFee()) return false;
    // Comes after the payment, so an entry that fails marks no tutorial, and before the battle, so
    // that it starts with the tutorial already marked.
    Player::AddClearTutorial(dungeon == towerDungeon  ? TutorialType::Tutorial_InfinityTower
                             : dungeon == riftDungeon ? TutorialType::Tutorial_Rift
                                                      : TutorialType::Tutorial_Dungeon);
    // The strength before the battle is what lost, so it is measured before rewards can change it.
    const double strength = GetPlayerStrength();
    ::BattleResult fight;
    TrackIncome(GetIncomeSource(dungeon), [&] { fight = game_.Battle(entry.setup, skill_); });
    if (fight.isWon)
      lastDefeats_.erase(dungeon);
    else
      lastDefeats_[dungeon] = {level, strength};
    AddPlayTime(fight.seconds + choiceTime * float(fight.choices));
    // True means that the battle took place, not that it was won. UseTicket() and SpendEnergy()
    // rely on this to go on after a defeat.
    return true;
  }

  void PlayDailyDungeons() {
    for (const StageType dungeon : enumValues<StageType>)
      while (IsResourceDungeon(dungeon) && remainingTime_ > 0 && UseTicket(dungeon)) {
      }
  }

  // Fights in the next level of the dungeon, or sweeps the highest level that was won. Returns false if the player
  // can't pay for the entry or the dungeon isn't open.
  bool UseTicket(StageType dungeon) {
    const int next = Player::GetDungeonLv(dungeon);
    // At level 1 no lower level exists that could be swept, so the player fights again even if he
    // has just lost. From level 2 on, a defeat turns the following tickets into sweeps of the
    // level below.
    if (next == 1 || IsReadyFor(dungeon, next)) return PlayDungeon(dungeon, next);
    bool isPaid = false;
    TrackIncome(GetIncomeSource(dungeon), [&] {
      isPaid = DungeonRewards::Sweep({{dungeon, int(dungeon), next - 1}, true});
    });
    if (isPaid) AddPlayTime(sweepTime);
    return isPaid;
  }

  // Selects the level of the rift stone to play: the next one after the highest level that was won. If the player has
  // no such stone, the closest lower one or, if there is none, the lowest stone. Combines stones for it if possible.
  static int SelectRiftStone() {
    UserRiftData& rift = Player::UserRiftData;
    const int nextLevel = rift.TopRiftLevel + 1;
    const auto findBestLevel = [&] {
      int best = 0;
      // The two branches make the result independent of the order of the dictionary. With
      // nextLevel 4, a candidate 6 is replaced by 3 because 6 is too high, and 3 isn't replaced by
      // 5. Levels without stones are skipped, and 0 means that there are none.
      for (const auto& [level, stones] : rift.RiftStoneDataDictionary)
        if (!stones.empty() && (best == 0 || (level <= nextLevel ? level > best || best > nextLevel : level < best)))
          best = level;
      return best;
    };
    // Repeats because combined stones may be combined further. It stops at a sufficient level or
    // as soon as nothing could be combined.
    while (findBestLevel() < nextLevel && !rift.CombineAllRiftStone().empty()) {
    }
    return findBestLevel();
  }

  // Only called once in each session, because a battle in the rift takes as long as a stage.
  void PlayRift() {
    RankDataManager& ranks = *RankDataManager::Instance();
    const auto requestWeek = [&] {
      ranks.RequestRiftGetWeekState(0);
      // The frames give the answer time to arrive, because currentState is read right after this.
      game_.world.PlayFrame(0.1), game_.world.PlayFrame(0.1), game_.world.PlayFrame(0.1);
    };
    requestWeek();
    // Copied, so that the claim uses the week that was asked about even if currentState changes in
    // the meantime. The callback refers to this copy and has to run within the frames below,
    // before the block ends.
    if (const RiftRankState week = ranks.currentState; week.prevWeekNo > 0) {
      ranks.RequestRiftCompleteRankReward(week.prevWeekNo, [&](Outcome) {
        TrackIncome(Source::Rift, [&] {
          UserResourceManager::OnRewardEffect(
              RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo).flyingRewards, {});
        });
      });
      game_.world.PlayFrame(0.1), game_.world.PlayFrame(0.1);
      requestWeek();
    }
    // SelectRiftStone() combines stones, and it is called only if the rift is open and time is
    // left. Otherwise the player keeps them as they are.
    if (remainingTime_ > 0 && ranks.currentState.IsOpen()) PlayDungeon(riftDungeon, SelectRiftStone());
  }

  void AddPlayTime(float seconds) {
    // The remaining time may become negative, which the callers treat like 0.
    remainingTime_ -= seconds, totalTime_ += seconds;
    result_.playSessions.back().minutes += seconds / 60;
  }

  static BattleEntry MakeEntry(int level) {
    return {{.chapterNo = Function::GetChapterNo(level), .stageNo = Function::GetStageNo(level)}};
  }

  bool PlayStageIfPaid(int level) {
    if (!MakeEntry(level).PayEntryFee()) return false;
    PlayStage(level);
    return true;
  }

  ::BattleResult PlayStage(int level) {
    // Stored before the battle and replaced at each try, so the player has to grow again after
    // every attempt, won or lost.
    strengthAtLastTry_[level] = GetPlayerStrength();
    ::BattleResult fight;
    TrackIncome(Source::Battles, [&] { fight = game_.Battle(MakeEntry(level).setup, skill_); });
    ++result_.battles;
    AddPlayTime(fight.seconds + choiceTime * float(fight.choices));
    return fight;
  }

  bool TryNextStage() {
    const int level = GetNextStage();
    if (!MakeEntry(level).PayEntryFee()) return false;
    // A stage is recorded as reached only once its entry is paid, and only at its first try. The
    // snapshot is taken between the payment and the battle. The tower's level is the next one to
    // play, so the won floors are one less.
    if (level != newestStage_) {
      newestStage_ = level, newestStageTries_ = 0;
      result_.reachedStages.push_back({level,
                                       totalTime_ / 60,
                                       {},
                                       Player::GetDungeonLv(towerDungeon) - 1,
                                       int(Player::UserRiftData.TopRiftLevel),
                                       GetTeamLevel(),
                                       Player::GetTalentLv(TalentUpgradeType::Damage),
                                       game_.TakeSnapshot()});
    }
    const ::BattleResult fight = PlayStage(level);
    // The battle's result is added afterwards, because the entry must show the player before it.
    // The counter is 0 only right after a new entry, so later tries leave the first result alone.
    if (newestStageTries_++ == 0) result_.reachedStages.back().firstTry = fight;
    return true;
  }

  bool IsStrongerThanAtLastTry(int level) const {
    const auto lastTry = strengthAtLastTry_.find(level);
    // A stage that was never tried in this run counts as worth a try.
    return lastTry == strengthAtLastTry_.end() || GetPlayerStrength() >= lastTry->second * habits_.patience;
  }
  bool CanTryStage(int level) const {
    // Allows two tries at the newest stage in any case. The counter is 2 after them, and then only
    // growth since the last one opens the stage again.
    return level != newestStage_ || newestStageTries_ < 2 || IsStrongerThanAtLastTry(level);
  }

  static bool IsFullyCleared(int level) {
    return StageRewards::GetBestWallHealthPercent(Function::GetChapterNo(level), Function::GetStageNo(level)) == 100;
  }
  // Goes down from the highest stage that was won until one has a full wall. The result is 0 if
  // there is none.
  static int FindBestStageToSweep() {
    int level = GetNextStage() - 1;
    while (level > 0 && !IsFullyCleared(level)) --level;
    return level;
  }
  // The highest stage that wasn't won with a full wall, and in which the player may do better now. 0 if there is none.
  int FindImprovableStage() const {
    // After a try, the stage's stored strength is up to date, so with a patience above 1 the next
    // call moves on to a lower stage.
    for (int level = GetNextStage() - 1; level > 0; --level)
      if (!IsFullyCleared(level) && IsStrongerThanAtLastTry(level)) return level;
    return 0;
  }

  BotGame game_;
  BotSkill skill_;
  // Not a copy: the caller's habits must exist as long as this object, which lives only during
  // SimulatePlayer().
  const Habits& habits_;
  SimulationResult result_;
  float remainingTime_ = 0;  // seconds until the end of this session
  float totalTime_ = 0;      // seconds of play since the first start
  int newestStage_ = 0, newestStageTries_ = 0;
  std::map<int, double> strengthAtLastTry_;                  // by stage
  std::map<StageType, std::pair<int, double>> lastDefeats_;  // the level, and the player's strength at that time
  bool lacksStones_ = false;                                 // see PlaySession::lacksStones
};
}  // namespace

// Finds the first entry with this level. The pointer refers to an element of reachedStages and
// becomes invalid when the vector changes.
const ReachedStage* SimulationResult::FindArrival(int level) const {
  const auto arrival = std::ranges::find(reachedStages, level, &ReachedStage::level);
  return arrival == reachedStages.end() ? nullptr : &*arrival;
}

SimulationResult SimulatePlayer(uint64_t seed, BotSkill skill, const Habits& habits, int untilLevel,
                                SimulationResult previous) {
  // `previous` hands over its history and its final snapshot. What the player remembers of tries
  // and defeats isn't part of them and begins empty.
  return PlayerSimulation(seed, skill, habits, std::move(previous)).Run(untilLevel);
}
