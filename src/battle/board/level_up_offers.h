// Creates the offers of a level-up, and the content of boxes. An offer is a new hero, a higher level of a passive
// skill, or gold.
#pragma once

#include <vector>

#include "battle/board/board.h"
#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class LevelUpOffers {
 public:
  static constexpr int maxOffers = 3;

  // `level` is the new level. `chosenTypes` are the types of the offers that the player has chosen so far.
  LevelUpOffers(const InGameStage& stage, int level, const std::vector<LevelUpDataInfoType>& chosenTypes);
  std::vector<LevelUpDataInfo> MakeOffers();

  // Creates the content of a hidden box.
  static BoxReward RollBoxReward(const InGameStage& stage, const HiddenBoxData& box);

  // Returns how much gold a level-up offers on average in this battle.
  static BigInteger GetAverageGold(const InGameStage& stage);
  static BigInteger RollGold(const BigInteger& baseGold);  // returns a random amount near `baseGold`

 private:
  // A hero from the player's deck who can be offered.
  struct HeroCandidate {
    CharacterType hero;
    int step1HeroesMissingForMaxStep;  // see InGameCharacterController::CountStep1HeroesMissingForMaxStep
    // Returns whether the player needs only one more hero of step 1 to start a merge.
    bool CompletesMerge() const {
      return step1HeroesMissingForMaxStep % InGameCharacterController::heroesPerMerge == 1;
    }
    // Returns whether the player needs only one more hero of step 2 to merge three of them into a hero of step 3.
    bool CompletesMergeIntoStep3() const {
      return step1HeroesMissingForMaxStep == InGameCharacterController::GetStep1HeroesPerHero(2);
    }
  };
  static std::vector<HeroCandidate> FindHeroCandidates(const InGameStage& stage);
  static void AddHeroesToBox(const InGameStage& stage, int maxCount, std::vector<LevelUpDataInfo>& boxPrizes);
  void FillHeroCandidates();
  void AddHeroClosestToMaxStepInEarlyStages();
  void AddMergingHeroesForLastBoardSlot();
  void BalanceOfferTypes();
  void AddOffer(LevelUpDataInfo offer);
  void AddHero(size_t candidateIndex, int preferredStep);
  void AddRandomHero();
  void AddRandomPassiveSkill();
  int CountSameTypeChoicesInARow() const;  // returns how many of the last chosen offers were of the same kind
  bool IsFull() const { return offers_.size() >= maxOffers; }
  bool RollForStep2Hero() const;  // returns at random whether a relic raises the next hero to step 2

  const InGameStage& stage_;
  const int level_;
  const std::vector<LevelUpDataInfoType>& chosenOfferTypes_;
  const bool isMergeTutorialDone_;
  std::vector<HeroCandidate> heroCandidates_;             // the heroes that can still be offered
  std::vector<PassiveSkillType> passiveSkillCandidates_;  // the passive skills that can still be offered
  std::vector<LevelUpDataInfo> offers_;
};
