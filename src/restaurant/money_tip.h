// The money on a table: it lies there until it is tapped.
#pragma once

#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "services/effect.h"

class FacilityObject;

class Effect_Money_Tip : public Effect {
 public:
  void Generate(FacilityObject& table);
  void Refresh();
  void GetMoney();  // it flies to its counter
  void ReturnEffect() override;

  Ref<TextVisual> moneyText;
  FIELDS_AFTER(Effect, moneyText)

 private:
  Handle<FacilityObject> table_;
};
