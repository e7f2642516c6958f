// Plays a battle in the player's place: it collects, picks cards, takes boxes, and does with the board and the items
// what a player of its kind would do.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "foundation/values/ordered_map.h"

#define BOT_SKILLS(X)                                                                       \
  X(None, 0)                                                                                \
  X(Careless, 1) /* takes whatever card looks nice: heroes first, gladly with two stars */  \
  X(Sensible, 2) /* finishes what was begun, likes damage, and repairs a wall that burns */ \
  X(Expert,                                                                                 \
    3) /* weighs what each card adds, puts the strongest into the middle, uses a Heal and a Berserk that he owns */
ENUM(BotSkill, int, BOT_SKILLS)

class BattleBot : public Component {
 public:
  BotSkill skill = BotSkill::Sensible;
  void Play(InGameStage& stage);  // from the moment that it is loaded
  int Choices() const { return choices_; }

 protected:
  void Frame(float seconds) override;

 private:
  int Choose(const std::vector<LevelUpDataInfo>& offers) const;
  double Liking(const LevelUpDataInfo& offer) const;
  static double Sense(const LevelUpDataInfo& offer);
  static double Gain(const LevelUpDataInfo& offer);
  void UseActiveSkills() const;
  void Arrange() const;
  void UseItems();
  int choices_ = 0;
  float time_ = 0;
  bool hasHealed_ = false, hasRaged_ = false;
};
