#include "ui/frame/recycle_scroll.h"

#include <cmath>

COMPONENT(UIRecycleScroll)

void UIRecycleScroll::OnShown() {
  if (!rows_.empty() || !content || !topAnchor || !botAnchor) return;
  unusedRows_ = content->GetAllInTree<UIRecycleScrollItem>(true);
  for (UIRecycleScrollItem* item : unusedRows_) item->Initialize(*this);
  const float neededHeight = std::abs(topAnchor->CanvasArea().min.y - botAnchor->CanvasArea().max.y) + marginSpace;

  float heightAbove = 0;
  for (int entryNo = curIndex; entryNo < maxIndex && heightAbove < neededHeight; ++entryNo)
    if (!AddRow(entryNo, Side::Above, heightAbove)) return;
  float heightBelow = 0;
  for (int entryNo = curIndex - 1; heightBelow < neededHeight / 2; --entryNo) {
    const float heightWithoutRow = heightBelow;
    if (!AddRow(entryNo, Side::Below, heightBelow)) break;
    const bool isRowEmpty = heightBelow <= heightWithoutRow;
    if (isRowEmpty) break;  // the space would never be full, and the loop wouldn't end
  }
  for (const auto& [entryNo, row] : rows_) row.item->SetPosition({0, row.y + heightBelow});
  for (const UIRecycleScrollItem* item : unusedRows_) item->Owner().SetActive(false);
}

bool UIRecycleScroll::AddRow(int entryNo, Side side, float& sideHeight) {
  UIRecycleScrollItem* item = GenerateItem();
  if (!item) return false;
  item->UpdateData(entryNo);
  if (side == Side::Above) {
    sideHeight += spacing;
    rows_[entryNo] = {item, sideHeight};
    sideHeight += item->ItemHeight();
  } else {
    sideHeight += item->ItemHeight();
    rows_[entryNo] = {item, -sideHeight};
    sideHeight += spacing;
  }
  return true;
}

UIRecycleScrollItem* UIRecycleScroll::GenerateItem() {
  if (!unusedRows_.empty()) {
    UIRecycleScrollItem* item = unusedRows_.front();
    unusedRows_.erase(unusedRows_.begin());
    item->Owner().SetActive(true);
    return item;
  }
  UIRecycleScrollItem* item = CreateObject(itemTemplate, *content).Get<UIRecycleScrollItem>();
  if (item) item->Initialize(*this);
  return item;
}

UIRecycleScrollItem* UIRecycleScroll::GetItem(int entryNo) const {
  const auto found = rows_.find(entryNo);
  return found == rows_.end() ? nullptr : found->second.item;
}
