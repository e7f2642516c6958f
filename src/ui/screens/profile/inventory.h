// The popup that shows the player's items and their amounts. Some items are missing, because other screens show them.
#pragma once

#include "foundation/ids/currency_type.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/grouped_list.h"

class UIPopup_Inventory : public UIPopup<UIPopup_Inventory> {
 public:
  void Initialize() override;

 private:
  void Refresh();
  void ShowItems();
  WIDGET(UIGroupedList, Cells)
  std::vector<CurrencyType> everOwnedItemTypes_;
  std::vector<CurrencyType> shownItemTypes_;
};
