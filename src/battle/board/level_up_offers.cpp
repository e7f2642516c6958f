#include "battle/board/level_up_offers.h"

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/player_skills.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"

using enum LevelUpDataInfoType;

LevelUpOffers::LevelUpOffers(const InGameStage& stage, int level, const std::vector<LevelUpDataInfoType>& pickedTypes)
    : stage_(stage),
      level_(level),
      pickedTypes_(pickedTypes),
      isMergeTutorialDone_(UserDataManager::IsClearTutorial(TutorialType::Tutorial_Evolution)),
      passives_(stage.Skill->GetEnableLevelUpPassiveSkillTypeList()) {}

std::vector<LevelUpDataInfo> LevelUpOffers::MakeOffers() {
  SetCandidates();
  AddFrequentHero();
  // The first stage teaches heroes, so it offers no passive skills but healing.
  if (stage_.Setup.chapterNo == 1 && stage_.Setup.stageNo == 1) {
    const bool canHeal = std::erase(passives_, PassiveSkillType::Passive_HPRecovery) > 0;
    passives_.clear();
    if (canHeal && GetRandom().Float() > 0.7f) passives_.push_back(PassiveSkillType::Passive_HPRecovery);
  }
  if (level_ <= 5) {
    for (int i = 0; i < maxOffers; ++i) AddRandomHero();
  } else {
    AddMergingHeroes();
    AddOtherTypeAfterRepeats();
  }
  while (!IsFull() && !(candidates_.empty() && passives_.empty())) {
    if (candidates_.empty() || GetRandom().Float() < 0.5f)
      AddRandomPassive();
    else
      AddRandomHero();
  }
  while (!IsFull()) AddOffer({.Type = LevelUpDataInfoType::Gold, .Gold = RollGold(GetBaseGold(stage_))});
  return std::move(offers_);
}

// ---- heroes ----

std::vector<LevelUpOffers::Candidate> LevelUpOffers::FindCandidates(const InGameStage& stage) {
  std::vector<Candidate> candidates;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const int missing = stage.Board->GetMissingBaseHeroes(hero); hero != CharacterType::None && missing > 0)
      candidates.push_back({hero, missing});
  return candidates;
}

void LevelUpOffers::SetCandidates() {
  if (stage_.Board->GetBlankSlotCount() < 1) return;
  if (isMergeTutorialDone_) return void(candidates_ = FindCandidates(stage_));
  // Until the tutorial on merging is done, always the same three heroes are offered, so that the player soon has three
  // matching ones.
  std::vector<CharacterType> deck;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None) deck.push_back(hero);
  std::vector<CharacterType> starters{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  std::erase_if(starters, [&](CharacterType hero) { return std::find(deck.begin(), deck.end(), hero) == deck.end(); });
  for (const CharacterType hero : deck)
    if (starters.size() < maxOffers && std::find(starters.begin(), starters.end(), hero) == starters.end())
      starters.push_back(hero);
  for (const CharacterType hero : starters) candidates_.push_back({hero, stage_.Board->GetMissingBaseHeroes(hero)});
}

// In the first two stages, the most frequent hero on the board is always among the offers, unless the player has just
// chosen four heroes in a row.
void LevelUpOffers::AddFrequentHero() {
  if (!isMergeTutorialDone_ || !stage_.IsNormal() || stage_.Setup.chapterNo != 1 || stage_.Setup.stageNo > 2) return;
  const auto mostFrequent = std::min_element(
      candidates_.begin(), candidates_.end(),
      [](const Candidate& a, const Candidate& b) { return a.missingBaseHeroes < b.missingBaseHeroes; });
  if (mostFrequent == candidates_.end() ||
      mostFrequent->missingBaseHeroes >= InGameCharacterController::GetBaseHeroCount(maxStep))
    return;
  if (stage_.Setup.stageNo == 2 && pickedTypes_.back() == Character && pickedTypes_.size() >= 2 &&
      CountLastRepeats() >= 4)
    return;
  AddHero(size_t(mostFrequent - candidates_.begin()), RollsStep2() ? 2 : 1);
}

