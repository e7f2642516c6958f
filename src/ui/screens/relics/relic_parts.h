// Functions and widgets that the relic popups share.
#pragma once

#include "playerdata/owned/relic_data.h"
#include "tables/relic.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/amounts/value_change.h"
#include "ui/kit/cards/ability_row.h"
#include "ui/kit/cards/slots.h"

// Pass one of these values as the parameter `isTableData`. It tells whether the relic's number is the key of an owned
// relic, or an ID in Table_Relic.
constexpr bool byOwnedRelicKey = false, byRelicTableId = true;

// Returns the row of the relic in Table_Relic, or an empty row if there is none.
const TableRelicItemData& GetRelicData(const UserRelicInfo& relic);
// Returns the value of the relic's default ability at this level, such as "4.5%".
std::string GetDefaultAbilityText(const TableRelicItemData& relicData, int level);

// Shows `relic` with its level and progress. If `relic` is null, the slot is empty.
void ShowRelicInSlot(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::TapCallback onclick = {});

// The upper part of a relic popup. Layouts add it with {"use": "layouts/cells/relic-head"}.
class UIRelicHeader : public UIPart {
 public:
  void Show(const TableRelicItemData& relicData);

 private:
  WIDGET(Label, txt_Title)
  WIDGET(Image, img_Relic)
  WIDGET(Image, img_Tier)
  WIDGET(Label, txt_Tier)
};

// Shows the ability that a relic gains at the tier of `relicData`.
void ShowRelicAbility(UIAbilityRow& abilityRow, const TableRelicItemData& relicData, AbilityState state);
// Shows the abilities of a relic, one for each tier. The abilities of tiers above `relicTier` are locked.
void ShowRelicAbilities(const Widgets<UIAbilityRow>& abilityRows, int relicKind, Tier relicTier);
