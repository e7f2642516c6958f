// The weekly rift. The battle uses a random stage that the player has already reached, but with other monsters. The
// player keeps his rift points even if he loses.
#pragma once

#include "battle/board/drops.h"
#include "tables/stage.h"

class ClipPlayer;

class InGameStage_Dungeon_Rift : public InGameStage {
 public:
  std::map<int, MonsterType> DetermineMonsterTypesByNumber() const override;
  void StrengthenMonster(MonsterData& row) const override;
  int GetIngredientDropCount(CurrencyType) const override { return 0; }
  std::pair<CurrencyType, BigInteger> GetRewardSoFar() const override;

  std::vector<std::string> placeTemplates;    // the template in templates/stages/places for each chapter
  std::vector<std::string> hiddenPlaceParts;  // the names of objects in these templates that the rift doesn't show
  Ref<ClipPlayer> victoryTransition;          // closes the veil after a victory
  float resultDelay = 1.2f;                   // seconds from a victory until the result page opens
  FIELDS(placeTemplates, hiddenPlaceParts, victoryTransition, resultDelay)

 protected:
  void PrepareStage() override;
  void SaveResult(bool isClear) override;

 private:
  void OnLevelCleared();
  // Sends the unsent rift points to the leaderboard, and then opens the result page.
  void UpdateRiftPoint(bool isClear);
  InGameStageInfoData riftInfo_;  // the rift's row in Table_InGameStage, but with the duration of the random stage
};

// Drops a few rift points at a time, evenly over the whole battle.
class InGameDropItemController_Rift : public InGameDropItemController {
 public:
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override;
  void AddCurrency(CurrencyType type, const BigInteger& value) override;

 private:
  BigInteger RollPointsToDrop();
  BigInteger totalPoints_, remainingPoints_;
  int droppedPortionCount_ = 0;
};
