/*
 * Builds the offers of a level-up and rolls the content of boxes. For a level-up, MakeOffers works
 * on lists of candidate heroes and passive skills, and each candidate that is offered leaves its
 * list. The steps run in order of priority: the later ones fill the places that the earlier ones
 * left, and gold takes the rest. Boxes use static functions instead, in which the same hero or
 * skill can come up several times, so these keep their own counts of free slots and added levels.
 */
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

// `chosenTypes` needs at least one entry, because AddHeroClosestToMaxStepInEarlyStages reads its
// last one. InGameExpController starts its list with Character.
LevelUpOffers::LevelUpOffers(const InGameStage& stage, int level, const std::vector<LevelUpDataInfoType>& chosenTypes)
    : stage_(stage),
      level_(level),
      chosenOfferTypes_(chosenTypes),
      isMergeTutorialDone_(UserDataManager::IsClearTutorial(TutorialType::Tutorial_Evolution)),
      passiveSkillCandidates_(stage.Skill->GetEnableLevelUpPassiveSkillTypeList()) {}

// Call this once per object, because it uses up the candidates and moves the offers out.
// RerollOffers creates a new object for each try.
std::vector<LevelUpDataInfo> LevelUpOffers::MakeOffers() {
  FillHeroCandidates();
  AddHeroClosestToMaxStepInEarlyStages();
  // To keep the first stage simple, it offers no passive skill except Passive_HPRecovery.
  const bool isFirstStage = stage_.Setup.chapterNo == 1 && stage_.Setup.stageNo == 1;
  if (isFirstStage) {
    // std::erase returns the number of removed entries, so canHeal tells whether the skill was
    // still a candidate. It then returns as the only one in about 30% of the level-ups.
    const bool canHeal = std::erase(passiveSkillCandidates_, PassiveSkillType::Passive_HPRecovery) > 0;
    passiveSkillCandidates_.clear();
    if (canHeal && GetRandom().Float() > 0.7f) passiveSkillCandidates_.push_back(PassiveSkillType::Passive_HPRecovery);
  }
  // Up to level 5, skills appear only if the hero candidates do not fill all places. Surplus calls
  // of AddRandomHero do nothing.
  if (level_ <= 5) {
    for (int i = 0; i < maxOffers; ++i) AddRandomHero();
  } else {
    // Must run before BalanceOfferTypes: it empties heroCandidates_ when one slot is left, so that
    // no later step offers a hero who would fill the board.
    AddMergingHeroesForLastBoardSlot();
    BalanceOfferTypes();
  }
  // A round can add nothing, for example if it picks a skill while that list is empty. The loop
  // then rolls again, until the offers are full or both lists are empty.
  while (!IsFull() && !(heroCandidates_.empty() && passiveSkillCandidates_.empty())) {
    if (heroCandidates_.empty() || GetRandom().Float() < 0.5f)
      AddRandomPassiveSkill();
    else
      AddRandomHero();
  }
  while (!IsFull()) AddOffer({.Type = LevelUpDataInfoType::Gold, .Gold = RollGold(GetAverageGold(stage_))});
  return std::move(offers_);
}

// ---- heroes ----

std::vector<LevelUpOffers::HeroCandidate> LevelUpOffers::FindHeroCandidates(const InGameStage& stage) {
  std::vector<HeroCandidate> candidates;
  // Skips empty deck slots, which hold None, and heroes who need no more heroes of step 1 for the
  // highest step.
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const int step1HeroesMissingForMaxStep = stage.Board->CountStep1HeroesMissingForMaxStep(hero);
        hero != CharacterType::None && step1HeroesMissingForMaxStep > 0)
      candidates.push_back({hero, step1HeroesMissingForMaxStep});
  return candidates;
}

void LevelUpOffers::FillHeroCandidates() {
  // On a full board the list stays empty, so MakeOffers falls back to skills and gold.
  if (stage_.Board->GetBlankSlotCount() < 1) return;
  if (isMergeTutorialDone_) return void(heroCandidates_ = FindHeroCandidates(stage_));
  // Before the merge tutorial, all level-ups offer the same heroes. So the player soon has three heroes of the same
  // type, which can merge.
  std::vector<CharacterType> deck;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None) deck.push_back(hero);
  // Heroes who are not in the deck are removed, and other deck heroes fill the gaps in deck order.
  // Without Archer, the list is Knight, IceMage and the first other hero of the deck.
  std::vector<CharacterType> heroesToOffer{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  std::erase_if(heroesToOffer,
                [&](CharacterType hero) { return std::find(deck.begin(), deck.end(), hero) == deck.end(); });
  for (const CharacterType hero : deck)
    if (heroesToOffer.size() < maxOffers &&
        std::find(heroesToOffer.begin(), heroesToOffer.end(), hero) == heroesToOffer.end())
      heroesToOffer.push_back(hero);
  for (const CharacterType hero : heroesToOffer)
    heroCandidates_.push_back({hero, stage_.Board->CountStep1HeroesMissingForMaxStep(hero)});
}

