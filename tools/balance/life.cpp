#include "tools/balance/life.h"

#include <algorithm>
#include <map>

#include "foundation/values/stage_number.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/game_config_manager.h"
#include "tables/stage.h"
#include "tools/balance/home.h"
#include "tools/balance/team.h"

using Player = UserDataManager;

namespace {
constexpr float kCard = 3, kMenus = 40, kSweep = 10;  // seconds

class Living {
 public:
  Living(uint64_t seed, BotSkill skill, const Habits& habits) : game_(seed), skill_(skill), habits_(habits) {}

  Life Live() {
    for (int day = 0; day < habits_.days; ++day)
      for (const float hour : habits_.visits) {
        game_.WaitUntil(day + hour / 24);
        Visit();
        if (IsThrough()) return std::move(life_);
      }
    return std::move(life_);
  }

 private:
  static int Next() { return Function::GetStageLevel(Player::Chapter(), Player::StageNo() + 1); }
  static bool IsThrough() { return Player::Chapter() > Table_InGameStage::Instance()->MaxChapter; }

  void Visit() {
    for (left_ = habits_.minutes * 60; left_ > 0 && !IsThrough();) {
      AtHome();
      if (!PayEntry()) return;
      if (IsReady(Next())) {
        TryNext();
      } else if (const int level = Improvable(); level > 0) {
        Fight(level);
      } else if (const int whole = BestWhole(); whole > 0) {
        StageGains::Sweep(Function::GetChapterNo(whole), Function::GetStageNo(whole));
        ++life_.sweeps;
        Pass(kSweep);
      } else {
        Fight(std::max(1, Next() - 1));
      }
    }
  }

  void AtHome() {
    Chapters::Select(std::min(Player::Chapter(), Table_InGameStage::Instance()->MaxChapter));
    game_.EnterDiner();
    TendDiner();
    game_.Spend(kMenus / 2);
    Claim();
    Shop();
    Claim();
    Grow();
    game_.Spend(kMenus / 2);
    TendDiner();
    game_.LeaveDiner();
    Pass(kMenus);
  }

  bool PayEntry() {
    const int price = GameConfigManager::Instance()->GameStartNeedEnergy;
    return Player::UserResourceData.UseCurrency(CurrencyType::Energy, price, "Life");
  }

  void Pass(float seconds) { left_ -= seconds, played_ += seconds; }

  ::Fight Fight(int level) {
    tried_[level] = Strength();
    const ::Fight fight =
        game_.Battle({.chapterNo = Function::GetChapterNo(level), .stageNo = Function::GetStageNo(level)}, skill_);
    ++life_.battles;
    Pass(fight.seconds + kCard * float(fight.choices));
    return fight;
  }

  void TryNext() {
    const int level = Next();
    if (level != last_) {
      last_ = level, tries_ = 0;
      life_.arrivals.push_back({level, played_ / 60, {}, game_.Take()});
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
  float left_ = 0, played_ = 0;  // seconds: of this visit, and in all
  int last_ = 0, tries_ = 0;     // the newest stage that he knows, and how often he tried it
  std::map<int, double> tried_;  // how strong he was when he tried a stage last
};
}  // namespace

const Arrival* Life::At(int level) const {
  const auto found = std::ranges::find(arrivals, level, &Arrival::level);
  return found == arrivals.end() ? nullptr : &*found;
}

Life Live(uint64_t seed, BotSkill skill, const Habits& habits) { return Living(seed, skill, habits).Live(); }
