// The tabs of the collection page: the list of all heroes, and the list of the player's relics.
#pragma once

#include "foundation/ids/character_type.h"
#include "ui/frame/page.h"
#include "ui/kit/cards/grouped_list.h"
#include "ui/kit/cards/slots.h"

// Lists the owned heroes first, then the others. Both groups begin with the highest tier.
class UIOutGame_Collection_Page_Hero : public UIPageController_Item {
 public:
  void SetPage(int page) override;
  void OutPage() override { SetNoti(); }
  void Refresh() override;
  using UIPageController_Item::SetNoti;
  void SetNoti() override;  // shows a badge if there is a new hero, or if a hero of the deck can be upgraded

  void SetLockScroll(bool locked);                      // stops the scrolling of the list, or allows it again
  UIItem_Slot_Hero* GetSlot(CharacterType hero) const;  // null if the hero's slot isn't visible now

 private:
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(UIGroupedList, recycleList)
};

// Lists all relics of the player. The relics are sorted by ID, so equal relics are side by side.
class UIOutGame_Collection_Page_Relic : public UIPageController_Item {
 public:
  void SetPage(int page) override;
  void Refresh() override;
  using UIPageController_Item::SetNoti;
  void SetNoti() override;  // shows a badge if there is a new relic

 private:
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(UIGroupedList, recycleList)
  WIDGET(Object, go_Few)  // fills the empty space below a short list
};
