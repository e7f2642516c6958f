// The weekly rift. It uses the place and the waves of a random stage that the player has reached, behind a torn veil,
// with other monsters. The player keeps the rift points as soon as he has collected them, however the battle ends.
#pragma once

#include "battle/board/drops.h"
#include "tables/stage.h"

class ClipPlayer;

class InGameStage_Dungeon_Rift : public InGameStage {
 public:
  std::map<int, MonsterType> GetMonsterTypes() const override;
  void StrengthenMonster(MonsterData& row) const override;
  int GetIngredientCount(CurrencyType) const override { return 0; }
  std::pair<CurrencyType, BigInteger> GetRewardSoFar() const override;

  std::vector<std::string> placeTemplates;  // the template in templates/stages/places for each chapter
  // The names of the template's objects that are hidden, because the veil's tear covers them.
  std::vector<std::string> hiddenParts;
  Ref<ClipPlayer> veil;      // its clip plays after a victory
  float closingTime = 1.2f;  // seconds before the result is shown
  FIELDS(placeTemplates, hiddenParts, veil, closingTime)

 protected:
  void Prepare() override;
  void SaveResult(bool isClear) override;

 private:
  void SaveClearedLevel();
  void UpdateRiftPoint(bool isClear);
  InGameStageInfoData info_;  // the rift's table row, with the duration of the stage whose waves it uses
};

// Drops the rift points over the whole battle, more by the elapsed time than by the number of dead monsters.
class InGameDropItemController_Rift : public InGameDropItemController {
 public:
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override;
  void AddCurrency(CurrencyType type, const BigInteger& value) override;

 private:
  BigInteger RollNextPortion();
  BigInteger totalPoints_, remainingPoints_;
  int droppedPortions_ = 0;
};