// If only one slot is free, offers only heroes that complete a merge, because a merge frees two slots.
void LevelUpOffers::AddMergingHeroes() {
  if (stage_.Board->GetBlankSlotCount() != 1) return;
  const auto pickCandidate = [&](bool (Candidate::*completes)() const) {
    std::vector<size_t> fittingIndices;
    for (size_t i = 0; i < candidates_.size(); ++i)
      if ((candidates_[i].*completes)()) fittingIndices.push_back(i);
    return fittingIndices.empty() ? candidates_.size() : GetRandom().Pick(fittingIndices);
  };
  const size_t topIndex = pickCandidate(&Candidate::CompletesTopMerge);
  if (topIndex < candidates_.size() && RollsStep2()) AddHero(topIndex, 2);
  for (size_t nextIndex; !IsFull() && (nextIndex = pickCandidate(&Candidate::CompletesMerge)) < candidates_.size();)
    AddHero(nextIndex, 1);
  candidates_.clear();
}

// If the player has chosen the same type several times, offers the other type. While the board is less than half full,
// at least one offer is a hero, because three small bonuses are no real choice.
void LevelUpOffers::AddOtherTypeAfterRepeats() {
  constexpr int halfFullCount = 8;
  if (pickedTypes_.size() >= 2)
    for (int count = std::min(CountLastRepeats() - 1, maxOffers - 1); count > 0; --count)
      pickedTypes_.back() == Skill ? AddRandomHero() : AddRandomPassive();
  if (stage_.Board->GetCharacterCount() < halfFullCount &&
      !std::ranges::any_of(offers_, [](const auto& offer) { return offer.Type == Character; }))
    AddRandomHero();
}

int LevelUpOffers::CountLastRepeats() const {
  int repeats = 0;
  for (auto type = pickedTypes_.rbegin(); type != pickedTypes_.rend() && *type == pickedTypes_.back(); ++type)
    ++repeats;
  return repeats;
}

bool LevelUpOffers::RollsStep2() const {
  return GetRandom().Float() < RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_2StarHero) / 100;
}

// ---- the list ----

void LevelUpOffers::AddOffer(LevelUpDataInfo offer) {
  if (IsFull()) return;
  const int index = isMergeTutorialDone_ ? GetRandom().Int(0, int(offers_.size()) + 1) : int(offers_.size());
  offers_.insert(offers_.begin() + index, std::move(offer));
}

// Offers the hero at step 1 if a hero of `step` counts for more base heroes than are still missing to the top step. The
// surplus could never merge and would keep its slot until the end.
void LevelUpOffers::AddHero(size_t candidateIndex, int step) {
  const auto [hero, missing] = candidates_[candidateIndex];
  candidates_.erase(candidates_.begin() + long(candidateIndex));
  AddOffer({.Character = hero, .Level = missing < InGameCharacterController::GetBaseHeroCount(step) ? 1 : step});
}

void LevelUpOffers::AddRandomHero() {
  if (IsFull() || candidates_.empty()) return;
  const size_t next = isMergeTutorialDone_ ? size_t(GetRandom().Int(0, int(candidates_.size()))) : 0;
  AddHero(next, candidates_.size() >= 3 && RollsStep2() ? 2 : 1);
}

void LevelUpOffers::AddRandomPassive() {
  if (IsFull() || passives_.empty()) return;
  const PassiveSkillType skill = GetRandom().Pick(passives_);
  std::erase(passives_, skill);
  AddOffer({.Type = Skill, .Skill = skill, .Level = stage_.Skill->GetPassiveSkillLevel(skill) + 1});
}

// ---- gold ----

namespace {
// Returns the average gold of an offer in the tower or the rift, which grows with each level.
BigInteger GetDungeonGold(const std::string& dungeon, int level) {
  const auto amount = [&](const char* name) {
    const TableDungeonData_Variable* row = Table_Dungeon::Instance()->GetDungeonVariable(dungeon + name);
    return row ? row->GetAmountBigInteger() : BigInteger(0);
  };
  return amount("_DropGold") + amount("_Increase_Gold") * (level - 1);
}
}  // namespace

