// What several popups say of a relic.
#pragma once

#include "playerdata/owned/relic_data.h"
#include "tables/relic.h"
#include "ui/kit/amounts/change.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/cards/ability_row.h"
#include "ui/kit/cards/slots.h"

const TableRelicItemData& RelicRow(const UserRelicInfo& relic);
std::string RelicValue(const TableRelicItemData& row, int level);  // of its default ability: "4.5%"

// A slot for a relic that the player need not own, or not as it is shown. Without one it is empty.
void ShowRelic(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::Callback onclick = {});

// The upper part of a popup, in the colours of the tier: {"use": "layouts/cells/relic-head"}. A popup adds its own
// lines to "Details".
class UIRelicHead : public UIPart {
 public:
  void Show(const TableRelicItemData& row);

 private:
  WIDGET(Label, txt_Title)
  WIDGET(Image, img_Relic)
  WIDGET(Image, img_Tier)
  WIDGET(Label, txt_Tier)
};

// What the tier of this row adds: {"use": "layouts/cells/relic-ability"}
void ShowRelicAbility(UIAbilityRow& line, const TableRelicItemData& row, AbilityState state);
// The same of all tiers of a relic, as far as the table has them.
void ShowRelicAbilities(const Widgets<UIAbilityRow>& lines, int realID, Tier tier);
