// Where gains of a currency fly to while this is shown, instead of to its usual counter:
//
//   {"name": "img_Point", "Image": {...}, "CurrencyTarget": {"currency": "DailyQuestPoint"}}
//
// Without a currency it takes all of them.
#pragma once

#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"

class CurrencyTarget : public Component {
 public:
  static Object* Of(CurrencyType type);  // the one that was shown last, or null

  CurrencyType currency = CurrencyType::None;
  FIELDS(currency)

 protected:
  void Shown() override;
  void Hidden() override;
};