BigInteger LevelUpOffers::GetBaseGold(const InGameStage& stage) {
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
      base = GetDungeonGold("InfinityTower", stage.Setup.stageNo), relic = IG_Gold_Extra_Dungeon_InfinityTower;
      break;
    case StageType::Dungeon_Rift:
      base = GetDungeonGold("Rift", stage.Setup.stageNo), relic = IG_Gold_Extra_Dungeon_Rift;
      break;
    case StageType::Dungeon_Stone:
    case StageType::Dungeon_Gold:
    case StageType::Dungeon_Ingredient:
    case StageType::All: return GetRandom().Int(100, 500);
  }
  return Function::MoneyFormatter::ScaleToBigInteger(base, (RelicManager::GetRelicAbility(relic) + 100) / 100);
}

BigInteger LevelUpOffers::RollGold(const BigInteger& base) {
  const Vec2 range = GameConfigManager::Instance()->GoldRatioRange;
  return Function::MoneyFormatter::ScaleToBigInteger(base, GetRandom().Float(range.x, range.y));
}

// ---- boxes ----

// Adds up to `count` heroes of step 1, as far as there are free slots for them. A hero that completes a merge frees two
// slots. The last free slot is kept for such a hero, because a full board of pairs could never merge again.
void LevelUpOffers::AddBoxHeroes(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& entries) {
  const int freedSlots = stage.Board->AreMergesPaused() ? 0 : InGameCharacterController::heroesToMerge - 1;
  int freeSlots = stage.Board->GetBlankSlotCount();
  std::vector<Candidate> candidates = FindCandidates(stage);
  for (; count > 0 && freeSlots > 0; --count) {
    std::vector<Candidate*> fittingCandidates;
    for (Candidate& candidate : candidates)
      if (candidate.missingBaseHeroes > 0 && (freeSlots > 1 || candidate.CompletesMerge()))
        fittingCandidates.push_back(&candidate);
    if (fittingCandidates.empty()) return;
    Candidate& next = *GetRandom().Pick(fittingCandidates);
    entries.push_back({.Character = next.hero});
    freeSlots += (next.CompletesMerge() ? freedSlots : 0) - 1;
    --next.missingBaseHeroes;
  }
}

namespace {
void AddBoxPassives(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& entries) {
  std::vector<PassiveSkillType> passives = stage.Skill->GetEnableLevelUpPassiveSkillTypeList();
  OrderedMap<PassiveSkillType, int> addedLevels;
  for (; count > 0 && !passives.empty(); --count) {
    const PassiveSkillType skill = GetRandom().Pick(passives);
    const int level = stage.Skill->GetPassiveSkillLevel(skill) + ++addedLevels[skill];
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
    case BoxType::Both: heroes = std::min(GetRandom().Int(0, count + 1), 4), passives = count - heroes; break;
    case BoxType::Tuto: {
      const PassiveSkillType regeneration = PassiveSkillType::Passive_HPRegenerationUp;
      const int level = stage.Skill->GetPassiveSkillLevel(regeneration) + 1;
      if (level <= Table_Skill::Instance()->GetPassSkillMaxLv(regeneration))
        reward.entries.push_back({.Type = Skill, .Skill = regeneration, .Level = level});
      else
        passives = 1;  // the regeneration is at its highest level, so the box contains another skill
      heroes = std::min(count, 3);
      break;
    }
    case BoxType::None: break;
  }
  AddBoxHeroes(stage, heroes, reward.entries);
  AddBoxPassives(stage, passives, reward.entries);
  const BigInteger base = GetBaseGold(stage);
  const auto addGold = [&] { reward.entries.push_back({.Type = LevelUpDataInfoType::Gold, .Gold = RollGold(base)}); };
  while (int(reward.entries.size()) < count) addGold();
  if (box.LuckyBox)
    reward.gold = RollGold(base);
  else
    addGold();
  return reward;
}
