// A floor of the endless tower. The monsters come from two stages that the player has already reached. The ground shows
// which elements and debuffs the monsters resist.
#pragma once

#include "battle/stage/in_game_stage.h"

class TextVisual;

class InGameStage_Dungeon_InfinityTower : public InGameStage {
 public:
  std::map<int, MonsterType> DetermineMonsterTypesByNumber() const override;
  void StrengthenMonster(MonsterData& row) const override;
  int GetIngredientDropCount(CurrencyType ingredient) const override;

  Ref<TextVisual> floorNumber;  // shows the floor's number
  Ref<Object> resistanceNotes;  // the parent of the notes on the ground, with one note for each resistance
  float noteDistance = 2.4f;    // units between two notes
  FIELDS(floorNumber, resistanceNotes, noteDistance)

 protected:
  void PrepareStage() override;
  void SaveResult(bool isClear) override;

 private:
  void ShowResistanceNotes();
  void GrantFloorReward() const;
  // Called after the first victory on this floor. Unlocks the next floor, and sends the victory to the leaderboard.
  void UpdateInfinityTower();
};
