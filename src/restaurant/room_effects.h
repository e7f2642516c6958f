// Effects of the restaurant: the money on a table, and a tool on the fire.
#pragma once

#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "media/effect.h"

class FacilityObject;

// Lies there until it is tapped.
class Effect_Money_Tip : public Effect {
 public:
  void Generate(FacilityObject& table);
  void Refresh();
  void GetMoney();  // it flies to its counter
  void ReturnEffect() override;

  Ref<TextVisual> moneyText;
  Ref<Object> parent;  // its body, which moves aside for long sums
  float shiftX = 0;    // for each letter after the first
  FIELDS_AFTER(Effect, moneyText, parent, shiftX)

 private:
  Handle<FacilityObject> table_;
};

// As fast as the cook.
class Effect_InteractObject : public Effect {
 protected:
  void Frame(float seconds) override;
};
