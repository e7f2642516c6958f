// All heroes and relics, each list on a tab of its own.
#pragma once

#include "foundation/ids/character_type.h"
#include "ui/frame/page.h"
#include "ui/kit/cards/grouped_list.h"
#include "ui/kit/cards/slots.h"

// The owned ones from the best tier down, then those that are still to be met.
class UIOutGame_Collection_Page_Hero : public UIPageController_Item {
 public:
  void SetPage(int page) override;
  void OutPage() override { SetNoti(); }
  void Refresh() override;
  using UIPageController_Item::SetNoti;
  void SetNoti() override;  // a new one, or one of the deck can be made stronger

  void SetLockScroll(bool locked);                      // while a lesson points at somebody
  UIItem_Slot_Hero* GetSlot(CharacterType type) const;  // null while it isn't in view

 private:
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(UIGroupedList, recycleList)
};

// Equal ones side by side, the best first.
class UIOutGame_Collection_Page_Relic : public UIPageController_Item {
 public:
  void SetPage(int page) override;
  void Refresh() override;
  using UIPageController_Item::SetNoti;
  void SetNoti() override;  // a new one

 private:
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(UIGroupedList, recycleList)
  WIDGET(Object, go_Few)
};