// Offers the hero on the board who is closest to the highest step. This makes merges easy in the first two stages.
void LevelUpOffers::AddHeroClosestToMaxStepInEarlyStages() {
  const bool isEarlyStage = stage_.IsNormal() && stage_.Setup.chapterNo == 1 && stage_.Setup.stageNo <= 2;
  if (!isMergeTutorialDone_ || !isEarlyStage) return;
  const auto closestToMaxStep = std::min_element(
      heroCandidates_.begin(), heroCandidates_.end(), [](const HeroCandidate& a, const HeroCandidate& b) {
        return a.step1HeroesMissingForMaxStep < b.step1HeroesMissingForMaxStep;
      });
  // The list is empty if the board is full or no hero needs more copies.
  if (closestToMaxStep == heroCandidates_.end()) return;
  // A hero who is not on the board misses the full number. If the highest step takes 9 heroes of
  // step 1, one on the board leaves 8 missing, and 8 < 9.
  const bool isOnBoard =
      closestToMaxStep->step1HeroesMissingForMaxStep < InGameCharacterController::GetStep1HeroesPerHero(maxStep);
  if (!isOnBoard) return;
  // The Character entry at the start of InGameExpController's list counts too, so three hero
  // choices at the beginning already make four in a row.
  const bool hasChosenManyHeroes = chosenOfferTypes_.back() == Character && CountSameTypeChoicesInARow() >= 4;
  if (stage_.Setup.stageNo == 2 && hasChosenManyHeroes) return;
  AddHero(size_t(closestToMaxStep - heroCandidates_.begin()), RollForStep2Hero() ? 2 : 1);
}

// If only one slot is free, offers only heroes who can merge at once. Any other hero would fill the board.
void LevelUpOffers::AddMergingHeroesForLastBoardSlot() {
  if (stage_.Board->GetBlankSlotCount() != 1) return;
  // Returns the size of the list if no candidate matches. Callers must check this, because AddHero
  // does not check its index.
  const auto pickRandomCandidateIndex = [&](bool (HeroCandidate::*matches)() const) {
    std::vector<size_t> matchingIndices;
    for (size_t i = 0; i < heroCandidates_.size(); ++i)
      if ((heroCandidates_[i].*matches)()) matchingIndices.push_back(i);
    return matchingIndices.empty() ? heroCandidates_.size() : GetRandom().Pick(matchingIndices);
  };
  const size_t step3MergeIndex = pickRandomCandidateIndex(&HeroCandidate::CompletesMergeIntoStep3);
  if (step3MergeIndex < heroCandidates_.size() && RollForStep2Hero()) AddHero(step3MergeIndex, 2);
  while (!IsFull()) {
    // Searches again in each round, because AddHero erases a candidate and so shifts the indices
    // behind it.
    const size_t mergeIndex = pickRandomCandidateIndex(&HeroCandidate::CompletesMerge);
    if (mergeIndex >= heroCandidates_.size()) break;
    AddHero(mergeIndex, 1);
  }
  heroCandidates_.clear();  // the remaining heroes would fill the last slot
}

// If the player has chosen several heroes in a row, offers passive skills. If he has chosen several passive skills in a
// row, offers heroes.
void LevelUpOffers::BalanceOfferTypes() {
  constexpr int heroesOnHalfFullBoard = 8;
  // Two heroes in a row add 1 skill offer, and three add 2. The cap leaves a place for another
  // type after longer rows. A row of Gold choices also leads to skills.
  if (chosenOfferTypes_.size() >= 2)
    for (int otherTypeOffersToAdd = std::min(CountSameTypeChoicesInARow() - 1, maxOffers - 1); otherTypeOffersToAdd > 0;
         --otherTypeOffersToAdd)
      chosenOfferTypes_.back() == Skill ? AddRandomHero() : AddRandomPassiveSkill();
  const bool hasHeroOffer = std::ranges::any_of(offers_, [](const auto& offer) { return offer.Type == Character; });
  // Does nothing if no candidate is left, for example after AddMergingHeroesForLastBoardSlot has
  // cleared the list.
  if (!hasHeroOffer && stage_.Board->GetCharacterCount() < heroesOnHalfFullBoard) AddRandomHero();
}

// Counts backwards from the latest choice: Character, Skill, Skill gives 2. An empty list gives 0.
int LevelUpOffers::CountSameTypeChoicesInARow() const {
  int choiceCount = 0;
  for (auto choice = chosenOfferTypes_.rbegin();
       choice != chosenOfferTypes_.rend() && *choice == chosenOfferTypes_.back(); ++choice)
    ++choiceCount;
  return choiceCount;
}

