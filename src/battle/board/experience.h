// The player's level in a battle, which starts at 0. At each level-up, he chooses one of three offers.
// InGameExpController also opens the boxes that the player collects.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class ExprienceObject;

class InGameExpController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;

  void GenerateExp(Vec2 position, float exp);  // drops an orb with this experience; does nothing if `exp` is 0
  void CountKill();
  // Lets all orbs fly to the player's portrait. ArriveExp then adds their experience.
  void CollectExp();
  // Adds the experience of this orb, unless the battle is over. This can raise the player's level in the battle.
  void ArriveExp(ExprienceObject& orb);
  void SetLv();  // reads how much experience the next level needs, and updates the display
  // If the player has enough experience, raises his level and lets him choose an offer.
  void CheckLevelUp();
  // Prevents level-up choices and boxes from opening for this many game seconds.
  void DelayLevelUpChoicesAndBoxes(float seconds);
  bool AreChoicesDelayed() const { return choiceDelay_ > 0 && !IsBattleAboutToEnd(); }

  // ---- the open choice ----
  const std::vector<LevelUpDataInfo>& GetOffers() const { return offers_; }  // empty if no choice is open
  // Uses a reroll to replace the offers. Returns false if the player has no reroll left.
  bool RerollOffers();
  void ChooseOffer(int offerIndex);  // grants the offer and ends the choice

  // ---- the open box ----
  // Opens a box and shows its content. `alreadyGrantedGold` is gold that the player has already received from this box.
  void OpenPopup_Box(const HiddenBoxData& box, const BigInteger& alreadyGrantedGold = 0);
  const BoxReward& GetOpenBox() const { return openedBox_; }  // has no prizes if no box is open
  // Grants the gold of the open box a second time. Returns false if the player has already doubled the gold.
  bool DoubleBoxGold();
  void GrantHeroesAndSkillsAndCloseBox();
  void GrantGoldOfUnopenedBoxes();

  Vec2 GetRandomMapPosition() const;

  float CurrentExp = 0, MaxExp = 0;
  int CurLv = 0, KillCount = 0;

  int levelAfterStartingChoices = 1;  // the level that the player reaches with the orbs at the start of the battle
  Rect startGenerateExpRect{{-3, -1}, {3, 4}};
  float delayAfterChoice = 2;  // seconds after a choice until the next choice opens
  FIELDS(levelAfterStartingChoices, startGenerateExpRect, delayAfterChoice)

 private:
  void OnUpdate(float seconds) override;
  bool IsBattleAboutToEnd() const;
  void CollectOutGameExp(float battleSeconds);
  void GrantReward(const LevelUpDataInfo& reward);
  BigInteger GrantBoxGold(const BoxReward& box, const BigInteger& alreadyGrantedGold = 0);
  std::vector<ExprienceObject*> orbs_;
  std::vector<LevelUpDataInfo> offers_;
  BoxReward openedBox_;
  bool isBoxGoldDoubled_ = false;
  std::vector<LevelUpDataInfoType> chosenOfferTypes_{LevelUpDataInfoType::Character};
  bool isAccountExpGranted_ = false;
  Subscription timeSubscription_;
  float choiceDelay_ = 0;  // remaining seconds in which no choice opens
};
