// A floor of the endless tower: the wall is held, as in a stage, against monsters of two earlier ones. What they are
// proof against lies on the ground, beside the floor's number.
#pragma once

#include "battle/stage/in_game_stage.h"

class TextVisual;

class InGameStage_Dungeon_InfinityTower : public InGameStage {
 public:
  std::map<int, MonsterType> MonsterTypes() const override;
  void Strengthen(MonsterData& row) const override;
  int IngredientCount(CurrencyType ingredient) const override;

  Ref<TextVisual> number;
  Ref<Object> notes;      // on the middle of it: templates/stages/tower-note for each resistance
  float distance = 2.4f;  // from one to the next
  FIELDS(number, notes, distance)

 protected:
  void Prepare() override;
  void SaveResult(bool isClear) override;

 private:
  void ShowNotes();
  void PayFloor() const;
  void UpdateInfinityTower();  // the floor was the player's next
};
