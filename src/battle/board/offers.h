// What a level-up offers: heroes that join, passive skills that grow, or gold. If the player has picked the same kind
// several times, the other kind is offered. On a nearly full board only heroes are offered that complete a merge.
#pragma once

#include <vector>

#include "battle/board/board.h"
#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class LevelUpOffers {
 public:
  static constexpr int maxOffers = 3;

  // `level` is the one that was reached; `picks` are the kinds that were chosen so far, the latest last.
  LevelUpOffers(const InGameStage& stage, int level, const std::vector<LevelUpDataInfoType>& picks);
  std::vector<LevelUpDataInfo> Make();

  // What a hidden box holds.
  static BoxReward FillBox(const InGameStage& stage, const HiddenBoxData& box);

  static BigInteger GoldBase(const InGameStage& stage);  // what a battle's gold is counted in
  static BigInteger Gold(const BigInteger& base);        // one gain

 private:
  // A hero of the deck and his room: how many of step 1 are missing to the end of all merges.
  struct Candidate {
    CharacterType hero;
    int missingBaseHeroes;
    bool CompletesMerge() const {
      return missingBaseHeroes % InGameCharacterController::heroesToMerge == 1;
    }  // two of step 1 wait
    bool CompletesTopMerge() const {
      return missingBaseHeroes == InGameCharacterController::GetBaseHeroCount(2);
    }  // two of step 2 wait
  };
  static std::vector<Candidate> Candidates(const InGameStage& stage);
  static void AddBoxHeroes(const InGameStage& stage, int count, std::vector<LevelUpDataInfo>& entries);
  void FindCandidates();
  void OfferForced();
  void OfferMerges();
  void BalanceRepeats();
  void Add(LevelUpDataInfo offer);
  void AddHero(size_t candidate, int step);
  void AddHero();
  void AddPassive();
  int RunOfLastPick() const;
  bool IsFull() const { return made_.size() >= maxOffers; }
  bool RollsStep2() const;

  const InGameStage& stage_;
  const int level_;
  const std::vector<LevelUpDataInfoType>& picks_;
  const bool isMergeTutorialDone_;  // the lesson on merges is over
  std::vector<Candidate> candidates_;
  std::vector<PassiveSkillType> passives_;
  std::vector<LevelUpDataInfo> made_;
};
