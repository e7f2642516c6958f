// While this is shown, gains of the currency fly here instead of to its usual counter:
//
//   {"name": "img_Point", "Image": {...}, "CurrencyTarget": {"currency": "DailyQuestPoint"}}
//
// Without a currency, gains of all currencies fly here.
#pragma once

#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"

class CurrencyTarget : public Component {
 public:
  static Object* Of(CurrencyType type);  // the one that was shown last, or null

  CurrencyType currency = CurrencyType::None;
  FIELDS(currency)

 protected:
  void OnShown() override;
  void OnHidden() override;
};
