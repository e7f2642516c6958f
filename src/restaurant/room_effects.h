// Effects of the restaurant: the gold on a table, and the pan or pot on a fire pit.
#pragma once

#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "media/effect.h"

class FacilityObject;

// The gold that guests have left on a table. Visible until the player collects it.
class Effect_Money_Tip : public Effect {
 public:
  void Generate(FacilityObject& table);
  void Refresh();
  void GetMoney();  // the gold flies to its counter
  void ReturnEffect() override;

  Ref<TextVisual> moneyText;
  Ref<Object> parent;  // the part that is moved so that long numbers are centered
  float shiftX = 0;    // offset of `parent` for each letter after the first
  FIELDS_AFTER(Effect, moneyText, parent, shiftX)

 private:
  Handle<FacilityObject> table_;
};

// A tool on a fire pit. Its animation is as fast as the cooks.
class Effect_InteractObject : public Effect {
 protected:
  void Frame(float seconds) override;
};
