// What the player owns of all that is worth a look.
#pragma once

#include "foundation/currency_type.h"
#include "ui/kit/grouped_list.h"
#include "ui/kit/popup.h"

class UIPopup_Inventory : public UIPopup<UIPopup_Inventory> {
 public:
  void Initialize() override;

 private:
  void Refresh();
  void Show();
  WIDGET(UIGroupedList, Shelves)
  std::vector<CurrencyType> known_;  // that the player has ever had, shown or not
  std::vector<CurrencyType> shown_;
};
