/*
 * Fills a list with rows once, without moving them again while the player scrolls. OnShown places
 * entries from `startEntryNo` upwards until the space between the anchors is full, then adds
 * earlier entries below. PlaceItem takes each row from GenerateItem and records its height offset
 * in `placedItems_`, from which the final positions follow.
 */
#include "ui/frame/recycle_scroll.h"

#include <cmath>

COMPONENT(UIRecycleScroll)

void UIRecycleScroll::OnShown() {
  // Rows that are already placed stay as they are when the list is shown again.
  if (!placedItems_.empty() || !content || !topAnchor || !botAnchor) return;
  unusedItems_ = content->GetAllInTree<UIRecycleScrollItem>(includeHidden);
  for (UIRecycleScrollItem* item : unusedItems_) item->Initialize(*this);
  const float heightToFill =
      std::abs(topAnchor->CanvasArea().min.y - botAnchor->CanvasArea().max.y) + extraHeightToFill;

  float filledHeightAbove = 0;
  for (int entryNo = startEntryNo; entryNo < entryCount && filledHeightAbove < heightToFill; ++entryNo)
    if (!PlaceItem(entryNo, Side::Above, filledHeightAbove)) return;
  float filledHeightBelow = 0;
  // `entryNo` has no lower limit here, so rows below entry 0 get negative numbers, which
  // UpdateData must accept.
  for (int entryNo = startEntryNo - 1; filledHeightBelow < heightToFill / 2; --entryNo) {
    const float previousHeightBelow = filledHeightBelow;
    if (!PlaceItem(entryNo, Side::Below, filledHeightBelow)) break;
    const bool isItemEmpty = filledHeightBelow <= previousHeightBelow;
    if (isItemEmpty) break;  // the space would never be full, and the loop wouldn't end
  }
  // Moves all rows up so that the lowest one is at `spacing`. With spacing 12 and two rows of
  // height 100 below, `filledHeightBelow` is 224: the rows at -212, -100 and 12 move to 12, 124
  // and 236.
  for (const auto& [entryNo, placedItem] : placedItems_)
    placedItem.item->SetPosition({0, placedItem.y + filledHeightBelow});
  for (const UIRecycleScrollItem* item : unusedItems_) item->Owner().SetActive(false);
}

bool UIRecycleScroll::PlaceItem(int entryNo, Side side, float& filledHeight) {
  UIRecycleScrollItem* item = GenerateItem();
  if (!item) return false;
  // Must come before ItemHeight, because a row's height can depend on its entry.
  item->UpdateData(entryNo);
  if (side == Side::Above) {
    filledHeight += spacing;
    placedItems_[entryNo] = {item, filledHeight};
    filledHeight += item->ItemHeight();
  } else {
    filledHeight += item->ItemHeight();
    placedItems_[entryNo] = {item, -filledHeight};
    filledHeight += spacing;
  }
  return true;
}

UIRecycleScrollItem* UIRecycleScroll::GenerateItem() {
  if (!unusedItems_.empty()) {
    UIRecycleScrollItem* item = unusedItems_.front();
    unusedItems_.erase(unusedItems_.begin());
    item->Owner().SetActive(true);
    return item;
  }
  UIRecycleScrollItem* item = CreateObject(itemTemplate, *content).Get<UIRecycleScrollItem>();
  if (item) item->Initialize(*this);
  return item;
}

UIRecycleScrollItem* UIRecycleScroll::GetItem(int entryNo) const {
  const auto found = placedItems_.find(entryNo);
  return found == placedItems_.end() ? nullptr : found->second.item;
}
