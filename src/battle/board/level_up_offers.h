// Creates the offers of a level-up, which are new heroes, higher levels of passive skills, or gold, and the content of
// boxes. If the player has chosen the same kind several times, the other kind is offered. If the board has only one
// free slot, only heroes are offered that complete a merge.
#pragma once

#include <vector>

#include "battle/board/board.h"
#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class LevelUpOffers {
 public:
  static constexpr int maxOffers = 3;

  // `level` is the level that was reached. `pickedTypes` are the kinds that the player has chosen so far, the latest
  // last.
  LevelUpOffers(const InGameStage& stage, int level, const std::vector<LevelUpDataInfoType>& pickedTypes);
  std::vector<LevelUpDataInfo> MakeOffers();

  // Creates the content of a hidden box.
  static BoxReward FillBox(const InGameStage& stage, const HiddenBoxData& box);

  // The average amount of gold that an offer gives in this battle.
  static BigInteger GetBaseGold(const InGameStage& stage);
  static BigInteger RollGold(const BigInteger& base);  // a random amount near `base`, for one offer

 private:
  // A hero of the deck, and how many heroes of step 1 are missing until one of the top step is on the board.
  struct Candidate {
    CharacterType hero;
    int missingBaseHeroes;
    // Whether one more hero of step 1 completes a merge.
    bool CompletesMerge() const { return missingBaseHeroes % InGameCharacterController::heroesToMerge == 1; }
    // Whether one more hero of step 2 completes a merge to the top step.
    bool CompletesTopMerge() const { return missingBaseHeroes == InGameCharacterController::GetBaseHeroCount(2); }
  };
  static std::vector<Candidate> FindCandidates(const InGameStage& stage);
  static void AddBoxHeroes(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& entries);
  void SetCandidates();
  void AddFrequentHero();
  void AddMergingHeroes();
  void AddOtherTypeAfterRepeats();
  void AddOffer(LevelUpDataInfo offer);
  void AddHero(size_t candidateIndex, int step);
  void AddRandomHero();
  void AddRandomPassive();
  int CountLastRepeats() const;  // how many times in a row the last type was chosen
  bool IsFull() const { return offers_.size() >= maxOffers; }
  bool RollsStep2() const;  // whether a relic turns the next hero into one of step 2

  const InGameStage& stage_;
  const int level_;
  const std::vector<LevelUpDataInfoType>& pickedTypes_;
  const bool isMergeTutorialDone_;
  std::vector<Candidate> candidates_;
  std::vector<PassiveSkillType> passives_;
  std::vector<LevelUpDataInfo> offers_;
};
