/*
 * Builds the three choices of a level-up and the content of hidden boxes. Make gathers the heroes
 * and passive skills that may come, lets the stricter rules place their offers first, fills the
 * open places at random and falls back on gold. Each draw for a level-up takes its entry out of
 * candidates_ or passives_, so the steps must run in their order. Boxes need no object: they count
 * on copies of their own and may repeat a hero or a skill.
 */
#include "battle/board/offers.h"

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/passives.h"
#include "foundation/values/chance.h"
#include "foundation/values/money.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"

using enum LevelUpDataInfoType;

// The stage and the picks are held by reference, so both must outlive this object.
LevelUpOffers::LevelUpOffers(const InGameStage& stage, int level, const std::vector<LevelUpDataInfoType>& picks)
    : stage_(stage),
      level_(level),
      picks_(picks),
      isMergeTutorialDone_(UserDataManager::IsClearTutorial(TutorialType::Tutorial_Evolution)),
      passives_(stage.Skill->GetEnableLevelUpPassiveSkillTypeList()) {}

// Serves one call per object, as the draws use up passives_ and the finished list is moved out at
// the end.
std::vector<LevelUpDataInfo> LevelUpOffers::Make() {
  FindCandidates();
  OfferForced();
  if (stage_.Setup.chapterNo == 1 && stage_.Setup.stageNo == 1) {  // the first stage is about heroes
    // The healing skill is in the list only with the wall at half health or less, and then stays
    // in about 3 of 10 cases.
    const bool heals = std::erase(passives_, PassiveSkillType::Passive_HPRecovery) > 0;
    passives_.clear();
    if (heals && GetRandom().Float() > 0.7f) passives_.push_back(PassiveSkillType::Passive_HPRecovery);
  }
  if (level_ <= 5) {
    // AddHero does nothing once the list is full or nobody is left, so a hero from OfferForced
    // counts towards the three.
    for (int i = 0; i < maxOffers; ++i) AddHero();
  } else {
    OfferMerges();
    BalanceRepeats();
  }
  // A pass adds nothing when the roll falls on passive skills and none are left; the loop then
  // rolls again.
  while (!IsFull() && !(candidates_.empty() && passives_.empty())) {
    if (candidates_.empty() || GetRandom().Float() < 0.5f)
      AddPassive();
    else
      AddHero();
  }
  while (!IsFull()) Add({.Type = LevelUpDataInfoType::Gold, .Gold = Gold(GoldBase(stage_))});
  return std::move(made_);
}

// ---- heroes ----

std::vector<LevelUpOffers::Candidate> LevelUpOffers::Candidates(const InGameStage& stage) {
  std::vector<Candidate> candidates;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const int room = stage.Board->GetMissingBaseHeroes(hero); hero != CharacterType::None && room > 0)
      candidates.push_back({hero, room});
  return candidates;
}

void LevelUpOffers::FindCandidates() {
  // On a full board nobody is offered, not even a hero who would complete a merge.
  if (stage_.Board->GetBlankSlotCount() < 1) return;
  if (isMergeTutorialDone_) return void(candidates_ = Candidates(stage_));
  // Until merges were taught, always the same three, so that three equal ones come soon.
  std::vector<CharacterType> deck;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None) deck.push_back(hero);
  // If the deck lacks the Archer, the list becomes Knight, IceMage and the first other hero of the
  // deck. The order counts, as AddHero takes the first candidate until the lesson is over.
  std::vector<CharacterType> starters{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  std::erase_if(starters, [&](CharacterType hero) { return std::find(deck.begin(), deck.end(), hero) == deck.end(); });
  for (const CharacterType hero : deck)
    if (starters.size() < maxOffers && std::find(starters.begin(), starters.end(), hero) == starters.end())
      starters.push_back(hero);
  for (const CharacterType hero : starters) candidates_.push_back({hero, stage_.Board->GetMissingBaseHeroes(hero)});
}

