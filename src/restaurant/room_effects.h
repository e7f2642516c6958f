// Effects of the restaurant: the gold on a table, and the pan or pot on a fire pit.
#pragma once

#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "media/effect.h"

class FacilityObject;

// The gold that guests have left on a table. This effect is visible until the player collects the gold.
class Effect_Money_Tip : public Effect {
 public:
  void Generate(FacilityObject& table);
  void Refresh();
  void GetMoney();  // gives the gold to the player, and shows flying coins
  void ReturnEffect() override;

  Ref<TextVisual> moneyText;
  // An object that moves to the left by `shiftPerLetter` for each letter after the first, so that the text is centered.
  Ref<Object> amountGroup;
  float shiftPerLetter = 0;
  FIELDS_AFTER(Effect, moneyText, amountGroup, shiftPerLetter)

 private:
  Handle<FacilityObject> table_;
};

// The pan or pot on a fire pit.
class Effect_InteractObject : public Effect {
 protected:
  void OnUpdate(float seconds) override;
};
