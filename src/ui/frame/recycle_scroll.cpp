#include "ui/frame/recycle_scroll.h"

#include <cmath>

COMPONENT(UIRecycleScroll)

void UIRecycleScroll::OnShown() {
  if (!rows_.empty() || !content || !topAnchor || !botAnchor) return;
  unusedRows_ = content->GetAllInTree<UIRecycleScrollItem>(true);
  for (UIRecycleScrollItem* item : unusedRows_) item->Initialize(*this);
  const float neededHeight = std::abs(topAnchor->CanvasArea().min.y - botAnchor->CanvasArea().max.y) + marginSpace;

  float above = 0;
  for (int no = curIndex; no < maxIndex && above < neededHeight; ++no)
    if (!AddRow(no, above, true)) return;
  float below = 0;
  for (int no = curIndex - 1; 2 * below < neededHeight; --no) {
    const float previousHeight = below;
    // Stops at a row without a height, because such rows would be added endlessly.
    if (!AddRow(no, below, false) || below <= previousHeight) break;
  }
  for (const auto& [no, item] : rows_) item.first->SetPosition({0, item.second + below});
  for (const UIRecycleScrollItem* item : unusedRows_) item->Owner().SetActive(false);
}

bool UIRecycleScroll::AddRow(int no, float& height, bool isAbove) {
  UIRecycleScrollItem* item = GenerateItem();
  if (!item) return false;
  item->UpdateData(no);
  if (isAbove) height += spacing;
  const float start = height;
  height += item->ItemHeight();
  rows_[no] = {item, isAbove ? start : -height};
  if (!isAbove) height += spacing;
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

UIRecycleScrollItem* UIRecycleScroll::GetItem(int no) const {
  const auto found = rows_.find(no);
  return found == rows_.end() ? nullptr : found->second.first;
}
