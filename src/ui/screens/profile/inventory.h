// The popup with the amounts of all items that the player owns, except for those that other screens show.
#pragma once

#include "foundation/ids/currency_type.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/grouped_list.h"

class UIPopup_Inventory : public UIPopup<UIPopup_Inventory> {
 public:
  void Initialize() override;

 private:
  void Refresh();
  void Show();
  WIDGET(UIGroupedList, Cells)
  std::vector<CurrencyType> knownTypes_;  // all types that the player has ever had
  std::vector<CurrencyType> shownTypes_;
};
