// The levels of a battle: collected experience, the choices at a level-up, and the boxes. This class creates the offers
// and grants what was chosen. A screen or a bot makes the choice with ChooseOffer, RerollOffers and GrantOpenBox.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class ExprienceObject;

class InGameExpController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  void GenerateExp(Vec2 position, float exp);  // drops an orb, if `exp` isn't 0
  void CountKill();
  void CollectExp();
  void ArriveExp(ExprienceObject& orb);
  void SetLv();  // updates the experience that the next level needs
  // Opens a choice if there is enough experience and the player can act; called again in each frame.
  void CheckLevelUp();
  // For this time, no choice and no box opens, so that the player can watch an animation.
  void DelayChoices(float seconds);
  bool AreChoicesDelayed() const { return choiceDelay_ > 0 && !IsWon(); }

  // ---- the open choice ----
  const std::vector<LevelUpDataInfo>& GetOffers() const { return offers_; }  // empty if no choice is open
  // Replaces the offers; false if no reroll is left.
  bool RerollOffers();
  void ChooseOffer(int index);  // grants the offer and ends the choice

  // ---- the open box ----
  // Opens a box. `paidGold` is the part of its gold that was granted before.
  void OpenPopup_Box(const HiddenBoxData& box, const BigInteger& paidGold = 0);
  const BoxReward& GetOpenBox() const { return box_; }  // has no entries if no box is open
  // Grants the open box's gold a second time, for an advert. Returns false if that was done before.
  bool DoubleBoxGold();
  void GrantOpenBox();  // grants the open box's heroes and skills, and closes it
  void GrantBoxGold();  // grants the gold of all boxes that aren't opened yet

  Vec2 GetRandomMapPosition() const;

  float CurrentExp = 0, MaxExp = 0;
  int CurLv = 0, KillCount = 0;

  int startLv = 1;  // the orbs on the field at the start are enough to reach this level
  Rect startGenerateExpRect{{-3, -1}, {3, 4}};
  float choiceInterval = 2;  // seconds between two choices, in which the player sees the effect of the first
  FIELDS(startLv, startGenerateExpRect, choiceInterval)

 private:
  void Frame(float seconds) override;
  bool IsWon() const;
  void CollectOutGameExp(float time);
  void GrantReward(const LevelUpDataInfo& reward);
  BigInteger GrantGold(const BoxReward& box, const BigInteger& paidGold = 0);
  std::vector<ExprienceObject*> orbs_;
  std::vector<LevelUpDataInfo> offers_;
  BoxReward box_;
  bool isBoxDoubled_ = false;
  std::vector<LevelUpDataInfoType> pickedTypes_{LevelUpDataInfoType::Character};
  bool isOutGameExpGranted_ = false;
  Subscription timeSubscription_;
  float choiceDelay_ = 0;  // remaining seconds in which no choice opens
};