// The relic ability is a percentage: 5 gives a chance of 0.05, and 0 never succeeds.
bool LevelUpOffers::RollForStep2Hero() const {
  return GetRandom().Float() < RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_2StarHero) / 100;
}

// ---- adding offers ----

void LevelUpOffers::AddOffer(LevelUpDataInfo offer) {
  if (IsFull()) return;
  // Mixes the order, so that the place of an offer does not show which step added it. With 2
  // offers the index is 0, 1 or 2, and 2 appends. Before the merge tutorial is done, the order
  // stays fixed.
  const int insertIndex = isMergeTutorialDone_ ? GetRandom().Int(0, int(offers_.size()) + 1) : int(offers_.size());
  offers_.insert(offers_.begin() + insertIndex, std::move(offer));
}

// Offers a hero of step `preferredStep`, which is 1 or 2. A hero of step 2 is worth three heroes of step 1. If the
// player needs fewer than three to complete a hero of step 3, offers a hero of step 1 instead.
void LevelUpOffers::AddHero(size_t candidateIndex, int preferredStep) {
  // Copies the candidate, because the next line erases it from the list.
  const auto [hero, step1HeroesMissingForMaxStep] = heroCandidates_[candidateIndex];
  heroCandidates_.erase(heroCandidates_.begin() + long(candidateIndex));
  const bool isStepTooHigh =
      step1HeroesMissingForMaxStep < InGameCharacterController::GetStep1HeroesPerHero(preferredStep);
  // Type keeps its default, which must be Character for BalanceOfferTypes and GrantReward to treat
  // the offer as a hero.
  AddOffer({.Character = hero, .Level = isStepTooHigh ? 1 : preferredStep});
}

void LevelUpOffers::AddRandomHero() {
  if (IsFull() || heroCandidates_.empty()) return;
  // Before the merge tutorial is done, always takes the first candidate, so the order from
  // FillHeroCandidates decides.
  const size_t candidateIndex = isMergeTutorialDone_ ? size_t(GetRandom().Int(0, int(heroCandidates_.size()))) : 0;
  // Checked before AddHero removes the candidate. With exactly three candidates, only the first of
  // them can be offered at step 2 here.
  const bool canOfferStep2 = heroCandidates_.size() >= 3;
  AddHero(candidateIndex, canOfferStep2 && RollForStep2Hero() ? 2 : 1);
}

void LevelUpOffers::AddRandomPassiveSkill() {
  if (IsFull() || passiveSkillCandidates_.empty()) return;
  const PassiveSkillType skill = GetRandom().Pick(passiveSkillCandidates_);
  std::erase(passiveSkillCandidates_, skill);
  // Shows the level that the skill will have after the choice, one above the current one.
  AddOffer({.Type = Skill, .Skill = skill, .Level = stage_.Skill->GetPassiveSkillLevel(skill) + 1});
}

// ---- gold ----

namespace {
// Returns the average amount of gold that a level-up offers in a dungeon. `variablePrefix` selects the dungeon:
// "InfinityTower" or "Rift".
BigInteger GetDungeonGold(const std::string& variablePrefix, int level) {
  const auto readAmount = [&](const char* variableSuffix) {
    const TableDungeonData_Variable* variable =
        Table_Dungeon::Instance()->GetDungeonVariable(variablePrefix + variableSuffix);
    // A variable that is not in the table counts as 0.
    return variable ? variable->GetAmountBigInteger() : BigInteger(0);
  };
  // The first level gets no increase. With a base of 100 and an increase of 20, level 4 gives 100
  // + 20 * 3 = 160.
  return readAmount("_DropGold") + readAmount("_Increase_Gold") * (level - 1);
}
}  // namespace

BigInteger LevelUpOffers::GetAverageGold(const InGameStage& stage) {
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
    // These types return a random amount at once, without a table value or a relic bonus.
    case StageType::All: return GetRandom().Int(100, 500);
  }
  // A relic ability of 25 gives (25 + 100) / 100 = 1.25 times the base.
  return Function::MoneyFormatter::ScaleToBigInteger(base, (RelicManager::GetRelicAbility(relic) + 100) / 100);
}

BigInteger LevelUpOffers::RollGold(const BigInteger& baseGold) {
  // The range holds the lowest and the highest factor: 0.8 and 1.2 turn 1000 into 800 to 1200.
  const Vec2 range = GameConfigManager::Instance()->GoldRatioRange;
  return Function::MoneyFormatter::ScaleToBigInteger(baseGold, GetRandom().Float(range.x, range.y));
}