// In the first two stages the hero that stands there most is always among the offers, unless four heroes in a row were
// picked anyway.
void LevelUpOffers::OfferForced() {
  if (!isMergeTutorialDone_ || !stage_.IsNormal() || stage_.Setup.chapterNo != 1 || stage_.Setup.stageNo > 2) return;
  const auto forced = std::min_element(
      candidates_.begin(), candidates_.end(),
      [](const Candidate& a, const Candidate& b) { return a.missingBaseHeroes < b.missingBaseHeroes; });
  // With as many missing as a whole hero of the top step is worth, none of him stands on the board
  // yet, so nobody is forced.
  if (forced == candidates_.end() || forced->missingBaseHeroes >= InGameCharacterController::GetBaseHeroCount(topStep))
    return;
  if (stage_.Setup.stageNo == 2 && picks_.back() == Character && picks_.size() >= 2 && RunOfLastPick() >= 4) return;
  AddHero(size_t(forced - candidates_.begin()), RollsStep2() ? 2 : 1);
}

// With one place left only those come who free two others at once.
void LevelUpOffers::OfferMerges() {
  if (stage_.Board->GetBlankSlotCount() != 1) return;
  // Returns a random index among those who fit, or candidates_.size() if none does. AddHero erases
  // from the list, so an index must be drawn anew after each call.
  const auto draw = [&](bool (Candidate::*completes)() const) {
    std::vector<size_t> fitting;
    for (size_t i = 0; i < candidates_.size(); ++i)
      if ((candidates_[i].*completes)()) fitting.push_back(i);
    return fitting.empty() ? candidates_.size() : GetRandom().Pick(fitting);
  };
  const size_t top = draw(&Candidate::CompletesTopMerge);
  // Where two of step 2 wait, only another of step 2 merges at once. If the roll fails, the hero
  // stays out, as his 3 missing don't pass CompletesMerge either.
  if (top < candidates_.size() && RollsStep2()) AddHero(top, 2);
  // With three to a merge, a hero with 7 missing fits (7 % 3 = 1), but one with 8 doesn't.
  for (size_t next; !IsFull() && (next = draw(&Candidate::CompletesMerge)) < candidates_.size();) AddHero(next, 1);
  // Keeps BalanceRepeats and the filling loop in Make from adding heroes who complete nothing.
  candidates_.clear();
}

// While the board is half empty, a hero is always among them: three small bonuses are no choice.
void LevelUpOffers::BalanceRepeats() {
  constexpr int halfFull = 8;
  // A run of n equal picks brings n - 1 offers of the other kind, at most two: three skills in a
  // row bring two heroes. Gold is treated like heroes here and brings passive skills.
  if (picks_.size() >= 2)
    for (int times = std::min(RunOfLastPick() - 1, maxOffers - 1); times > 0; --times)
      picks_.back() == Skill ? AddHero() : AddPassive();
  if (stage_.Board->GetCharacterCount() < halfFull &&
      !std::ranges::any_of(made_, [](const auto& offer) { return offer.Type == Character; }))
    AddHero();
}

int LevelUpOffers::RunOfLastPick() const {
  int run = 0;
  // Counts back from the latest pick: Skill, Character, Character gives 2. Without picks the loop
  // ends before back() is read.
  for (auto pick = picks_.rbegin(); pick != picks_.rend() && *pick == picks_.back(); ++pick) ++run;
  return run;
}

bool LevelUpOffers::RollsStep2() const {
  return GetRandom().Float() < RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_2StarHero) / 100;
}

// ---- the list ----

void LevelUpOffers::Add(LevelUpDataInfo offer) {
  if (IsFull()) return;
  // The upper bound is excluded, so with two offers made the place is 0, 1 or 2. This way a forced
  // offer doesn't give itself away by standing first.
  const int place = isMergeTutorialDone_ ? GetRandom().Int(0, int(made_.size()) + 1) : int(made_.size());
  made_.insert(made_.begin() + place, std::move(offer));
}

