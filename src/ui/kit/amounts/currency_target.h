// An object to which the icons of received currencies fly. Without a CurrencyFlyTarget, they fly to the top of the
// screen, where the player's currencies are shown.
//
//   {"name": "img_Point", "Image": {...}, "CurrencyFlyTarget": {"currency": "DailyQuestPoint"}}
//
// If `currency` isn't set, the object is the target of all currencies.
#pragma once

#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"

class CurrencyFlyTarget : public Component {
 public:
  static Object* FindShownTarget(CurrencyType type);  // the latest shown target for this currency, or null

  CurrencyType currency = CurrencyType::None;
  FIELDS(currency)

 protected:
  void OnShown() override;
  void OnHidden() override;
};
