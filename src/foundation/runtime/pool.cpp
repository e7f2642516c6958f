/*
 * Reuses hidden objects and creates new ones when none is left. An object enters usedItems_ in
 * TakeItem and goes to unusedItems in Return. While it is in use, usedIndex_ must match its place
 * in usedItems_, because removal relies on this index instead of a search.
 */
#include "foundation/runtime/pool.h"

#include "engine/base/log.h"
#include "engine/world/template.h"
#include "foundation/values/game_random.h"

void Pool::ReportMissing(std::string_view className, std::string_view key) {
  LogError("the pool of {} has no template for {}", className, key);
}

PoolItem* Pool::TakeItem(size_t kindIndex, PoolItem* (*findItem)(const Object&)) {
  std::vector<Handle<PoolItem>>& unusedItems = itemKinds_[kindIndex].unusedItems;
  PoolItem* item = nullptr;
  // Other code may have destroyed an unused object. Its handle is then empty and is discarded.
  while (!item && !unusedItems.empty()) {
    item = unusedItems.back().Get();
    unusedItems.pop_back();
  }
  if (item) {
    item->Owner().SetActive(true);
  } else {
    const Template* objectTemplate = GetRandom().Pick(itemKinds_[kindIndex].templates);
    if (!objectTemplate || !parent_) return LogError("A pool has no template or no parent."), nullptr;
    Object& object = objectTemplate->CreateObject(*parent_);
    item = findItem(object);
    if (!item) {
      LogError("{} lacks the component that its pool needs.", objectTemplate->Name());
      object.Destroy();
      return nullptr;
    }
    // Only new objects get here; a reused one was initialised when it was created.
    item->Initialize();
  }
  item->pool_ = this;
  item->kindIndex_ = int(kindIndex);
  item->usedIndex_ = usedItems_.size();
  usedItems_.push_back(item);
  return item;
}

void Pool::Return(PoolItem& item) {
  const bool isInUse = item.pool_ == this;
  if (!isInUse) return;
  // From here on the item counts as unused, so a second Return does nothing.
  item.pool_ = nullptr;
  RemoveFromUsedItems(item.usedIndex_);
  itemKinds_[item.kindIndex_].unusedItems.push_back(item);
  if (parent_ && item.Owner().Parent() != parent_.Get()) item.Owner().SetParent(*parent_, true);
  item.Owner().SetActive(false);
  item.Clear();
}

void Pool::RemoveFromUsedItems(size_t index) {
  // If index is the last place, the entry is copied onto itself and then removed.
  usedItems_[index] = usedItems_.back();
  if (PoolItem* movedItem = usedItems_[index].Get()) movedItem->usedIndex_ = index;
  usedItems_.pop_back();
}

void Pool::Clear() {
  // Uses a copy, because Return removes items from usedItems_.
  const std::vector<Handle<PoolItem>> itemsToReturn = usedItems_;
  for (const Handle<PoolItem>& handle : itemsToReturn)
    if (PoolItem* item = handle.Get()) Return(*item);
  // Handles of destroyed objects are still here, because the loop above skips them. Counting down
  // matters: removal moves the last entry to index, and that entry has already been checked.
  for (size_t index = usedItems_.size(); index-- > 0;) {
    const bool isDestroyed = !usedItems_[index];
    if (isDestroyed) RemoveFromUsedItems(index);
  }
}

std::vector<PoolItem*> Pool::GetUsedItems(size_t kindIndex) const {
  std::vector<PoolItem*> items;
  for (const Handle<PoolItem>& handle : usedItems_)
    if (PoolItem* item = handle.Get(); item && item->kindIndex_ == int(kindIndex)) items.push_back(item);
  return items;
}