// Nobody comes at a step that leaves heroes over after the last merge: they would hold their places to the end.
void LevelUpOffers::AddHero(size_t candidate, int step) {
  // This is a copy, because the entry itself is erased next.
  const auto [hero, room] = candidates_[candidate];
  candidates_.erase(candidates_.begin() + long(candidate));
  // A hero of step 2 is worth three of step 1, so with only 2 missing he comes at step 1. Type
  // isn't set, and BalanceRepeats relies on its default being Character.
  Add({.Character = hero, .Level = room < InGameCharacterController::GetBaseHeroCount(step) ? 1 : step});
}

void LevelUpOffers::AddHero() {
  if (IsFull() || candidates_.empty()) return;
  const size_t next = isMergeTutorialDone_ ? size_t(GetRandom().Int(0, int(candidates_.size()))) : 0;
  // The candidates are counted before this one is taken out, so step 2 is possible down to the
  // third-last.
  AddHero(next, candidates_.size() >= 3 && RollsStep2() ? 2 : 1);
}

void LevelUpOffers::AddPassive() {
  if (IsFull() || passives_.empty()) return;
  const PassiveSkillType skill = GetRandom().Pick(passives_);
  std::erase(passives_, skill);
  Add({.Type = Skill, .Skill = skill, .Level = stage_.Skill->GetPassiveSkillLevel(skill) + 1});
}

// ---- gold ----

namespace {
// In a dungeon without an end: grows with each of its levels.
BigInteger EndlessGold(const std::string& dungeon, int level) {
  const auto amount = [&](const char* name) {
    const TableDungeonData_Variable* row = Table_Dungeon::Instance()->GetDungeonVariable(dungeon + name);
    return row ? row->GetAmountBigInteger() : BigInteger(0);
  };
  // Level 1 gives the plain drop. With a drop of 100 and an increase of 20, level 5 gives 100 + 20
  // * 4 = 180.
  return amount("_DropGold") + amount("_Increase_Gold") * (level - 1);
}
}  // namespace

BigInteger LevelUpOffers::GoldBase(const InGameStage& stage) {
  using enum UpgradeAbilityType;
  BigInteger base;
  UpgradeAbilityType relic = IG_Gold_Extra_Normal;
  switch (stage.Setup.stageType) {
    case StageType::Normal:
      if (const auto* row =
              Table_EarningGold::Instance()->GetBattleEarningGoldData(stage.Setup.chapterNo, stage.Setup.stageNo))
        base = row->RewardValue;
      break;
    case StageType::Dungeon_InfinityTower:
      base = EndlessGold("InfinityTower", stage.Setup.stageNo), relic = IG_Gold_Extra_Dungeon_InfinityTower;
      break;
    case StageType::Dungeon_Rift:
      base = EndlessGold("Rift", stage.Setup.stageNo), relic = IG_Gold_Extra_Dungeon_Rift;
      break;
    // These stages use neither table nor relic and roll a new base at each call.
    case StageType::Dungeon_Stone:
    case StageType::Dungeon_Gold:
    case StageType::Dungeon_Ingredient:
    case StageType::All: return GetRandom().Int(100, 500);
  }
  // The ability is a bonus in percent: 20 gives a factor of 1.2.
  return Function::MoneyFormatter::ScaleToBigInteger(base, (RelicManager::GetRelicAbility(relic) + 100) / 100);
}

BigInteger LevelUpOffers::Gold(const BigInteger& base) {
  const Vec2 range = GameConfigManager::Instance()->GoldRatioRange;
  return Function::MoneyFormatter::ScaleToBigInteger(base, GetRandom().Float(range.x, range.y));
}

// ---- boxes ----