// ---- boxes ----

// Adds up to `maxCount` heroes of step 1 to the box. When only one slot of the board is left, adds only a hero who can
// merge at once.
void LevelUpOffers::AddHeroesToBox(const InGameStage& stage, int maxCount, std::vector<LevelUpDataInfo>& boxPrizes) {
  // A merge turns several heroes into one, so three heroes free two slots. While merges are
  // paused, the box must not count on these slots.
  const int slotsFreedByMerge = stage.Board->AreMergesPaused() ? 0 : InGameCharacterController::heroesPerMerge - 1;
  int freeSlots = stage.Board->GetBlankSlotCount();
  std::vector<HeroCandidate> candidates = FindHeroCandidates(stage);
  for (; maxCount > 0 && freeSlots > 0; --maxCount) {
    // Holds pointers into `candidates`, which therefore must not grow or shrink in this loop. A
    // chosen hero stays in it and can be picked again.
    std::vector<HeroCandidate*> fittingCandidates;
    for (HeroCandidate& candidate : candidates)
      if (candidate.step1HeroesMissingForMaxStep > 0 && (freeSlots > 1 || candidate.CompletesMerge()))
        fittingCandidates.push_back(&candidate);
    if (fittingCandidates.empty()) return;
    HeroCandidate& chosen = *GetRandom().Pick(fittingCandidates);
    boxPrizes.push_back({.Character = chosen.hero});
    // The hero takes one slot, and a completed merge gives slots back: 1 free slot becomes 1 + 2 -
    // 1 = 2.
    freeSlots += (chosen.CompletesMerge() ? slotsFreedByMerge : 0) - 1;
    // Follows the merge check above, which concerns the state before this hero joins. The next
    // round then counts him as if he were on the board.
    --chosen.step1HeroesMissingForMaxStep;
  }
}

namespace {
void AddPassiveSkillsToBox(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& boxPrizes) {
  std::vector<PassiveSkillType> passives = stage.Skill->GetEnableLevelUpPassiveSkillTypeList();
  // The skill's real level rises only when the box is granted, so this map counts the levels added
  // here. A skill at level 2 that is picked twice appears with levels 3 and 4.
  OrderedMap<PassiveSkillType, int> addedLevels;
  for (; count > 0 && !passives.empty(); --count) {
    const PassiveSkillType skill = GetRandom().Pick(passives);
    const int level = stage.Skill->GetPassiveSkillLevel(skill) + ++addedLevels[skill];
    boxPrizes.push_back({.Type = Skill, .Skill = skill, .Level = level});
    if (level >= Table_Skill::Instance()->GetPassSkillMaxLv(skill)) std::erase(passives, skill);
  }
}
}  // namespace

BoxReward LevelUpOffers::RollBoxReward(const InGameStage& stage, const HiddenBoxData& box) {
  const int count = box.GetCount();
  BoxReward reward{.id = box.ID, .isLucky = box.LuckyBox};
  int heroes = 0, passives = 0;
  switch (box.BoxType) {
    case BoxType::Hero: heroes = count; break;
    case BoxType::Passive: passives = count; break;
    // Rolls 0 to `count` heroes but keeps at most 4, and skills take the rest: a roll of 5 out of
    // 5 gives 4 heroes and 1 skill.
    case BoxType::Both: heroes = std::min(GetRandom().Int(0, count + 1), 4), passives = count - heroes; break;
    case BoxType::Tuto: {
      const PassiveSkillType regeneration = PassiveSkillType::Passive_HPRegenerationUp;
      const int level = stage.Skill->GetPassiveSkillLevel(regeneration) + 1;
      if (level <= Table_Skill::Instance()->GetPassSkillMaxLv(regeneration))
        reward.prizes.push_back({.Type = Skill, .Skill = regeneration, .Level = level});
      else
        passives = 1;  // the regeneration is at its highest level, so the box contains another skill
      heroes = std::min(count, 3);
      break;
    }
    case BoxType::None: break;
  }
  AddHeroesToBox(stage, heroes, reward.prizes);
  AddPassiveSkillsToBox(stage, passives, reward.prizes);
  const BigInteger base = GetAverageGold(stage);
  // Each call rolls its own amount. Gold replaces the heroes and skills that did not fit, so the
  // box has at least `count` prizes.
  const auto addGold = [&] { reward.prizes.push_back({.Type = LevelUpDataInfoType::Gold, .Gold = RollGold(base)}); };
  while (int(reward.prizes.size()) < count) addGold();
  // A lucky box keeps this extra gold apart from its prizes, while other boxes get one more gold
  // prize. InGameExpController treats a box without prizes as closed.
  if (box.LuckyBox)
    reward.gold = RollGold(base);
  else
    addGold();
  return reward;
}
