#include "tools/balance/life.h"

#include <algorithm>
#include <map>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/stage_number.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/rules/dungeon_gains.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/stage.h"
#include "tools/balance/home.h"
#include "tools/balance/team.h"

using Player = UserDataManager;

namespace {
constexpr float kCard = 3, kMenus = 40, kSweep = 10;  // seconds
constexpr StageType kTower = StageType::Dungeon_InfinityTower, kRift = StageType::Dungeon_Rift;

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

class Living {
 public:
  Living(uint64_t seed, BotSkill skill, const Habits& habits) : game_(seed), skill_(skill), habits_(habits) {}

  Life Live() {
    for (int day = 0; day < habits_.days; ++day)
      for (const float hour : habits_.visits) {
        game_.WaitUntil(day + hour / 24);
        life_.days.resize(size_t(day) + 1);
        Visit();
        if (IsThrough()) return std::move(life_);
      }
    return std::move(life_);
  }

 private:
  static int Next() { return Function::GetStageLevel(Player::Chapter(), Player::StageNo() + 1); }
  static bool IsThrough() { return Player::Chapter() > Table_InGameStage::Instance()->MaxChapter; }

  void Visit() {
    left_ = habits_.minutes * 60;
    AtHome();
    ++life_.visits, life_.withoutStones += isShort_;
    MineAndCook();
    PlayRift();
    Defend();
  }

  void Defend() {
    while (left_ > 0 && !IsThrough()) {
      AtHome();
      const GameConfigManager& config = *GameConfigManager::Instance();
      const bool isClimbing = !IsReady(Next()) && IsReadyFor(kTower, Player::GetDungeonLv(kTower));
      const int price = isClimbing ? config.DungeonInfinityTowerEnergy : config.GameStartNeedEnergy;
      if (!Player::UserResourceData.UseCurrency(CurrencyType::Energy, price, "Life")) return;
      if (isClimbing) {
        Enter(kTower, Player::GetDungeonLv(kTower));
      } else if (IsReady(Next())) {
        TryNext();
      } else if (const int level = Improvable(); level > 0) {
        Fight(level);
      } else if (const int whole = BestWhole(); whole > 0) {
        Earn(Source::Sweeps, [&] { StageGains::Sweep(Function::GetChapterNo(whole), Function::GetStageNo(whole)); });
        ++life_.sweeps;
        Pass(kSweep);
      } else {
        Fight(std::max(1, Next() - 1));
      }
    }
  }

  void AtHome() {
    Chapters::Select(std::min(Player::Chapter(), Table_InGameStage::Instance()->MaxChapter));
    Earn(Source::Diner, [&] {
      game_.EnterDiner();
      TakeTips();
      game_.Spend(kMenus / 2);
    });
    BuildDiner();
    Earn(Source::Gifts, Claim);
    Earn(Source::Gifts, Shop);
    Earn(Source::Gifts, Claim);
    isShort_ = LacksStones();
    Grow();
    Earn(Source::Diner, [&] {
      game_.Spend(kMenus / 2);
      TakeTips();
      game_.LeaveDiner();
    });
    Pass(kMenus);
  }

  template <class Action>
  void Earn(Source source, Action action) {
    const Income before = Owned();
    action();
    const Income now = Owned();
    Income& sum = life_.days.back().from[size_t(source)];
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
      default: return dungeon == kTower ? Source::Tower : Source::Rift;
    }
  }

  static bool PayTicket(StageType dungeon) {
    const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
    if (Player::UserResourceData.GetCurrency(ticket) > 0)
      return Player::UserResourceData.UseCurrency(ticket, 1, "Life");
    if (Player::GetDungeonAdsCount(dungeon) < 1) return false;
    Player::UseDungeonAdsCount(dungeon);
    return true;
  }

  // He has won what comes before, and has grown since he lost there.
  bool IsReadyFor(StageType dungeon, int level) const {
    const auto lost = lost_.find(dungeon);
    return Table_Dungeon::Instance()->IsOpenDungen(dungeon, level) &&
           (lost == lost_.end() || lost->second.first < level || Strength() >= lost->second.second * habits_.patience);
  }

