// Plays a battle instead of the player: collects drops, chooses cards, takes boxes, and uses the board and the items.
// Its BotSkill decides how well it plays.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "foundation/values/ordered_map.h"

#define BOT_SKILLS(X)                                                                              \
  X(None, 0)                                                                                       \
  X(Careless, 1) /* prefers heroes, mostly those with two stars, and otherwise chooses randomly */ \
  X(Sensible, 2) /* completes merges, prefers damage, and repairs the wall when it burns */        \
  X(Expert, 3)   /* calculates the value of each card, moves the strongest hero to the center, uses items */
ENUM(BotSkill, int, BOT_SKILLS)

class BattleBot : public Component {
 public:
  BotSkill skill = BotSkill::Sensible;
  void Play(InGameStage& stage);                       // call it when the stage has loaded
  int GetChoiceCount() const { return choiceCount_; }  // the number of cards and boxes until now

 protected:
  void OnUpdate(float seconds) override;

 private:
  int ChooseOffer(const std::vector<LevelUpDataInfo>& offers) const;
  double RateCarelessly(const LevelUpDataInfo& offer) const;
  static double RateSensibly(const LevelUpDataInfo& offer);
  static double RateExactly(const LevelUpDataInfo& offer);
  void UseActiveSkills() const;
  void MoveStrongestToCenter() const;
  void UseItems();
  int choiceCount_ = 0;
  float timeSinceAction_ = 0;
  bool hasUsedHeal_ = false, hasUsedBerserk_ = false;
};
