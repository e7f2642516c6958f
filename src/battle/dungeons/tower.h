// A floor of the endless tower. As in a normal stage, the heroes defend the wall, here against monsters of two earlier
// stages. The ground shows the floor's number, and the elements and debuffs that its monsters resist.
#pragma once

#include "battle/stage/in_game_stage.h"

class TextVisual;

class InGameStage_Dungeon_InfinityTower : public InGameStage {
 public:
  std::map<int, MonsterType> GetMonsterTypes() const override;
  void StrengthenMonster(MonsterData& row) const override;
  int GetIngredientCount(CurrencyType ingredient) const override;

  Ref<TextVisual> floorNumber;  // shows the floor's number
  Ref<Object> resistanceNotes;  // the center of the notes: one templates/stages/tower-note for each resistance
  float noteDistance = 2.4f;    // units between two notes
  FIELDS(floorNumber, resistanceNotes, noteDistance)

 protected:
  void Prepare() override;
  void SaveResult(bool isClear) override;

 private:
  void ShowNotes();
  void GrantFloorReward() const;
  // Unlocks the next floor and sends the player's progress to the leaderboard.
  void UpdateInfinityTower();
};