  void Enter(StageType dungeon, int level) {
    const double strength = Strength();
    ::Fight fight;
    Earn(SourceOf(dungeon), [&] {
      fight = game_.Battle({dungeon, int(dungeon), level, Player::UserResourceData.CurrentStoneType}, skill_);
    });
    if (fight.isWon)
      lost_.erase(dungeon);
    else
      lost_[dungeon] = {level, strength};
    Pass(fight.seconds + kCard * float(fight.choices));
  }

  void MineAndCook() {
    for (const StageType dungeon : {StageType::Dungeon_Gold, StageType::Dungeon_Stone, StageType::Dungeon_Ingredient})
      while (left_ > 0 && DungeonGains::HighestOpenLevel(dungeon) > 0 && PayTicket(dungeon)) {
        const int next = Player::GetDungeonLv(dungeon);
        if (next == 1 || IsReadyFor(dungeon, next)) {
          Enter(dungeon, next);
        } else {
          Earn(SourceOf(dungeon), [&] { DungeonGains::Sweep(dungeon, next - 1); });
          Pass(kSweep);
        }
      }
  }

  // Where he has won the level before, or nothing easier is left.
  static int RiftStone() {
    UserRiftData& rift = Player::UserRiftData;
    const int wish = rift.TopRiftLevel + 1;
    const auto best = [&] {
      int best = 0;
      for (const auto& [level, stones] : rift.RiftStoneDataDictionary)
        if (!stones.empty() && (best == 0 || (level <= wish ? level > best || best > wish : level < best)))
          best = level;
      return best;
    };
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
    if (const RiftRankState week = ranks.currentState; week.prevWeekNo > 0) {
      ranks.RequestRiftCompleteRankReward(week.prevWeekNo, [&](int) {
        Earn(Source::Rift, [&] {
          UserResourceManager::OnRewardEffect(
              RiftResult::Take(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo).shares, {});
        });
      });
      game_.world.Frame(0.1), game_.world.Frame(0.1);
      ask();
    }
    if (!ranks.currentState.IsOpen() || !Table_Dungeon::Instance()->IsOpenDungen(kRift, 1)) return;
    if (const int stone = RiftStone(); left_ > 0 && stone > 0 && PayTicket(kRift)) {
      Player::UserRiftData.UseRiftStone({stone});
      Enter(kRift, stone);
    }
  }

  void Pass(float seconds) { left_ -= seconds, played_ += seconds; }

  ::Fight Fight(int level) {
    tried_[level] = Strength();
    ::Fight fight;
    Earn(Source::Battles, [&] {
      fight =
          game_.Battle({.chapterNo = Function::GetChapterNo(level), .stageNo = Function::GetStageNo(level)}, skill_);
    });
    ++life_.battles;
    Pass(fight.seconds + kCard * float(fight.choices));
    return fight;
  }

  void TryNext() {
    const int level = Next();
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
    const ::Fight fight = Fight(level);
    if (tries_++ == 0) life_.arrivals.back().first = fight;
  }

  bool HasGrown(int level) const {
    const auto tried = tried_.find(level);
    return tried == tried_.end() || Strength() >= tried->second * habits_.patience;
  }
  bool IsReady(int level) const { return level != last_ || tries_ < 2 || HasGrown(level); }

  static bool IsWhole(int level) {
    return StageGains::ClearProgress(Function::GetChapterNo(level), Function::GetStageNo(level)) == 100;
  }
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
  const Habits& habits_;
  Life life_;
  float left_ = 0, played_ = 0;                       // seconds: of this visit, and in all
  int last_ = 0, tries_ = 0;                          // the newest stage that he knows, and how often he tried it
  std::map<int, double> tried_;                       // how strong he was when he tried a stage last
  std::map<StageType, std::pair<int, double>> lost_;  // the level that beat him last, and how strong he was
  bool isShort_ = false;                              // of stones
};
}  // namespace

const Arrival* Life::At(int level) const {
  const auto found = std::ranges::find(arrivals, level, &Arrival::level);
  return found == arrivals.end() ? nullptr : &*found;
}

Life Live(uint64_t seed, BotSkill skill, const Habits& habits) { return Living(seed, skill, habits).Live(); }
