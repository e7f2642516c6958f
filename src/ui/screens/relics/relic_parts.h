// Functions and widgets that the relic popups share.
#pragma once

#include "playerdata/owned/relic_data.h"
#include "tables/relic.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/amounts/value_change.h"
#include "ui/kit/cards/ability_row.h"
#include "ui/kit/cards/slots.h"

const TableRelicItemData& GetRelicRow(const UserRelicInfo& relic);  // an empty row if the table lacks the relic
std::string GetDefaultAbilityText(const TableRelicItemData& row, int level);  // for the default ability: "4.5%"

// Shows a relic as it is given, which may differ from the player's relics. If `relic` is null, the slot is empty.
void ShowRelicInSlot(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::Callback onclick = {});

// The upper part of a relic popup, in the colours of the relic's tier: {"use": "layouts/cells/relic-head"}. A popup
// adds its own widgets to "Details".
class UIRelicHeader : public UIPart {
 public:
  void Show(const TableRelicItemData& row);

 private:
  WIDGET(Label, txt_Title)
  WIDGET(Image, img_Relic)
  WIDGET(Image, img_Tier)
  WIDGET(Label, txt_Tier)
};

// Shows the ability that the tier of `row` adds: {"use": "layouts/cells/relic-ability"}
void ShowRelicAbility(UIAbilityRow& abilityRow, const TableRelicItemData& row, AbilityState state);
// Shows the abilities of all tiers of a relic that are in the table. Those above `tier` are locked.
void ShowRelicAbilities(const Widgets<UIAbilityRow>& abilityRows, int realID, Tier tier);
