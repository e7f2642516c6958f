// While an object with this component is shown, the icons of received currency fly to it instead of to the counter at
// the top of the screen:
//
//   {"name": "img_Point", "Image": {...}, "CurrencyTarget": {"currency": "DailyQuestPoint"}}
//
// If `currency` isn't set, all currencies fly to it.
#pragma once

#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"

class CurrencyTarget : public Component {
 public:
  static Object* Find(CurrencyType type);  // the target of this currency that was shown last, or null

  CurrencyType currency = CurrencyType::None;
  FIELDS(currency)

 protected:
  void OnShown() override;
  void OnHidden() override;
};