// So many of step 1, each of whom finds a place though all come at once: who completes a merge frees two others. The
// last place is kept for such a one, as a full board of pairs would never get a third.
void LevelUpOffers::AddBoxHeroes(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& entries) {
  const int freed = stage.Board->AreMergesPaused() ? 0 : InGameCharacterController::heroesToMerge - 1;
  int places = stage.Board->GetBlankSlotCount();
  // The counts in this list go down with each draw, so later draws treat earlier heroes as already
  // placed.
  std::vector<Candidate> candidates = Candidates(stage);
  for (; count > 0 && places > 0; --count) {
    std::vector<Candidate*> fitting;
    for (Candidate& candidate : candidates)
      if (candidate.missingBaseHeroes > 0 && (places > 1 || candidate.CompletesMerge())) fitting.push_back(&candidate);
    // FillBox makes up for the missing heroes with gold.
    if (fitting.empty()) return;
    Candidate& next = *GetRandom().Pick(fitting);
    entries.push_back({.Character = next.hero});
    // This must precede the countdown, as CompletesMerge asks about the state before this hero
    // joins. From 2 places, a hero with 7 missing leads to 2 + 2 - 1 = 3, one with 8 missing to 1.
    places += (next.CompletesMerge() ? freed : 0) - 1;
    --next.missingBaseHeroes;
  }
}

namespace {
void AddBoxPassives(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& entries) {
  std::vector<PassiveSkillType> passives = stage.Skill->GetEnableLevelUpPassiveSkillTypeList();
  OrderedMap<PassiveSkillType, int> drawn;
  for (; count > 0 && !passives.empty(); --count) {
    const PassiveSkillType skill = GetRandom().Pick(passives);
    // Repeated draws climb: from level 2 with a maximum of 4, two draws give entries for 3 and 4,
    // and then the skill is out.
    const int level = stage.Skill->GetPassiveSkillLevel(skill) + ++drawn[skill];
    entries.push_back({.Type = Skill, .Skill = skill, .Level = level});
    if (level >= Table_Skill::Instance()->GetPassSkillMaxLv(skill)) std::erase(passives, skill);
  }
}
}  // namespace

BoxReward LevelUpOffers::FillBox(const InGameStage& stage, const HiddenBoxData& box) {
  const int count = box.GetCount();
  BoxReward reward{.id = box.ID, .isLucky = box.LuckyBox};
  int heroes = 0, passives = 0;
  switch (box.BoxType) {
    case BoxType::Hero: heroes = count; break;
    case BoxType::Passive: passives = count; break;
    // With a count of 6, a roll of 5 gives 4 heroes and 2 passive skills.
    case BoxType::Both: heroes = std::min(GetRandom().Int(0, count + 1), 4), passives = count - heroes; break;
    case BoxType::Tuto: {
      const PassiveSkillType heals = PassiveSkillType::Passive_HPRegenerationUp;
      const int level = stage.Skill->GetPassiveSkillLevel(heals) + 1;
      // Only the maximum is tested, so this skill comes even while the wall is whole.
      if (level <= Table_Skill::Instance()->GetPassSkillMaxLv(heals))
        reward.entries.push_back({.Type = Skill, .Skill = heals, .Level = level});
      else
        passives = 1;  // another one
      heroes = std::min(count, 3);
      break;
    }
    case BoxType::None: break;
  }
  AddBoxHeroes(stage, heroes, reward.entries);
  AddBoxPassives(stage, passives, reward.entries);
  // The base is taken once, so all gold of a box shares it, though each gain rolls its own ratio.
  const BigInteger base = GoldBase(stage);
  const auto addGold = [&] { reward.entries.push_back({.Type = LevelUpDataInfoType::Gold, .Gold = Gold(base)}); };
  while (int(reward.entries.size()) < count) addGold();
  // The extra gain of a lucky box is kept apart from the entries; otherwise it becomes one more
  // entry beyond those that were filled up to count.
  if (box.LuckyBox)
    reward.gold = Gold(base);
  else
    addGold();
  return reward;
}
