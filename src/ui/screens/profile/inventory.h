// What the player owns of all that is worth a look.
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
  WIDGET(UIGroupedList, Shelves)
  std::vector<CurrencyType> known_;  // that the player has ever had, shown or not
  std::vector<CurrencyType> shown_;
};
