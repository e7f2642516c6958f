// What several popups say of a relic.
#pragma once

#include "playerdata/relic_data.h"
#include "tables/relic.h"
#include "ui/kit/change.h"
#include "ui/kit/gauges.h"
#include "ui/kit/slots.h"

const TableRelicItemData& RelicRow(const UserRelicInfo& relic);
std::string RelicValue(const TableRelicItemData& row, int level);  // of its default ability: "4.5%"

// How far a relic is on its way to the next level, as text and as a share.
struct RelicProgress {
  explicit RelicProgress(const UserRelicInfo& relic);
  std::string text;
  float share = 1;
};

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

// The bonus of one tier: {"use": "layouts/cells/relic-ability"}
class UIRelicAbility : public UIPart {
 public:
  void Show(const TableRelicItemData& row, bool isLocked);
  void ShowNew(const TableRelicItemData& row);  // golden: it has just come, or would

 private:
  WIDGET(Object, go_New)
  WIDGET(Image, img_Tier)
  WIDGET(Label, txt_Ability)
  WIDGET(Object, go_Open)
  WIDGET(Object, go_Lock)
};
// The bonuses of all tiers of a relic, as far as it has rows for them.
void ShowRelicAbilities(const Widgets<UIRelicAbility>& rows, int realID, Tier tier);
