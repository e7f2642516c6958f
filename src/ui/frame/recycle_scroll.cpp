#include "ui/frame/recycle_scroll.h"

#include <cmath>

COMPONENT(UIRecycleScroll)

void UIRecycleScroll::OnShown() {
  if (!items_.empty() || !content || !topAnchor || !botAnchor) return;
  cache_ = content->All<UIRecycleScrollItem>(true);
  for (UIRecycleScrollItem* item : cache_) item->Initialize(*this);
  const float room = std::abs(topAnchor->CanvasArea().min.y - botAnchor->CanvasArea().max.y) + marginSpace;

  float above = 0;
  for (int no = curIndex; no < maxIndex && above < room; ++no)
    if (!Place(no, above, true)) return;
  float below = 0;
  for (int no = curIndex - 1; 2 * below < room; --no) {
    const float before = below;
    if (!Place(no, below, false) || below <= before) break;  // rows without a height would never fill it
  }
  for (const auto& [no, item] : items_) item.first->SetPosition({0, item.second + below});
  for (const UIRecycleScrollItem* item : cache_) item->Owner().SetActive(false);
}

bool UIRecycleScroll::Place(int no, float& height, bool isAbove) {
  UIRecycleScrollItem* item = GenerateItem();
  if (!item) return false;
  item->UpdateData(no);
  if (isAbove) height += spacing;
  const float start = height;
  height += item->ItemHeight();
  items_[no] = {item, isAbove ? start : -height};
  if (!isAbove) height += spacing;
  return true;
}

UIRecycleScrollItem* UIRecycleScroll::GenerateItem() {
  if (!cache_.empty()) {
    UIRecycleScrollItem* item = cache_.front();
    cache_.erase(cache_.begin());
    item->Owner().SetActive(true);
    return item;
  }
  UIRecycleScrollItem* item = Make(itemTemplate, *content).Get<UIRecycleScrollItem>();
  if (item) item->Initialize(*this);
  return item;
}

UIRecycleScrollItem* UIRecycleScroll::GetItem(int no) const {
  const auto found = items_.find(no);
  return found == items_.end() ? nullptr : found->second.first;
}
